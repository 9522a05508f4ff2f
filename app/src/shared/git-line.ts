import { shellWord } from './shell-word.ts';

/** What a person is told to run. Their terminal may stand in another project, where it would do harm. */
export const gitLine = (dir: string, ...words: readonly string[]): string =>
  ['git', '-C', shellWord(dir), ...words.map(shellWord)].join(' ');
