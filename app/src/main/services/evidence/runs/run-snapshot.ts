// A project as it was before a run in an agent's own terminal, and what differs afterwards.
import { constants } from 'node:fs';
import { copyFile } from 'node:fs/promises';
import { join } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { ownTemp, removeFolder } from '../../../core/own-temp.ts';
import { isSecretFile, readPlainFile } from '../../../core/safe/index.ts';
import { isWritablePath, textMaxBytes } from '../../files/index.ts';
import {
  CLONE_BYTES_MAX,
  type FileState,
  fileState,
  inBatches,
  isText,
  KEPT_FILES_MAX,
  keptList,
  projectFiles,
} from './project-files.ts';

/** What the snapshot couldn't see. */
type SnapshotNote = 'NO_GIT' | 'KEPT_LIMIT' | 'IGNORED_LIMIT' | 'CLONE_LIMIT';

interface KeptEntry extends FileState {
  /** None for a secret, a large file, one past the budget, and one that changed while it was cloned. */
  readonly clone: string | null;
}

export interface RunSnapshot {
  readonly root: string;
  /** Holds the clones; whoever took the snapshot removes it. */
  readonly dir: string;
  readonly kept: Map<string, KeptEntry>;
  /** The signatures of the files that the project's ignore rules leave out. */
  readonly ignored: Map<string, string>;
  readonly notes: Set<SnapshotNote>;
}

export interface RunChange {
  readonly relative: string;
  readonly real: string;
  /** Null for a new file. */
  readonly before: KeptEntry | null;
  /** Null where no regular file stands any more. */
  readonly after: FileState | null;
}

async function namesNow(root: string, notes: Set<SnapshotNote>) {
  const [listed, walk] = await Promise.all([keptList(root), projectFiles(root)]);
  const kept = listed ?? walk.names;
  if (!listed) notes.add('NO_GIT');
  if (!walk.whole) notes.add(listed ? 'IGNORED_LIMIT' : 'KEPT_LIMIT');
  if (kept.length > KEPT_FILES_MAX) notes.add('KEPT_LIMIT');
  const isKept = new Set(kept);
  return { kept: kept.slice(0, KEPT_FILES_MAX), ignored: walk.names.filter((name) => !isKept.has(name)) };
}

export async function takeSnapshot(root: string): Promise<RunSnapshot> {
  const notes = new Set<SnapshotNote>();
  const names = await namesNow(root, notes);
  const snapshot: RunSnapshot = {
    root,
    dir: ownTemp('run-check'),
    kept: new Map(),
    ignored: new Map(),
    notes,
  };
  try {
    await rememberKept(snapshot, names.kept);
    await inBatches(names.ignored, async (name) => {
      const state = await fileState(join(root, name));
      if (state) snapshot.ignored.set(name, state.signature);
    });
    return snapshot;
  } catch (error) {
    await removeFolder(snapshot.dir);
    throw error;
  }
}

async function rememberKept(
  { root, dir, kept, notes }: RunSnapshot,
  names: readonly string[],
): Promise<void> {
  let bytes = 0;
  let clones = 0;
  await inBatches(names, async (name) => {
    const real = join(root, name);
    const state = await fileState(real);
    if (!state) return;
    kept.set(name, { ...state, clone: null });
    if (isSecretFile(real) || state.size > textMaxBytes(real)) return;
    if (bytes + state.size > CLONE_BYTES_MAX) return void notes.add('CLONE_LIMIT');
    bytes += state.size;
    clones += 1;
    const clone = join(dir, String(clones));
    const cloned = await copyFile(real, clone, constants.COPYFILE_FICLONE).then(
      () => true,
      () => false,
    );
    if (cloned && (await fileState(real))?.signature === state.signature) kept.set(name, { ...state, clone });
  });
}

interface Comparison {
  readonly changes: readonly RunChange[];
  /** Ignored before and kept now. They look new but aren't: a revert must never delete one. */
  readonly unignored: readonly string[];
  /** Changes of ignored files are only counted. */
  readonly ignored: number;
}

export async function compareSnapshot(snapshot: RunSnapshot): Promise<Comparison> {
  const { root, kept, notes } = snapshot;
  const now = await namesNow(root, notes);
  const present = new Set([...now.kept, ...now.ignored]);
  let ignored = [...snapshot.ignored.keys()].filter((name) => !present.has(name)).length;
  await inBatches(now.ignored, async (name) => {
    if ((await fileState(join(root, name)))?.signature !== snapshot.ignored.get(name)) ignored += 1;
  });
  const changes: RunChange[] = [];
  const unignored: string[] = [];
  await inBatches([...new Set([...kept.keys(), ...now.kept])], async (relative) => {
    const before = kept.get(relative) ?? null;
    // Beyond the limit a new file and an unseen one look alike.
    if (!before && notes.has('KEPT_LIMIT')) return;
    const real = join(root, relative);
    const after = await fileState(real);
    if (before?.signature === after?.signature) return;
    if (!before && snapshot.ignored.has(relative)) unignored.push(relative);
    else changes.push({ relative, real, before, after });
  });
  changes.sort((one, other) => (one.relative < other.relative ? -1 : 1));
  return { changes, unignored: unignored.sort(), ignored };
}

export interface ChangeTexts {
  readonly before: string;
  readonly beforeHash: string | null;
  readonly after: string;
}

/** "SAME" when only times or permission bits changed; null when the change can't be read as text. */
export function textsOf({ real, before, after }: RunChange): ChangeTexts | 'SAME' | null {
  if (!after || after.size > textMaxBytes(real) || !isWritablePath(real)) return null;
  const now = readPlainFile(real);
  const old = before?.clone ? readPlainFile(before.clone) : null;
  if (old?.equals(now)) return 'SAME';
  if (!isText(now) || (before && !(old && isText(old)))) return null;
  return { before: old?.toString() ?? '', beforeHash: old && sha256Hex(old), after: now.toString() };
}
