/*
 * Measures work on a three-level house, first as plain functions in Node and then as pointer moves
 * in the built page. The serialized house links the halves: it is the text that `parseArch` reads
 * and the content that the bridge answers for `readFile`. In the page the studio is opened and its
 * view settled before `moves` takes any cost.
 */
import { archEstimate } from '../src/shared/house/estimate/estimate.ts';
import { archSerialize, parseArch } from '../src/shared/house/file.ts';
import { arch3dFaces } from '../src/shared/house/scene/faces.ts';
import { arch3dGeometry } from '../src/shared/house/scene/triangles.ts';
import { busyLevel, houseOf } from '../src/shared/house/testing/houses.ts';
import { houseSheet } from '../test/house-sheet.ts';
import { figure, median } from './figure.ts';
import { openPage } from './page.ts';

/**
 * One frame at 60 per second, about 16.7 ms: a budget to compare with, not a measured time.
 */
const FRAME = 1000 / 60;
const house = houseOf({ site: { w: 30_000, h: 30_000 }, levels: [busyLevel(), busyLevel(), busyLevel()] });
const text = archSerialize(house);
figure(
  'estimate of 3 levels of 100 walls (bare: a frame)',
  await median(30, () => archEstimate(house)),
  FRAME,
);
figure(
  'read that house (bare: JSON.parse)',
  await median(30, () => parseArch(text)),
  await median(30, () => JSON.parse(text)),
);
const meshes = () => arch3dGeometry(arch3dFaces(house, { roof: false, upto: 1 }), 2);
figure('triangles of one such level (bare: a frame)', await median(10, meshes), FRAME);

// On the built page itself, in a real browser.
const path = '/project/studio/big.arch.json';
const doc = { name: 'big.arch.json', path, kind: 'arch', born: 1, mtimeMs: 1, size: text.length };
const { page, close } = await openPage({
  chatsList: {
    ok: true,
    chats: [{ id: 'c1', agent: 'claude', title: 'Big house', studio: '/project/studio' }],
  },
  outboxAttach: { ok: true, rev: 0, records: [], turnLive: false, damaged: false },
  submitMessage: { ok: true, qid: 'q1' },
  studioList: { ok: true, docs: [doc] },
  readFile: { ok: true, kind: 'text', content: text, mtimeMs: 1, truncated: false },
  writeFile: { ok: true, mtimeMs: 1 },
});
await page.getByText('Big house').first().click();
await page.locator('.agent-col .input').first().fill('/студия');
await page.keyboard.press('Enter');
const sheet = houseSheet(page, path);
// Both presses come before the first `onPlan`, so the points are taken in the layout in which the
// moves happen.
await sheet.press('Hide chat');
await sheet.press('Whole house');

const idle = await page.evaluate(() => window.costOf(() => undefined));
/**
 * The real mouse goes to the point and presses if asked; the timed moves are then dispatched
 * inside the page, so no round trip to the browser is counted.
 */
async function moves(name: string, [x, y]: [number, number], isPressed: boolean): Promise<void> {
  await page.mouse.move(x, y);
  if (isPressed) await page.mouse.down();
  const cost = await page.evaluate(
    ([left = 0, top = 0]) => {
      // The event does not bubble, so it is sent to the drawing itself. Run 0 is at the start, run
      // 1 at 5 right and 4 down, run 2 at 10 right and 0 down: no two moves in a row share a
      // position.
      const area = document.querySelector('.arch-drawing');
      return window.costOf((run) =>
        area?.dispatchEvent(
          new PointerEvent('pointermove', { clientX: left + 5 * run, clientY: top + 4 * (run % 2) }),
        ),
      );
    },
    [x, y],
  );
  await page.mouse.up();
  figure(`${name} (bare: an idle frame)`, cost, idle);
}
await moves('a move that drags a wall', await sheet.onPlan([2000, 2700]), true);
// Points are asked for anew before each call, because the move before it may have shifted the
// plan.
await moves('a move that pans the plan', await sheet.onPlan([500, 9000]), true);
await sheet.press('Partition');
await moves('a move with the wall tool', await sheet.onPlan([9000, 9000]), false);
await close();
