import { constants } from 'node:fs';
import { copyFile, lstat, mkdir, readdir, realpath, symlink } from 'node:fs/promises';
import { basename, dirname, join, relative } from 'node:path';
import { isFolder } from '../../../core/look-up.ts';
import { ownTemp, removeFolder } from '../../../core/own-temp.ts';
import { isWithin } from '../../../core/safe/index.ts';
import type { Collection } from './carry-over.ts';
import { collectCopy } from './collect-copy.ts';
import { type BaselineEntry, copyError, keptNames } from './copy-baseline.ts';
import { CLONE_BYTES_MAX, fileState, inBatches } from './project-files.ts';

const LIBRARIES = 'node_modules';
/** Not linked: the real libraries are read-only for a test, and its tools must be able to write their caches. */
const CACHE_NAMES = new Set(['.cache', '.vite', '.vite-temp', '.vitest']);

export interface RunCopy {
  readonly copy: string;
  /** The command's own temporary folder: nothing written there is carried over. */
  readonly scratch: string;
  /** The caller holds these read-only. */
  readonly libraryRoots: readonly string[];
  /** Wherever the project has installed libraries, by their names in it. */
  readonly libraryFolders: readonly string[];
  /** `attached`: what the person sent along in the chat. */
  collect(attached?: readonly string[]): Promise<Collection>;
  dispose(): Promise<void>;
}

/** A private copy of what the project keeps, for one command. `alive` throws to abort. */
export async function prepareRunCopy(
  root: string,
  alive: () => void,
  hidden: ReadonlySet<string>,
): Promise<RunCopy> {
  const names = await keptNames(root);
  const folder = ownTemp('run-copy');
  const [copy, scratch] = [join(folder, 'project'), join(folder, 'tmp')];
  try {
    for (const made of [copy, scratch]) await mkdir(made, { mode: 0o700 });
    const baseline = await cloneFiles(
      root,
      copy,
      names.filter((name) => !isUnder(hidden, name)),
      alive,
    );
    const project = { root, copy, baseline, hidden, alive };
    const libraryRoots = await libraryRootsOf(root);
    for (const real of libraryRoots) await linkLibraries(real, join(copy, LIBRARIES), root, copy);
    return {
      copy,
      scratch,
      libraryRoots,
      libraryFolders: libraryFoldersOf(root, names),
      collect: (attached) => collectCopy(project, attached),
      dispose: () => removeFolder(folder),
    };
  } catch (error) {
    await removeFolder(folder);
    throw error;
  }
}

/** A disk that lets files share their contents copies a table of any size at once. Tells whether it did. */
const shared = (source: string, target: string): Promise<boolean> =>
  copyFile(source, target, constants.COPYFILE_FICLONE_FORCE).then(
    () => true,
    () => false,
  );

async function cloneFiles(root: string, copy: string, names: readonly string[], alive: () => void) {
  const baseline = new Map<string, BaselineEntry>();
  const folders = new Map<string, Promise<unknown>>();
  let bytes = 0;
  let canShare = true;
  await inBatches(names, async (name) => {
    alive();
    const [source, target] = [join(root, name), join(copy, name)];
    const state = await fileState(source);
    if (!state) return;
    const { signature } = state;
    const parent = dirname(target);
    if (!folders.has(parent)) folders.set(parent, mkdir(parent, { recursive: true }));
    await folders.get(parent);
    // Never a hard link: a test would write through it into the project.
    canShare &&= await shared(source, target);
    if (!canShare) {
      bytes += state.size;
      if (bytes > CLONE_BYTES_MAX) throw copyError('TASK_WORKCOPY_LIMIT');
      await copyFile(source, target, constants.COPYFILE_FICLONE).catch(async (error) => {
        if (await fileState(source)) throw error;
      });
    }
    const [now, clone] = await Promise.all([fileState(source), fileState(target)]);
    if (!clone || now?.signature !== signature) throw copyError('TASK_WORKCOPY_SOURCE_CHANGED');
    baseline.set(name, { signature, clone });
  });
  return baseline;
}

const libraryFoldersOf = (root: string, names: readonly string[]): string[] =>
  names
    .filter((name) => basename(name) === 'package.json')
    .map((name) => join(dirname(name), LIBRARIES))
    .filter((name) => isFolder(join(root, name)));

const isUnder = (hidden: ReadonlySet<string>, name: string): boolean =>
  name !== '.' && (hidden.has(name) || isUnder(hidden, dirname(name)));

async function libraryRootsOf(root: string): Promise<string[]> {
  const folder = join(root, LIBRARIES);
  const stat = await lstat(folder).catch(() => null);
  return stat?.isDirectory() ? [await realpath(folder)] : [];
}

async function linkLibraries(real: string, into: string, root: string, copy: string): Promise<void> {
  await mkdir(into);
  await inBatches(await readdir(real, { withFileTypes: true }), async (entry) => {
    if (CACHE_NAMES.has(entry.name)) return;
    const [source, link] = [join(real, entry.name), join(into, entry.name)];
    if (entry.isDirectory() && entry.name.startsWith('@')) return linkLibraries(source, link, root, copy);
    // A package of the project itself is closed to the test: it gets the copy's.
    const target = entry.isSymbolicLink() ? await realpath(source).catch(() => '') : '';
    await symlink(isWithin(target, root) ? join(copy, relative(root, target)) : source, link);
  });
}
