// Files that are still being made or copied. Their names hold the workspace's process id, so that what a crash
// left behind can be told from another run's work.
import { randomBytes } from 'node:crypto';
import { constants, createReadStream, createWriteStream, mkdtempSync } from 'node:fs';
import { copyFile, open } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, extname, join, parse } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { codeOf, isNoSpace } from '../../../../shared/errors.ts';
import { PART_NAME } from '../../../../shared/file-types.ts';
import { attempt } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { namesIn } from '../../../core/look-up.ts';
import { isFar } from '../../../core/mounts.ts';
import { isTooBig, whyNotSaved } from '../../../core/not-saved.ts';
import { disk, isThere } from '../../../core/safe/index.ts';
import { closeSync, openSync, renameSync, rmSync } from '../../../core/safe/patient-fs.ts';
import { isAllowedPath, makeFolders } from '../../files/index.ts';
import { type FfResult, killAll, run } from './runner.ts';

const WORK_NAME = /^\.?vnt-(?:part|video)-(\d+)-/;

const PIECE = 16 * 2 ** 20;
const COPY_MS = 24 * 3_600_000;

const inUse = new Set<string>();
let ending = new AbortController();

function remove(path: string): void {
  inUse.delete(path);
  attempt('[ffmpeg] clean-up', () => rmSync(path, { recursive: true, force: true }));
}

/** At quit: no ffmpeg, no copying and no unfinished work outlives the workspace. */
export function endAll(): void {
  killAll();
  ending.abort();
  ending = new AbortController();
  inUse.forEach(remove);
}

function hasEnded(pid: number): boolean {
  try {
    return !process.kill(pid, 0);
  } catch (error) {
    return codeOf(error) === 'ESRCH';
  }
}

const partIn = (folder: string, ext: string) =>
  join(folder, `${PART_NAME}${process.pid}-${randomBytes(4).toString('hex')}${ext}`);

/** An empty piece of unfinished work, by which a later start knows the folder again. */
export const leaveMark = (folder: string): void =>
  attempt('[ffmpeg] mark', () => closeSync(openSync(partIn(folder, ''), 'w')));

export const isUnfinished = (name: string): boolean => WORK_NAME.test(name);

/** Removes the unfinished work of workspaces that no longer run. */
export function sweepLeftovers(folder: string, names: readonly string[] = namesIn(folder)): void {
  for (const name of names) {
    const pid = Number(WORK_NAME.exec(name)?.[1]);
    if (pid && hasEnded(pid)) remove(join(folder, name));
  }
}

/** A disk on the network may take long, or die meanwhile: there another process waits for it. */
async function keepOnDisk(path: string): Promise<FfResult> {
  if (isFar(dirname(path))) return run('sync', [path], ending.signal, COPY_MS);
  const file = await open(path);
  await file.sync().finally(() => file.close());
  return { ok: true };
}

/** As when a stick is pulled out in the middle of the work. */
const folderGone = (): FfResult => ({ ok: false, unwritten: true, error: t('main.files.folderGone') });

/**
 * Has `make` write a hidden file beside `out`, and gives it its name only when it is complete and on disk.
 * The name may be chosen at that moment, by `finalName`.
 */
export async function whenComplete(
  out: string,
  make: (partial: string) => Promise<FfResult>,
  finalName: () => string = () => out,
): Promise<FfResult> {
  const partial = partIn(dirname(out), extname(out));
  inUse.add(partial);
  try {
    // Outside the open projects no folder is made: one that is missing there belongs to a project that has moved.
    if (isAllowedPath(out)) makeFolders(dirname(out));
    const result = await make(partial);
    if (!result.ok) return result.stopped || isThere(dirname(out)) ? result : folderGone();
    const kept = await keepOnDisk(partial);
    if (!kept.ok) return kept;
    renameSync(partial, finalName());
    return result;
  } catch (error) {
    if (codeOf(error) === 'ENOENT' && !isThere(dirname(out))) return folderGone();
    return { ok: false, unwritten: isNoSpace(error) || isTooBig(error), error: whyNotSaved(error) };
  } finally {
    remove(partial);
  }
}

/**
 * Many file systems copy without moving a byte. Where that fails, `copyFile` would hold up a quit to its end. And a disk on
 * the network that dies meanwhile would hold it up for good, unless another process copies.
 */
export const copyWhole = (
  source: string,
  out: string,
  signal = ending.signal,
  finalName?: () => string,
): Promise<FfResult> => {
  const make = async (partial: string) => {
    if ([source, partial].some((path) => isFar(dirname(path)))) {
      // Where nothing can be written this fails with its reason.
      closeSync(openSync(partial, 'w'));
      return run('cp', ['--', source, partial], signal, COPY_MS);
    }
    await copyFile(source, partial, constants.COPYFILE_FICLONE_FORCE).catch(() =>
      pipeline(createReadStream(source, { highWaterMark: PIECE }), createWriteStream(partial), { signal }),
    );
    return { ok: true };
  };
  return whenComplete(out, make, finalName);
};

/** The path itself, or the next one with a number that no file has. */
export function freePath(path: string): string {
  const { dir, name, ext } = parse(path);
  let free = path;
  for (let n = 2; disk().lstat(free); n++) free = join(dir, `${name} ${n}${ext}`);
  return free;
}

let hasSwept = false;

/** Lends a private temporary folder. As ffmpeg's working folder it lets a graph name files by plain names. */
export async function inWorkFolder<T>(work: (folder: string) => Promise<T>): Promise<T> {
  if (!hasSwept) sweepLeftovers(tmpdir());
  hasSwept = true;
  const folder = mkdtempSync(join(tmpdir(), `vnt-video-${process.pid}-`));
  inUse.add(folder);
  try {
    return await work(folder);
  } finally {
    remove(folder);
  }
}
