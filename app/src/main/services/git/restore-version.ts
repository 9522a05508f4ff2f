// Going back keeps the history: what is unsaved becomes a version, and the way back is one more.
import { join, resolve } from 'node:path';
import type { Refusal } from '../../../shared/channels/files.ts';
import type { WayBack } from '../../../shared/channels/git.ts';
import { STUDIO_DIR } from '../../../shared/file-types.ts';
import { orElse } from '../../core/attempt.ts';
import { diskReader } from '../../core/disk-reader.ts';
import { t } from '../../core/i18n.ts';
import { ownTemp, removeFolder } from '../../core/own-temp.ts';
import { isThere } from '../../core/safe/index.ts';
import { lstatSync, rmSync } from '../../core/safe/patient-fs.ts';
import { refuseForConflicts } from './conflict-markers.ts';
import { gitFolderOf } from './git-folder.ts';
import { keptInStudios, STUDIOS } from './kept-in-studios.ts';
import { leaveOutSecrets } from './left-out.ts';
import { movedOutOfStudios, restoreNamed } from './moved-out.ts';
import { filesAsIn, keepNewlyIgnored } from './newly-ignored.ts';
import { besides } from './notice-parts.ts';
import { failed, failedWithin, lockIn, refuse, said } from './refusals.ts';
import { repoRootOf } from './repo-lock.ts';
import { currentBranch } from './repo-status.ts';
import { isDeadLock, ON_DISK, runGit } from './run-git.ts';
import { commit, hadNothingToCommit, runAsAuthor, stageAll } from './save-version.ts';
import type { GitRunResult } from './spawn-git.ts';
import { keepingIgnored } from './still-ignored.ts';
import { stillOpen } from './still-open.ts';
import { refuseForUnfinished } from './unfinished-work.ts';

const headOf = async (dir: string) => (await runGit(['rev-parse', 'HEAD'], dir)).stdout.trim();

export async function restoreVersion(project: string, version: string): Promise<WayBack<{ note?: string }>> {
  // From the root: the project's own folder may not be there in the old version.
  const dir = (await repoRootOf(project)) ?? project;
  const branch = await currentBranch(dir);
  if (!branch) return (await refuseForUnfinished(dir)) ?? refuse('main.git.restoreDetached');
  const hash = version.trim().toLowerCase();
  if (!/^[0-9a-f]{7,40}$/.test(hash)) return refuse('main.git.badVersion');
  const head = await headOf(dir);
  if (head.startsWith(hash) || hash.startsWith(head)) return refuse('main.git.currentVersion');
  // The branch may have been changed since the versions were listed: the way back would end where the two part.
  if ((await runGit(['merge-base', '--is-ancestor', hash, 'HEAD'], dir)).code !== 0)
    return refuse('main.git.badVersion');
  // A branch that was merged since brought its own versions into the list: the project itself never was at one of them.
  // Moved forward to a branch that had merged it, this one would seem to come from there: git's log knows where it was.
  const { stdout: tips } = await runGit(['rev-list', '-g', '-n', '1000', `refs/heads/${branch}`], dir);
  const was = tips.split('\n').filter(Boolean);
  const own = await runGit(['rev-list', '--first-parent', '--ignore-missing', 'HEAD', ...was], dir);
  if (!own.stdout.split('\n').some((each) => each.startsWith(hash))) return refuse('main.git.ofBranch');
  return keepingIgnored(dir, () => goTo(hash, project, dir, head));
}

async function goTo(
  hash: string,
  project: string,
  dir: string,
  head: string,
): Promise<WayBack<{ note?: string }>> {
  const returning = await returningIn(project, dir);
  // The safety version would lack these, too: from here on git ignores them.
  const { without } = await leaveOutSecrets(dir);
  const endangered = (await refuseForConflicts(dir)) ?? (await refuseForIgnored(dir, hash, returning));
  if (endangered) return endangered;
  const unsafe = await makeSafetyPoint(dir, head, ['--', ':/', ...without]);
  if (unsafe) return unsafe;

  // Of an earlier way back that was cut off: git begins no other one before it has forgotten that.
  await runGit(['revert', '--quit'], dir);
  const changed = await changedSince(hash, dir, returning);
  if (changed.code === 0 && !changed.stdout) {
    const { stdout } = await changedSince(hash, dir);
    if (!stdout) return { ok: true, note: t('main.git.alreadyThere') };
    return { ok: true, note: t('main.git.studioStays'), ...besides(await keptInStudios(hash, dir)) };
  }
  const movedOut = returning.length > 1 ? await movedOutOfStudios(hash, 'HEAD', dir) : [];
  // Nothing that git ignores may stand there by now.
  const missing = movedOut.filter((name) => !isThere(join(dir, name)));
  const step = await stepFrom(hash, dir, returning, missing);
  if (step.code !== 0) return failedWithin(step, 'main.git.revertConflict');
  // Where a file, a link or another repository was then, the folder of today would go with its studio.
  const going = ['diff', ...NAMES, '--diff-filter=d', step.stdout, '--', `:(glob)${STUDIOS}`];
  const studios = await runGit(going, dir);
  const [file] = returning.length > 1 ? namesIn(studios) : [];
  if (file !== undefined) return refuse('main.git.restoreStudio', { file });
  const gone = await runGit(['diff', ...NAMES, '--diff-filter=D', hash, 'HEAD', '--', ...returning], dir);
  const ignored = namesIn(gone).filter((name) => isThere(join(dir, name)));
  const reverted = await runGit(['revert', '--no-commit', step.stdout], dir);
  if (reverted.code !== 0) {
    const forgotten = await takeBack(
      reverted,
      { changed: [...namesIn(changed), ...missing], ignored, hash },
      dir,
    );
    // Git was killed: before the lock that it left, nothing could be taken back.
    return failedWithin(lockIn(forgotten.stderr) ? forgotten : reverted, 'main.git.revertConflict');
  }
  const saved = await saveWayBack(hash, dir);
  return saved.code === 0
    ? { ok: true, ...besides(stillOpen(dir, namesIn(changed)), await keptInStudios(hash, dir)) }
    : failed(saved, 'main.git.rollbackFail');
}

async function saveWayBack(hash: string, dir: string): Promise<GitRunResult> {
  const before = await headOf(dir);
  const subject = (await runGit(['log', '-1', '--format=%s', hash], dir)).stdout.trim();
  // All of it stands in the history already, and nobody could word this one as a hook wants it.
  const saved = await commit(t('main.git.rollbackTo', { subject }), dir, '--no-verify');
  if (saved.code === 0) await keepNewlyIgnored(before, dir);
  return saved;
}

const lookedAt = new Set<string>();

/** A crash may have come between the old files and the version that they make: the next start saves it. */
export async function finishWayBack(root: string): Promise<void> {
  if (lookedAt.has(root)) return;
  const folder = await gitFolderOf(root);
  const message =
    folder &&
    (await diskReader(root)
      .text(join(folder, 'MERGE_MSG'))
      .catch(() => ''));
  // The project's disk doesn't answer.
  if (message === undefined) return;
  lookedAt.add(root);
  const [, hash] = /^Revert "([0-9a-f]{7,40})"/.exec(message) ?? [];
  // Nothing that the person has prepared since may go into it.
  const isAsThen = hash && (await runGit(['diff', '--cached', '--quiet', 'REVERT_HEAD^'], root)).code === 0;
  if (isAsThen) await saveWayBack(hash, root);
}

const NAMES = ['-z', '--name-only', '--no-renames'];
const namesIn = ({ stdout }: GitRunResult): string[] => stdout.split('\0').filter(Boolean);

/** Those of the chats: a file beside their folders makes no studio. */
const STUDIO_FILES = `${STUDIO_DIR}/*/**`;

/**
 * What goes back. The studios stay: nobody who wants the old code means their pictures and films, and an old order of one
 * could be paid twice. Only where none is left, one comes with its version.
 */
async function returningIn(project: string, root: string): Promise<readonly string[]> {
  const known = ['ls-files', '-z', '--cached', '--others', '--exclude-standard', '--'];
  const hasStudio =
    namesIn(await runGit([...known, `:(glob)**/${STUDIO_FILES}`], root)).some((name) =>
      isThere(join(root, name)),
    ) ||
    // An ignored one.
    namesIn(await runGit(['ls-files', '-z', '--others', '--', `:(glob)${STUDIO_FILES}`], project)).length > 0;
  return ['.', ...(hasStudio ? [`:(exclude,glob)${STUDIOS}`] : [])];
}

/** The files that differ between that version and the last one. */
const changedSince = (hash: string, root: string, paths: readonly string[] = []): Promise<GitRunResult> =>
  runGit(['diff', ...NAMES, hash, 'HEAD', '--', ...paths], root);

/**
 * Answers a range of one made-up version. Taking it back changes only what goes back, and that at once: no other file is
 * gone for a moment, or for good after a crash.
 */
async function stepFrom(
  hash: string,
  root: string,
  paths: readonly string[],
  movedOut: readonly string[],
): Promise<GitRunResult> {
  const folder = ownTemp('git-index');
  const index = { GIT_INDEX_FILE: join(folder, 'index') };
  try {
    let done = await runGit(['read-tree', 'HEAD'], root, index);
    if (done.code === 0)
      done = await runGit(['restore', '--staged', `--source=${hash}`, '--', ...paths], root, index);
    if (done.code === 0)
      done = (await restoreNamed(movedOut, ['--staged', `--source=${hash}`], root, index)) ?? done;
    // The version that is saved in the end consists of these. A partial clone fetches the old files only as they are written.
    if (done.code === 0) done = await runGit([...ON_DISK, 'write-tree', '--missing-ok'], root, index);
    if (done.code === 0) done = await runAsAuthor(['commit-tree', '-m', hash, done.stdout.trim()], root);
    const old = done.stdout.trim();
    if (done.code === 0)
      done = await runAsAuthor(['commit-tree', '-m', hash, '-p', old, 'HEAD^{tree}'], root);
    return { ...done, stdout: `${old}..${done.stdout.trim()}` };
  } finally {
    await removeFolder(folder);
  }
}

/**
 * Takes back what a failed way back has written: on a full disk git ends in the middle and leaves it. All had been saved,
 * so in the files of these versions each difference is of its making. In others the person may have saved something since.
 * `ignored`: those that stood on the disk already, as they are in the version `hash`.
 */
async function takeBack(
  { stderr }: GitRunResult,
  { changed, ignored, hash }: Record<'changed' | 'ignored', readonly string[]> & { readonly hash: string },
  root: string,
): Promise<GitRunResult> {
  // Git writes nothing over what somebody has saved in the meantime, and neither do we.
  const isTheirs = stderr.includes('would be overwritten');
  const touched = new Set(isTheirs ? [] : changed);
  const ofThese = async (...args: string[]) =>
    namesIn(await runGit(args, root)).filter((name) => touched.has(name));
  // The new ones first: git's index needs room, too.
  for (const name of await ofThese('ls-files', '-z', '--others')) rmSync(join(root, name), { force: true });
  const differing = await ofThese('diff', ...NAMES, '--diff-filter=DMT', 'HEAD');
  for (let at = 0; at < differing.length; at += 200)
    await runGit(['--literal-pathspecs', 'checkout', 'HEAD', '--', ...differing.slice(at, at + 200)], root);
  const aborted = await runGit(['revert', '--abort'], root);
  // That writes git's index, for which a full disk has no room.
  if (aborted.code !== 0 && !lockIn(aborted.stderr)) await runGit(['revert', '--quit'], root);
  if (!isTheirs) await restoreNamed(ignored, ['--worktree', `--source=${hash}`], root);
  return aborted;
}

/** A power cut ended a way back among the files. The lock goes with the next change that git makes here. */
export async function isHalfBack(root: string): Promise<boolean> {
  const folder = await gitFolderOf(root);
  return Boolean(folder && isDeadLock(join(folder, 'index.lock')) && isThere(join(folder, 'sequencer')));
}

/** Gives why there is none. */
async function makeSafetyPoint(
  dir: string,
  head: string,
  paths: readonly string[],
): Promise<Refusal | undefined> {
  const before = await runGit(['status', '--porcelain', ...paths], dir);
  if (before.code === 0 && !before.stdout) return undefined;
  if (before.code !== 0) return failedWithin(before, 'main.git.pointFail');
  const staged = await stageAll(dir);
  if (staged.code !== 0) return failedWithin(staged, 'main.git.pointFail');
  const saved = await saveInOwnWords(t('main.git.pointBeforeRollback'), dir);
  // Only git's index differed: the last version holds all.
  const isSaved = saved.code !== 0 && hadNothingToCommit(saved);
  if (saved.code !== 0 && !isSaved) {
    await staged.unstage();
    const stderr = `${t('main.git.pointRefused')}\n${said(saved)}`;
    return failed({ ...saved, stderr }, 'main.git.pointFail');
  }
  const after = await runGit(['status', '--porcelain', ...paths], dir);
  const isMade = after.code === 0 && !after.stdout && (isSaved || (await headOf(dir)) !== head);
  return isMade ? undefined : refuse('main.git.pointFail');
}

/** A project's hooks may check the files, but have nobody whom they could tell how to word this. */
async function saveInOwnWords(message: string, dir: string): Promise<GitRunResult> {
  const { stdout } = await runGit(['rev-parse', '--git-path', 'COMMIT_EDITMSG'], dir);
  const written = resolve(dir, stdout.trimEnd());
  rmSync(written, { force: true });
  const saved = await commit(message, dir);
  // Git writes the message down once the files have passed.
  return saved.code === 0 || !isThere(written) ? saved : commit(message, dir, '--no-verify');
}

/** "a/b/c" gives "a", "a/b" and itself. */
const withFolders = (path: string): string[] =>
  path.split('/').map((_name, at, names) => names.slice(0, at + 1).join('/'));

/** A single file is named itself; several of one folder by that. */
const folderOf = ([first, ...others]: readonly string[]): string | undefined =>
  first === undefined || others.length === 0
    ? first
    : (withFolders(first)
        .slice(0, -1)
        .findLast((folder) => others.every((other) => other.startsWith(`${folder}/`))) ?? first);

/** Git writes over an ignored file without a word, and no safety point holds one. */
async function refuseForIgnored(
  root: string,
  hash: string,
  paths: readonly string[],
): Promise<Refusal | undefined> {
  const saved = await changedSince(hash, root, paths);
  if (saved.code > 0) return refuse('main.git.badVersion');
  const staged = await runGit(['diff', '--cached', ...NAMES, '--', ...paths], root);
  const others = await runGit(
    ['ls-files', '-z', '--others', '--ignored', '--exclude-standard', '--directory'],
    root,
  );
  if ([saved, staged, others].some(({ code }) => code !== 0)) return refuse('main.git.pointFail');

  const written = new Set(`${saved.stdout}${staged.stdout}`.split('\0').filter(Boolean));
  const ignored = new Set(others.stdout.split('\0').filter(Boolean));
  const isOnDisk = (path: string) => orElse(() => Boolean(lstatSync(join(root, path))), false);
  const isInTheWay = (path: string) =>
    withFolders(path).some((place) => ignored.has(place) || (ignored.has(`${place}/`) && isOnDisk(path)));
  const met = [...written].filter(isInTheWay);
  const same = await filesAsIn(hash, root, met);
  const differing = met.filter((path) => !same.has(path));
  const file =
    folderOf(differing) ??
    // A folder of today with ignored files in it was a file then.
    [...ignored].find((path) => withFolders(path).some((place) => written.has(place) && !same.has(place)));
  return file === undefined ? undefined : refuse('main.git.restoreIgnored', { file });
}
