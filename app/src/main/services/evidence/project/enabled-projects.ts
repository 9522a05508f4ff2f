// One record for each enabled project, kept fresh by the watcher's events.
import { basename, join, sep } from 'node:path';
import { setImmediate as nextTurn, setTimeout as wait } from 'node:timers/promises';
import { foldName } from '../../../../control-core/words/names.ts';
import { isFar } from '../../../core/mounts.ts';
import { isWithin, pathResolved, resolveSafe } from '../../../core/safe/index.ts';
import { type FsEvent, hasSkippedSegment, realRootOf } from '../../files/index.ts';
import { below, newRecord, pathsUnder, type SnapshotRecord } from './snapshot-record.ts';
import { farStep, retryFailed, step } from './snapshot-walk.ts';

/** A tool writes many files in one go. */
const SETTLE_MS = 300;

const records = new Map<string, SnapshotRecord>();
/** The watcher names a root as the person gave it, which may be through a link. */
const realRoots = new Map<string, string>();
let onChanged: (real: string) => void = () => undefined;

/** `onChanged` hears of each changed path: the turn's memory, which stands on the snapshot, wants to know. */
export function configureSnapshot(ports: { onChanged: (real: string) => void }): void {
  onChanged = ports.onChanged;
}

export function noteFsChange(event: FsEvent): void {
  if ('roots' in event) setRoots(event.roots);
  else if (!hasSkippedSegment(event.filename))
    notePath(realRoots.get(event.root) ?? resolveSafe(event.root), event.filename);
}

/**
 * The project is walked anew where the system didn't say what changed, and where other folders may now be left out of
 * the walk.
 */
function notePath(root: string, filename: string): void {
  if (!records.has(root)) return;
  if (filename) noteWritten(join(root, filename));
  if (!filename || filename === '.gitignore') startRecord(root);
}

/** The watcher reports late: whoever writes into a project says so here, or the next edit meets an old index. */
export function noteWritten(real: string): void {
  for (const record of records.values()) {
    if (!holds(record, real)) continue;
    if (record.dirty.size === 0) void indexSoon(record);
    record.dirty.add(real);
  }
  onChanged(real);
}

/** In the background: a question that meets thousands of changed files would hold the whole process up. */
async function indexSoon(record: SnapshotRecord): Promise<void> {
  if (isFar(record.root)) return;
  await wait(SETTLE_MS, undefined, { ref: false });
  if (records.get(record.root) === record) await scheduleBuild(record);
}

function setRoots(roots: readonly string[]): void {
  realRoots.clear();
  for (const root of roots) realRoots.set(root, realRootOf(root));
  const wanted = new Set([...realRoots.values()].filter(pathResolved));
  for (const root of records.keys()) if (!wanted.has(root)) records.delete(root);
  for (const root of wanted) if (!records.has(root)) startRecord(root);
}

function startRecord(root: string): void {
  const record = newRecord(root);
  records.set(root, record);
  void scheduleBuild(record);
}

function scheduleBuild(record: SnapshotRecord): Promise<void> {
  const { root } = record;
  const goOn = isFar(root) ? farStep : step;
  record.scheduled ??= (async () => {
    do await nextTurn();
    while (records.get(root) === record && (await goOn(record)));
    record.scheduled = undefined;
  })();
  return record.scheduled;
}

/**
 * Resolves when the projects of these real paths (all, when none is given) are indexed. A question finishes the walk
 * by itself, but holds the whole process meanwhile: wait here before asking a door about a change.
 */
export async function walked(...reals: readonly string[]): Promise<void> {
  const concerned = () =>
    reals.length > 0 ? reals.flatMap((real) => holderOf(real) ?? []) : [...records.values()];
  const done = new Set<SnapshotRecord>();
  // A record may be replaced while it is waited for.
  for (let left = concerned(); left.length > 0; left = concerned().filter((record) => !done.has(record))) {
    for (const record of left) {
      done.add(record);
      retryFailed(record);
      await scheduleBuild(record);
    }
  }
}

const holds = ({ root }: SnapshotRecord, real: string): boolean =>
  real === root || real.startsWith(root.endsWith(sep) ? root : root + sep);

function holderOf(real: string): SnapshotRecord | null {
  let deepest: SnapshotRecord | null = null;
  for (const record of records.values()) {
    if (holds(record, real) && record.root.length > (deepest?.root.length ?? 0)) deepest = record;
  }
  return deepest;
}

/** The record of the deepest enabled project that holds the path, up to date. */
export function recordFor(real: string): SnapshotRecord | null {
  const record = holderOf(real);
  if (!record) return null;
  retryFailed(record);
  while (step(record));
  return record;
}

export const rootOf = (real: string): string | null => holderOf(real)?.root ?? null;

/**
 * The files of its name in its own project and in that of the chat, with the projects inside it, as far as they are known
 * by now.
 */
export function namedAlike(real: string, home: string): string[] {
  const near = new Set([holderOf(real), holderOf(home)]);
  return [...records.values()]
    .filter((record) => near.has(record) || (home && isWithin(record.root, home)))
    .flatMap((record) => [...pathsUnder(record.names, foldName(basename(real)))]);
}

/** For words to the agent and lines to the person. Outside the projects only the name is given. */
export function relOfPath(real: string): string {
  const record = holderOf(real);
  return record ? below(record, real) || '.' : basename(real);
}
