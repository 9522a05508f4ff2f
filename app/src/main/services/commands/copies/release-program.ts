import { lstat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { crashHold } from '../../../core/crash-hold.ts';
import { readPlainFile, resolveSafe } from '../../../core/safe/index.ts';
import { utimesSync } from '../../../core/safe/patient-fs.ts';
import { inPieces, isAllowedPath, MADE_MAX_BYTES, makeFolders, writeLargeFile } from '../../files/index.ts';

/** One program of a release, in place of the old one. It keeps its time, which tells whether somebody has built it since. */
export async function takeProgram(made: string, target: string): Promise<boolean> {
  const isOpen = isAllowedPath(target) && resolveSafe(target) === target && !crashHold();
  const { size, mtimeMs } = await lstat(made);
  if (!isOpen || size > MADE_MAX_BYTES) return false;
  makeFolders(dirname(target));
  await writeLargeFile(target, inPieces(readPlainFile(made)), 0o755);
  utimesSync(target, mtimeMs / 1000, mtimeMs / 1000);
  return true;
}
