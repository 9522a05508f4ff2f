import { homedir } from 'node:os';
import { basename, dirname, join, relative, resolve } from 'node:path';
import { codeOf } from '../../../shared/errors.ts';
import { disk } from '../../core/safe/disk.ts';
import {
  closeSync,
  lstatSync,
  mkdirSync,
  openSync,
  renameSync,
  rmSync,
  writeSync,
} from '../../core/safe/patient-fs.ts';

/** Moves a file or a folder to the trash that the person's file manager shows, with the way back. */
export async function trashItem(path: string): Promise<void> {
  const item = join(disk().realPath(dirname(resolve(path))), basename(path));
  const { dev } = lstatSync(item);
  const home = join(process.env.XDG_DATA_HOME || join(homedir(), '.local', 'share'), 'Trash');
  mkdirSync(home, { recursive: true, mode: 0o700 });
  if (lstatSync(home).dev === dev) return move(item, home, item);
  // A rename can't leave its disk: every disk has a trash of its own at its top.
  const top = topOfDisk(dirname(item), dev);
  move(item, join(top, `.Trash-${process.getuid?.()}`), relative(top, item));
}

function move(item: string, trash: string, origin: string): void {
  for (const folder of ['files', 'info']) mkdirSync(join(trash, folder), { recursive: true, mode: 0o700 });
  const deleted = new Date(Date.now() - new Date().getTimezoneOffset() * 60_000).toISOString().slice(0, 19);
  const way = origin.split('/').map(encodeURIComponent).join('/');
  const note = `[Trash Info]\nPath=${way}\nDeletionDate=${deleted}\n`;
  const name = reserve(join(trash, 'info'), basename(item), note);
  try {
    renameSync(item, join(trash, 'files', name));
  } catch (error) {
    rmSync(join(trash, 'info', `${name}.trashinfo`));
    throw error;
  }
}

/** The note is made first and alone: it claims a name that no other item has. */
function reserve(folder: string, name: string, note: string): string {
  for (let number = 1; ; number += 1) {
    const free = number === 1 ? name : `${name}.${number}`;
    try {
      const file = openSync(join(folder, `${free}.trashinfo`), 'wx', 0o600);
      try {
        writeSync(file, note);
      } finally {
        closeSync(file);
      }
      return free;
    } catch (error) {
      if (codeOf(error) !== 'EEXIST') throw error;
    }
  }
}

function topOfDisk(folder: string, dev: number): string {
  const parent = dirname(folder);
  return parent === folder || lstatSync(parent).dev !== dev ? folder : topOfDisk(parent, dev);
}
