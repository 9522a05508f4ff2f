import { messageOf } from '../shared/errors.ts';
import { awakeLimit } from './core/awake-limit.ts';
import { warn } from './core/log.ts';
import type { Workspace } from './wiring/workspace.ts';

const QUIT_WAIT_MS = 2_000;

export interface Step {
  readonly name: string;
  run(): unknown;
}

/**
 * `start` runs once the shell is ready; `quit` and then `last` run before the process ends. All of it first goes on until
 * `saved` is through, and stays when that tells a failure, which the open window shows. Who asks a second time has no
 * wish to wait.
 */
export function runSteps(
  workspace: Workspace,
  steps: Record<'start' | 'quit' | 'last', readonly Step[]>,
  saved?: () => Promise<boolean> | undefined,
): void {
  const { app } = workspace.shell;
  let isWaiting = false;
  app.on('before-quit', (event) => {
    event.preventDefault();
    if (workspace.isQuitting()) return;
    const saving = isWaiting ? undefined : saved?.();
    if (saving) {
      isWaiting = true;
      void saving.then((isWhole) => {
        isWaiting = false;
        if (isWhole || !workspace.getMainWindow()) app.quit();
      });
      return;
    }
    workspace.beginQuit();
    void stopInOrder(steps.quit, QUIT_WAIT_MS)
      .then(() => stopInOrder(steps.last, QUIT_WAIT_MS))
      .then(() => app.exit(0));
  });
  // Not awaited: the shell becomes ready only once the entry module has run.
  void app.whenReady().then(() => startInOrder(steps.start));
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
    timer = awakeLimit(resolve, limitMs);
  });
  await Promise.race([Promise.all(endings), limit]);
  clearTimeout(timer);
}
