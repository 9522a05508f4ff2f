// The old bytes of edited files. They lie outside the projects, so no tree, status or watcher sees them.
import { lstatSync, mkdirSync, rmSync, unlinkSync, writeFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { codeOf } from '../../../shared/errors.ts';
import { attempt } from '../../core/attempt.ts';
import { namesIn } from '../../core/look-up.ts';
import { inPieces, isData, isDatabase, keptName, mkdirsDurable, writeLargeFile } from '../files/index.ts';

const BACKUP_KEEP_MS = 7 * 24 * 60 * 60 * 1000;
const BACKUP_MAX = 200;
const TABLE_VERSIONS_MAX = 10;
const PASSING_MAX_BYTES = 2 ** 30;
/** The record of a batch holds the old texts too. Copies of a larger one would push out those of a whole week. */
export const BATCH_BACKUPS_MAX = 30;

export const retention = () => ({ cutoff: Date.now() - BACKUP_KEEP_MS, maxCount: BACKUP_MAX });

/** Who wrote an old state that is kept: the person, or a program that an agent ran. */
export type Writer = 'PERSON' | 'PROGRAM';
const MARKS = { PERSON: 'yours_', PROGRAM: 'made_' };
const GONE_MARK = 'gone_';
/** The copy of what a program has made, or deleted. */
const BY_PROGRAM = /^\d+_\d+_[0-9a-f]{6}_(?:made|(gone))_/;
export const isByProgram = (copy: string): boolean => BY_PROGRAM.test(basename(copy));

/** A table or a database changes daily, and so does what a program makes, unlike a picture of the person. */
const hasVersions = (path: string, writer?: Writer): boolean =>
  isData(path) || isDatabase(path) || writer === 'PROGRAM' || BY_PROGRAM.test(path);

interface Kept {
  readonly folder: string;
  readonly number: number;
  /** The file whose old bytes these are. */
  readonly target: string;
  readonly writer?: Writer | undefined;
  /** A script has deleted it. */
  readonly isGone?: boolean | undefined;
}

/** Where the copy goes. */
export function placeOf({ folder, number, target, writer, isGone }: Kept): string {
  const kind = isGone ? GONE_MARK : writer ? MARKS[writer] : '';
  // Many a project has a `data.csv`.
  const mark = isGone || hasVersions(target, writer) ? `${sha256Hex(target).slice(0, 6)}_${kind}` : '';
  return join(folder, `${Date.now()}_${number}_${mark}${keptName(basename(target))}`);
}

/** A copy that is brought back under a new name is open to whom the file was. Here its folder is closed to others. */
const modeOf = ({ target }: Kept): number =>
  0o600 | ((lstatSync(target, { throwIfNoEntry: false })?.mode ?? 0) & 0o666);

/**
 * A backup that can't be written stops the edit. `isKept`: a batch's record already holds these bytes on the disk.
 * Answers where the old bytes are.
 */
export function backupFile(kept: Kept, bytes: Uint8Array, isKept: boolean): string {
  const path = placeOf(kept);
  writePrivate(path, bytes, !isKept, modeOf(kept));
  return path;
}

/** The same for a file of any length, while everything else goes on. */
export async function keepLongFile(path: string, kept: Kept, bytes: Uint8Array): Promise<void> {
  mkdirsDurable(kept.folder, 0o700);
  await writeLargeFile(path, inPieces(bytes), modeOf(kept));
}

/** Keeps what one revert takes away, under the files' paths in the project. */
export type RevertBackup = (relative: string, bytes: Uint8Array) => void;

/** These may be the only copies of the person's own work, and there may be thousands: they are never pruned. */
export function revertBackup(folder: () => string, number: number): RevertBackup {
  const name = `${Date.now()}_${number}`;
  return (relative, bytes) => writePrivate(join(folder(), 'reverted', name, relative), bytes);
}

function writePrivate(path: string, bytes: Uint8Array, flush = true, mode = 0o600): void {
  mkdirSync(dirname(path), { recursive: true, mode: 0o700 });
  try {
    writeFileSync(path, bytes, { flag: 'wx', mode, flush });
  } catch (error) {
    // A full disk has taken a part of it, which would pass for an old state.
    if (codeOf(error) !== 'EEXIST') rmSync(path, { force: true });
    throw error;
  }
}

export function pruneBackups(folder: string): void {
  const { cutoff, maxCount } = retention();
  const newestFirst = namesIn(folder)
    .flatMap((name) => {
      const stat = lstatSync(join(folder, name), { throwIfNoEntry: false });
      return stat?.isFile() ? [{ name, time: stat.mtimeMs }] : [];
    })
    .sort((one, other) => other.time - one.time);
  for (const [place, { name, time }] of newestFirst.entries()) {
    if (time < cutoff || place >= maxCount)
      attempt('[edits] an old backup stays', () => unlinkSync(join(folder, name)));
  }
}

/** What a script has deleted may be one export of many under the same name, and no older state of the next. */
const isGoneCopy = (name: string): boolean => BY_PROGRAM.exec(name)?.[1] !== undefined;

const newestIn = (folder: string): string[] =>
  namesIn(folder)
    .sort(new Intl.Collator('en', { numeric: true }).compare)
    .reverse();

/**
 * What a long table held before each change would fill the disk in time. The oldest stays, and of the person's own states
 * and those of programs the newest of each: a script that an agent tries a dozen times pushes out nothing of the person. Of
 * their pictures and documents there are few, and they stay.
 */
export function pruneTables(folder: string): void {
  const versions = new Map<string, string[]>();
  for (const name of newestIn(folder).filter((each) => hasVersions(each) && !isGoneCopy(each))) {
    const table = name.replace(/^\d+_\d+_/, '');
    versions.set(table, [...(versions.get(table) ?? []), name]);
  }
  for (const names of versions.values())
    for (const name of names.slice(TABLE_VERSIONS_MAX, -1)) unlinkSync(join(folder, name));
}

/**
 * An import that deletes one export a day would fill the disk, too: each has a new name. All copies of the last week stay,
 * and of the older ones those longest that the person may have written, then tables, then what programs have made.
 */
export function prunePassing(folder: string): void {
  const rankOf = (name: string) => (isGoneCopy(name) ? Number(hasVersions(name.replace(BY_PROGRAM, ''))) : 2);
  const names = newestIn(folder).filter((name) => BY_PROGRAM.test(name));
  const { cutoff, maxCount } = retention();
  let [count, bytes] = [0, 0];
  for (const name of names.sort((one, other) => rankOf(one) - rankOf(other))) {
    const path = join(folder, name);
    const { size } = lstatSync(path);
    const isRoom = count < maxCount && bytes + size <= PASSING_MAX_BYTES;
    if (isRoom || Number.parseInt(name, 10) >= cutoff) [count, bytes] = [count + 1, bytes + size];
    else unlinkSync(path);
  }
}
