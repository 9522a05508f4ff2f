import { join, resolve } from 'node:path';
import { diskReader } from '../../core/disk-reader.ts';

/** Where git keeps the state of the work tree with this root; nothing where none is, or its disk doesn't answer. */
export async function gitFolderOf(root: string): Promise<string | undefined> {
  const disk = diskReader(root);
  const place = join(root, '.git');
  const found = await disk.stat(place).catch(() => undefined);
  if (!found || found.isDirectory()) return found && place;
  // A linked work tree and a submodule have a file there, which names the folder.
  const named = /^gitdir: (.+)$/m.exec((await disk.text(place).catch(() => '')) ?? '')?.[1];
  return named && resolve(root, named);
}

/** Where git keeps what all work trees of the repository share. */
export async function sharedGitFolderOf(root: string): Promise<string | undefined> {
  const own = await gitFolderOf(root);
  const named =
    own &&
    (await diskReader(root)
      .text(join(own, 'commondir'))
      .catch(() => '.'));
  return named && resolve(own, named.trim());
}
