import {
  chmodSync,
  copyFileSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { join, relative } from 'node:path';
import { applicationFolder } from '../../../control-core/trust/application-folder.ts';
import { SAFE_CUSTOM_NAME } from './custom-files.ts';
import { folderAside, takeAway } from './engine-homes.ts';

const CATALOG_MARKER = '.varnolt-catalog';
/** Older versions made the mark first, and the files of the copy right after it. */
const COPYING_MS = 60_000;
/** Engines that bring such a skill themselves. */
const BARRED: ReadonlyMap<string, readonly string[]> = new Map([['codex', ['skill-creator']]]);

let shipped = join(applicationFolder(), 'data', 'skills');

/** Takes the ready skills from another folder than the shipped one. */
export function init(deps: { folder: string }): void {
  shipped = deps.folder;
}

export function allowed(engine: string, id: unknown): id is string {
  if (typeof id !== 'string' || !SAFE_CUSTOM_NAME.test(id)) return false;
  return !BARRED.get(engine)?.includes(id) && existsSync(join(shipped, id, 'SKILL.md'));
}

export const isCatalog = (dir: string, name: string): boolean => existsSync(join(dir, name, CATALOG_MARKER));

/** Replaces an earlier copy whole, once the new one is: on a full disk the earlier one stays. */
export function install(dir: string, id: string): void {
  const copy = join(folderAside(), id);
  copyFolder(join(shipped, id), copy);
  writeFileSync(join(copy, CATALOG_MARKER), '');
  mkdirSync(dir, { recursive: true });
  takeAway(join(dir, id));
  renameSync(copy, join(dir, id));
}

/** A connected skill follows the shipped one, unless somebody has changed it since. */
export function renew(dir: string, id: string): void {
  const copy = join(dir, id);
  const connected = lstatSync(join(copy, CATALOG_MARKER)).mtimeMs;
  const files = filesIn(copy);
  const isChanged = files.some((file) => {
    const stat = lstatSync(join(copy, file));
    // A file that was moved or unpacked here keeps its old `mtime`.
    return !stat.isFile() || stat.ctimeMs > connected + COPYING_MS;
  });
  const ready = filesIn(join(shipped, id));
  const isCurrent =
    ready.length === files.length &&
    ready.every((file) => files.includes(file) && isSameText(join(copy, file), join(shipped, id, file)));
  if (!isChanged && !isCurrent) install(dir, id);
}

const filesIn = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => !entry.isDirectory() && entry.name !== CATALOG_MARKER)
    .map(({ parentPath, name }) => relative(folder, join(parentPath, name)));

const isSameText = (one: string, other: string): boolean => readFileSync(one).equals(readFileSync(other));

/** The skill is the person's own from now on. */
export const disown = (dir: string, name: string): void =>
  rmSync(join(dir, name, CATALOG_MARKER), { force: true });

function copyFolder(from: string, to: string): void {
  mkdirSync(to, { recursive: true });
  for (const entry of readdirSync(from, { withFileTypes: true })) {
    const [source, target] = [join(from, entry.name), join(to, entry.name)];
    if (entry.isDirectory()) {
      copyFolder(source, target);
    } else {
      copyFileSync(source, target);
      if (statSync(source).mode & 0o111) chmodSync(target, 0o755);
    }
  }
}
