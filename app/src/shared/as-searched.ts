/** A word or two: the list is narrow, and the find itself is to be read. */
const SNIPPET_BEFORE = 14;
const SNIPPET_BEHIND = 60;

/** As every search compares it. Most Russians type "е" for "ё", and macOS stores names with their accents apart. */
export const asSearched = (text: string): string => text.normalize('NFC').toLowerCase().replaceAll('ё', 'е');

/** The line around the first place where a text says what is wanted, which is written `asSearched`. */
export function snippetOf(text: string, wanted: string): string | undefined {
  const at = asSearched(text).indexOf(wanted);
  if (at < 0) return undefined;
  const from = Math.max(0, at - SNIPPET_BEFORE);
  const to = Math.min(text.length, at + wanted.length + SNIPPET_BEHIND);
  const before = text.slice(from, at);
  const line = `${from > 0 ? before.replace(/^\S*\s/, '') : before}${text.slice(at, to)}`
    .replace(/\s+/g, ' ')
    .trim();
  return `${from > 0 ? '…' : ''}${line}${to < text.length ? '…' : ''}`;
}
