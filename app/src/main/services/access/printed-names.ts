// `find . | xargs cat`, `wc -l $(git ls-files)`: which files are read, another command's output tells. Names that come
// from a file's text could name any place.

const PRINTS_NAMES = [
  /^(?:find|fd|fdfind|pwd|date|nproc|seq|basename|ls(?!.* -\w*[af])) /,
  /^git (?:ls-files|ls-tree|status|merge-base|rev-list|branch|describe|tag|rev-parse(?!.* --(?:show-[cst]|git))) /,
  /^git (?:diff|log|show) .*(?:--name-|%[hH] )/,
  /^(?:git )?(?:grep|rg) .*(?:-\w*l|--files)/,
  // Their own words are looked at like those of every command.
  /^(?:echo|printf) (?!.*\\[0-7x])/,
];
/** These leave a name as it is, or take a whole column of the line. */
const KEEPS_NAMES =
  /^(?:sort|uniq|head|tail|wc|cut|xargs|grep(?!.* -\w*o)|awk \{ ?print \$\w+ ?\}|sed (?:-E )?s(\W)(?:(?!\1).)*\1\1g?) /;

const textOf = (words: readonly string[]) => `${words.join(' ')} `;

export const printsNames = (words: readonly string[]): boolean =>
  PRINTS_NAMES.some((form) => form.test(textOf(words)));

export const keepsNames = (words: readonly string[]): boolean => KEEPS_NAMES.test(textOf(words));
