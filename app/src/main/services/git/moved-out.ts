// The studios stay when everything else goes back. What was moved out of one since then would be in neither place, so it
// returns to its studio.
import { STUDIO_DIR } from '../../../shared/file-types.ts';
import { runGit } from './run-git.ts';
import type { GitRunResult } from './spawn-git.ts';

const PORTION = 200;
const isInStudio = (name: string): boolean => name.split('/').slice(0, -1).includes(STUDIO_DIR);

/** The names that files of the studios had in `before`, and that are names outside of them in `after`. */
export async function movedOutOfStudios(before: string, after: string, root: string): Promise<string[]> {
  const gone = ['diff', '--name-only', '--no-renames', '--diff-filter=D', before, after];
  // To compare all old files with all new ones takes long.
  if (!(await runGit([...gone, '--', `:(top,glob)**/${STUDIO_DIR}/**`], root)).stdout) return [];
  const moves = ['diff', '-z', '--name-status', '--find-renames', '--diff-filter=R', before, after];
  const { stdout } = await runGit(moves, root);
  return [...stdout.matchAll(/R\d+\0([^\0]+)\0([^\0]+)\0/g)].flatMap(([, from = '', to = '']) =>
    isInStudio(from) && !isInStudio(to) ? [from] : [],
  );
}

/** `names` are from the repository's root. Answers the first failure, or the last success. */
export async function restoreNamed(
  names: readonly string[],
  flags: readonly string[],
  dir: string,
  env: Readonly<Record<string, string>> = {},
): Promise<GitRunResult | undefined> {
  let done: GitRunResult | undefined;
  for (let at = 0; at < names.length && !done?.code; at += PORTION) {
    const paths = names.slice(at, at + PORTION).map((name) => `:(top,literal)${name}`);
    done = await runGit(['restore', ...flags, '--', ...paths], dir, env);
  }
  return done;
}
