// New files as a diff shows them. Git itself compares only what it already keeps.
import { join } from 'node:path';
import { type DiskReader, diskReader } from '../../core/disk-reader.ts';
import { repoRootOf } from './repo-lock.ts';
import { runGit } from './run-git.ts';

const FILE_MAX_BYTES = 256 * 1024;
const ALL_MAX_CHARS = 12 * 1024 * 1024;

export async function diffOfNewFiles(dir: string): Promise<string> {
  const root = (await repoRootOf(dir)) ?? dir;
  const { stdout } = await runGit(['ls-files', '--others', '--exclude-standard', '-z'], root);
  const disk = diskReader(root);
  let diff = '';
  for (const name of stdout.split('\0').filter(Boolean)) {
    if (diff.length > ALL_MAX_CHARS) break;
    diff += await pieceOf(disk, root, name).catch(() => '');
  }
  return diff;
}

async function pieceOf(disk: DiskReader, root: string, name: string): Promise<string> {
  const path = join(root, name);
  const found = await disk.lstat(path);
  // A link, or a repository of its own.
  if (!found?.isFile()) return '';
  const head = `diff --git a/${name} b/${name}\nnew file\n`;
  const text = found.size > FILE_MAX_BYTES ? '' : ((await disk.text(path)) ?? '');
  if (text === '' || text.includes('\0')) return head;
  const lines = text.replace(/\n$/, '').split('\n');
  const added = lines.map((line) => `+${line}\n`).join('');
  return `${head}--- /dev/null\n+++ b/${name}\n@@ -0,0 +1,${lines.length} @@\n${added}`;
}
