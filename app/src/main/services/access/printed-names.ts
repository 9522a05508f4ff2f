// `find . | xargs cat`, `wc -l $(git ls-files)`: which files are read, another command's output tells. Only names that
// are found on the disk are known to lie there: one that is made of text could be that of any place.
import { programName } from '../../../control-core/commands/line-scanner.ts';

/** Found on the disk, or said by the line itself, where each is looked at like every word. */
export type Names = 'FOUND' | 'SAID' | undefined;

/** What the words of each program may be: a format, or a call of another program, could print anything. */
const FINDERS = new Map([
  ['pwd', /^/],
  ['nproc', /^/],
  ['basename', /^/],
  ['seq', /^\d+$/],
  ['date', /^[+%\w:-]+$/],
  ['ls', /^(?!-\w*[af]|\.[*?[])/],
  ['find', /^(?!-(?:printf|exec|ok))/],
  ['fd', /^(?!-\w*[xX]|--(?:exec|format))/],
  ['git ls-files', /^(?!--f)/],
  ['git ls-tree', /^(?!--f)/],
  ['git merge-base', /^/],
  ['git rev-list', /^(?!--[fpho])/],
  ['git rev-parse', /^(?!--(?:show-[cst]|git|sq|pre|local))/],
  ['git status', /^/],
  ['git describe', /^(?!--[db])/],
  ['git branch', /^(?!--f|-\w*v)/],
  ['git tag', /^(?!--f|-n)/],
]);
const SEARCHES = ['grep', 'egrep', 'fgrep', 'rg'];
/** A flag after which a word belongs to it could make "-l" a pattern. */
const FLAGS_ALONE = /^(?:-[^-\sefmABCdDgtTj]+ )*-[^-\sefmABCdDgtTj]*l|^--files/;
/** None of these reads a file of its own. */
const KEEPS_NAMES = /^(?:sort|uniq|wc)(?: -\w+)* $|^(?:head|tail)(?: -n ?\+?\d+| -\d+)? $/;
/** `cut`, a column, a deletion: a name that the line says could be cut into any other. */
const CUTS_NAMES =
  /^(?:cut(?: -\S+| -[df] \S+)+|awk(?: -F ?\S+)? \{ ?print \$\w+ ?\}|sed (?:-E )?s(\W)(?:(?!\1).)*\1\1g?) $/;
const XARGS_FLAGS = /^xargs (?:-[nIPLsdE] \S+ |-\S+ )*/;

const lineOf = (words: readonly string[]) => `${words.join(' ')} `;

function gitNames([command = '', ...words]: readonly string[]): boolean {
  if (command === 'grep') return FLAGS_ALONE.test(lineOf(words));
  if (command === 'diff') return words.some((word) => word.startsWith('--name-'));
  if (command === 'log' || command === 'show') {
    const formats = words.filter((word) => /^--[fp]/.test(word));
    return formats.length > 0 && formats.every((word) => /^--\w+=(?:format:)?(?:%[hH])?$/.test(word));
  }
  const form = FINDERS.get(`git ${command}`);
  return form !== undefined && words.every((word) => form.test(word));
}

function printed([first = '', ...words]: readonly string[]): Names {
  const program = programName(first);
  const line = lineOf(words);
  if (program === 'git') return gitNames(words) ? 'FOUND' : undefined;
  if (/\.\.[/ ]/.test(line)) return undefined;
  // Two pieces without a blank between them could become "..".
  if (program === 'echo') return /^-[neE]+ |\\/.test(line) ? undefined : 'SAID';
  if (program === 'printf') return /^%s\\n [^\\]*$/.test(line) ? 'SAID' : undefined;
  if (SEARCHES.includes(program)) return FLAGS_ALONE.test(line) ? 'FOUND' : undefined;
  const form = FINDERS.get(program);
  return form && words.every((word) => form.test(word)) ? 'FOUND' : undefined;
}

/** `grep -v test`, without a file and without cutting. */
const filters = ([program = '', ...words]: readonly string[]): boolean =>
  SEARCHES.includes(program) &&
  words.filter((word) => !word.startsWith('-')).length === 1 &&
  words.every((word) => /^[^-]|^-[a-np-zA-Z]+\d*$/.test(word));

/** What a command prints. Behind a pipe `names` are what it is given. */
export function namesAfter(words: readonly string[], isPiped: boolean, names: Names): Names {
  if (!isPiped) return printed(words);
  const line = lineOf(words);
  if (!names || KEEPS_NAMES.test(line) || filters(words)) return names;
  const called = XARGS_FLAGS.exec(line)?.[0];
  if (called) return printed(line.slice(called.length).split(' ').filter(Boolean));
  return names === 'FOUND' && CUTS_NAMES.test(line) ? names : undefined;
}
