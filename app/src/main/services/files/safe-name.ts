import { extname, parse } from 'node:path';

/** Leaves room for a time stamp and a counter in front, also when every letter takes four bytes. */
const NAME_MAX = 50;

/** Copies of attached files stand in one folder, where several may have the same name. */
export const stampedName = (name: string, count: number): string =>
  `${Date.now()}_${count}_${safeName(name)}`;

/** The queue keeps a picture under a number: its agent finds it by the name that the person knows, too. */
export const pictureName = (name: string, kept: string): string =>
  `${parse(kept).name}_${safeName(parse(name).name)}${extname(kept)}`;

const STAMPED_MAX_BYTES = 200;

/** The name by which people and agents look for an old file, unless it fills all that a folder takes: a stamp comes in front. */
export const keptName = (name: string): string =>
  Buffer.byteLength(name) > STAMPED_MAX_BYTES ? safeName(name) : name;

/** A file's name as one segment that can't lead out of its folder. */
export function safeName(name: string): string {
  const clean = name.replace(/[^\p{L}\p{M}\p{N}._-]+/gu, '_').replace(/^\.+/, '');
  const letters = [...clean];
  if (letters.length <= NAME_MAX) return clean || 'file';
  const extension = [...extname(clean)].slice(0, 10);
  return [...letters.slice(0, NAME_MAX - extension.length), ...extension].join('');
}
