// A real agent puts four photos and a recording into a page, changes its words, and the page reaches the person's server whole.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { newChatInProject } from './add-project.ts';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { makeMedia } from './clips.ts';
import { sshdMayRun, startSshServer } from './doubles/ssh-server.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';

/**
 * The path is relative to the project folder, where the shell command below also runs. Redirecting
 * in the shell creates the file but no folders, so Студия/Fair must already be there when the page
 * is built.
 */
const PAGE = 'Студия/Fair/index.html';
/** Each photo on a line of its own, between its name and its price. */
const BUILD = `{ echo '<!doctype html><title>Fair</title><h1>Fair</h1>'
for n in 1 2 3 4; do
  echo "<h2>Vase $n</h2>"; printf '<img width="300" src="data:image/jpeg;base64,'
  base64 photos/$n.jpg | tr -d '\\n'; echo '">'; echo "<p>Price $n euro</p>"
done
printf '<audio controls src="data:audio/mpeg;base64,'; base64 photos/bell.mp3 | tr -d '\\n'; echo '"></audio>'
} > '${PAGE}'`;

test.runIf(AGENTS.includes('claude') && sshdMayRun())(
  'a page with four photos is made, read, edited and published whole',
  async () => {
    const server = await startSshServer();
    onTestFinished(server.close);
    const work = await agentAtWork('claude', { 'README.md': '# Pottery\n', 'photos/list.md': '1 to 4\n' });
    const { workspace, setMode, tool, at, project, text } = work;
    // Random noise in the red channel hardly compresses, so the photos stay big enough for the
    // page to pass the two megabytes checked below. Their width of 1100 pixels is what tells them
    // from pasted photos later.
    for (const n of [1, 2, 3, 4])
      makeMedia(at(`photos/${n}.jpg`), {
        picture: `nullsrc=s=1100x800,geq=r='random(${n})*255':g='X/5':b='Y/4'`,
      });
    makeMedia(at('photos/bell.mp3'), { sound: 'sine=440', seconds: 2 });
    const { page } = workspace;
    await setMode('auto');
    const col = page.locator('.agent-col[data-instance-id="claude-1"]');
    // The finished answers are counted before Enter, so an earlier answer can't pass for the new
    // one. Waiting for exactly one more keeps the next message from being sent into a running
    // turn.
    const say = async (words: string, ...calls: ScriptedCall[]) => {
      const before = await col.locator('.answer-foot').count();
      const input = col.locator('.composer-row:not(.composer-ghost) .input');
      await input.fill(calls.length > 0 ? `${words}\n${toolScript(...calls)}` : words);
      await input.press('Enter');
      // Opening the studio isn't waited for here, because it brings no answer to count. The caller
      // waits for the empty studio instead.
      if (words !== '/studio')
        await expect.poll(() => col.locator('.answer-foot').count(), { timeout: 240_000 }).toBe(before + 1);
    };
    await newChatInProject(page, 'Claude');
    await say('Fair');
    await say('/studio');
    const studio = page.locator('.plan-window');
    await studio.locator('.empty-state').waitFor();

    const build = tool('command', { executable: 'sh', argv: ['-c', BUILD], cwd: project });
    const lines = (offset: number, limit: number) => ({
      name: 'Read',
      input: { file_path: at(PAGE), offset, limit },
    });
    await say('Make a page with our photos', { ...build, thenSay: `I made \`${at(PAGE)}\`.` });
    expect(text(PAGE).length).toBeGreaterThan(2 * 2 ** 20);
    // The program says what it can't show, and so the model reads around the photos.
    const words = [1, 4, 7, 10, 13].map((line) => lines(line, line === 13 ? 1 : 2));
    await say('Vase 3 costs 30 euro', lines(1, 50), ...words, {
      ...tool('file_edit', { path: at(PAGE), old_text: 'Price 3 euro', new_text: 'Price 30 euro' }),
      thenSay: `I changed the price of vase 3 in \`${at(PAGE)}\`.`,
    });
    const told = JSON.stringify(work.service.requests.at(-1));
    expect(told).toMatch(/more than a read can return/);
    expect(told).not.toMatch(/Your reading failed or stopped short/);

    const frame = studio.frameLocator('iframe');
    await frame.getByText('Price 30 euro').waitFor();
    // An image that hasn't loaded has a natural width of 0, so this proves that the embedded data
    // was decoded. It measures the photo's own pixels, not the 300 of its width attribute.
    const widths = () =>
      frame.locator('img').evaluateAll((all) => all.map((img) => (img as HTMLImageElement).naturalWidth));
    await expect.poll(widths).toEqual([1100, 1100, 1100, 1100]);
    const length = () => frame.locator('audio').evaluate((bell) => (bell as HTMLAudioElement).duration);
    // The duration is NaN until the player knows it, hence the poll. With a precision of 0,
    // anything less than half a second from 2 passes.
    await expect.poll(length).toBeCloseTo(2, 0);
    await workspace.shot('page-with-photos');

    const press = (name: string) => studio.getByRole('button', { name, exact: true }).click();
    // As large as a camera takes it, a pasted photo would make the page too large to open again.
    await press('Edit the texts');
    await page.evaluate(async () => {
      const photo = new OffscreenCanvas(3200, 2400);
      const drawing = photo.getContext('2d') as OffscreenCanvasRenderingContext2D;
      drawing.fillRect(0, 0, 3200, 1200);
      const copied = await photo.convertToBlob({ type: 'image/png' });
      await navigator.clipboard.write([new ClipboardItem({ 'image/png': copied })]);
    });
    // The click puts the caret into the first price and End moves it behind the text, so the
    // pasted photo becomes the second of five. Its 3200 pixels arrive as 1600.
    await frame.getByText('Price 1 euro').click();
    await page.keyboard.press('End');
    await page.keyboard.press('Control+V');
    await expect.poll(widths).toEqual([1100, 1600, 1100, 1100, 1100]);
    // Over a photo that was clicked it takes that one's place, and Delete takes that one away.
    await frame.locator('img').last().click();
    await page.keyboard.press('Control+V');
    await expect.poll(widths).toEqual([1100, 1600, 1100, 1100, 1600]);
    // Moved to another place it keeps its size.
    await frame.locator('img').nth(2).click();
    await page.keyboard.press('Control+X');
    await frame.getByText('Price 4 euro').click();
    await page.keyboard.press('End');
    await page.keyboard.press('Control+V');
    // Read from the file, not the frame, so the move must have been saved too. The order is now
    // vase 1, the first pasted photo, vase 3, the second pasted photo, and the moved one.
    await expect.poll(() => /Price 4 euro<img[^>]* width="300"/.test(text(PAGE))).toBe(true);
    await frame.locator('img').last().click();
    await page.keyboard.press('Delete');
    // Five photos less the moved one, which was last, leave four.
    await expect.poll(() => text(PAGE).match(/<img/g)?.length).toBe(4);

    await studio.locator('[data-section="dev"]').click();
    await press('Publish');
    const dialog = page.locator('.own-server');
    for (const [name, value] of Object.entries(server.fields))
      await dialog.locator(`[name="${name}"]`).fill(value);
    // The server has to accept the value that the dialog shows before the check is started.
    server.authorize(await dialog.locator('[readonly]').inputValue());
    await dialog.getByRole('button', { name: 'Check and save' }).click();
    // Both files are read anew at each try. A missing file throws and a differing one rejects, and
    // the poll takes either as not yet.
    const published = () => readFileSync(join(server.home, 'site/index.html'), 'utf8') === text(PAGE);
    await expect.poll(() => published() || Promise.reject()).toBe(true);
  },
);
