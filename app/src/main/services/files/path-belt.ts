import { sep } from 'node:path';
import { FS_SKIP, isDiskFolder } from '../../../shared/file-types.ts';
import { isSecretFile, isWithin, multiNamed, resolveSafe } from '../../core/safe/index.ts';
import { isOpenSign } from './open-elsewhere.ts';
import { closedFolders, closedInProjects, realRoots } from './places.ts';

export type WriteDenyReason =
  | 'main.files.fileOutOfAccess'
  | 'main.files.serviceFolder'
  | 'main.files.writeSecretDenied'
  | 'main.files.writeManyNames';

/** Inside the enabled projects, and nothing more: service folders and secrets are `writeDenyReason`'s. */
export function isAllowedPath(path: string): boolean {
  const real = resolveSafe(path);
  const nearest = (folders: readonly string[]) =>
    Math.max(0, ...folders.filter((folder) => isWithin(real, folder)).map(({ length }) => length));
  const open = nearest(realRoots());
  return open > 0 && open > nearest([...closedFolders(), ...closedInProjects()]);
}

/** The dictionary key of the first reason against touching this file, or the empty text. */
export function writeDenyReason(path: string): WriteDenyReason | '' {
  if (!isAllowedPath(path)) return 'main.files.fileOutOfAccess';
  const closed = closedByName(path);
  if (closed === 'serviceFolder') return 'main.files.serviceFolder';
  if (closed === 'secret') return 'main.files.writeSecretDenied';
  return multiNamed(path) === false ? '' : 'main.files.writeManyNames';
}

/** The test of every path of an agent's step, reads included. */
export function isWritablePath(path: string): boolean {
  return writeDenyReason(path) === '';
}

/** What closes a file by its name. A harmless name may link to a secret file, and a secret one to a harmless file. */
export function closedByName(path: string): 'serviceFolder' | 'secret' | undefined {
  const names = [path, resolveSafe(path)];
  if (names.some(hasSkippedSegment)) return 'serviceFolder';
  return names.some(isSecretFile) ? 'secret' : undefined;
}

export function hasSkippedSegment(path: string): boolean {
  return path.split(sep).some(isSkippedName);
}

export function isSkippedName(name: string): boolean {
  return FS_SKIP.has(name.toLowerCase()) || isDiskFolder(name) || isOpenSign(name);
}
