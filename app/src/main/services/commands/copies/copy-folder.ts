// The private folder of a working copy: made, filled and removed without following a link.
import {
  closeSync,
  constants,
  fchmodSync,
  fstatSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf } from '../../../../shared/errors.ts';
import { openExact, withExact } from '../../../core/safe/index.ts';
import { fail } from '../../../core/task-values.ts';
import { ownTemp } from '../../evidence/runs/native-run-check.ts';
import { pacer, type WorkingSnapshot } from './working-snapshot.ts';

const FOLDER = constants.O_RDONLY | constants.O_DIRECTORY;
/**
 * O_EXCL refuses a name that already exists, so a file is written only where none stood before.
 */
const NEW_FILE = constants.O_WRONLY | constants.O_CREAT | constants.O_EXCL;

/**
 * Device and inode are noted at the making, so that `remove` can tell this folder from another one
 * put at the same path.
 */
export function makeCopyFolder() {
  const path = ownTemp('command-copy');
  const made = lstatSync(path);
  return {
    path,

    /** Before any file of the project is read: a system may ignore the refusal of links without a word. */
    probe(): void {
      const [folder, link] = [join(path, '.probe-dir'), join(path, '.probe-link')];
      mkdirSync(folder);
      writeFileSync(join(folder, 'empty'), '', { flag: 'wx', mode: 0o600 });
      symlinkSync(folder, link);
      try {
        closeSync(openExact(join(link, 'empty')));
        // Reached only if the link was followed. The catch below passes this failure on, since its
        // code is neither ELOOP nor EMLINK.
        fail('TASK_WORKCOPY_PLATFORM_UNVERIFIED');
      } catch (error) {
        if (!['ELOOP', 'EMLINK'].includes(codeOf(error))) throw error;
      }
      for (const each of [link, folder]) rmSync(each, { recursive: true });
    },

    async fill({ entries, directories }: WorkingSnapshot, alive: () => void): Promise<void> {
      const pace = pacer(alive);
      // Each folder is open to its owner at first. With its final mode, such as 0o555, it would
      // refuse the files still to be written into it.
      for (const name of directories.keys()) mkdirSync(join(path, name), { recursive: true, mode: 0o700 });
      for (const [name, { content, mode }] of entries) {
        await pace();
        const write = (fd: number) => {
          writeFileSync(fd, content);
          // The umask cuts the mode given at opening: 0o775 becomes 0o755 under 022. Setting it on
          // the descriptor restores it in full.
          fchmodSync(fd, mode);
        };
        withExact(join(path, name), NEW_FILE, write, mode);
      }
      // Deepest first, so that a closed folder never stands before its children.
      for (const [name, mode] of [...directories].reverse())
        withExact(join(path, name), FOLDER, (fd) => fchmodSync(fd, mode));
    },

    async remove(): Promise<void> {
      const now = lstatSync(path);
      if (now.dev !== made.dev || now.ino !== made.ino) fail('TASK_WORKCOPY_PATH_CHANGED');
      // The copied modes may forbid listing or deleting, which would make the removal fail.
      openToOwner(path);
      await rm(path, { recursive: true, force: true });
    },
  };
}

function openToOwner(folder: string): void {
  // Adds the owner's rights and keeps the others, as 0o555 becomes 0o755. This comes before the
  // listing, which needs them. Links don't count as directories below, so none is followed.
  withExact(folder, FOLDER, (fd) => fchmodSync(fd, (fstatSync(fd).mode & 0o777) | 0o700));
  for (const entry of readdirSync(folder, { withFileTypes: true }))
    if (entry.isDirectory()) openToOwner(join(folder, entry.name));
}
