import { existsSync } from 'node:fs';
import { stat } from 'node:fs/promises';
import { dirname, join, sep } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { isSecretFile, readPlainFile, redactSecrets } from '../../../core/safe/index.ts';
import { AI_FILE_MAX_BYTES } from '../../files/index.ts';
import { runGit } from '../../git/git.ts';
import { type CopiedProject, type CopyCode, copyError, keptNames } from './copy-baseline.ts';
import { fileState, fromGitName, inBatches, isText, projectFiles } from './project-files.ts';

const IGNORE_BATCH = 200;
const UNSUPPORTED = 'TASK_WORKCOPY_UNSUPPORTED_CHANGE';

export interface CollectedChange {
  readonly relative: string;
  readonly operation: 'edit_file' | 'create_file';
  readonly beforeRevision: string | null;
  readonly content: string;
  /** Of a created file only. */
  readonly mode?: number;
}

export interface CollectedFolder {
  readonly relative: string;
  readonly mode: number;
}

export type CopyCollection =
  | { readonly code: CopyCode }
  | {
      readonly changes: readonly CollectedChange[];
      /** The folders on the way to new files that the project lacks, top first. */
      readonly directories: readonly CollectedFolder[];
      /** New files that the project's ignore rules leave out. */
      readonly dropped: number;
    };

/** What a run changed in its copy, as texts; or the one reason why nothing can be carried over. */
export async function collectCopy(project: CopiedProject): Promise<CopyCollection> {
  if (await sourceChanged(project)) return { code: 'TASK_WORKCOPY_SOURCE_CHANGED' };
  return changesInCopy(project);
}

/** True when nothing of the copy would have to be carried over. */
export async function isUntouched(project: CopiedProject): Promise<boolean> {
  const found = await changesInCopy(project);
  return !('code' in found) && found.changes.length === 0;
}

async function changesInCopy(project: CopiedProject): Promise<CopyCollection> {
  const { root, copy, hasGit, baseline, alive } = project;
  const { names, whole } = await projectFiles(copy);
  if (!whole) return { code: 'TASK_WORKCOPY_LIMIT' };
  const present = new Set(names);
  if ([...baseline].some(([name, { secret }]) => !secret && !present.has(name))) {
    return { code: 'TASK_WORKCOPY_DELETE_UNSUPPORTED' };
  }
  const ignored = await ignoredOf(root, hasGit ? names.filter((name) => !baseline.has(name)) : []);
  const changes: CollectedChange[] = [];
  for (const name of names) {
    alive();
    if (isSecretFile(join(root, name))) return { code: UNSUPPORTED };
    const change = ignored.has(name) ? null : await changeOf(project, name);
    if (typeof change === 'string') return { code: change };
    if (change) changes.push(change);
  }
  return { changes, directories: await missingFolders(project, changes), dropped: ignored.size };
}

async function sourceChanged({ root, baseline }: CopiedProject): Promise<boolean> {
  const now = new Map<string, string>();
  await inBatches((await keptNames(root)).names, async (name) => {
    const state = await fileState(join(root, name));
    if (state) now.set(name, state.signature);
  });
  return (
    now.size !== baseline.size || [...baseline].some(([name, { signature }]) => now.get(name) !== signature)
  );
}

async function changeOf(
  project: CopiedProject,
  relative: string,
): Promise<CollectedChange | CopyCode | null> {
  const before = project.baseline.get(relative);
  const path = join(project.copy, relative);
  const state = await fileState(path);
  if (!state || before?.secret) return UNSUPPORTED;
  if (state.signature === before?.copySignature) return null;
  if (state.size > AI_FILE_MAX_BYTES) return UNSUPPORTED;
  const bytes = readPlainFile(path);
  const content = bytes.toString();
  const travels = isText(bytes) && redactSecrets(content) === content;
  if (!before) {
    return travels
      ? { relative, operation: 'create_file', beforeRevision: null, content, mode: state.mode }
      : UNSUPPORTED;
  }
  if (state.mode !== before.mode) return 'TASK_WORKCOPY_MODE_CHANGE';
  const old = readPlainFile(join(project.root, relative));
  if (old.equals(bytes)) return null;
  return travels
    ? { relative, operation: 'edit_file', beforeRevision: sha256Hex(old), content }
    : UNSUPPORTED;
}

/** A name that git still prints in quotes matches nothing, and so goes to the judgement instead of past it. */
async function ignoredOf(root: string, names: readonly string[]): Promise<Set<string>> {
  const ignored = new Set<string>();
  for (let at = 0; at < names.length; at += IGNORE_BATCH) {
    const asked = names.slice(at, at + IGNORE_BATCH);
    const { code, stdout } = await runGit(['-c', 'core.quotepath=off', 'check-ignore', '--', ...asked], root);
    if (code !== 0 && code !== 1) throw copyError('TASK_WORKCOPY_INSPECTION_FAILED');
    for (const name of stdout.split('\n').map(fromGitName)) if (asked.includes(name)) ignored.add(name);
  }
  return ignored;
}

async function missingFolders({ root, copy }: CopiedProject, changes: readonly CollectedChange[]) {
  const found = new Map<string, CollectedFolder>();
  for (const change of changes) {
    let relative = dirname(change.relative);
    while (relative !== '.' && !found.has(relative) && !existsSync(join(root, relative))) {
      found.set(relative, { relative, mode: (await stat(join(copy, relative))).mode & 0o777 });
      relative = dirname(relative);
    }
  }
  const depth = ({ relative }: CollectedFolder) => relative.split(sep).length;
  return [...found.values()].sort((one, other) => depth(one) - depth(other));
}
