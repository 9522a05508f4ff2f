/** A word or two: the list is narrow, and the find itself is to be read. */
const SNIPPET_BEFORE = 14;
const SNIPPET_BEHIND = 60;

/** Nobody types "Novák" or «тёплый» with a keyboard that lacks these letters, or in a hurry. */
const ACCENTED = /[À-ɏḀ-ỹЁё]/g;
const WITHOUT: { readonly [letter: string]: string } = { ł: 'l', ø: 'o', đ: 'd', ı: 'i' };
function plainLetter(letter: string): string {
  const small = letter.toLowerCase();
  return WITHOUT[small] ?? small.normalize('NFD').charAt(0);
}

/** As every search compares it, letter for letter. macOS stores names with their accents apart. */
export const asSearched = (text: string): string =>
  text.normalize('NFC').replace(ACCENTED, plainLetter).toLowerCase();

/** Finds `wanted`, which is written `asSearched`, in texts as they are: to rewrite them all would take longer. */
export function patternOf(wanted: string): RegExp {
  const letters = Array.from({ length: 0x1f00 }, (_, code) => String.fromCharCode(code)).join('');
  const accented = letters.match(ACCENTED) ?? [];
  const read = [...wanted].map((letter) => {
    const same = /\p{L}/u.test(letter) ? accented.filter((each) => plainLetter(each) === letter) : [];
    return same.length > 0 ? `[${letter}${same.join('')}]` : letter.replace(/[\\^$.*+?()[\]{}|]/, '\\$&');
  });
  return new RegExp(read.join(''), 'i');
}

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
