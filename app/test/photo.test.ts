// Pictures are ordered, priced, painted over and exported in the real window, against the providers' double.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { JOB_EXAMPLES } from '../src/renderer/media/job-examples.ts';
import { TIMELINE_JOB_EXAMPLE } from '../src/shared/montage/agent-rules.ts';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { framesOf, makeClip, makeMedia } from './clips.ts';
import { DOUBLE_KEY, startMediaService } from './doubles/media-service.ts';
import { toolScript } from './doubles/tool-script.ts';
import { tempFolder } from './temp-folder.ts';
import { hearToast } from './toasts.ts';

/**
 * The job that the agent will put into a file later on. Its three pictures join the two that are
 * there by then, which makes the five tiles expected after it. The tags in `why` are there to be
 * shown as plain characters.
 */
const JOB = {
  model: 'nano-banana-pro',
  cheaper: 'seedream',
  why: 'Sharp <b>letters</b>',
  prompt: 'A poster for the fair',
  count: 3,
};

// One long story in one project: later steps build on the pictures, answers and settings of
// earlier ones, so moving a step changes the counts after it. Finished tiles go from 2 to 5 to 6,
// and answers from 1 to 2.
test.runIf(AGENTS.includes('claude'))(
  'a picture is paid for only after its price was seen, is changed just where it was painted, and is exported',
  async () => {
    const media = await startMediaService();
    // Registered at once, so that the double is closed even when a later step fails.
    onTestFinished(() => media.close());
    const env = { ...media.env, VARNOLT_OWNER: '1' };
    const { workspace, service, setMode, tool, at, data } = await agentAtWork(
      'claude',
      { 'README.md': '# Pottery\n' },
      env,
    );
    // The data folder is known only after the workspace has started, while the double's
    // environment was needed to start it. Hence the double is told of the folder here.
    media.pointAt(data);
    const { page } = workspace;
    const errors: string[] = [];
    // Uncaught errors of this page are gathered through both reloads and compared with an empty
    // list after the brush has been tried.
    page.on('pageerror', (error) => errors.push(error.message));
    await setMode('auto');
    await page.evaluate((key) => window.sundrel.saveProviderKey('wavespeed', key), DOUBLE_KEY);
    // A string must match the button's whole name, while a pattern may match its beginning, which
    // suits buttons whose label goes on with a changing value. `where` lets the same helper work
    // in the separate window.
    const press = (name: string | RegExp, where: Page = page) =>
      where.locator('.plan-window').getByRole('button', { name, exact: true }).click();
    const choose = (name: string, where: Page = page) =>
      where.locator('.media-menu .menu-row', { hasText: name }).click();
    // Tiles still being drawn are left out, so the number grows only when a picture is there.
    const tiles = (where: Page = page) => where.locator('.photo-tile:not(.is-pending)').count();
    const chatField = page.locator('.composer-row:not(.composer-ghost) .input');
    // `nth` is the number of answers in the whole column, not of this message alone: the first
    // call passes 1 and the second 2. The long limit leaves a real agent program time for its
    // turn.
    const say = async (text: string, nth: number) => {
      await chatField.fill(text);
      await chatField.press('Enter');
      await expect
        .poll(() => page.locator('.agent-col .answer-foot').count(), { timeout: 240_000 })
        .toBe(nth);
    };

    await page.locator('.media-head-btn').click();
    // The keyboard types into whatever has the focus, so the field must have it before the first
    // letter.
    await page.locator('.photo-start textarea:focus').waitFor();
    await page.keyboard.type('A vase on an oak table');
    await press(/^Model/);
    await workspace.shot('photo-models');
    await choose('Nano Banana Pro');
    await press(/^Variants/);
    await choose('3');
    await page.locator('.photo-price', { hasText: '≈ $0.42 for 3' }).waitFor();
    await press('Create');
    await page.locator('.job.asks', { hasText: '$0.42' }).waitFor();
    await workspace.shot('photo-price');
    // The price has been shown and the question asked, yet no order has reached the service.
    expect(media.submits).toEqual([]);
    // One outcome for each of the three pictures. The middle one yields no picture, which is why 2
    // of 3 are ready further down.
    media.script('wavespeed', 'ok', 'content', 'ok');
    // The hold is set before the order, or the pictures could be finished before the Stop button
    // is tried.
    const drawing = media.hold('poll');
    // A double click must still order once: three submits are counted below, not six.
    await page.locator('.job .primary').dblclick();
    await drawing.reached;
    // The question stands for four seconds only: on a busy machine the driver would look too late.
    const asked = await page
      .locator('.plan-window')
      .getByRole('button', { name: 'Stop', exact: true })
      .evaluate((stop: HTMLElement) => {
        // Click and reading happen in one call inside the page, so the label is read before the
        // question can time out.
        stop.click();
        return stop.textContent;
      });
    // The first press only asks. The run goes on, as the two pictures that arrive later show.
    expect(asked).toContain('Already paid for');
    await workspace.shot('photo-running');
    // Loaded anew, as for another language, the page still waits for the pictures: nobody orders them twice.
    await workspace.reload();
    await page.locator('.media-head-btn').click();
    await page.locator('.photo-run').waitFor();
    // Released only when the page loaded anew shows the run, so it is this page that has to notice
    // the finished pictures.
    drawing.release();
    await hearToast(page, '2 of 3 are ready.');
    await expect.poll(tiles).toBe(2);
    // The order that gave no picture counts as well. Neither the double click nor the reload has
    // added a fourth.
    expect(media.submits).toHaveLength(3);
    await page.locator('.photo-tile img').nth(1).waitFor();
    await workspace.shot('photo-made');

    // The agent's job arrives while a request is being typed.
    await press('Face');
    await choose('Lips');
    await page.keyboard.type('A darker red');
    // A part without a box counts as lying at the top with no height, so the comparison below
    // works on numbers, and the poll looks again until the layout has settled.
    const edgeOf = async (part: string) => (await page.locator(part).boundingBox()) ?? { y: 0, height: 0 };
    await expect
      .poll(async () => {
        const [picture, request] = await Promise.all(['.photo-img', '.photo-ask'].map(edgeOf));
        // The picture has to end above the request field. With a top of 100 and a height of 300 it
        // ends at 400, so the field must start below 400.
        return picture && request && picture.y + picture.height < request.y;
      })
      .toBe(true);
    const jobs = 'Студия/Claude/Медиа/Задания';
    // The three calls become six, since each is followed by a copy of itself. The copies also
    // carry the closing words that name the job file.
    await say(
      `A poster, please\n${toolScript(
        // As the rules say: what is held for a look at its folder is asked for again.
        ...[
          tool('file_mkdir', { path: at('Студия/Claude/Медиа') }),
          tool('file_mkdir', { path: at(jobs) }),
          tool('file_create', { path: at(`${jobs}/fair-poster.json`), content: JSON.stringify(JOB) }),
        ].flatMap((call) => [call, { ...call, thenSay: 'See fair-poster.json.' }]),
      )}`,
      1,
    );
    expect(JSON.stringify(service.requests.at(-1))).toContain(`Photo jobs go into \`${at(jobs)}\``);
    // The text is matched with its tags, so the card is found only if it shows them as characters
    // instead of making the letters bold.
    await page.locator('.job', { hasText: JOB.why }).waitFor();
    // The job's card has come in without touching the half-written request, and the focus has
    // stayed in the chat.
    expect(await page.locator('.photo-ask input').inputValue()).toBe('A darker red');
    expect(await chatField.evaluate((field) => field.matches(':focus'))).toBe(true);
    await workspace.shot('photo-job');
    // The swap works both ways: once the cheaper model is taken, the first one is offered as the
    // better choice.
    await press(/^Cheaper: Seedream/);
    await page.locator('.job-alts', { hasText: 'Better: Nano Banana Pro' }).waitFor();
    await page.locator('.job .primary').click();
    await expect.poll(tiles).toBe(5);
    // The run has to be gone before the bill and the job file are read, as both are looked at just
    // once.
    await page.locator('.photo-run').waitFor({ state: 'detached' });
    expect(media.bill.at(-1)?.model).toContain('seedream');
    // The agent wrote the file without a status, so this one was added to the file when the job
    // was carried out.
    expect(JSON.parse(readFileSync(at(`${jobs}/fair-poster.json`), 'utf8')).status).toBe('done');
    // The event is sent by hand before the next message, whose request is then expected to speak
    // of changed prices.
    await page.evaluate(() => window.dispatchEvent(new Event('media-markup')));
    await say('Thank you', 2);
    // In the JSON text line breaks are written as escapes, so `.*` can reach across the whole
    // request. The order counts too: the job's state, the sum paid, then the prices.
    expect(JSON.stringify(service.requests.at(-1))).toMatch(
      /fair-poster\.json — done: .*the user paid \$0\.27.*Media prices changed.*seedream/,
    );

    // Both settings are stored before the reload so that the page starts with them. The zoom of
    // 1.25 also matters for the width of the brush stroke below.
    await page.evaluate(() => {
      localStorage.setItem('look:theme', 'light');
      localStorage.setItem('look:zoom', '1.25');
    });
    await workspace.reload();
    await page.locator('.chat-row').first().click();
    await page.locator('.media-head-btn').click();
    await page.locator('.photo-view.is-placed').waitFor();
    await page.locator('.media-export').click();
    await press(/^Widescreen/);
    await press('4K');
    // At 21 to 9 a width of 4096 gives a height of about 1755.4, and the even number 1756 is
    // expected.
    expect(await page.locator('.export-summary').textContent()).toContain('4096×1756');
    await workspace.shot('photo-export');
    await press('720p');
    await page.locator('.export-foot .primary').click();
    await page.locator('.media-export.is-done').waitFor();
    const exported = at('Студия/Claude/Экспорт');
    const [frame] = framesOf(join(exported, readdirSync(exported)[0] ?? ''));
    // Measured on the exported file itself, not on the summary: 720 × 21 / 9 = 1680.
    expect([frame?.width, frame?.height]).toEqual([1680, 720]);

    // Waiting for the new page begins before the click, otherwise the page could open unnoticed.
    const [separate] = await Promise.all([
      page.context().waitForEvent('page'),
      page.locator('.plan-detach').click(),
    ]);
    // The button may carry the word Model or the name of the chosen model. The `^` binds only the
    // first of the two.
    await press(/^Model|Nano Banana Pro/, separate);
    await choose('Seedream 5 Pro', separate);
    const picture = separate.locator('.photo-img');
    // The wheel turns wherever the mouse is, so it is moved over the picture first.
    await picture.hover();
    await separate.keyboard.down('Control');
    await separate.mouse.wheel(0, -600);
    await separate.keyboard.up('Control');
    await separate.locator('.photo-pct', { hasText: '400%' }).waitFor();
    await separate.screenshot({ path: '.shots/photo-zoomed.png' });
    await press('Brush', separate);
    await separate.keyboard.type('A blue flower');
    // With nothing painted, Enter brings a hint. The words stay in the field and are sent by the
    // second Enter, after the stroke.
    await Promise.all([
      separate.locator('.toast', { hasText: 'Paint over a place' }).waitFor(),
      separate.keyboard.press('Enter'),
    ]);
    // Measured after zooming, because the places on the mask are worked out from the enlarged
    // picture. That can be larger than the view, so the stroke starts from the view's corner,
    // where it can be seen.
    const whole = await picture.boundingBox();
    const canvas = await separate.locator('.photo-view').boundingBox();
    if (!whole || !canvas) throw new Error('No picture in sight');
    const [x, y] = [canvas.x + 150, canvas.y + 100];
    await separate.mouse.move(x, y);
    await separate.mouse.down();
    // The move is sent in four steps, so the brush gets points along its way and not just the two
    // ends.
    await separate.mouse.move(x + 200, y, { steps: 4 });
    await separate.mouse.up();
    await separate.screenshot({ path: '.shots/photo-brush.png' });
    await separate.keyboard.press('Enter');
    await expect.poll(() => tiles(separate)).toBe(6);
    expect(media.bill.at(-1)?.body.prompt).toContain('Edit only the area painted in red: A blue flower');
    const mask = join(tempFolder(), 'mask.jpg');
    // The request may hold one image or a list, and both become a list here. The last image is the
    // painted one.
    const sent = [media.bill.at(-1)?.body.images].flat().map(String).at(-1) ?? '';
    // The image is either a file that the double holds or data written into the request. For the
    // latter, everything up to the comma is cut off before decoding.
    writeFileSync(mask, media.fileAt(sent) ?? Buffer.from(sent.replace(/.*,/, ''), 'base64'));
    const [painted] = framesOf(mask);
    // Takes a distance from the stroke's start in screen pixels and turns it into a share of the
    // picture. With the picture's left edge at -300, its width 1500 and `x` at 450, a `dx` of 100
    // gives 850 / 1500, about 0.57.
    const isRedAt = ([dx = 0, dy = 0]: number[]) => {
      const [r = 0, g = 0, b = 0] =
        painted?.at((x + dx - whole.x) / whole.width, (y + dy - whole.y) / whole.height) ?? [];
      // JPEG shifts colours a little, so anything near the brush's red will do. Black, which
      // stands in where no colour is read, is about 259 away and does not count.
      return Math.hypot(r - 255, g - 32, b - 32) < 60;
    };
    // The stroke is 28 pixels wide, and the text size makes that 35.
    const places = [
      [0, 0],
      [100, 0],
      [200, 0],
      [-32, 0],
      [232, 0],
      [100, -32],
      [100, 32],
    ];
    // Half of 35 is 17.5, so the start, middle and end are red, while points 32 pixels off the
    // stroke or beyond its ends are not.
    expect(places.map(isRedAt)).toEqual([true, true, true, false, false, false, false]);
    expect(errors).toEqual([]);

    // Every example of the agents' rules is a job that the services take as it is written.
    const [library, studio] = [at('Студия/Медиатека проекта/Медиа'), at('Студия/Examples')];
    makeMedia(join(library, 'vase.png'), { picture: 'color=teal:s=64x64' });
    makeMedia(join(library, 'Звук/warm-clay.mp3'), { sound: 'sine=440', seconds: 30 });
    makeClip(join(library, 'Видео/steam.mp4'));
    // The timeline example is given its section here. `as const` keeps that word a literal type,
    // so it can pick the folder below.
    const examples = [...JOB_EXAMPLES, { section: 'video', job: TIMELINE_JOB_EXAMPLE } as const];
    for (const [n, { section, job }] of examples.entries()) {
      const folder = join(studio, 'Медиа', { photo: '', sound: 'Звук', video: 'Видео' }[section], 'Задания');
      mkdirSync(folder, { recursive: true });
      // The number runs through the whole list, so a name is unique across the three folders and
      // leads back to its example.
      writeFileSync(join(folder, `${n}.json`), JSON.stringify(job));
    }
    // The function runs inside the page and sees nothing of this file, so the folder is handed
    // over as an argument.
    const cards = await page.evaluate(async (dir) => {
      const { mediaList, soundList, videoList } = window.sundrel;
      const listings = await Promise.all([mediaList(dir), soundList(dir), videoList(dir)]);
      // A listing that failed adds no cards, and the check of its examples below then fails.
      return listings.flatMap((listing): { name: string }[] => (listing.ok ? [...listing.jobs] : []));
    }, studio);
    for (const [n, { job }] of examples.entries()) {
      // These three fields are set aside, and the rest of the job must come back as it was
      // written.
      const { why: _why, cheaper: _cheaper, version: _version, ...fields } = job as Record<string, unknown>;
      expect(cards.find(({ name }) => name === `${n}.json`)).toMatchObject({ error: '', job: fields });
    }
  },
);
