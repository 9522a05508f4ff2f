// The text files of a tree, read through descriptors that follow no link.
import { constants, fstatSync, lstatSync, readdirSync, readFileSync, type Stats } from 'node:fs';
import { dirname, join, relative, sep } from 'node:path';
import { setImmediate } from 'node:timers/promises';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { isSecretFile, isWithin, redactSecrets, resolveSafe, withExact } from '../../../core/safe/index.ts';
import { fail } from '../../../core/task-values.ts';
import { isText } from '../../evidence/runs/native-run-check.ts';
import { hasSkippedSegment } from '../../files/index.ts';

const COPY_MAX_FILES = 10_000;
const COPY_MAX_BYTES = 64 * 1024 * 1024;
const BUSY_MAX_MS = 8;

export interface WorkingSnapshot {
  /** By the path from the root. */
  readonly entries: Map<
    string,
    { readonly content: string; readonly revision: string; readonly mode: number }
  >;
  /** Every folder but the root, with its mode; a parent stands before its children. */
  readonly directories: Map<string, number>;
  readonly omitted: Set<string>;
}

export interface SnapshotScope {
  /** Folders that are recorded with the way to them, but without what they hold. */
  readonly frames: readonly string[];
  readonly contents: readonly string[];
}

/** To be awaited between two files: stops for a closed turn, and lets the windows have their turn. */
export function pacer(alive: () => void): () => Promise<void> {
  let since = performance.now();
  return async () => {
    if (performance.now() - since > BUSY_MAX_MS) {
      await setImmediate();
      since = performance.now();
    }
    alive();
  };
}

export async function workingSnapshot(
  root: string,
  denyPaths: readonly string[],
  alive: () => void,
  scope?: SnapshotScope,
): Promise<WorkingSnapshot> {
  const snapshot: WorkingSnapshot = { entries: new Map(), directories: new Map(), omitted: new Set() };
  const seen = new Set<string>();
  const pace = pacer(alive);
  let bytesLeft = COPY_MAX_BYTES;
  const isLeftOut = (path: string) =>
    isSecretFile(path) ||
    hasSkippedSegment(relative(root, path)) ||
    denyPaths.some((denied) => isWithin(path, denied));

  async function visit(path: string): Promise<void> {
    const name = relative(root, path);
    if (seen.has(name)) return;
    await pace();
    if (seen.add(name).size > COPY_MAX_FILES) fail('TASK_WORKCOPY_LIMIT');
    if (name && isLeftOut(path)) return void snapshot.omitted.add(name);
    const stat = lstatSync(path, { throwIfNoEntry: false });
    // A listed name that isn't there: its bytes are no UTF-8, and so can't be asked for.
    if (!stat) return void snapshot.omitted.add(name);
    const mode = stat.mode & 0o777;
    if (stat.isDirectory()) {
      if (name) snapshot.directories.set(name, mode);
      if (resolveSafe(path) !== path) fail('TASK_WORKCOPY_PATH_CHANGED');
      for (const child of readdirSync(path)) await visit(join(path, child));
      return;
    }
    const bytes = readSteady(path, stat, bytesLeft);
    bytesLeft -= bytes.length;
    const content = isText(bytes) ? bytes.toString() : undefined;
    if (content === undefined || redactSecrets(content) !== content) snapshot.omitted.add(name);
    else snapshot.entries.set(name, { content, revision: sha256Hex(bytes), mode });
  }

  function frame(folder: string): void {
    if (folder === root || !isWithin(folder, root)) return;
    let name = '';
    for (const segment of relative(root, folder).split(sep)) {
      name = join(name, segment);
      const stat = lstatSync(join(root, name), { throwIfNoEntry: false });
      if (!stat) return;
      if (!stat.isDirectory()) fail('TASK_WORKCOPY_LINK_OR_SPECIAL');
      snapshot.directories.set(name, stat.mode & 0o777);
    }
  }

  for (const folder of scope?.frames ?? []) frame(folder);
  for (const path of scope?.contents ?? [root]) {
    if (!isLeftOut(path)) frame(dirname(path));
    if (lstatSync(path, { throwIfNoEntry: false })) await visit(path);
  }
  return snapshot;
}

/** The very file that was looked at, with one name, unchanged while it is read. */
function readSteady(path: string, looked: Stats, maxBytes: number): Buffer {
  if (!looked.isFile() || looked.nlink !== 1) fail('TASK_WORKCOPY_LINK_OR_SPECIAL');
  return withExact(path, constants.O_RDONLY, (fd) => {
    const before = fstatSync(fd);
    const isSame =
      before.isFile() && before.nlink === 1 && before.dev === looked.dev && before.ino === looked.ino;
    if (!isSame || before.size > maxBytes) fail('TASK_WORKCOPY_LIMIT_OR_CHANGED');
    const bytes = readFileSync(fd);
    const after = fstatSync(fd);
    const isSteady = (['size', 'mtimeMs', 'ctimeMs', 'nlink'] as const).every(
      (field) => after[field] === before[field],
    );
    return isSteady && bytes.length === before.size ? bytes : fail('TASK_WORKCOPY_PATH_CHANGED');
  });
}

export function sameSnapshot(one: WorkingSnapshot, other: WorkingSnapshot): boolean {
  const lines = ({ entries, directories, omitted }: WorkingSnapshot) =>
    [
      ...[...entries].map(([name, { revision, mode }]) => `file ${mode} ${revision} ${name}`),
      ...[...directories].map(([name, mode]) => `folder ${mode} ${name}`),
      ...[...omitted].map((name) => `omitted ${name}`),
    ]
      .sort()
      .join('\0');
  return lines(one) === lines(other);
}
