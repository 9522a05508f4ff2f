import { userInfo } from 'node:os';
import { join, resolve } from 'node:path';
import type { Done, WayBack } from '../../../shared/channels/git.ts';
import { gitLine } from '../../../shared/git-line.ts';
import { RECORDED } from '../../../shared/media/names.ts';
import { orElse } from '../../core/attempt.ts';
import { t } from '../../core/i18n.ts';
import { isThere } from '../../core/safe/index.ts';
import { mkdirSync, rmSync } from '../../core/safe/patient-fs.ts';
import { refuseForConflicts } from './conflict-markers.ts';
import { changedInside } from './inner-repositories.ts';
import { keptInStudios, STUDIOS } from './kept-in-studios.ts';
import { leaveOutLarge, leaveOutSecrets } from './left-out.ts';
import { movedOutOfStudios, restoreNamed } from './moved-out.ts';
import { besides, filesInNotice } from './notice-parts.ts';
import { failed, refuse, said } from './refusals.ts';
import { repoRootOf } from './repo-lock.ts';
import { runGit } from './run-git.ts';
import type { GitRunResult } from './spawn-git.ts';
import { stillOpen } from './still-open.ts';
import { refuseForUnfinished } from './unfinished-work.ts';

/** Git refuses to record anything without an author. Where it knows none, that is the person's login. */
export async function authorSettings(dir: string): Promise<readonly string[]> {
  const login = orElse(() => userInfo().username, 'user');
  const settings: string[] = [];
  for (const [key, fallback] of Object.entries({ 'user.name': login, 'user.email': `${login}@localhost` })) {
    const known = await runGit(['config', '--get', key], dir);
    if (!known.stdout.trim()) settings.push('-c', `${key}=${fallback}`);
  }
  return settings;
}

export const runAsAuthor = async (args: readonly string[], dir: string): Promise<GitRunResult> =>
  runGit([...(await authorSettings(dir)), ...args], dir);

export const commit = (message: string, dir: string, ...flags: string[]): Promise<GitRunResult> =>
  runAsAuthor(['commit', ...flags, '-m', message], dir);

export const hadNothingToCommit = ({ stdout, stderr }: GitRunResult): boolean =>
  /nothing (?:added )?to commit|no changes added/i.test(`${stdout} ${stderr}`);

/**
 * Stages all that has changed. Git compresses every file, which makes a film no smaller but takes most of the time:
 * with some gigabytes of them the person would wait for many minutes. `unstage` is for a version that is refused: whoever
 * mends it asks git what has changed, and would be shown nothing.
 */
export async function stageAll(
  dir: string,
): Promise<GitRunResult & { leftOut: string; unstage(): Promise<unknown> }> {
  const [secrets, large] = [await leaveOutSecrets(dir), await leaveOutLarge(dir)];
  const without = [...secrets.without, ...large.without];
  const leftOut = [
    secrets.names.length > 0 && t('main.git.secretsLeft', { files: filesInNotice(secrets.names) }),
    large.names.length > 0 && t('main.git.largeLeft', { files: filesInNotice(large.names) }),
  ]
    .filter(Boolean)
    .join('\n');
  // Git gives none while a merge is half resolved.
  const before = (await runGit(['write-tree'], dir)).stdout.trim();
  const more = { leftOut, unstage: async () => before && runGit(['read-tree', '-m', before], dir) };
  const films = RECORDED.map((extension) => `:(icase)*.${extension}`);
  const { stdout } = await runGit(
    ['ls-files', '-z', '--others', '--modified', '--exclude-standard', '--', ...films],
    dir,
  );
  const names = stdout.split('\0').filter(Boolean);
  if (names.length > 0) {
    const paths = names.map((name) => `:(literal)${name}`);
    const staged = await runGit(['-c', 'core.compression=0', 'add', '--', ...paths], dir);
    if (staged.code !== 0) return { ...staged, ...more };
  }
  // Named, the whole repository is refused where the person has checked out none of its saved files.
  const paths = without.length > 0 ? ['--', ':/', ...without] : [];
  const staged = await runGit(['add', '-A', ...paths], dir);
  return { ...staged, ...more };
}

export async function saveVersion(
  dir: string,
  message: string,
): Promise<Done<{ committed: true; note?: string }>> {
  // A commit outside every branch would be lost on the way back. This test passes on a branch without commits too.
  if ((await runGit(['symbolic-ref', '-q', 'HEAD'], dir)).code !== 0)
    return (await refuseForUnfinished(dir)) ?? refuse('main.git.commitDetached');
  const conflict = await refuseForConflicts(dir);
  if (conflict) return conflict;
  const staged = await stageAll(dir);
  if (staged.code !== 0) return failed(staged, 'main.git.addFail');
  const { leftOut } = staged;
  const added = await newRepositoryInside(dir);
  const saved = await commit(message.trim() || t('main.git.commitDefault'), dir);
  if (saved.code === 0) {
    const folder = added ?? (await changedInside(dir));
    const isSaved = folder ? t('main.git.savedWithout', { folder }) : t('versions.savedLocal');
    const note = leftOut ? `${isSaved}\n${leftOut}` : folder && isSaved;
    return { ok: true, committed: true, ...(note && { note }) };
  }
  if (hadNothingToCommit(saved))
    return leftOut ? { ok: false, error: leftOut } : refuse('main.git.noChanges');
  await staged.unstage();
  const error = said(saved);
  const failure = failed({ ...saved, stderr: error }, 'main.git.commitFail');
  const isOfGit = failure.error !== error || /^fatal: /m.test(saved.stderr);
  return !isOfGit && (await hasOwnCheck(dir))
    ? refuse('main.git.checkRefused', {
        line: `${gitLine(dir, 'add', '-A')} && ${gitLine(dir, 'commit')}`,
        error,
      })
    : failure;
}

/** Git runs it before each version, and shows its words as if they were git's own. */
async function hasOwnCheck(dir: string): Promise<boolean> {
  const places = ['rev-parse', '--path-format=absolute', '--show-toplevel', '--git-common-dir'];
  const [top = '', common = ''] = (await runGit(places, dir)).stdout.split('\n');
  const chosen = (await runGit(['config', '--local', '--get', 'core.hooksPath'], dir)).stdout.trim();
  const folder = chosen ? resolve(top, chosen) : join(common, 'hooks');
  return ['pre-commit', 'commit-msg'].some((name) => isThere(join(folder, name)));
}

/** Of a repository that lies inside this one a version holds only the name, and nobody would expect that. */
async function newRepositoryInside(dir: string): Promise<string | undefined> {
  const { stdout } = await runGit(['diff', '--cached', '--raw', '-z', '--no-renames'], dir);
  return /:000000 160000 [^\0]* A\0([^\0]+)/.exec(stdout)?.[1];
}

/**
 * What lies in the project's folder: the repository may hold other projects, with work of their own. The studios' documents
 * have an undo of their own, and nobody who takes back a change of the code means their pictures and films.
 */
const DISCARDED = ['--', '.', `:(exclude,glob)${STUDIOS}`];

/** Nothing is thrown away: the changes and the new files go into a stash. Agents can read that, so secrets stay. */
export async function discardUnsaved(dir: string): Promise<WayBack<{ stashed: true }>> {
  const { without: secrets } = await leaveOutSecrets(dir);
  const folder = (await runGit(['rev-parse', '--show-prefix'], dir)).stdout.trimEnd();
  // With a path of another folder among them, git would leave the new files where they are.
  const without = secrets.filter((path) => path.includes(`)${folder}`));
  const paths = [...DISCARDED, ...without];
  const status = await runGit(['status', '--porcelain', ...paths], dir);
  if (status.code !== 0) return failed(status, 'main.git.revertFail');
  if (!status.stdout) {
    const { stdout } = await runGit(['status', '--porcelain', '--', '.', ...without], dir);
    if (!stdout) return refuse('main.git.noUnsaved');
    const { besides: error = '' } = besides(t('main.git.studioStays'), await keptInStudios('HEAD', dir));
    return { ok: false, error };
  }
  const inner = await onlyRepositoryInside(dir, status.stdout, paths);
  if (inner) return refuse('main.git.ownRepository', { folder: inner });
  // Before a lock the stash only fails, without a word.
  const free = await runGit(['add', '--refresh', ':/'], dir);
  if (free.code !== 0) return failed(free, 'main.git.revertFail');
  const changed = await runGit(['diff', '--name-only', '-z', '--relative', 'HEAD', ...paths], dir);
  const newestReserve = async () =>
    (await runGit(['rev-parse', '-q', '--verify', 'refs/stash'], dir)).stdout.trim();
  const before = await newestReserve();
  const parked = await runAsAuthor(['stash', 'push', '-u', '-m', t('main.git.stashReserve'), ...paths], dir);
  // Git also removes a folder in which everything was new.
  mkdirSync(dir, { recursive: true });
  if (parked.code === 0) {
    await returnToStudios(dir);
    const names = changed.stdout.split('\0').filter(Boolean);
    return { ok: true, stashed: true, ...besides(stillOpen(dir, names), await keptInStudios('HEAD', dir)) };
  }
  // Which file an unfinished merge still holds is told among the plain output.
  const failure = failed({ ...parked, stderr: parked.stderr.trim() || parked.stdout }, 'main.git.revertFail');
  const unfinished = failure.error.includes('needs merge') && (await refuseForUnfinished(dir));
  if (unfinished) return unfinished;
  const reserve = await newestReserve();
  return reserve === before ? failure : finishDiscard(dir, reserve, paths);
}

/** Of what was moved out of a studio, the new name has just gone into the reserve, among the new files. */
async function returnToStudios(dir: string): Promise<void> {
  const missing = ['ls-files', '-z', '--deleted', '--full-name', '--', `:(glob)${STUDIOS}`];
  const gone = new Set((await runGit(missing, dir)).stdout.split('\0').filter(Boolean));
  if (gone.size === 0) return;
  const movedOut = await movedOutOfStudios('HEAD', 'refs/stash^3', dir);
  await restoreNamed(
    movedOut.filter((name) => gone.has(name)),
    ['--source=HEAD'],
    dir,
  );
}

/** Git had everything in the reserve and ended while it cleared the folder: even saved files may be missing there. */
async function finishDiscard(
  dir: string,
  reserve: string,
  paths: readonly string[],
): Promise<Done<{ stashed: true }>> {
  const cleared = await runGit(['restore', '--source=HEAD', '--staged', '--worktree', ...paths], dir);
  mkdirSync(dir, { recursive: true });
  const left = await runGit(['status', '--porcelain', ...paths], dir);
  const isClear = left.code === 0 && (!left.stdout || (await onlyRepositoryInside(dir, left.stdout, paths)));
  if (isClear) {
    await returnToStudios(dir);
    return { ok: true, stashed: true, ...besides(await keptInStudios('HEAD', dir)) };
  }
  const failure = failed(cleared, 'main.git.revertFail');
  if (await isAsBefore(dir, reserve, paths)) return failure;
  const { error } = failure;
  return refuse('main.git.revertHalf', { line: gitLine(dir, 'stash', 'apply', reserve.slice(0, 12)), error });
}

/**
 * On a full disk git leaves files empty or half written. So the folder gets back all that lies in the reserve, which had its room
 * there a moment ago: nobody takes an empty table for their own, or parks it by the next try. The reserve stays, too.
 */
async function isAsBefore(dir: string, reserve: string, paths: readonly string[]): Promise<boolean> {
  const namesOf = async (...args: string[]) => (await runGit(args, dir)).stdout.split('\0').filter(Boolean);
  const parked = (which: string) =>
    namesOf('diff', '-z', '--name-only', '--no-renames', `--diff-filter=${which}`, 'HEAD', reserve, ...paths);
  // What the person had deleted goes first: the rest needs its room.
  const root = (await repoRootOf(dir)) ?? dir;
  for (const name of await parked('D')) rmSync(join(root, name), { force: true });
  const fresh = await namesOf('ls-tree', '-r', '-z', '--name-only', '--full-tree', `${reserve}^3`);
  await restoreNamed(await parked('d'), ['--worktree', `--source=${reserve}`], dir);
  const restored = await restoreNamed(fresh, ['--worktree', `--source=${reserve}^3`], dir);
  const index = await runGit(['read-tree', `${reserve}^2`], dir);
  const differing = await runGit(['diff', '--quiet', reserve, ...paths], dir);
  return !restored?.code && index.code === 0 && differing.code === 0;
}

/** Git parks nothing of a repository that lies inside this one, and says that all went well. */
async function onlyRepositoryInside(
  dir: string,
  status: string,
  paths: readonly string[],
): Promise<string | undefined> {
  if (!/^(\?\? .*\n)+$/.test(status)) return undefined;
  // Every other new file is listed by itself, a repository as a folder.
  const others = await runGit(['ls-files', '-z', '--others', '--exclude-standard', ...paths], dir);
  const names = others.stdout.split('\0').filter(Boolean);
  return names.every((name) => name.endsWith('/')) ? names[0] : undefined;
}
