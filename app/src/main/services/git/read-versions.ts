// What the windows read of a repository.
import { relative } from 'node:path';
import type {
  GitChange,
  ProjectDiff,
  ProjectGitState,
  ProjectLog,
  ProjectStatus,
  RepoAnswer,
} from '../../../shared/channels/git.ts';
import { headOf } from '../../../shared/utils-text.ts';
import { lookAtFolder, whileAnswering } from '../../core/folder-looks.ts';
import { namesOf, projectPaths, unquoted } from './changed-paths.ts';
import { documentDiff, withDocuments } from './document-diff.ts';
import { parseGithubRemote } from './github-remote.ts';
import { changedInside } from './inner-repositories.ts';
import { withNewFiles } from './new-files.ts';
import { failed } from './refusals.ts';
import { repoRootOf, withRepoLock } from './repo-lock.ts';
import { currentBranch, placeOf, type RepoStatus, statusOf } from './repo-status.ts';
import { finishWayBack, isHalfBack } from './restore-version.ts';
import { runGit } from './run-git.ts';

const LOG_MAX = 60;
/** What crosses into the page within a frame. */
const DIFF_PORTION_CHARS = 100_000;
const UNIT_SEPARATOR = '\x1f';

const noRepo = (dir: string) => ({ ok: true, isRepo: false, dir: dir || null }) as const;

export async function readStatus(dir: string): Promise<RepoAnswer<ProjectStatus>> {
  const { isRepo, count, ahead, changes = [], error } = await statusOf(dir);
  if (error) return { ok: false, error };
  if (!isRepo) return noRepo(dir);
  const [inside, branch] = await Promise.all([changedInside(dir), currentBranch(dir)]);
  return { ok: true, isRepo, dir, count, changes, ahead, inside, branch };
}

/** Ends with a whole line, unless one line is longer than a portion. */
function portionOf(whole: string, from: number): Pick<ProjectDiff, 'diff' | 'next'> {
  if (whole.length - from <= DIFF_PORTION_CHARS) return { diff: whole.slice(from) };
  const most = headOf(whole.slice(from), DIFF_PORTION_CHARS);
  const diff = most.slice(0, most.lastIndexOf('\n') + 1) || most;
  return { diff, next: from + diff.length };
}

/** Together: each starts git anew, and someone waits for the text. */
const DIFFS = ['--cached', '--diff-filter=a', '--diff-filter=A'];

/** The staged changes, then the others, then the new files. With `file`, a line of the changes, only what it names. */
export async function readDiff(dir: string, from?: number, file?: string): Promise<RepoAnswer<ProjectDiff>> {
  if (!dir) return noRepo(dir);
  const paths = file ? ['--', ...namesOf(file).map((name) => `:(top,literal)${name}`)] : [];
  return withNewFiles(dir, async (run, filesIn) => {
    const quoted = ['-c', 'core.quotepath=false', 'diff', '--no-color'];
    const [status, inside, ...diffs] = await Promise.all([
      statusOf(dir, run),
      changedInside(dir),
      ...DIFFS.map((which) => run([...quoted, which, ...paths], dir)),
    ]);
    const { isRepo, error, changes = [] } = status;
    if (error) return { ok: false, error };
    if (!isRepo) return noRepo(dir);
    // Below 0: cut at the runner's cap.
    const text = diffs.map(({ code, stdout }) => (code <= 0 ? stdout : '')).join('');
    const words = file ? await documentDiff((await repoRootOf(dir)) ?? dir, namesOf(file)) : undefined;
    const diff = withDocuments(text, words);
    return {
      ok: true,
      isRepo,
      dir,
      changes: changes
        .toSorted((one, other) => Number(isNew(one)) - Number(isNew(other)))
        .map((change) => ({ ...change, files: filesIn.get(unquoted(change.file)) || undefined })),
      inside,
      ...(from === undefined ? { diff } : portionOf(diff, from)),
    };
  });
}

const isNew = ({ code }: GitChange) => code === ' A' || code === '??';

export async function readLog(dir: string): Promise<RepoAnswer<ProjectLog>> {
  const { isRepo, error } = dir ? await placeOf(dir) : { isRepo: false };
  if (error) return { ok: false, error };
  if (!isRepo) return noRepo(dir);
  const format = ['%H', '%ci', '%s'].join(UNIT_SEPARATOR);
  const log = await runGit(['log', `--pretty=format:${format}`, '-n', String(LOG_MAX)], dir);
  const hasVersions =
    log.code === 0 || (await runGit(['rev-parse', '-q', '--verify', 'HEAD'], dir)).code !== 1;
  if (!hasVersions) return { ok: true, isRepo: true, dir, versions: [] };
  if (log.code !== 0) return failed(log, 'main.git.logErr');
  const versions = log.stdout
    .split('\n')
    .filter(Boolean)
    .map((line) => {
      const [hash = '', iso = '', subject = ''] = line.split(UNIT_SEPARATOR);
      return { hash, iso, subject };
    });
  const repository = await repoRootOf(dir);
  const isPart = repository !== (await lookAtFolder(dir));
  return { ok: true, isRepo: true, dir, versions, ...(isPart && { repository }) };
}

/**
 * Takes the lock itself, so that a walk over all projects holds one at a time. Projects of one repository share its
 * status: `known` holds what the walk has read so far.
 */
export async function readProjectState(
  dir: string,
  withRemote: boolean,
  known = new Map<string | undefined, RepoStatus>(),
): Promise<ProjectGitState> {
  const real = await lookAtFolder(dir);
  // The disk may cease to answer at any step, and all other projects wait for this one.
  const state = real && (await whileAnswering(dir, stateOf(dir, real, withRemote, known)));
  return state || { dir, exists: false, isRepo: false, count: 0, ahead: 0 };
}

async function stateOf(
  dir: string,
  real: string,
  withRemote: boolean,
  known: Map<string | undefined, RepoStatus>,
): Promise<ProjectGitState> {
  const repository = await repoRootOf(dir);
  const read = () =>
    withRepoLock(dir, async () => {
      if (repository) await finishWayBack(repository);
      return statusOf(dir);
    });
  const found = known.get(repository) ?? (await read());
  known.set(repository, found);
  const { changes = [], ...status } = found;
  const state = {
    dir,
    exists: true,
    ...status,
    ...projectPaths(relative(repository ?? real, real), changes),
    ...(repository && (await isHalfBack(repository)) && { isHalfBack: true }),
  };
  if (!withRemote || !status.isRepo) return state;
  const { code, stdout } = await runGit(['remote', 'get-url', 'origin'], dir);
  return { ...state, github: code === 0 ? parseGithubRemote(stdout.trim()) : null };
}
