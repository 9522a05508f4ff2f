import lists from '../../../data/control/verification-run-words.json' with { type: 'json' };
import { tableOf } from './flags.ts';

const INSTALLERS = tableOf(lists.installers);
/** Options of git and of the package managers that stand before the sub-command and take the next word. */
const VALUE_OPTIONS = ['-C', '-c', '--git-dir', '--work-tree', '--prefix', '--filter', '--cwd', '--dir'];
/** `npm install --package-lock-only` installs nothing: it writes a file of the project, as an edit does. */
const LOCK_ONLY = /^--(?:package-lock|lockfile)-only$/;

/** The words of a call from its sub-command word on: `-C repo reset --hard` gives `reset --hard`. */
export function subcommandOf(rest: readonly string[]): string[] {
  let at = 0;
  while (rest[at]?.startsWith('-')) at += VALUE_OPTIONS.includes(rest[at] ?? '') ? 2 : 1;
  return rest.slice(at);
}

/** The words after an installer's install word; null for a call that installs nothing. */
export function installedWords(program: string, rest: readonly string[]): string[] | null {
  const [word = '', ...later] = subcommandOf(rest);
  // `python -m pip install` and `uv pip install`
  if (word === 'pip' && lists.pipHosts.includes(program)) return installedWords(word, later);
  if (word === 'audit' && later[0] === 'fix') return installedWords(program, ['update', ...later.slice(1)]);
  const onlyLocks = later.some((each) => LOCK_ONLY.test(each)) && later.every((each) => each.startsWith('-'));
  return INSTALLERS.get(program)?.includes(word) && !onlyLocks ? later : null;
}
