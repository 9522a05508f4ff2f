// A person and the real Claude program work on houses in one studio: plan, 3D, facades, estimate and paper.
import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { through } from '../src/shared/house/drawings/figure.ts';
import { archSerialize } from '../src/shared/house/file.ts';
import { archArea, archLen, times } from '../src/shared/house/geometry.ts';
import type { Pt } from '../src/shared/house/model.ts';
import { arch3dFirstView } from '../src/shared/house/scene/camera.ts';
import { busyLevel, hostileText, houseOf } from '../src/shared/house/testing/houses.ts';
import { newChatInProject } from './add-project.ts';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { SAMPLE_HOUSE } from './doubles/sample-house.ts';
import { type ScriptedCall, toolScript } from './doubles/tool-script.ts';
import { type HouseSheet, houseSheet, readPdf } from './house-sheet.ts';
import { tempFolder } from './temp-folder.ts';
import { hearToast } from './toasts.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

/**
 * Leaves out the ghost row of the composer, so that text goes only into the input that a person
 * can type in.
 */
const INPUT = '.composer-row:not(.composer-ghost) .input';
/**
 * Plan stands last on purpose: the loop over these tabs ends there, and the steps after it wait
 * for room names and click on the plan.
 */
const TABS = ['3D', 'Elevations', 'Room walls', 'Construction', 'Estimate', 'Plan'];

/**
 * Sets the page's zoom and the style property that carries the same factor, so the two never
 * disagree. Whoever raises it sets it back to 1, because later steps count on an unzoomed window.
 */
const setZoom = (page: Page, zoom: number) =>
  page.evaluate((factor) => {
    document.body.style.zoom = factor;
    document.documentElement.style.setProperty('--app-zoom', factor);
  }, String(zoom));

/**
 * Works through the plan's tools on the starter house and then takes everything back. Each change
 * to the file has to go through `step`, which notes the text after it: the undo loop at the end
 * expects one key press for each noted text, so an edit made outside `step` would put it out of
 * line.
 */
async function editThePlan(house: HouseSheet, { page, shot }: Workspace): Promise<void> {
  const texts = [house.text()];
  const step = async (act: () => Promise<unknown>) => {
    const edited = await house.edit(act);
    texts.push(house.text());
    return edited;
  };
  // Measured before the first edit, since the undo button appears with that edit and must not take
  // width from the tools.
  const widthOfTools = () => page.locator('.studio-tools').evaluate(({ clientWidth }) => clientWidth);
  const width = await widthOfTools();
  const dragged = await step(() => house.dragOnPlan([15_000, 8000], [16_000, 8000]));
  await page.locator('.studio-undo-btn').waitFor();
  expect(await widthOfTools()).toBe(width);
  // Rooms are measured between wall faces. The two small rooms of 3740 and the 120 of the
  // partition between them make up the 7600 of the large one.
  expect(dragged.levels[0].rooms.map(({ pts }) => archArea(pts))).toEqual([
    5700 * 7600,
    4700 * 3740,
    4700 * 3740,
  ]);
  // The same drag under zoom: pointer positions and plan points must still agree. "Whole house"
  // fits the drawing again after each change of zoom, so that the points to be dragged lie in the
  // window.
  await setZoom(page, 1.25);
  await house.press('Whole house');
  const back = await step(() => house.dragOnPlan([16_000, 8000], [14_500, 8000]));
  // The partition that ends on the dragged wall goes along with it, to x = 14 500.
  expect(back.levels[0].walls[5]?.b).toEqual([14_500, 10_000]);
  await setZoom(page, 1);
  await house.press('Whole house');

  await house.click([6000, 6000]);
  // A decimal comma counts as a point: 10,5 m becomes 10 500 mm. The opposite wall grows as well,
  // and the partition that starts at x = 11 000 now reaches 15 500, hence its 4500.
  const stretched = await step(() => house.type(house.field('Length'), '10,5'));
  expect(stretched.levels[0].walls.map(archLen)).toEqual([10_500, 8000, 10_500, 8000, 8000, 4500]);
  // Holds the element itself and not a locator: if moving over the plan drew the field anew, a
  // locator would find the new one and hide the lost focus.
  const thickness = await house.field('Thickness').elementHandle();
  await page.mouse.move(...(await house.onPlan([9000, 9000])));
  expect(await thickness?.evaluate((input) => input === document.activeElement)).toBe(true);
  // Not a `step`, because a thickness of 9000 is not taken: the field shows 400 again. An edit
  // written here would break the count of undos below.
  await house.type(house.field('Thickness'), '9000');
  expect(await house.field('Thickness').inputValue()).toBe('400');

  await house.press('Partition');
  // The first click only sets the start and writes nothing, so it stays outside `step`; the second
  // one makes the wall.
  await house.click([5000, 11_000]);
  await step(() => house.click([8000, 11_000]));
  await page.mouse.move(...(await house.onPlan([8000, 12_500])));
  await shot('house-drawing');
  // The tool goes on from the last point, and a double click both places the final wall and ends
  // the chain. No draft may be left after it.
  const walled = await step(async () => page.mouse.dblclick(...(await house.onPlan([8000, 12_500]))));
  expect(walled.levels[0].walls.slice(6)).toMatchObject([
    { a: [5000, 11_000], b: [8000, 11_000], t: 120 },
    { b: [8000, 12_500] },
  ]);
  expect(await house.sheet.locator('.fp-draft').count()).toBe(0);

  await house.stage('Rooms');
  await house.press('Room');
  const outline = through(6000, 7000, 10_000, 7000, 10_000, 9000, 9000, 9000, 9000, 10_500, 6000, 10_500);
  // One edit for seven clicks: the file changes only once the first corner is clicked again and
  // closes the outline. The saved room has the six corners, without the repeated one.
  const roomed = await step(async () => {
    for (const corner of [...outline, outline[0] as Pt]) await house.click(corner);
  });
  expect(roomed.levels[0].rooms[3]).toEqual({ id: 'r4', name: 'Room 4', pts: outline });

  await house.stage('Stairs');
  await house.press('Straight stair');
  // The house has no floor above yet, so the stair is refused with a message and nothing is
  // written. A floor is added next, and the view goes back to Floor 1 before the second try.
  await house.click([8000, 13_000]);
  await hearToast(page, 'The stair has nowhere to lead');
  await step(() => house.press('Floor'));
  await house.press('Floor 1');
  expect((await step(() => house.click([8000, 13_000]))).levels[0].stairs).toMatchObject([{ l: 4760 }]);
  // 18 risers of 167 mm climb 3006 mm, which is a storey of 3 m with the riser rounded.
  await house.sheet.getByText('18 risers of 167 mm').waitFor();
  await house.stage('Furniture');
  await house.press('Sofa');
  await step(() => house.click([13_000, 8000]));
  // Puts the sofa tool away, so that the next press takes hold of the sofa that is there.
  await page.keyboard.press('Escape');
  // The sofa is grabbed 100 mm off its centre and keeps that offset: a move by 500 and -1000 takes
  // the centre from (13 000, 8000) to (13 500, 7000).
  expect((await step(() => house.dragOnPlan([13_000, 8100], [13_500, 7100]))).levels[0].items).toMatchObject([
    { x: 13_500, y: 7000 },
  ]);
  expect((await step(() => page.keyboard.press('Delete'))).levels[0].items).toEqual([]);

  // The newest text is the present state and is skipped. Each undo must bring back the one before
  // it to the letter, down to the text from before the first edit.
  for (const before of texts.toReversed().slice(1)) {
    await page.keyboard.press('ControlOrMeta+z');
    await expect.poll(house.text).toBe(before);
  }
}

/**
 * Expects the starter house as the undos left it, and leaves it with its own layout and six walls.
 * Only the septic tank has a new place.
 */
async function lookAround(house: HouseSheet, { page, shot }: Workspace): Promise<void> {
  const count = (selector: string) => house.sheet.locator(selector).count();
  await house.press('Tape measure');
  // From 5200 to 14 800 is 9600 mm, shown in metres because that unit was chosen for the sheet.
  await house.dragOnPlan([5200, 13_000], [14_800, 13_000]);
  expect(await house.sheet.locator('.fp-measure').textContent()).toBe('9.60 m');
  await page.keyboard.press('Escape');
  await house.stage('Sewer');
  await house.press('Zoom out');
  await house.press('Zoom out');
  await house.press('Zoom out');
  // A change of stage clears the tape, and the tank starts out in a place that is not marked as
  // bad.
  expect([await count('.fp-measure'), await count('.place.is-bad')]).toEqual([0, 0]);
  // Brings the tank 2.6 m nearer to the house, which is enough for the mark counted below.
  expect((await house.edit(() => house.dragOnPlan([12_500, 19_600], [12_500, 17_000]))).site.septic).toEqual([
    12_500, 17_000,
  ]);
  expect(await count('.place.is-bad')).toBe(1);
  await house.press('Plan settings');
  await house.sheet.locator('.arch-paper').click();
  await shot('house-dark');
  await house.sheet.locator('.arch-paper').click();
  await house.press('Plan settings');

  const layouts = page.locator('.arch-layouts');
  await house.edit(() => layouts.getByRole('button', { name: 'Blank layout' }).click());
  await layouts.getByRole('button', { name: 'Rename the layout' }).click();
  // Typed without a click, so the rename button has to put the focus into the name field.
  await page.keyboard.type('With a study');
  expect(await house.edit(() => page.keyboard.press('Enter'))).toMatchObject({
    layoutName: 'With a study',
    levels: [{ walls: [] }],
  });
  await house.edit(() => layouts.getByRole('button', { name: 'Remove this layout' }).click());
  expect(await count('.fp-wall')).toBe(6);

  // Without a screen a print ends as if the person had cancelled the browser's dialog.
  const sheets = page.evaluate(
    () =>
      new Promise((report) => {
        // Holds two counts of the printed leaves, one when printing begins and one after it ends:
        // ten sheets, then none.
        const seen: number[] = [];
        const look = () => seen.push(document.querySelectorAll('.arch-leaf').length);
        window.addEventListener('beforeprint', look, { once: true });
        const finish = () => {
          look();
          report(seen);
        };
        // The timeout lets the page's own handlers of the same event clear the sheets before they
        // are counted again.
        window.addEventListener('afterprint', () => setTimeout(finish), { once: true });
      }),
  );
  // Pressed only after the listeners were sent to the page, and `sheets` is awaited only
  // afterwards. Awaiting it first would wait for ever.
  await house.press('Print');
  expect(await sheets).toEqual([10, 0]);
}

/**
 * Prices one kind of door, changes the construction and asks for the rest. The chat must be hidden
 * at the end, since the caller presses "Show chat" later.
 */
async function priceIt(house: HouseSheet, { page, shot }: Workspace): Promise<void> {
  await house.tab('Estimate');
  const price = (code: string) => house.sheet.locator(`tr[data-key="${code}"] input`);
  expect(await house.sheet.locator('tr[data-key="window_pvc"]').textContent()).toContain('8.16');
  // The first drag widened the small rooms by 1000 to 4700, and undo made them 3700 again: 5.7 ×
  // 7.6 + 2 × 3.7 × 3.74 comes to 71.0 m².
  await house.sheet.getByText('Floor area 71 m²').waitFor();
  const priced = await house.edit(() => house.type(price('doorInt'), '1200,5'));
  expect(priced.prices).toEqual({ doorInt: { price: 1200.5, note: 'Typed by hand' } });
  // Two doors at 1200.5 each. The other rows have no price and add nothing.
  expect(await house.sheet.locator('tfoot').textContent()).toContain('Total: 2,401 ₽');
  // Tab has moved on to the next price, and drawing the table anew after the edit must not take
  // the focus away.
  expect(await price('w_open').evaluate((input) => input === document.activeElement)).toBe(true);
  await shot('house-estimate');

  await house.tab('Construction');
  await house.sheet.getByLabel('Wall material').selectOption({ label: 'Your own…' });
  // Choosing "Your own…" has to put the focus into a text field, as nothing is clicked before
  // typing.
  await page.keyboard.type('Straw bales');
  expect((await house.edit(() => page.keyboard.press('Enter'))).variants).toEqual({
    'build.walls.material': 'Straw bales',
  });
  // With the openings switched off the doors leave the estimate. They were the only rows with a
  // price, so the total falls to 0.
  await house.edit(() => house.sheet.locator('[data-key="openings"] .switch').click());
  await shot('house-setup');
  await house.tab('Estimate');
  expect(await house.sheet.locator('tfoot').textContent()).toContain('Total: 0 ₽');
  await house.press('Find prices with the AI');
  // The request is only written into the composer and not sent. It names the material typed above.
  expect(await page.locator(INPUT).first().inputValue()).toContain('block (Straw bales, m³); glue');
  await house.press('Hide chat');
}

/**
 * Finds things in the 3D view by computing where the camera puts them. `camera` is the test's own
 * copy of the view, so each turn or zoom of the picture needs the same change here, before the
 * next call of `at`.
 */
async function turnIt(house: HouseSheet, { page, shot }: Workspace): Promise<void> {
  const camera = arch3dFirstView(house.saved());
  const at = (x: number, y: number, z: number) => house.in3d(camera, [x, y, z]);
  // Without a graphics card every pixel costs; this leaves a quarter of them, in a canvas of the same size.
  await page.evaluate(() => Object.defineProperty(window, 'devicePixelRatio', { value: 0.5 }));
  await house.tab('3D');
  await house.drawn();
  await shot('house-3d');
  const { x, y } = await house.boxOf(house.sheet.locator('canvas'));
  await house.drag([x + 300, y + 80], [x + 250, y + 100]);
  // The drag was 50 left and 20 down: 0.008 of yaw and 0.006 of pitch for each pixel.
  Object.assign(camera, { yaw: camera.yaw + 0.4, pitch: camera.pitch + 0.12 });
  // Clicks a point of the roof, which brings up the roof's fields.
  await page.mouse.click(...(await at(10_000, 14_000, 7200)));
  expect((await house.edit(() => house.field('Roof shape').selectOption('hip'))).roof.type).toBe('hip');
  await house.edit(() => house.field('Covering').selectOption('ceramicTile'));
  await page.mouse.click(...(await at(6200, 16_000, 1600)));
  // Both ends are worked out from the same camera, so the pointer covers 500 mm along the wall
  // whatever the perspective does to it.
  const slid = await house.edit(async () =>
    house.drag(await at(6200, 16_000, 1600), await at(6700, 16_000, 1600)),
  );
  expect(slid.levels[0].openings[1]?.at).toBe(8700);
  await house.drawn();
  await shot('house-3d-hip');

  await house.press('Ground floor');
  await house.drag([x + 300, y + 80], [x + 300, y + 160]);
  // 80 pixels down at 0.006 each.
  camera.pitch += 0.48;
  await page.mouse.wheel(0, -400);
  // The wheel works by factors: 400 towards the house leaves exp(-0.6), about 0.55 of the
  // distance.
  camera.dist *= Math.exp(-0.6);
  await house.drawn();
  await page.mouse.click(...(await at(6600, 13_000, 500)));
  // Grabbed 100 mm beside its centre line, the sofa moves along x only, and its y stays 12 900.
  const moved = await house.edit(async () =>
    house.drag(await at(6600, 13_000, 500), await at(7100, 13_000, 500)),
  );
  expect(moved.levels[0].items.find(({ kind }) => kind === 'sofa')).toMatchObject({ x: 7100, y: 12_900 });
  await house.drawn();
  await shot('house-3d-inside');

  await house.tab('Elevations');
  await setZoom(page, 1.25);
  const box = await house.boxOf(house.sheet.locator('[data-ref="open:1:o2"]').first());
  const middle: Pt = [box.x + box.width / 2, box.y + box.height / 2];
  const lifted = await house.edit(() => house.drag(middle, [middle[0] + box.width, middle[1] - 100]));
  expect(lifted.levels[1]?.openings[1]?.sill).toBe(1300);
  // A precision of -2.3 allows a difference of 10^2.3 / 2, about 100 mm. The drag is measured in
  // whole windows on the screen and cannot be exact to the millimetre.
  expect(lifted.levels[1]?.openings[1]?.at).toBeCloseTo(4000, -2.3);
  await setZoom(page, 1);
}

/** One canvas goes from view to view. Each shows its own house, and no press reaches the one before. */
async function changeHouses(house: HouseSheet, page: Page): Promise<void> {
  // A rounded corner is not blended alike each time.
  await page.addStyleTag({
    content: '.arch-3d > :not(canvas) { visibility: hidden } .arch-3d { border-radius: 0 !important }',
  });
  const canvas = house.sheet.locator('canvas');
  // Waits for the position to change, so that no picture is taken of the house before.
  const show = async (n: 1 | 2) => {
    const [side, place] = n === 1 ? ['prev', '1 of 2'] : ['next', '2 of 2'];
    await page.locator(`.studio-${side}-btn`).click();
    await page.locator('.studio-pos', { hasText: place }).waitFor();
  };
  const picture = async () => {
    await house.tab('3D');
    await house.drawn();
    return canvas.screenshot();
  };
  // The studio stands on the second house when this begins, so that one is taken first.
  const second = await picture();
  const kept = await canvas.elementHandle();
  await show(1);
  await picture();
  await canvas.hover();
  // Gives the first house a view of its own. The loop below then also shows that this zoom stays
  // with it and does not reach the second.
  await page.mouse.wheel(0, -200);
  const first = await picture();
  // Without this difference the comparisons below would pass on two empty pictures, too.
  expect(first.equals(second)).toBe(false);
  // Goes by way of the plan each time, so the 3D view is left and entered anew. The pictures must
  // match byte for byte.
  for (const n of [2, 1, 2] as const) {
    await house.tab('Plan');
    await show(n);
    expect((await picture()).equals(n === 1 ? first : second)).toBe(true);
  }
  // The very canvas from the start is still in the page: it was handed on and not replaced.
  expect(await kept?.evaluate((element) => element.isConnected)).toBe(true);

  // The graphics driver takes its context away.
  await kept?.evaluate((element) =>
    (element as HTMLCanvasElement).getContext('webgl2')?.getExtension('WEBGL_lose_context')?.loseContext(),
  );
  // Leaving the view and coming back has to give the full picture again after the loss.
  await house.tab('Plan');
  expect((await picture()).equals(second)).toBe(true);
}

test.runIf(AGENTS.includes('claude'))(
  'a house is drawn, priced, turned and printed, by a person and by an agent',
  async () => {
    const tools = tempFolder();
    const pdf = join(tools, 'set.pdf');
    // Stands in for the system's file dialog: a question about saving gets the PDF's path, any
    // other the project folder beside the home folder.
    const dialog = `case "$*" in *--save*) echo '${pdf}';; *) echo "$(dirname "$HOME")/project";; esac`;
    writeFileSync(join(tools, 'zenity'), `#!/bin/sh\n${dialog}\n`, { mode: 0o755 });
    const { workspace, service, setMode, tool, read, at, home, data } = await agentAtWork(
      'claude',
      { 'README.md': '# Homes\n' },
      { PATH: `${tools}:${process.env.PATH}` },
    );
    const { page } = workspace;
    // Gathers what the page throws during the whole run. It is compared with an empty list near
    // the end, before the workspace stops.
    const errors: string[] = [];
    page.on('pageerror', (error) => errors.push(error.message));
    const enter = async (where: Page, text: string) => {
      await where.locator(INPUT).first().fill(text);
      await where.locator(INPUT).first().press('Enter');
    };
    // Sends a message, with tool calls written into it as a script, and waits for one more
    // finished answer than before. Returns the last request to the model as JSON, which holds what
    // the tools reported.
    const say = async (text: string, ...calls: ScriptedCall[]) => {
      const answers = () => page.locator('.agent-col .answer-foot').count();
      const before = await answers();
      await enter(page, calls.length > 0 ? `${text}\n${toolScript(...calls)}` : text);
      await expect.poll(answers, { timeout: 240_000 }).toBeGreaterThan(before);
      return JSON.stringify(service.requests.at(-1));
    };
    page.setDefaultTimeout(240_000);
    await setMode('auto');
    await newChatInProject(page, 'Claude');
    // This first message is also the name of the folder in the paths below, and what the restarted
    // workspace is searched for.
    await say('Homes');
    await enter(page, '/студия');
    await page.locator('[data-section="arch"]').click();
    await page.getByRole('button', { name: '+ New house' }).click();
    const starter = houseSheet(page, at('Студия/Homes/New house.arch.json'));
    await starter.sheet.getByLabel('Unit of length').selectOption('m');
    await workspace.shot('house-new');
    // How far a fixed plan point stands from the middle of the drawing. With the chat hidden the
    // drawing gets wider, and the point must keep its distance to within 2 pixels.
    const middleOfPlan = async () => {
      const { x, width } = await starter.boxOf(starter.sheet.locator('.fp[role="img"]'));
      const [seen] = await starter.onPlan([10_000, 10_000]);
      return { width, off: seen - x - width / 2 };
    };
    await starter.press('Zoom in');
    const before = await middleOfPlan();
    await starter.press('Hide chat');
    await expect
      .poll(async () => {
        const { width, off } = await middleOfPlan();
        return [width > before.width, Math.abs(off - before.off) < 2];
      })
      .toEqual([true, true]);
    // Undoes the zoom, because the drags that follow need their points inside the window.
    await starter.press('Whole house');
    await editThePlan(starter, workspace);
    await lookAround(starter, workspace);
    await priceIt(starter, workspace);

    // The PDF shows the same sheets while the studio stands in a window of its own, which then prints them.
    expect(await page.locator('html').getAttribute('data-theme')).not.toBe('light');
    await setZoom(page, 1.25);
    // Listens before the click, or the new window could open unnoticed.
    const [separate] = await Promise.all([
      page.context().waitForEvent('page'),
      page.locator('.plan-detach').click(),
    ]);
    const colourOf = (at: string) =>
      separate
        .locator(at)
        .first()
        .evaluate((shown) => getComputedStyle(shown).color);
    // The cells of the estimate must have the text colour of the sheet around them in the separate
    // window, too.
    expect(await colourOf('.arch-estimate td')).toBe(await colourOf('.arch-estimate'));
    await separate.locator('.studio-download-btn').click();
    await separate.getByRole('menuitem', { name: 'Drawing set as PDF' }).click();
    // The file alone is not enough: the sheets must also be gone from the window before it is used
    // again.
    await expect
      .poll(async () => existsSync(pdf) && (await separate.locator('.arch-print').count()) === 0)
      .toBe(true);

    const { info, pages, plan, paper, outerWidth } = readPdf(pdf);
    // A3 on its side, 420 × 297 mm, in points.
    expect(info).toMatch(/Page size: +119\d[.\d]* x 84\d[.\d]* pts/);
    // As many pages as the print had leaves, and white paper, although the app is not in its light
    // theme.
    expect([pages.length, paper]).toEqual([10, 255]);
    expect(pages[1]).toMatch(/Living room.*Plan: Floor 1.*1:100 +2 +10 /s);
    expect(plan.match(/Living room/g)).toHaveLength(1);
    expect(pages[2]).toContain('+5.598');
    // The axes of the walls are 100 mm apart, and each wall reaches 2 mm beyond its own.
    expect(outerWidth).toBeCloseTo(104, 0);
    await setZoom(page, 1);
    // The click closes the window it is made in, so it may fail although it worked.
    await separate
      .locator('.plan-detach')
      .click()
      .catch(() => undefined);

    await starter.press('Show chat');
    const path = at('Студия/Homes/orchard.arch.json');
    // Each text runs on into the next wall's id, so it fits one place only. The open one ends the
    // wall 900 mm short of its corner.
    const [closed, open] = [
      '"b":[4000,7000],"t":400,"ext":true},{"id":"w5"',
      '"b":[4000,7900],"t":400,"ext":true},{"id":"w5"',
    ];
    const content = JSON.stringify(SAMPLE_HOUSE).replace(closed, open);
    const told = await say('Design a house', tool('file_create', { path, content }));
    expect(told).toContain('A house is one JSON file');
    expect(told).toContain('exterior walls do not close: loose ends at [4000,7000] [4000,7900]');
    const house = houseSheet(page, path);
    const westWall = house.sheet.locator('[data-id="w4"] .fp-dim text');
    // From 7900 to 16 000 is 8.10 m; mended, the wall starts at 7000 and measures 9.00 m.
    await expect.poll(() => westWall.textContent()).toBe('8.10');
    const mended = await say(
      'Mend it',
      read('Студия/Homes/orchard.arch.json'),
      tool('file_edit', { path, old_text: open, new_text: closed }),
    );
    expect(mended).toContain('House check: OK');
    await expect.poll(() => westWall.textContent()).toBe('9.00');
    await house.press('Hide chat');
    await house.press('Whole house');
    await workspace.shot('house-plan');
    for (const name of ['Elevations', 'Room walls']) {
      await house.tab(name);
      await workspace.shot(`house-${name.split(' ')[0]?.toLowerCase()}`);
    }

    await turnIt(house, workspace);
    await changeHouses(house, page);

    // A write from outside wins over a field that is being typed in.
    await house.field('Width').pressSequentially('1');
    // JSON that breaks off, as a half-written file would. The sheet has to say so and recover with
    // the next write.
    writeFileSync(path, '{"app":');
    await house.sheet.getByText("The house file can't be read").waitFor();
    writeFileSync(path, hostileText());
    for (const name of TABS) {
      await house.tab(name);
      await house.sheet
        .locator(name === '3D' ? '.arch-3d:not([aria-busy])' : '.pane')
        .first()
        .waitFor();
      // Text from the file may appear as text but not become an element, and broken numbers may
      // not reach the drawing.
      expect(await house.sheet.innerHTML()).not.toMatch(/NaN|Infinity|undefined|<img/);
    }

    // Six furnished layouts are several times what the viewer gives of any other file.
    const levels = [busyLevel(), busyLevel()];
    // The present layout and five others, each with two full floors.
    writeFileSync(
      path,
      archSerialize(houseOf({ levels, alts: times(5, (n) => ({ name: `Idea ${n}`, levels })) })),
    );
    await house.sheet.getByText('Room 25').waitFor();
    await house.press('Whole house');
    await house.stage('Furniture');
    await house.press('Bed');
    // Not wrapped in `edit`, which would wait for ever for a change: the floor is full and the bed
    // is refused.
    await house.click([3000, 3000]);
    await hearToast(page, 'a floor holds at most 300 items');
    const last = await house.edit(() =>
      page.getByLabel('Layout of this house').selectOption({ label: 'Idea 4' }),
    );
    // The layouts change places: the one shown before moves into the slot of "Idea 4", with its
    // 300 items and no bed.
    expect([last.layoutName, last.alts?.[4]?.levels[0]?.items.length, errors]).toEqual(['Idea 4', 300, []]);
    // The quit comes within the pause of an edit, which here never ends.
    await page.evaluate(() => Object.assign(window, { setTimeout: () => 1 }));
    await page.getByLabel('Layout of this house').selectOption({ label: 'Idea 3' });
    // Makes sure that the choice is still unsaved at this moment. Otherwise the check after the
    // stop would prove nothing about quitting.
    expect(house.saved().layoutName).toBe('Idea 4');
    await workspace.stop();
    expect(house.saved().layoutName).toBe('Idea 3');

    // The same home and data as before, now without WebGL. Everything but the 3D view has to work
    // as usual.
    const again = await startWorkspace({ home, data, switches: ['--disable-3d-apis'] });
    onTestFinished(() => again.stop());
    await again.page.getByText('Homes', { exact: true }).first().click();
    await again.page.locator('.agent-col .answer-foot').first().waitFor();
    await enter(again.page, '/студия');
    await again.page.locator('.arch-sheet').getByText('Room 25').waitFor();
    // All six layouts came through the quit and the restart.
    expect(await again.page.getByLabel('Layout of this house').locator('option').count()).toBe(6);
    const plain = houseSheet(again.page, path);
    await plain.tab('3D');
    await plain.sheet.getByText('WebGL does not start').waitFor();
    // The message takes the place of the whole view: neither an empty canvas nor its fields
    // remain.
    expect(await plain.sheet.locator('canvas, .arch-props').count()).toBe(0);
  },
);
