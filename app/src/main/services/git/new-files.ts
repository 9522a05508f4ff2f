// Git compares only what its index names. By a copy of it that names the new files too, a diff shows what they hold,
// and a moved file is one change. The person's own index stays as it is.
import { copyFile, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { isMissing } from '../../../shared/errors.ts';
import { diskReader } from '../../core/disk-reader.ts';
import { ownTemp, removeFolder } from '../../core/own-temp.ts';
import { repoRootOf } from './repo-lock.ts';
import { type GitRunner, runGit } from './run-git.ts';

/** Larger files are listed, and not shown. */
const FILE_MAX_BYTES = 256 * 1024;
const ALL_MAX_BYTES = 8 * 1024 * 1024;

export async function withNewFiles<Answer>(
  dir: string,
  read: (run: GitRunner) => Promise<Answer>,
): Promise<Answer> {
  const root = (await repoRootOf(dir)) ?? dir;
  const [names, own] = await Promise.all([
    newFilesIn(root),
    runGit(['rev-parse', '--git-path', 'index'], root),
  ]);
  if (names.length === 0) return read(runGit);
  const folder = ownTemp('git-index');
  try {
    const index = join(folder, 'index');
    const list = join(folder, 'names');
    // Before the first version there may be none.
    const isCopied = await copyFile(resolve(root, own.stdout.trim()), index).then(() => true, isMissing);
    if (!isCopied) return await read(runGit);
    await writeFile(list, names.join('\0'));
    const run: GitRunner = (args, cwd) => runGit(args, cwd, { GIT_INDEX_FILE: index });
    const named = ['add', '--intent-to-add', `--pathspec-from-file=${list}`, '--pathspec-file-nul'];
    const { code } = await run(['--literal-pathspecs', ...named], root);
    return await read(code === 0 ? run : runGit);
  } finally {
    await removeFolder(folder);
  }
}

async function newFilesIn(root: string): Promise<readonly string[]> {
  const { stdout } = await runGit(['ls-files', '--others', '--exclude-standard', '-z'], root);
  const disk = diskReader(root);
  const names: string[] = [];
  let bytes = 0;
  for (const name of stdout.split('\0').filter(Boolean)) {
    const found = await disk.lstat(join(root, name)).catch(() => undefined);
    // A link, or a repository of its own.
    if (!found?.isFile() || found.size > FILE_MAX_BYTES) continue;
    bytes += found.size;
    if (bytes > ALL_MAX_BYTES) break;
    names.push(name);
  }
  return names;
}
