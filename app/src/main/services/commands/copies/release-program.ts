/*
 * Puts a built program at its target path and tells by its boolean whether it did; every refusal
 * comes before the first write.
 */
import { lstat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { crashHold } from '../../../core/crash-hold.ts';
import { readPlainFile, resolveSafe } from '../../../core/safe/index.ts';
import { inPieces, isAllowedPath, MADE_MAX_BYTES, makeFolders, writeLargeFile } from '../../files/index.ts';

/** One program of a release, in place of the old one. */
export async function takeProgram(made: string, target: string): Promise<boolean> {
  // The target must equal its own resolved form. Otherwise the answer is false before `made` is
  // even measured.
  const isOpen = isAllowedPath(target) && resolveSafe(target) === target && !crashHold();
  if (!isOpen || (await lstat(made)).size > MADE_MAX_BYTES) return false;
  makeFolders(dirname(target));
  await writeLargeFile(target, inPieces(readPlainFile(made)), 0o755);
  return true;
}
