// Everything shares this process's one thread: work over many files lets the windows and the other agents in between.
import { setImmediate as nextTurn } from 'node:timers/promises';

/** Less than a frame. */
const SLICE_MS = 10;

let turnBegan = 0;
let isLeaving = false;

/** To be awaited between two files. It costs nothing until the others have waited long enough. */
export async function breathe(): Promise<void> {
  if (isLeaving || performance.now() - turnBegan < SLICE_MS) return;
  await nextTurn();
  turnBegan = performance.now();
}

/** The workspace quits: what has begun ends first. */
export function breatheNoMore(): void {
  isLeaving = true;
}
