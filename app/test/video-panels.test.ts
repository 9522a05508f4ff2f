// A film is gathered, tuned, ordered and built through the Video section's panels, in the real window.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import type { Cut } from '../src/shared/montage/record.ts';
import { addProject } from './add-project.ts';
import { framesOf, makeMedia, type Rgb } from './clips.ts';
import { DOUBLE_KEY, startMediaService } from './doubles/media-service.ts';
import { DOUBLE_KEY as CHAT_KEY, startProviderService } from './doubles/provider-service.ts';
import { dropFiles } from './dropped-files.ts';
import { monitorFrame } from './film-studio.ts';
import { tempFolder } from './temp-folder.ts';
import { timelineHands } from './timeline-hands.ts';
import { hearToast } from './toasts.ts';
import { startWorkspace } from './workspace.ts';

const CAPTION = "it's 50%: [a],b";
const LIBRARY = 'Студия/Медиатека проекта/Медиа/Видео';
const isWhite = (colour: Rgb) => colour.every((part) => part > 200);

function panelHands(page: Page) {
  const hands = timelineHands(page);
  const press = (name: string | RegExp, within = '.plan-window') =>
    page.locator(within).getByRole('button', { name, exact: true }).click();
  const row = (key: string) => page.locator(`[data-row="mvideo.${key}"]`);
  return {
    ...{ ...hands, press, row },
    // Some people double-click everything.
    tab: (name: string) => page.locator(`.rail [data-tab="${name}"]`).dblclick(),
    tile: (title = '') => page.locator('.vid-pane .thumb[data-name]', { hasText: title }),
    unfold: (title: string) => page.locator('.vid-props summary > .cut', { hasText: title }).first().click(),
    undo: () => page.keyboard.press('Control+z'),
    async pick(control: Locator, text: string | RegExp) {
      await control.locator('button.select').click();
      await hands.choose(text);
    },
    async slide(label: string, from: number, to: number, beforeRelease?: () => Promise<unknown>) {
      const slider = page.getByRole('slider', { name: label, exact: true });
      // It waits until the slider stands still.
      await slider.hover();
      const box = await slider.boundingBox();
      const at = (share: number) => ({
        x: (box?.x ?? 0) + 6 + share * ((box?.width ?? 0) - 12),
        y: (box?.y ?? 0) + 8,
      });
      await hands.dragPoints(at(from), at(to), undefined, beforeRelease);
    },
  };
}

/** Runs in the page. Such a microphone opens, and then gives not even silence. */
async function sleepingMicrophone(): Promise<void> {
  const asleep = new AudioContext();
  await asleep.suspend();
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getUserMedia = async (wanted) =>
    wanted?.audio ? asleep.createMediaStreamDestination().stream : open(wanted);
}

test('a film is gathered, tuned, ordered, built and exported, and is there again after a crash', async () => {
  const folder = tempFolder();
  const [project, data] = [join(folder, "Bob's film"), join(folder, 'data')];
  for (const each of [join(project, 'Студия'), data]) mkdirSync(each, { recursive: true });
  const media = await startMediaService();
  const chat = await startProviderService('Scene 1: A potter\n2) A kiln');
  for (const service of [media, chat]) service.pointAt(data);
  const dialogAnswers = (...paths: string[]) => writeFileSync(join(folder, 'answer'), paths.join('\n'));
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\ncat '${folder}/answer'\n`, { mode: 0o755 });
  const env = { ...media.env, LANGUAGE: 'en', VARNOLT_OWNER: '1', PATH: `${folder}:${process.env.PATH}` };
  const start = () =>
    startWorkspace({
      home: join(folder, 'home'),
      data,
      env,
      switches: ['--use-fake-device-for-media-stream'],
    });
  let workspace = await start();
  onTestFinished(async () => {
    await workspace.stop();
    for (const service of [media, chat]) service.close();
  });
  const { page } = workspace;
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(error.stack ?? error.message));
  const { press, row, tab, tile, unfold, undo, pick, slide, lane, ...hands } = panelHands(page);
  dialogAnswers(project);
  await addProject(page);
  await page.evaluate(
    ([wavespeed = '', deepseek = '']) =>
      Promise.all(
        Object.entries({ wavespeed, deepseek }).map(([name, key]) =>
          window.sundrel.saveProviderKey(name, key),
        ),
      ),
    [DOUBLE_KEY, CHAT_KEY],
  );
  for (const step of ['.proj', '.media-head-btn', '[data-section="video"]'])
    await page.locator(step).first().click();
  await page.getByText('No clips yet').waitFor();
  const studio = readdirSync(join(project, 'Студия')).find((name) => !LIBRARY.includes(name)) ?? '';
  const own = join(project, 'Студия', studio, 'Медиа/Видео');
  const saved = (): Cut => JSON.parse(readFileSync(join(own, 'Шкала/montage.json'), 'utf8'));
  const videos = () =>
    readdirSync(join(project, LIBRARY)).filter((name) => name.endsWith('.mp4') && !name.startsWith('.'));

  // Three own clips come in, and go onto the timeline by dragging and by their button.
  const colours = { grey: '0x808080', red: '0xc03030', blue: '0x3030c0', green: '0x20c040' };
  const [grey = '', ...chosen] = Object.entries(colours).map(([name, colour]) =>
    makeMedia(join(folder, `${name}.mp4`), {
      picture: `color=${colour}:s=320x180`,
      sound: 'sine=440',
      seconds: 3,
    }),
  );
  dialogAnswers(...chosen);
  await press('Own video');
  await hearToast(page, 'Videos added: 3');
  await dropFiles(page, await hands.middleOf(page.locator('.media-main')), grey);
  await expect.poll(() => page.locator('.thumb img').count()).toBe(4);
  await tile('grey').hover();
  await tile('grey').locator('[data-act="trash"]').click();
  await expect.poll(() => tile().count()).toBe(3);
  // The format's button stands over the chat, which covers nothing of its menu.
  await press('AI');
  await press('1080p · 30');
  await workspace.shot('video-formats');
  const [sheet, menu] = await page
    .locator('.plan-sheet, .vid-formats')
    .evaluateAll((boxes) => boxes.map((box) => box.getBoundingClientRect().right));
  expect(menu).toBeLessThan(sheet ?? 0);
  await hands.choose('16:9 · 1080p · 30');
  await press('Properties');
  await hands.drop(tile('red'), 'v', 0);
  await tile('blue').hover();
  await tile('blue').locator('[data-act="add"]').dblclick();
  expect(await lane('v')).toBe('0-3 3-6');
  await tile('blue').locator('[data-act="trash"]').click();
  await hearToast(page, 'The film uses this file');
  await tab('project');
  await pick(row('proj.res'), '720p');
  await page.locator('.vid-format', { hasText: '720p · 30' }).waitFor();

  // A slider shows on the frame while it is dragged, and the drag is one undo. A locked lane refuses it.
  const zoom = () => page.getByRole('slider', { name: 'Zoom', exact: true }).last().inputValue();
  const transforms = () =>
    page.locator('.vid-frame video').evaluateAll((all) => all.map(({ style }) => style.transform).join());
  await hands.click('ruler', 1);
  await hands.click('v', 1);
  await slide('Zoom', 0, 1, () => expect.poll(transforms).toContain('scale(4'));
  expect(await zoom()).toBe('400');
  await undo();
  expect(await zoom()).toBe('100');
  // A clip that lies on its side stands upright, though no pixel of the slider is exactly 90°.
  await slide('Rotation', 0.5, 0.74, () => expect.poll(transforms).toContain('rotate(90deg)'));
  await undo();
  const [separate] = await Promise.all([
    page.context().waitForEvent('page'),
    page.locator('.plan-detach').click(),
  ]);
  const rotation = separate.getByRole('slider', { name: 'Rotation', exact: true });
  // A window that is just opening may still move the slider under the hand: then the drag is taken back and done again.
  await expect
    .poll(async () => {
      if ((await rotation.inputValue()) !== '0') await separate.keyboard.press('Control+z');
      await panelHands(separate).slide('Rotation', 0.5, 0.74);
      return rotation.inputValue();
    })
    .toBe('90');
  await separate.keyboard.press('Control+z');
  await expect.poll(() => rotation.inputValue()).toBe('0');
  // The page goes with the click, which the driver may take for a failure.
  await separate
    .locator('.plan-detach')
    .click()
    .catch(() => undefined);
  await hands.headButton('v', 'lock').click();
  await slide('Zoom', 0, 1);
  await hearToast(page, 'locked');
  expect(await zoom()).toBe('100');
  await hands.headButton('v', 'lock').click();
  await hands.click('v', 1);
  await row('fx.trim').locator('input').last().fill('2');
  await page.keyboard.press('Enter');
  await expect.poll(() => lane('v')).toBe('0-2 2-5');
  await tab('trans');
  await press('Wipe left');
  expect(await lane('v')).toBe('0-2 1.5-4.5');

  // Without a selection the Properties follow the playhead.
  await hands.click('a1', 4);
  await hands.click('ruler', 1);
  await page.keyboard.press('Shift+ArrowRight');
  await page.keyboard.press('Shift+ArrowRight');
  await page.locator('.vid-props', { hasText: 'Clip “blue”' }).waitFor();
  await hands.click('ruler', 1);

  // "Layer" leads to the choice of a picture for the corner, however far down it stands.
  await hands.button('layer').click();
  await workspace.shot('video-layer');
  await hands.choose('red');
  await expect.poll(() => saved().clips[0]?.fx.pip?.corner).toBe('tr');
  await undo();

  // The eyedropper takes the colour of the frame.
  await hands.click('v', 0.5);
  await unfold('Chroma key');
  await row('gr.keyOn').locator('.switch').click();
  await press('Eyedropper');
  await page.locator('.vid-frame').click();
  await expect.poll(() => row('gr.keyColor').locator('input').inputValue()).toMatch(/^#[bc].[23].[23].$/);
  await workspace.shot('video-properties');
  await undo();
  await undo();

  // With nothing to add yet, the press leads to the field, and no letter cuts the film.
  await tab('text');
  await press('Add the caption');
  await page.keyboard.type('First goal');
  await expect.poll(() => page.locator('.vid-pane textarea').inputValue()).toBe('First goal');

  // A number that is typed just before a slow press neither swallows the press nor is lost.
  await page.locator('.vid-pane textarea').fill(CAPTION);
  await page.locator('.bin-size input').last().fill('');
  await page.keyboard.type('5,5');
  await page.getByRole('button', { name: 'Add the caption' }).dblclick({ delay: 150 });
  await page.locator('.vid-pane textarea').pressSequentially('typed');
  await workspace.shot('video-text');
  await press('Done');
  await undo();
  await expect.poll(() => saved().texts.map(({ text, size }) => [text, size])).toEqual([[CAPTION, 5.5]]);

  // A film of three scenes: one price card, three clips, one undo.
  await tab('create');
  await page.locator('.vid-pane textarea').fill('A pottery, ');
  await press('Drone');
  await pick(page.locator('[data-block="more"]'), /^20 s/);
  await press('Create 3 scenes · $1.20');
  await page.locator('.job.asks', { hasText: '$1.20' }).waitFor();
  await workspace.shot('video-price');
  expect(media.submits).toEqual([]);
  const making = media.hold('poll');
  await page.locator('.job .primary').dblclick();
  await making.reached;
  await tab('media');
  await workspace.shot('video-running');
  making.release();
  await expect
    .poll(async () => (await hands.spans('v')).length && saved().clips.length, { timeout: 240_000 })
    .toBe(5);
  expect(media.bill.map(({ body }) => body.prompt)).toEqual([
    'A potter',
    'A kiln',
    'A pottery, aerial drone shot (scene 3 of 3)',
  ]);
  await undo();
  expect([await lane('v'), videos().length]).toEqual(['0-2 1.5-4.5', 6]);

  // An agent's edit shows without a press; what costs money waits on a card.
  const agentWrites = (name: string, job: object) => {
    mkdirSync(join(own, 'Задания'), { recursive: true });
    writeFileSync(join(own, 'Задания', name), JSON.stringify(job));
    return () => JSON.parse(readFileSync(join(own, 'Задания', name), 'utf8')).status;
  };
  const edit = agentWrites('edit.json', { kind: 'timeline', ops: [{ op: 'trim', clip: 2, to: 2 }] });
  await expect.poll(() => lane('v')).toBe('0-2 1.5-3.5');
  await expect.poll(edit).toBe('applied');
  const orderOf = (name: string) =>
    agentWrites(`${name}.json`, {
      kind: 'video',
      model: 'veo-fast',
      prompt: `Steam over a ${name}`,
      duration: 4,
    });
  const [cup, bowl] = [orderOf('cup'), orderOf('bowl')];
  const cardOf = (name: string) => page.locator('.job.asks', { hasText: name }).locator('.primary');
  const arriving = media.hold('poll');
  await cardOf('cup').click();
  await arriving.reached;
  // A card is heard that is pressed just as the clip of another one arrives.
  await cardOf('bowl').hover();
  await page.mouse.down();
  arriving.release();
  await expect.poll(cup).toBe('done');
  // The window hears of the clip before it gets this answer.
  await page.evaluate(() => window.sundrel.videoCamAccess());
  await page.mouse.up();
  await expect.poll(bowl).toBe('done');
  await tile().nth(7).waitFor();

  // The camera's recording joins the film however soon it is stopped, also with a headset that sleeps, and subtitles are
  // laid under their clip.
  for (const microphone of ['awake', 'asleep']) {
    if (microphone === 'asleep') await page.evaluate(sleepingMicrophone);
    await hands.click('ruler', 3.6);
    await hands.button('rec').click();
    await hands.choose(/^Camera/);
    await page.locator('.vid-shoot-label').waitFor();
    await hands.button('rec').click();
    // If it doesn't come, the window has said why.
    const takeOrWords = async () => saved().clips.length === 3 || (await page.evaluate(() => window.toasts));
    await expect.poll(takeOrWords, { timeout: 240_000 }).toBe(true);
    await undo();
    await expect.poll(() => saved().clips.length).toBe(2);
  }
  await tile('red').click();
  await press('More', '.vid-info');
  await hands.choose('Subtitles');
  await page.locator('.vid-edit .primary:enabled').waitFor();
  await workspace.shot('video-edit');
  await page.locator('.vid-edit .primary').click();
  await hearToast(page, 'Captions added: 1');
  await page.locator('.media-export').click();
  await page
    .locator('.prop', { hasText: /^Subtitles/ })
    .locator('.select')
    .click();
  await hands.choose('Burnt into the frame');
  await press(/^As the source/);
  await page.locator('.export-foot .primary').click();
  await page.locator('.media-export.is-done').waitFor();
  await page.keyboard.press('Escape');
  const exported = join(project, 'Студия', studio, 'Экспорт');
  const burnt = framesOf(join(exported, readdirSync(exported)[0] ?? ''));
  expect([burnt[10], burnt.at(-1)].map((frame) => frame?.boxOf(isWhite).right !== 0)).toEqual([true, false]);

  // The built film has the caption where the monitor shows it.
  await press('Back to the film');
  await hands.drag('ruler', 0.5, 3);
  const shown = await monitorFrame(page, join(folder, 'monitor.png'));
  await workspace.shot('video-monitor');
  await page.locator('.media-export').click();
  await press('Film, 0:04');
  await press(/^As the source.*1280/);
  await page.locator('.export-foot .primary').click();
  await hearToast(page, 'Saved: Film');
  await page.keyboard.press('Escape');
  const before = videos();
  await hands.button('build').click();
  await page.locator('.vid-info-head', { hasText: 'film · 0:04' }).waitFor({ timeout: 240_000 });
  await tile().first().locator('img').waitFor();
  await workspace.shot('video-film');
  const film = join(project, LIBRARY, videos().find((name) => !before.includes(name)) ?? '');
  const [built] = framesOf(film, 'select=eq(n\\,90)');
  for (const side of ['left', 'top', 'right', 'bottom'] as const)
    expect(Math.abs(shown.boxOf(isWhite)[side] - (built?.boxOf(isWhite)[side] ?? 0))).toBeLessThan(0.01);

  // Neither Stop nor a crash in a render leaves a video, and the montage comes back from its file alone.
  const complete = videos();
  await press('720p · 30');
  await hands.choose('Wide 4K');
  await expect.poll(() => saved().res).toBe('4K');
  // In a small window, from the edits of a clip, the run is seen all the same.
  const size = page.viewportSize() ?? { width: 1440, height: 900 };
  await page.setViewportSize({ width: 1024, height: 700 });
  await tile().first().click();
  await page.locator('.vid-info button').last().scrollIntoViewIfNeeded();
  await hands.button('build').click();
  await page.waitForFunction(() => {
    const [run, pane] = ['.vid-run', '.media-main'].map((each) =>
      document.querySelector(each)?.getBoundingClientRect(),
    );
    return run && pane && run.top >= pane.top && run.bottom <= pane.bottom;
  });
  await press('Stop', '.vid-run');
  await page.setViewportSize(size);
  await page.locator('.vid-run').waitFor({ state: 'detached' });
  await hands.button('build').click();
  await page.locator('.vid-run', { hasText: '%' }).waitFor({ timeout: 240_000 });
  await workspace.kill9();
  expect(errors).toEqual([]);
  workspace = await start();
  const again = panelHands(workspace.page);
  await workspace.page.evaluate(() => localStorage.removeItem('vnt.videoPrefs'));
  for (const step of ['.chat-row', '.media-head-btn', '[data-section="video"]'])
    await workspace.page.locator(step).first().click();
  await expect.poll(() => again.lane('v')).toBe('0-2 1.5-3.5');
  expect([videos(), await again.tile().count()]).toEqual([complete, complete.length]);
});
