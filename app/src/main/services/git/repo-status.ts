import type { GitChange } from '../../../shared/channels/git.ts';
import { countOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { type GitRunner, runGit } from './run-git.ts';

export interface RepoStatus {
  readonly isRepo: boolean;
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
const STATUS = ['-c', 'core.quotepath=false', 'status', '--porcelain', '--branch', '--ahead-behind'];

export async function statusOf(dir: string, run: GitRunner = runGit): Promise<RepoStatus> {
  if (!dir) return { isRepo: false, count: 0, ahead: 0 };
  const { code, stdout, stderr } = await run(STATUS, dir);
  if (code !== 0) return whyNone(dir, run, stderr.trim());
  const [branch = '', ...lines] = stdout.split('\n');
  const changes = lines.filter(Boolean).map((line) => ({ code: line.slice(0, 2), file: line.slice(3) }));
  return {
    isRepo: true,
    count: changes.length,
    changes,
    ahead: countOf(Number(AHEAD.exec(branch)?.[1] ?? 0)),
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
