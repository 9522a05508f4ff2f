/** A word or two: the list is narrow, and the find itself is to be read. */
const SNIPPET_BEFORE = 14;
const SNIPPET_BEHIND = 60;

/** As every search compares it. Most Russians type "е" for "ё", and macOS stores names with their accents apart. */
export const asSearched = (text: string): string => text.normalize('NFC').toLowerCase().replaceAll('ё', 'е');

export const wordsOf = (wanted: string): string[] => wanted.split(/\s+/);

function lineAround(text: string, at: number, length: number): string {
  const from = Math.max(0, at - SNIPPET_BEFORE);
  const to = Math.min(text.length, at + length + SNIPPET_BEHIND);
  const before = text.slice(from, at);
  const line = `${from > 0 ? before.replace(/^\S*\s/, '') : before}${text.slice(at, to)}`
    .replace(/\s+/g, ' ')
    .trim();
  return `${from > 0 ? '…' : ''}${line}${to < text.length ? '…' : ''}`;
}

export interface Sought {
  /** The line around it. */
  readonly snippet: string;
  /** False where only each of the words stands somewhere: that counts when nothing says them as they were typed. */
  readonly isWhole: boolean;
}

/** What a text says of `wanted`, which is written `asSearched`. */
export function soughtIn(text: string, wanted: string): Sought | undefined {
  const read = asSearched(text);
  const isWhole = read.includes(wanted);
  const words = wordsOf(wanted);
  if (!isWhole && !words.every((word) => read.includes(word))) return undefined;
  const [longest = ''] = words.sort((one, other) => other.length - one.length);
  const shown = isWhole ? wanted : longest;
  return { snippet: lineAround(text, read.indexOf(shown), shown.length), isWhole };
}
