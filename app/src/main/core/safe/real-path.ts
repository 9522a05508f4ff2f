import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';
import { isMissing } from '../../../shared/errors.ts';
import { disk } from './disk.ts';
import { isSilent } from './silent-folders.ts';

/** A value from a window that may become a launch argument: a leading hyphen would be read as a flag. */
export const SAFE_ARG = /^[A-Za-z0-9][A-Za-z0-9._-]{0,63}$/;
export const isSafeArg = (value: unknown): value is string =>
  typeof value === 'string' && SAFE_ARG.test(value);
/** UTF-8 bytes of text and images that windows may send into one running turn. */
export const REQ_MAX_BYTES = 32 * 1024 * 1024;
/** Callers drop a longer path from a window before they touch the disk. */
export const PATH_MAX_LEN = 4096;

const LINK_HOPS_MAX = 32;
let failures = 0;

/**
 * The path that the kernel would open, links resolved before "..". It need not exist yet.
 * When there is no honest answer, a path that lies in no folder and that nothing can open.
 */
export function resolveSafe(path: string): string {
  if (isSilent(path)) return unresolved();
  try {
    return resolveAbsolute(toAbsolute(path), 0);
  } catch {
    // No access on the way, or the process's own folder is gone.
    return unresolved();
  }
}

/** Whether a real path is the folder or lies below it. Both come from `resolveSafe`. */
export function isWithin(realPath: string, realFolder: string): boolean {
  if (!pathResolved(realPath) || !pathResolved(realFolder)) return false;
  const way = relative(realFolder, realPath);
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
}

export const isWithinAny = (realPath: string, realFolders: readonly string[]): boolean =>
  realFolders.some((folder) => isWithin(realPath, folder));

/** Makes a path absolute and leaves its ".." alone: they may only be applied after the links. */
export function toAbsolute(path: string | undefined, base?: string): string {
  const text = path ?? '';
  if (isAbsolute(text)) return text;
  if (process.platform === 'win32' && /^[A-Za-z]:/.test(text)) return resolve(text);
  return glue(base !== undefined && isAbsolute(base) ? base : process.cwd(), text);
}

/** Whether `resolveSafe` found an answer: what is kept in a registry must pass this. */
export function pathResolved(path: unknown): path is string {
  return typeof path === 'string' && path !== '' && !path.includes('\0');
}

/**
 * Whether the file has a second name, which may lie outside the project and which no resolving can show.
 * Undefined when that can't be told: treat it as a refusal.
 */
export function multiNamed(path: string): boolean | undefined {
  try {
    const stat = disk().stat(path);
    return stat !== undefined && !stat.isDirectory() && stat.nlink > 1;
  } catch {
    return undefined;
  }
}

export function baseName(path: unknown): string {
  return typeof path === 'string' ? path.slice(path.lastIndexOf('/') + 1) : '';
}

function resolveAbsolute(path: string, hops: number): string {
  const real = realPath(path);
  if (real !== undefined) return real;

  const tail = [basename(path)];
  let dir = dirname(path);
  for (let realDir = realPath(dir); ; realDir = realPath(dir)) {
    if (realDir !== undefined) return pathResolved(realDir) ? resolveTail(realDir, tail, hops) : realDir;
    if (dirname(dir) === dir) return unresolved();
    tail.unshift(basename(dir));
    dir = dirname(dir);
  }
}

/** Undefined when something on the way is missing. */
function realPath(path: string): string | undefined {
  try {
    return disk().realPath(path);
  } catch (error) {
    return isMissing(error) ? undefined : unresolved();
  }
}

/** Walks the part that isn't all there. Behind a ".." it may meet something real again, such as a link. */
function resolveTail(start: string, tail: readonly string[], hops: number): string {
  let realDir = start;
  const missing: string[] = [];
  for (const [index, segment] of tail.entries()) {
    if (segment === '.') continue;
    if (segment === '..') {
      if (missing.pop() === undefined) realDir = dirname(realDir);
      continue;
    }
    const next = join(realDir, segment);
    const stat = missing.length === 0 ? disk().lstat(next) : undefined;
    if (stat?.isSymbolicLink()) {
      // Writing through a dangling link creates its target, wherever that lies.
      if (hops >= LINK_HOPS_MAX) return unresolved();
      const target = toAbsolute(disk().readLink(next), realDir);
      return resolveAbsolute(tail.slice(index + 1).reduce(glue, target), hops + 1);
    }
    if (stat) realDir = next;
    else missing.push(segment);
  }
  return join(realDir, ...missing);
}

function glue(path: string, segment: string): string {
  return path.endsWith(sep) ? path + segment : path + sep + segment;
}

/** No two are alike, else an unresolved file would lie inside an unresolved root. */
function unresolved(): string {
  failures += 1;
  return `${sep}\0varnolt-unresolved-${failures}`;
}
