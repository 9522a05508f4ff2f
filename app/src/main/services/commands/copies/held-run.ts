// Changes that were held are not lost: called once more as it was, a command gives them back without a second run, as
// long as nothing has changed that it may have read. A long build would otherwise run twice for one unread file.
import { execFile } from 'node:child_process';
import { utimesSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { isThere } from '../../../core/safe/index.ts';
import type { CommandRunResult } from '../sandbox/job-types.ts';
import { gitFolders } from './git-view.ts';
import type { OpenProject, Places } from './open-project.ts';

export interface HeldRun {
  /** Of the command, its arguments and its folder. */
  readonly key: string;
  readonly project: OpenProject;
  readonly result: CommandRunResult;
  readonly startedMs: number;
  readonly endedMs: number;
  /** From here on a change of the project makes a second run necessary. */
  readonly asOfMs: number;
  dispose(): Promise<void>;
}

/** The latest one of a turn. */
export function heldRuns() {
  let held: HeldRun | undefined;
  function keep(run?: HeldRun): void {
    void held?.dispose();
    held = run;
  }
  return {
    keep,
    async take(key: string, root: string, places: Places): Promise<HeldRun | undefined> {
      const run = held;
      if (run?.key !== key) return undefined;
      // Before the first wait, so that of two same calls at once only one gets the run.
      held = undefined;
      if (await isStillTrue(run, root, places)) return run;
      void run.dispose();
      return undefined;
    },
  };
}

/** What a commit or a tag changes, even if every file of the project stays as it is. */
const versionsOf = (root: string) =>
  gitFolders(join(root, '.git'))
    .flatMap((folder) => ['HEAD', 'refs', 'packed-refs'].map((name) => join(folder, name)))
    .filter(isThere);

/** The command itself can't write the project, but it has left things in its /tmp and its home. */
async function isStillTrue({ asOfMs, endedMs }: HeldRun, root: string, { tmp, home }: Places) {
  const changes = await Promise.all([
    changedSince(asOfMs, [root, ...versionsOf(root)], tmp),
    changedSince(endedMs, [tmp, home], tmp),
  ]).catch(() => [true]);
  return !changes.includes(true);
}

/** Whether something in these folders is newer than that, but for what git keeps of itself. */
export async function changedSince(time: number, folders: readonly string[], tmp: string): Promise<boolean> {
  // `find` compares with the time of a file.
  const mark = join(dirname(tmp), `since-${time}`);
  writeFileSync(mark, '');
  utimesSync(mark, time / 1000, time / 1000);
  const rules = ['-name', '.git', '-prune', '-o', '-cnewer', mark, '-print'];
  const { stdout } = await promisify(execFile)('find', [...folders, ...rules], {
    maxBuffer: 64 * 1024 * 1024,
  });
  return stdout !== '';
}
