export const isFlag = (word: string): boolean => word.length > 1 && word.startsWith('-');

/** Whether the word is the one-letter flag or a cluster with it. A letter of `valueLetters` ends a cluster. */
export function shellFlag(word: string, flag: string, valueLetters = ''): boolean {
  if (word === flag) return true;
  if (!isFlag(word) || word.startsWith('--')) return false;
  for (const letter of word.slice(1)) {
    if (letter === flag.charAt(1)) return true;
    if (valueLetters.includes(letter)) return false;
  }
  return false;
}

/** Whether the word spells the mark: as it is, in a cluster, or as a long flag, shortened or with a value. */
export function carriesMark(word: string, mark: string, valueLetters = ''): boolean {
  if (word === mark) return true;
  if (/^-[^-]$/.test(mark)) return shellFlag(word, mark, valueLetters);
  if (!word.startsWith('--')) return false;
  const [name = ''] = word.split('=', 1);
  return name.length > 2 && mark.startsWith(name);
}

/** A table of a word file as a map, in which a program called `constructor` finds nothing. */
export const tableOf = <Row>(rows: Readonly<Record<string, Row>>): ReadonlyMap<string, Row> =>
  new Map(Object.entries(rows));
