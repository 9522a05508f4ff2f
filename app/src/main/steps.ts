import { messageOf } from '../shared/errors.ts';
import { warn } from './core/log.ts';

export interface Step {
  readonly name: string;
  run(): unknown;
}

/** Runs every step in its own guard: one that fails is logged and the next still runs. */
export async function startInOrder(steps: readonly Step[]): Promise<void> {
  for (const { name, run } of steps) {
    try {
      await run();
    } catch (error) {
      warn(`[start] ${name}:`, messageOf(error));
    }
  }
}

/** Begins every step in order, then waits for those that answered a promise, together `limitMs` at most. */
export async function stopInOrder(steps: readonly Step[], limitMs: number): Promise<void> {
  const endings = steps.map(async ({ name, run }) => {
    try {
      await run();
    } catch (error) {
      warn(`[before-quit] ${name}:`, messageOf(error));
    }
  });
  let timer: NodeJS.Timeout | undefined;
  const limit = new Promise<void>((resolve) => {
    timer = setTimeout(resolve, limitMs);
  });
  await Promise.race([Promise.all(endings), limit]);
  clearTimeout(timer);
}
