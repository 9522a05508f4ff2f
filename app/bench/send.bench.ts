/*
 * Measures the time from Enter in the input to the frame in which the new message stands on the
 * screen, in a started workspace with folders of its own. An empty piece of work goes through the
 * same frame function, so the two medians differ by the cost of sending.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { startWorkspace } from '../test/workspace.ts';
import { figure } from './figure.ts';

const folder = mkdtempSync(join(tmpdir(), 'send-bench-'));
const workspace = await startWorkspace({ home: join(folder, 'home'), data: join(folder, 'data') });
await workspace.page.locator('.input').waitFor();

const { painted, empty } = await workspace.page.evaluate(async () => {
  const input = document.querySelector('.input') as HTMLTextAreaElement;
  // A live collection: its length follows the document without a new query.
  const bubbles = document.getElementsByClassName('bubble-text');
  /** Ends when the frame after `work` stands on the screen. */
  const frame = async (work: () => void) => {
    // Starting right after a frame gives each run about the same distance to the next one.
    await new Promise(requestAnimationFrame);
    const start = performance.now();
    work();
    await new Promise(requestAnimationFrame);
    // The callback runs before its frame is painted, so a timer is needed to get behind the
    // painting.
    await new Promise((painted) => setTimeout(painted));
    return performance.now() - start;
  };
  const send = () => {
    const before = bubbles.length;
    input.value = 'A message of some words, as people write them.';
    input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
    if (bubbles.length !== before + 1) throw new Error('no bubble');
  };
  const median = async (work: () => void) => {
    const times = [];
    for (let run = 0; run < 100; run++) times.push(await frame(work));
    return times.sort((a, b) => a - b)[50] as number;
  };
  return { painted: await median(send), empty: await median(() => {}) };
});
figure('from Enter to the bubble on the screen, beside an empty frame', painted, empty);

await workspace.stop();
rmSync(folder, { recursive: true, force: true });
