// What a command changed although a program of the person has it open.
import { appendFileSync, statSync, utimesSync } from 'node:fs';
import { join } from 'node:path';
import { attempt } from '../../../core/attempt.ts';
import { crashHold } from '../../../core/crash-hold.ts';
import { filesInUse } from '../../../core/in-use.ts';
import { disk, isThere, readPlainFile, resolveSafe } from '../../../core/safe/index.ts';
import { isDatabase, isOpenElsewhere } from '../../files/index.ts';
import { pagesOf } from './database-pages.ts';

/** What a script has added to a file, from this place on. Of `touch state/last-run` only the time counts. */
export interface Addition {
  readonly name: string;
  readonly at: number;
}

interface Changed {
  readonly files: readonly string[];
  readonly deleted: readonly string[];
}

const databaseOf = (name: string) => name.replace(/-(?:wal|shm|journal)$/, '');

/** What may take its place, what may not, and what is only longer. `mayAdd`: nobody has to judge the new lines. */
export async function sortOpen(
  project: string,
  changes: string,
  { files, deleted }: Changed,
  mayAdd: (name: string) => boolean,
) {
  const open = await filesInUse(project);
  const isOpenDatabase = (name: string) =>
    isDatabase(databaseOf(name)) && open.has(join(project, databaseOf(name)));
  const pagesIn = (read: (name: string) => Buffer | undefined, name: string) =>
    pagesOf(read(name) ?? Buffer.alloc(0), read(`${name}-wal`));
  const now = (name: string) =>
    isThere(join(project, name)) ? readPlainFile(join(project, name)) : undefined;
  const left = (name: string) => {
    if (files.includes(name)) return readPlainFile(join(changes, name));
    return deleted.includes(name) ? undefined : now(name);
  };
  const databases = new Set([...files, ...deleted].filter(isOpenDatabase).map(databaseOf));
  const unfit = [...databases].filter((name) => !pagesIn(left, name).equals(pagesIn(now, name)));
  const additions: Addition[] = [];
  const kept = files.filter((name) => {
    if (isOpenDatabase(name)) return false;
    // An office program saves the whole file anew, and asks before it does so over a newer one.
    if (!open.get(join(project, name)) || isOpenElsewhere(join(project, name))) {
      const isTouched = mayAdd(name) && hasOnlyNewTime(join(project, name), join(changes, name));
      if (isTouched) additions.push({ name, at: disk().stat(join(project, name))?.size ?? 0 });
      return !isTouched;
    }
    const at = mayAdd(name)
      ? sharedLength(name, readPlainFile(join(project, name)), readPlainFile(join(changes, name)))
      : undefined;
    if (at === undefined) unfit.push(name);
    else additions.push({ name, at });
    return false;
  });
  return {
    files: kept,
    deleted: deleted.filter((name) => !isOpenDatabase(name)),
    unfit: unfit.map((name) => ({ name, why: 'another program has it open, and has to end first' })),
    additions,
  };
}

function hasOnlyNewTime(path: string, left: string): boolean {
  const [before, now] = [path, left].map((each) => disk().stat(each));
  if (!before || before.size !== now?.size || before.mode !== now.mode) return false;
  return before.mtimeMs < now.mtimeMs && readPlainFile(path).equals(readPlainFile(left));
}

/** Where the command's own lines begin. Nothing where it has done more than add some. */
function sharedLength(name: string, project: Buffer, left: Buffer): number | undefined {
  if (left.subarray(0, project.length).equals(project)) return project.length;
  // The other program may have gone on with its log meanwhile. A table that is written anew begins with the same line, too.
  if (!/\.log$/i.test(name)) return undefined;
  let at = 0;
  while (at < project.length && project[at] === left[at]) at += 1;
  const end = project.lastIndexOf('\n', at - 1) + 1;
  return at > 0 && end > 0 ? end : undefined;
}

/** As the script itself would have done: the other program writes on behind it. */
export function addTo(project: string, changes: string, additions: readonly Addition[] = []): void {
  for (const { name, at } of additions)
    attempt('[commands] lines stay away from a log', () => {
      const path = join(project, name);
      if (resolveSafe(path) !== path || crashHold()) return;
      appendFileSync(path, readPlainFile(join(changes, name)).subarray(at));
      const { atime, mtime } = statSync(join(changes, name));
      if (mtime > statSync(path).mtime) utimesSync(path, atime, mtime);
    });
}
