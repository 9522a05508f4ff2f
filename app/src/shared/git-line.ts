/** The shell takes the word literally, whatever blank, quote or dollar sign it holds. */
const shellWord = (word: string): string =>
  /^[\w./=@-]+$/.test(word) ? word : `'${word.replaceAll("'", `'\\''`)}'`;

/** What a person is told to run. Their terminal may stand in another project, where it would do harm. */
export const gitLine = (dir: string, ...words: readonly string[]): string =>
  ['git', '-C', shellWord(dir), ...words.map(shellWord)].join(' ');
