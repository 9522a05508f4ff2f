import { countOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { type GitRunner, runGit } from './run-git.ts';

/** One line of git's short status. */
export interface GitChange {
  /** The index column, then the work-tree column. */
  readonly code: string;
  /** As git prints it, from the repository's root: a move has both names with " -> " between them. */
  readonly file: string;
}

export interface RepoStatus {
  readonly isRepo: boolean;
  readonly count: number;
  /** Saved versions that were not sent yet. */
  readonly ahead: number;
  readonly changes?: readonly GitChange[];
  /** A status that failed counts nothing, and is not clean. */
  readonly error?: string;
}

export async function isGitRepo(dir: string, run: GitRunner = runGit): Promise<boolean> {
  const { code, stdout } = await run(['rev-parse', '--is-inside-work-tree'], dir);
  return code === 0 && stdout.includes('true');
}

export async function countAhead(dir: string, run: GitRunner = runGit): Promise<number> {
  const { code, stdout } = await run(['rev-list', '--count', '@{u}..HEAD'], dir);
  return code === 0 ? countOf(Number(stdout)) : 0;
}

export async function statusOf(dir: string, run: GitRunner = runGit): Promise<RepoStatus> {
  if (!dir || !(await isGitRepo(dir, run))) return { isRepo: false, count: 0, ahead: 0 };
  const { code, stdout, stderr } = await run(['-c', 'core.quotepath=false', 'status', '--porcelain'], dir);
  if (code !== 0)
    return { isRepo: true, count: 0, ahead: 0, error: stderr.trim() || t('main.git.statusErr') };
  const changes = stdout
    .split('\n')
    .filter(Boolean)
    .map((line) => ({ code: line.slice(0, 2), file: line.slice(3) }));
  return { isRepo: true, count: changes.length, changes, ahead: await countAhead(dir, run) };
}
