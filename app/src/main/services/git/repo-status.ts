import type { GitChange } from '../../../shared/channels/git.ts';
import { countOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { unquoted } from './changed-paths.ts';
import { type GitRunner, runGit } from './run-git.ts';

export interface RepoStatus {
  readonly isRepo: boolean;
  /** In files, where a new folder with many of them is one change. */
  readonly count: number;
  /** Saved versions that were not sent yet. */
  readonly ahead: number;
  readonly changes?: readonly GitChange[];
  /** A status that failed counts nothing, and is not clean. */
  readonly error?: string;
}

/** Whether git keeps versions of this folder. With an `error` it does, and refuses to open them. */
export async function placeOf(
  dir: string,
  run: GitRunner = runGit,
): Promise<Pick<RepoStatus, 'isRepo' | 'error'>> {
  const { code, stdout, stderr } = await run(['rev-parse', '--is-inside-work-tree'], dir);
  // As on a disk from another computer.
  if (stderr.includes('dubious ownership')) {
    const [line = stderr.trim()] = /git config --global --add safe\.directory .+/.exec(stderr) ?? [];
    return { isRepo: true, error: t('main.git.foreign', { line }) };
  }
  return { isRepo: code === 0 && stdout.includes('true') };
}

/** The first line of a status names the branch, and how far it is from where it was last sent. */
const AHEAD = /^## .*\[ahead (\d+)/;
const FOLDERS_MAX = 100;
/** A new folder with more files stays one change: nobody wrote them by hand. */
export const FOLDER_MAX_FILES = 100;
const STATUS = ['-c', 'core.quotepath=false', 'status', '--porcelain', '--branch', '--ahead-behind'];
/** To git any two letters in Word are nearly the same: only an unchanged one has surely moved. */
const MOVED_DOCUMENT = /^.?R.* -> .*\.(?:(?:doc|ppt|xls)[mx]|od[tsp])"?$/im;

export async function statusOf(dir: string, run: GitRunner = runGit): Promise<RepoStatus> {
  if (!dir) return { isRepo: false, count: 0, ahead: 0 };
  const status = await run(STATUS, dir);
  const { code, stdout, stderr } = MOVED_DOCUMENT.test(status.stdout)
    ? await run([...STATUS, '--find-renames=100%'], dir)
    : status;
  if (code !== 0) return whyNone(dir, run, stderr.trim());
  const [branch = '', ...lines] = stdout.split('\n');
  const listed = lines.filter(Boolean).map((line) => ({ code: line.slice(0, 2), file: line.slice(3) }));
  return {
    isRepo: true,
    ...(await withFilesOfFolders(listed, dir, run)),
    ahead: countOf(Number(AHEAD.exec(branch)?.[1] ?? 0)),
  };
}

/** As the status writes it. */
const quoted = (name: string) => (/["\\ ]/.test(name) ? `"${name.replace(/["\\]/g, '\\$&')}"` : name);

/** The status has one line for a new folder, which may hold ignored files as well. */
async function withFilesOfFolders(
  changes: readonly GitChange[],
  dir: string,
  run: GitRunner,
): Promise<Required<Pick<RepoStatus, 'count' | 'changes'>>> {
  const folders = changes.map(({ file }) => unquoted(file)).filter((name) => name.endsWith('/'));
  if (folders.length === 0 || folders.length > FOLDERS_MAX) return { count: changes.length, changes };
  const places = folders.map((folder) => `:(top,literal)${folder}`);
  const listing = ['ls-files', '-z', '--others', '--exclude-standard', '--full-name', '--', ...places];
  const files = (await run(listing, dir)).stdout.split('\0');
  const filesOf = ({ file }: GitChange) => {
    const folder = unquoted(file);
    return folder.endsWith('/') ? files.filter((name) => name.startsWith(folder)) : [];
  };
  const parts = changes.map((change) => ({ change, own: filesOf(change) }));
  return {
    count: parts.reduce((count, { own }) => count + Math.max(own.length, 1), 0),
    changes: parts.flatMap(({ change, own }) =>
      own.length === 0 || own.length > FOLDER_MAX_FILES
        ? change
        : own.map((name) => ({ ...change, file: quoted(name) })),
    ),
  };
}

async function whyNone(dir: string, run: GitRunner, said: string): Promise<RepoStatus> {
  const { isRepo, error = said || t('main.git.statusErr') } = await placeOf(dir, run);
  return { isRepo, count: 0, ahead: 0, ...(isRepo && { error }) };
}

/** The empty text when HEAD is on no branch, or on one without commits. */
export async function currentBranch(dir: string): Promise<string> {
  // The full name: the short one gets a prefix where a tag is called the same.
  const { code, stdout } = await runGit(['rev-parse', '--symbolic-full-name', 'HEAD'], dir);
  return (code === 0 && /^refs\/heads\/(.+)$/.exec(stdout.trim())?.[1]) || '';
}
