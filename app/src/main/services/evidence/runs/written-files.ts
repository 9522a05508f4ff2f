// What lies in the folder that took a command's changes. Build output and service folders are never entered.
import { lstat, readdir } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { isThere } from '../../../core/safe/index.ts';
import { hasSkippedSegment } from '../../files/index.ts';
import { runGit } from '../../git/git.ts';
import { copyError } from './copy-baseline.ts';
import { fromGitName } from './project-files.ts';

const IGNORE_BATCH = 2000;
const statOf = (path: string) => lstat(path).catch(() => null);

/**
 * All names are relative to the project. Of `hidden` the command saw nothing, so what it wrote there is its own.
 * `isKept`: the project had it before, or the person asked for it by name, so no ignore rule concerns it.
 */
export async function writtenFiles(
  project: string,
  folder: string,
  hidden: ReadonlySet<string>,
  isKept: (name: string) => boolean = () => false,
) {
  const found = {
    files: [] as string[],
    newFolders: [] as string[],
    /** Folders that the project has too. */
    shared: [] as string[],
    deleted: [] as string[],
    /** Links and whatever else no publication can carry. */
    special: [] as string[],
    dropped: [] as string[],
  };
  const entriesIn = (inner: string) =>
    readdir(join(folder, inner), { withFileTypes: true }).catch(() => {
      found.special.push(`${inner}/`);
      return [];
    });
  // Level by level, so that git is asked once for each.
  for (let level = ['']; level.length > 0; ) {
    const listed = await Promise.all(
      level.map(async (inner) =>
        (await entriesIn(inner)).map((entry) => ({
          ...{ entry, name: join(inner, entry.name), isFolder: entry.isDirectory() },
          isOutside:
            hasSkippedSegment(entry.name) ||
            hidden.has(join(inner, entry.name)) ||
            (entry.isDirectory() && isBuildOutput(project, folder, join(inner, entry.name))),
        })),
      ),
    );
    level = [];
    const entries = listed.flat();
    const asked = entries.filter(({ name, isOutside }) => !isOutside && !isKept(name));
    const ignored = await ignoredOf(project, asked.map(nameForGit));
    for (const each of entries) {
      const { entry, name, isFolder, isOutside } = each;
      if (isOutside || ignored.has(nameForGit(each))) {
        if (!entry.isCharacterDevice()) found.dropped.push(nameForGit(each));
        continue;
      }
      const before = await statOf(join(project, name));
      // An overlay's sign that a name is gone.
      if (entry.isCharacterDevice()) {
        if (before) found.deleted.push(name);
      } else if (isFolder) {
        level.push(name);
        if (!before) found.newFolders.push(name);
        else if (before.isDirectory()) found.shared.push(name);
        else found.deleted.push(name);
      } else if (!entry.isFile()) found.special.push(name);
      else if (before && !before.isFile()) found.deleted.push(name);
      else found.files.push(name);
    }
  }
  return found;
}

/** What a build makes is output also where no ignore rule says so: by the file that it follows, or by its own mark. */
const OUTPUT_BESIDE: Readonly<Record<string, readonly string[]>> = {
  target: ['Cargo.toml', 'pom.xml'],
  build: ['build.gradle', 'build.gradle.kts'],
};

const isBuildOutput = (project: string, folder: string, name: string): boolean =>
  isThere(join(folder, name, 'CACHEDIR.TAG')) ||
  (OUTPUT_BESIDE[basename(name)] ?? []).some((file) => isThere(join(project, dirname(name), file)));

/** The rule `dist/` takes only a name with a slash for a folder that the project lacks. */
const nameForGit = ({ name, isFolder }: { readonly name: string; readonly isFolder: boolean }): string =>
  isFolder ? `${name}/` : name;

/**
 * Without git no file is ignored. A name that git still prints in quotes matches nothing, and so goes to the judgement
 * instead of past it.
 */
export async function ignoredOf(root: string, names: readonly string[]): Promise<Set<string>> {
  const ignored = new Set<string>();
  for (let at = 0; at < names.length; at += IGNORE_BATCH) {
    const asked = new Set(names.slice(at, at + IGNORE_BATCH));
    const { code, stdout, stderr } = await runGit(
      ['-c', 'core.quotepath=off', 'check-ignore', '--', ...asked],
      root,
    );
    if (code === NO_REPOSITORY && stderr.includes('not a git repository')) return ignored;
    if (code !== 0 && code !== 1) throw copyError('TASK_WORKCOPY_INSPECTION_FAILED');
    for (const name of stdout.split('\n').map(fromGitName)) if (asked.has(name)) ignored.add(name);
  }
  return ignored;
}

const NO_REPOSITORY = 128;
