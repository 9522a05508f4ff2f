import { homedir } from 'node:os';
import { basename, dirname, join, relative, resolve } from 'node:path';
import { codeOf } from '../../../shared/errors.ts';
import { diskReader, told } from '../../core/disk-reader.ts';
import { isReadOnly } from '../../core/not-saved.ts';
import { disk, isThere } from '../../core/safe/disk.ts';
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
  try {
    move(item, join(top, `.Trash-${process.getuid?.()}`), relative(top, item));
  } catch (error) {
    // On a second disk that place is often closed to everybody but the system.
    if (!isReadOnly(error) || lstatSync(item).isDirectory()) throw error;
    await copyAway(item, home);
  }
}

function move(item: string, trash: string, origin: string): void {
  const place = placeIn(trash, basename(item), origin);
  try {
    renameSync(item, place.path);
  } catch (error) {
    rmSync(place.note);
    throw error;
  }
}

async function copyAway(file: string, trash: string): Promise<void> {
  const place = placeIn(trash, basename(file), file);
  let isWhole = false;
  try {
    (await told(diskReader(dirname(file)).copy(file, place.path)))();
    isWhole = true;
    rmSync(file);
  } catch (error) {
    // A disk that dies meanwhile may have removed the file: then the copy is all that is left.
    if (!isWhole || isThere(file)) for (const path of [place.path, place.note]) rmSync(path, { force: true });
    throw error;
  }
}

function placeIn(trash: string, wanted: string, origin: string): { path: string; note: string } {
  for (const folder of ['files', 'info']) mkdirSync(join(trash, folder), { recursive: true, mode: 0o700 });
  const deleted = new Date(Date.now() - new Date().getTimezoneOffset() * 60_000).toISOString().slice(0, 19);
  const way = origin.split('/').map(encodeURIComponent).join('/');
  const text = `[Trash Info]\nPath=${way}\nDeletionDate=${deleted}\n`;
  const name = reserve(join(trash, 'info'), wanted, text);
  return { path: join(trash, 'files', name), note: join(trash, 'info', `${name}.trashinfo`) };
}

/** The note is made first and alone: it claims a name that no other item has. */
function reserve(folder: string, name: string, note: string): string {
  for (let number = 1; ; number += 1) {
    const free = number === 1 ? name : `${name}.${number}`;
    try {
      const path = join(folder, `${free}.trashinfo`);
      const file = openSync(path, 'wx', 0o600);
      try {
        writeSync(file, note);
      } catch (error) {
        // A full disk takes the empty file, and no word of the note.
        rmSync(path, { force: true });
        throw error;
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
