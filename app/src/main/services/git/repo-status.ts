import type { GitChange } from '../../../shared/channels/git.ts';
import { countOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { type GitRunner, runGit } from './run-git.ts';
import type { GitRunResult } from './spawn-git.ts';

export interface RepoStatus {
  readonly isRepo: boolean;
  readonly count: number;
  /** Saved versions that were not sent yet. */
  readonly ahead: number;
  readonly changes?: readonly GitChange[];
  /** A status that failed counts nothing, and is not clean. */
  readonly error?: string;
}

const askPlace = (dir: string, run: GitRunner) => run(['rev-parse', '--is-inside-work-tree'], dir);
const isInside = ({ code, stdout }: GitRunResult) => code === 0 && stdout.includes('true');

export const isGitRepo = async (dir: string, run: GitRunner = runGit): Promise<boolean> =>
  isInside(await askPlace(dir, run));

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
  const place = await askPlace(dir, run);
  // On a disk from another computer git refuses a repository, and its words name the cure.
  const isForeign = place.stderr.includes('dubious ownership');
  if (!isForeign && !isInside(place)) return { isRepo: false, count: 0, ahead: 0 };
  const error = isForeign ? place.stderr.trim() : said || t('main.git.statusErr');
  return { isRepo: true, count: 0, ahead: 0, error };
}

/** The empty text when HEAD is on no branch, or on one without commits. */
export async function currentBranch(dir: string): Promise<string> {
  // The full name: the short one gets a prefix where a tag is called the same.
  const { code, stdout } = await runGit(['rev-parse', '--symbolic-full-name', 'HEAD'], dir);
  return (code === 0 && /^refs\/heads\/(.+)$/.exec(stdout.trim())?.[1]) || '';
}
