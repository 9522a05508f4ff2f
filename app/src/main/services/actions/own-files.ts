// What an agent has made since the person's last words it may delete again, without a card: a test that it wrote to find
// something out, or what came of a script. Not so once anybody else has changed it. A copy stays in the backups.
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { orElse } from '../../core/attempt.ts';
import { disk, readPlainFile } from '../../core/safe/index.ts';
import { rmdirSync } from '../../core/safe/patient-fs.ts';
import { fail } from '../../core/task-values.ts';
import { readCurrent } from '../edits/provider-edits.ts';
import { GONE, type Leaving, leftAs, noteLeft } from './agents-left.ts';
import { type ControlledActionResult, createControlledExecutor } from './controlled-executor.ts';
import type { OwnFiles } from './file-access.ts';
import type { FileTurn } from './file-turn.ts';
import { mayRetire, retire } from './retired-file.ts';

const FOLDER = 'FOLDER';

interface OwnWrite extends Leaving {
  readonly path: string;
  /** What it took the place of; null for what is new. */
  readonly before: string | null;
  /** Left out for a folder. */
  readonly after?: string;
  /** Of a file that was moved and changed at once: what stood in it. */
  readonly movedText?: string | undefined;
}

/** Nobody else has taken it away. */
function noteGone(path: string): void {
  if (leftAs(path, GONE) === 'CHANGED') noteLeft(path, GONE, { isMade: true });
}

/** The person had taken these away, and a program has made them again. */
const broughtBack = new Set<string>();

/** An agent that deletes what was brought back does it for the person. */
function noteDeleted(path: string): void {
  if (!broughtBack.has(path)) noteGone(path);
}

/** After each write of the agent, by a tool or by a command. */
export function noteOwnWrite(
  made: OwnFiles,
  { path, before, after = FOLDER, movedText, ...leaving }: OwnWrite,
): void {
  const { movedFrom } = leaving;
  if (before === null && leftAs(path, GONE) === 'CHANGED') broughtBack.add(path);
  if (after === GONE && movedFrom === undefined) noteDeleted(path);
  else if (after !== FOLDER) noteLeft(path, after, { ...leaving, before });
  if (movedFrom !== undefined) noteGone(movedFrom);
  const moved = movedFrom === undefined ? after : made.get(movedFrom);
  const left = movedText !== undefined && moved === sha256Hex(movedText) ? after : moved;
  const isOwn = movedFrom !== undefined || before === null || made.get(path) === before;
  if (isOwn && left !== undefined) made.set(path, left);
  else made.delete(path);
}

const digestOf = (path: string): string | undefined => {
  const current = orElse(() => readCurrent(path, true), undefined);
  return current?.ok ? current.hash : undefined;
};

/** Nobody else has changed it since. */
export const isOwnFile = (made: OwnFiles, path: string): boolean =>
  made.get(path) !== undefined && made.get(path) === digestOf(path);

/** Made since the answer began, maybe before the person wrote into it: they never had anything of their own there. */
export const isNewInAnswer = (
  { made, madeBefore }: Readonly<Record<'made' | 'madeBefore', OwnFiles>>,
  path: string,
): boolean => [made, madeBefore].some((own) => isOwnFile(own, path));

/** A folder is the agent's own only with all that lies in it. Those inside come first. */
function ownIn(made: OwnFiles, path: string): string[] | undefined {
  const left = made.get(path);
  const stat = disk().lstat(path);
  if (left === undefined || !stat || !mayRetire(path)) return undefined;
  if (!stat.isDirectory()) return stat.isFile() && left === digestOf(path) ? [path] : undefined;
  const inner = disk()
    .list(path)
    .map(([name]) => ownIn(made, join(path, name)));
  return left === FOLDER && inner.every((each) => each !== undefined) ? [...inner.flat(), path] : undefined;
}

/** Nothing when one of these is not the agent's own: then none goes. */
export async function deleteOwn(
  turn: FileTurn,
  paths: readonly string[],
  takesFolders: boolean,
): Promise<ControlledActionResult | undefined> {
  const { made, actions, isAlive, signal } = turn;
  const found = paths.map((path) =>
    takesFolders || made.get(path) !== FOLDER ? ownIn(made, path) : undefined,
  );
  if (found.length === 0 || !found.every((each) => each !== undefined)) return undefined;
  const own = [...new Set(found.flat())];
  const isStillOwn = (path: string) => ownIn(made, path) !== undefined;

  /** The turn's changes there count as taken back, so the read map hears of no removal. */
  function remove(path: string): void {
    if (made.get(path) === FOLDER) rmdirSync(path);
    else if (!retire(path, readPlainFile(path), null, isStillOwn)) fail('TASK_FILE_REVISION_CHANGED');
    made.delete(path);
    noteDeleted(path);
  }

  const operations = {
    delete_own_files: {
      kind: 'FILE_CHANGE',
      normalize: () => ({ changes: own.map((path) => ({ path })) }),
      check: () => paths.every(isStillOwn),
      dispatch() {
        for (const path of own) remove(path);
        const value = { deletedNames: own };
        return { outcome: 'SUCCEEDED' as const, value, summary: value };
      },
    },
  } as const;
  return createControlledExecutor({
    ...{ actions, operations, isAlive, signal },
    authorize: () => true,
  }).execute(`own-deletion:${randomUUID()}`, 'delete_own_files', {});
}
