// Git compares only what its index names. By a copy of it that names the new files too, a diff shows what they hold,
// and a moved file is one change. The person's own index stays as it is.
import { utimes, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isMissing } from '../../../shared/errors.ts';
import { orElse } from '../../core/attempt.ts';
import { type DiskReader, diskReader } from '../../core/disk-reader.ts';
import { ownTemp, removeFolder } from '../../core/own-temp.ts';
import { repoRootOf } from './repo-lock.ts';
import { FOLDER_MAX_FILES } from './repo-status.ts';
import { type GitRunner, runGit } from './run-git.ts';

/** Larger files are listed, and not shown. */
const FILE_MAX_BYTES = 256 * 1024;
const ALL_MAX_BYTES = 8 * 1024 * 1024;
/** Git reads a moved photo whole to know it again. With films that would take minutes. */
const MOVED_MAX_BYTES = 1024 ** 3;
const PORTION = 200;

/** `filesIn` tells how many files a new folder holds, by its name with the slash at its end. */
export async function withNewFiles<Answer>(
  dir: string,
  readWith: (run: GitRunner, filesIn: ReadonlyMap<string, number>) => Promise<Answer>,
): Promise<Answer> {
  const root = (await repoRootOf(dir)) ?? dir;
  const [{ names, filesIn }, own] = await Promise.all([
    newFilesIn(root),
    runGit(['rev-parse', '--git-path', 'index'], root),
  ]);
  const read = (run: GitRunner) => readWith(run, filesIn);
  if (names.length === 0) return read(runGit);
  // On a full disk the changes show too, only without what new files hold.
  const folder = orElse(() => ownTemp('git-index'), undefined);
  if (!folder) return read(runGit);
  try {
    const index = resolve(root, own.stdout.trim());
    return await read(await runnerNaming(names, { root, index, folder }).catch(() => runGit));
  } finally {
    await removeFolder(folder);
  }
}

interface Places {
  readonly root: string;
  readonly index: string;
  /** Takes the copy. */
  readonly folder: string;
}

async function runnerNaming(names: readonly string[], { root, index, folder }: Places): Promise<GitRunner> {
  const copy = join(folder, 'index');
  const list = join(folder, 'names');
  await copyIndex(diskReader(root), index, copy).catch((error) => {
    // Before the first version there may be none.
    if (!isMissing(error)) throw error;
  });
  await writeFile(list, names.join('\0'));
  const run: GitRunner = (args, cwd) => runGit(args, cwd, { GIT_INDEX_FILE: copy });
  const named = ['add', '--intent-to-add', `--pathspec-from-file=${list}`, '--pathspec-file-nul'];
  const { code } = await run(['--literal-pathspecs', ...named], root);
  return code === 0 ? run : runGit;
}

/** Git looks into a file only where it may have changed within the second in which the index was written: the copy keeps that. */
async function copyIndex(disk: DiskReader, own: string, copy: string): Promise<void> {
  const found = await disk.stat(own);
  const bytes = await disk.bytes(own);
  if (!found || !bytes) throw new Error('The disk does not answer');
  const written = Math.floor(found.mtimeMs / 1000);
  await writeFile(copy, bytes);
  await utimes(copy, written, written);
}

async function newFilesIn(root: string) {
  const list = async (...flags: string[]) => {
    const { stdout } = await runGit(['ls-files', '--exclude-standard', '-z', ...flags], root);
    return stdout.split('\0').filter(Boolean);
  };
  const [others, tops, gone] = await Promise.all([
    list('--others'),
    list('--others', '--directory'),
    list('--deleted'),
  ]);
  // A repository of its own is listed as a folder.
  const all = others.filter((name) => !name.endsWith('/'));
  const filesIn = new Map(tops.filter((name) => name.endsWith('/')).map((folder) => [folder, 0]));
  const folderOf = (name: string) => {
    let end = name.indexOf('/') + 1;
    while (end > 0 && !filesIn.has(name.slice(0, end))) end = name.indexOf('/', end) + 1;
    return name.slice(0, end);
  };
  for (const name of all) {
    const folder = folderOf(name);
    if (folder) filesIn.set(folder, (filesIn.get(folder) ?? 0) + 1);
  }
  const disk = diskReader(root);
  const goneSizes = all.length > 0 ? await savedSizes(gone, root) : new Set();
  const names: string[] = [];
  let bytes = 0;
  let movedBytes = 0;
  for (const name of all) {
    // They may have been moved there.
    if ((filesIn.get(folderOf(name)) ?? 0) > FOLDER_MAX_FILES + gone.length) continue;
    const found = await disk.lstat(join(root, name)).catch(() => undefined);
    // A link.
    if (!found?.isFile()) continue;
    if (found.size > FILE_MAX_BYTES) {
      // Without its new name a photo that has moved would seem deleted.
      if (!goneSizes.has(found.size) || movedBytes + found.size > MOVED_MAX_BYTES) continue;
      movedBytes += found.size;
      names.push(name);
      continue;
    }
    bytes += found.size;
    if (bytes > ALL_MAX_BYTES) break;
    names.push(name);
  }
  return { names, filesIn };
}

/** The sizes that the files have in the last version. */
async function savedSizes(names: readonly string[], root: string): Promise<Set<number>> {
  const sizes = new Set<number>();
  for (let at = 0; at < names.length; at += PORTION) {
    const { stdout } = await runGit(
      ['ls-tree', '-l', '-z', 'HEAD', '--', ...names.slice(at, at + PORTION)],
      root,
    );
    for (const [, size] of stdout.matchAll(/(?:^|\0)\d+ blob \w+ +(\d+)\t/g)) sizes.add(Number(size));
  }
  return sizes;
}
