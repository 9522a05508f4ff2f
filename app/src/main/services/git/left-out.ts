import { join, relative } from 'node:path';
import { messageOf } from '../../../shared/errors.ts';
import { FOLDER_NOTES, isDiskFolder, PART_NAME, STUDIO_DIR } from '../../../shared/file-types.ts';
import { diskReader } from '../../core/disk-reader.ts';
import { warn } from '../../core/log.ts';
import { holdsSecret, isSurelySecret } from '../../core/safe/index.ts';
import { mkdirSync } from '../../core/safe/patient-fs.ts';
import { OPEN_SIGNS } from '../files/index.ts';
import { sharedGitFolderOf } from './git-folder.ts';
import { runGit } from './run-git.ts';

/** What `python -m venv` makes in its folder, where some keep their own scripts, too. */
const OF_PYTHON = ['bin', 'etc', 'include', 'lib', 'lib64', 'pyvenv.cfg', 'Scripts', 'share'];

const PYTHON_PROJECT = /\.py$|^(?:pyproject\.toml|requirements\.txt|Pipfile)$/;
/** What Python writes beside the scripts that it runs, in any folder. */
const LEFT_BY_PYTHON = ['**/__pycache__', '**/.pytest_cache'];

/** What `python -m venv` and Node's package managers install: thousands of files, and none of the person's. */
async function librariesIn(folder: string, root: string): Promise<string[]> {
  const disk = diskReader(root);
  const libraries: string[] = [];
  for (const { name } of (await disk.list(folder).catch(() => undefined)) ?? []) {
    const path = relative(root, join(folder, name));
    const isPython = () => disk.stat(join(root, path, 'pyvenv.cfg')).catch(() => undefined);
    if (name === 'node_modules') libraries.push(path);
    else if (PYTHON_PROJECT.test(name)) libraries.push(...LEFT_BY_PYTHON);
    else if (/env/i.test(name) && (await isPython()))
      libraries.push(...OF_PYTHON.map((part) => join(path, part)));
  }
  return libraries;
}

/** Some keep their libraries in git on purpose. */
async function savedOf(paths: readonly string[], root: string): Promise<Set<string>> {
  if (paths.length === 0) return new Set();
  const { stdout } = await runGit(['ls-tree', '-z', '--name-only', 'HEAD', '--', ...paths], root);
  return new Set(stdout.split('\0'));
}

/**
 * What no version is to take along: installed libraries; what the system and office programs lay beside files; where a
 * whole disk is one repository, its trash, which stands among the files; and in a project with a studio the halves of films
 * that are being made, or were when the workspace crashed. So git is told to pass them over, in the repository's own list
 * that goes nowhere else.
 */
export async function leaveOutOfVersions(root: string, project: string): Promise<void> {
  const disk = diskReader(root);
  const entries = (await disk.list(root).catch(() => undefined)) ?? [];
  const trash = entries.filter((entry) => entry.isDirectory() && isDiskFolder(entry.name));
  const hasStudio = await disk.stat(join(project, STUDIO_DIR)).catch(() => undefined);
  const folders = new Set([root, (await disk.realPath(project).catch(() => undefined)) ?? root]);
  const libraries = new Set(
    (await Promise.all([...folders].map((folder) => librariesIn(folder, root)))).flat(),
  );
  const lines = [
    ...FOLDER_NOTES,
    ...OPEN_SIGNS,
    ...trash.map(({ name }) => `/${name}/`),
    ...[...libraries].map((path) => `/${path}`),
    ...(hasStudio ? [`${PART_NAME}*`] : []),
  ];
  await passOver(root, lines, [...libraries]);
}

/** Files of secrets that git doesn't know yet, by their paths in the repository. */
async function newSecrets(root: string): Promise<readonly string[]> {
  const { stdout } = await runGit(['ls-files', '-z', '--others', '--exclude-standard'], root);
  const names = stdout
    .split('\0')
    .filter((name) => name && isSurelySecret(name) && holdsSecret(join(root, name)));
  if (names.length === 0) return names;
  const rules = await runGit(['-c', 'core.quotePath=false', 'check-ignore', '-v', '--', ...names], root);
  const wanted = rules.stdout.split('\n').map((line) => {
    const [, rule = '', name] = /:\d+:!(.*)\t(.+)$/.exec(line) ?? [];
    // By a line like "!.env.defaults" or "!.env*" a project takes one in on purpose, by "!src/**" only what lies around it.
    return isSurelySecret(rule.replaceAll('*', '')) && name;
  });
  return names.filter((name) => !wanted.includes(name));
}

/** A line of git's list for this one file or folder. */
export const literalRule = (name: string): string => `/${name.replace(/[\\*?[\] ]/g, '\\$&')}`;

/** GitHub takes no larger file, nor any version that comes after one. */
const GITHUB_MAX_BYTES = 100 * 1024 ** 2;
/** Looked at in one go. */
const LOOKS = 64;

async function newLarge(root: string): Promise<readonly string[]> {
  const { stdout } = await runGit(['ls-files', '-z', '--others', '--exclude-standard'], root);
  const names = stdout.split('\0').filter((name) => name && !name.endsWith('/'));
  const disk = diskReader(root);
  const isLarge = async (name: string) =>
    ((await disk.lstat(join(root, name)).catch(() => undefined))?.size ?? 0) > GITHUB_MAX_BYTES;
  const large: string[] = [];
  for (let at = 0; at < names.length; at += LOOKS) {
    const some = names.slice(at, at + LOOKS);
    const found = await Promise.all(some.map(isLarge));
    large.push(...some.filter((_name, place) => found[place]));
  }
  if (large.length === 0) return large;
  // Of what goes through a filter, such as that of git-lfs, a version holds only a short note.
  const { stdout: told } = await runGit(['check-attr', '-z', 'filter', '--', ...large], root);
  const filters = told.split('\0');
  return large.filter((_name, at) => ['unspecified', 'unset'].includes(filters[3 * at + 2] ?? ''));
}

/**
 * Where git's list can't be written, or the project's own rules overrule it, git still names some: `without` ends the paths of
 * a git command that is to pass over these, too.
 */
async function leaveOut(dir: string, find: (root: string) => Promise<readonly string[]>) {
  const root = (await runGit(['rev-parse', '--show-toplevel'], dir)).stdout.trimEnd() || dir;
  const names = await find(root);
  if (names.length === 0) return { names, without: [] };
  await passOver(root, names.map(literalRule));
  const listed = await find(root);
  return { names, without: listed.map((name) => `:(exclude,top,literal)${name}`) };
}

/** From the first version on agents could read them, and a push would publish them. Who adds one by hand means it. */
export const leaveOutSecrets = (dir: string) => leaveOut(dir, newSecrets);

/** A phone's video of two minutes, in a film, would close GitHub to the whole project. */
export const leaveOutLarge = (dir: string) => leaveOut(dir, newLarge);

/** `perhapsSaved` may be in git already, and stay there. */
async function passOver(
  root: string,
  lines: readonly string[],
  perhapsSaved: readonly string[] = [],
): Promise<void> {
  if (lines.length === 0) return;
  const disk = diskReader(root);
  const git = await sharedGitFolderOf(root);
  // A stranger's repository may lead anywhere from here.
  if (!git || !(await disk.stat(join(git, 'HEAD')).catch(() => undefined))) return;
  const folder = join(git, 'info');
  const list = join(folder, 'exclude');
  try {
    const found = await disk.lstat(list).catch(() => undefined);
    if (found && !found.isFile()) return;
    const known = new Set((found && (await disk.text(list)))?.split('\n'));
    const saved = await savedOf(
      perhapsSaved.filter((path) => !known.has(`/${path}`)),
      root,
    );
    const missing = lines.filter((line) => !known.has(line) && !saved.has(line.slice(1)));
    if (missing.length === 0) return;
    mkdirSync(folder, { recursive: true });
    await disk.append(list, Buffer.from(`\n${missing.join('\n')}\n`));
  } catch (error) {
    warn('[git] what no version should take along may get into one:', messageOf(error));
  }
}
