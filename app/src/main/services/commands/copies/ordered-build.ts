// Who orders a build gets it, also where git ignores its folder: that comes into the project as a whole, as the command
// left it. Of a part nobody could use a page, and a bundler gives its files new names each time.
import { execFile } from 'node:child_process';
import { constants } from 'node:fs';
import { copyFile, lstat, mkdir, utimes } from 'node:fs/promises';
import { basename, dirname, join, sep } from 'node:path';
import { promisify } from 'node:util';
import { scanLooseSegments } from '../../../../control-core/commands/line-scanner.ts';
import { outputOf } from '../../../../control-core/commands/program-output.ts';
import { programCallsIn } from '../../../../control-core/commands/program-walk.ts';
import { crashHold } from '../../../core/crash-hold.ts';
import { isFolder } from '../../../core/look-up.ts';
import { isThere, isWithin, readPlainFile, resolveSafe } from '../../../core/safe/index.ts';
import { haveSameBytes, ignoredOf, projectFiles } from '../../evidence/runs/native-run-check.ts';
import {
  hasSkippedSegment,
  inPieces,
  isAllowedPath,
  isDatabase,
  isMadeKind,
  MADE_MAX_BYTES,
  makeFolders,
  replaceFolder,
  writeLargeFile,
} from '../../files/index.ts';
import { runGit } from '../../git/git.ts';
import type { ProjectView } from '../sandbox/job-types.ts';
import { lookThrough } from './look-through.ts';

const BUILD_MAX_BYTES = 512 * 1024 * 1024;
const BUILD_MAX_FILES = 20_000;
/** As bundlers name a picture: `logo-BSCNiteP.png`, `logo.8a3f01c2.png`, but not `my-holidays.png`. */
const HASHED = /[-.](?=[\w-]{8,}\.)\w[\w-]*[\dA-Z_][\w-]*\.\w+$/;
const SETTINGS = /^\.env(?:\.|$)/;

/** The outermost folders that git ignores, of these names. */
export async function ignoredFolders(root: string, names: readonly string[]): Promise<string[]> {
  const waysTo = (name: string) =>
    name
      .replace(/\/$/, '')
      .split(sep)
      .map((_, at, parts) => parts.slice(0, at + 1).join(sep));
  const asked = new Set(names.flatMap(waysTo).map((name) => `${name}/`));
  const ignored = await ignoredOf(root, [...asked]);
  return [...new Set(names.flatMap((name) => waysTo(name).find((way) => ignored.has(`${way}/`)) ?? []))];
}

/** They would bring in files that no builder has made, and nobody has judged. */
const CARRIERS = ['cp', 'mv', 'ln', 'rsync', 'install', 'tar', 'unzip', 'cpio', 'dd', 'patch'];
function builtBy(line: string): (path: string) => boolean {
  const carries = (scanLooseSegments(line) ?? []).some(({ words }) =>
    programCallsIn(words).some(({ program }) => CARRIERS.includes(program)),
  );
  return carries ? () => false : outputOf(line);
}

interface Built {
  readonly view: ProjectView;
  readonly hidden: ReadonlySet<string>;
  readonly startedMs: number;
  readonly line: string;
  alive(): void;
}

interface Entry {
  readonly name: string;
  readonly kind: string;
  readonly size: number;
}

/** Whether the folder is now in the project. What no command may see or bring leaves it as it was. */
export async function takeBuild(built: Built, folder: string): Promise<boolean> {
  const { view, alive } = built;
  const target = join(view.project, folder);
  if (view.road === 'COPY' || hasSkippedSegment(folder) || !isFolder(dirname(target))) return false;
  const found = await lookThrough(view, ['find', `./${folder}`, '-printf', '%y %s %P\\0'], true);
  const entries = found.split('\0').flatMap((line): Entry[] => {
    const [, kind = '', size, name = ''] = /^(\S+) (\d+) (.+)$/s.exec(line) ?? [];
    return name ? [{ kind, size: Number(size), name }] : [];
  });
  if (!(await mayCome(built, folder, entries))) return false;
  await replaceFolder(target, async (empty) => {
    for (const { name, kind } of entries) {
      alive();
      const copy = join(empty, name);
      if (kind === 'd') {
        await mkdir(copy);
        continue;
      }
      const changed = join(view.changes, folder, name);
      const source = isThere(changed) ? changed : join(target, name);
      await copyFile(source, copy, constants.COPYFILE_FICLONE);
      const { atime, mtime } = await lstat(source);
      // The next `make` goes by them.
      await utimes(copy, atime, mtime);
    }
    await promisify(execFile)('sync', ['-f', empty]);
    alive();
  });
  return true;
}

/** One program of a release, in place of the old one. */
export async function takeProgram(made: string, target: string, line: string): Promise<boolean> {
  const isOpen = isAllowedPath(target) && resolveSafe(target) === target && !crashHold();
  if (!isOpen || !builtBy(line)(target) || (await lstat(made)).size > MADE_MAX_BYTES) return false;
  makeFolders(dirname(target));
  await writeLargeFile(target, inPieces(readPlainFile(made)), 0o755);
  return true;
}

async function mayCome(built: Built, folder: string, entries: readonly Entry[]): Promise<boolean> {
  const { view, hidden, startedMs, line } = built;
  const target = join(view.project, folder);
  const files = entries.filter(({ kind }) => kind === 'f');
  const size = files.reduce((sum, file) => sum + file.size, 0);
  if (files.length === 0 || files.length > BUILD_MAX_FILES || size > BUILD_MAX_BYTES) return false;
  const isFit = ({ kind, name }: Entry) =>
    /^[df]$/.test(kind) && !hasSkippedSegment(name) && name !== 'CACHEDIR.TAG';
  if (!entries.every(isFit)) return false;
  const written = files.filter(({ name }) => isThere(join(view.changes, folder, name)));
  const isBuilt = builtBy(line);
  if (!written.every(({ name }) => isBuilt(join(folder, name)))) return false;
  // A page without its settings would ask the wrong server, and what is hidden in the folder would go with the old one.
  const isInWay = (path: string) =>
    isWithin(path, target) || (dirname(path) === dirname(target) && SETTINGS.test(basename(path)));
  const closed = [...hidden].map((name) => join(view.project, name));
  if (closed.some((path) => isInWay(path) && isThere(path))) return false;
  if ((await runGit(['ls-files', '--', folder], view.project)).stdout !== '') return false;
  if (!isFolder(target)) return !isThere(target);
  const left = new Set(files.map(({ name }) => name));
  const { names } = await projectFiles(target);
  // A bundler clears its folder, in which the person may have put something of their own, or an application its data.
  const isTheirs = (name: string) =>
    !HASHED.test(name) && (isMadeKind(name) || /\.(?:[ct]sv|md)$/i.test(name));
  if (names.some((name) => isDatabase(name) || (!left.has(name) && isTheirs(name)))) return false;
  for (const name of names) {
    const path = join(target, name);
    // The person has built meanwhile, unless the command's own file has already come by itself.
    const isNew = (await lstat(path)).ctimeMs >= startedMs;
    if (isNew && !(await haveSameBytes(join(view.changes, folder, name), path))) return false;
  }
  return true;
}
