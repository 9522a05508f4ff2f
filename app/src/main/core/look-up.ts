import { accessSync, constants, type Stats } from 'node:fs';
import { disk } from './safe/disk.ts';

/** Follows links; a failing look-up is a plain no. */
export function isExistingFile(path: string): boolean {
  return lookUp(path)?.isFile() === true;
}

export function isFolder(path: string): boolean {
  return lookUp(path)?.isDirectory() === true;
}

export function isExecutable(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** What stands in a folder; nothing for one that can't be read. */
export function namesIn(folder: string): string[] {
  try {
    return disk()
      .list(folder)
      .map(([name]) => name);
  } catch {
    return [];
  }
}

/** Every write changes it; empty where there is no file. */
export function stampOf(path: string): string {
  const stat = lookUp(path);
  return stat ? `${stat.ino} ${stat.size} ${stat.mtimeMs}` : '';
}

function lookUp(path: string): Stats | undefined {
  try {
    return disk().stat(path);
  } catch {
    return undefined;
  }
}
