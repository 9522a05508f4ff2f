// The person's own words, kept as dictionary text: "word: heard, heard".
import type { parseDict } from '../dictation-text.ts';

type Entries = Readonly<ReturnType<typeof parseDict>>;

export const MYWORD_MAX_LEN = 40;
const MYWORD_MAX_VARIANTS = 20;

/** Leaves nothing that could break a line of the list. */
const cleanMyWord = (text?: string | null): string =>
  /[\p{L}\p{N}](?:.*[\p{L}\p{N}])?/u.exec((text ?? '').replace(/[\s,:_]+/g, ' '))?.[0] ?? '';

const fits = (word: string): boolean => word !== '' && word.length <= MYWORD_MAX_LEN;
const isSame = (a: string, b: string): boolean => a.toLowerCase() === b.toLowerCase();

export const myWordsText = (list: Entries): string =>
  list
    .map(({ to, from }) => ({ to: cleanMyWord(to), from: from.map(cleanMyWord).filter(Boolean) }))
    .filter(({ to, from }) => fits(to) && from.length > 0)
    .map(({ to, from }) => `${to}: ${from.slice(0, MYWORD_MAX_VARIANTS).join(', ')}`)
    .join('\n');

/** A word that is known already keeps its stored form. Nothing when the word or all its variants won't do. */
export function withMyWord(list: Entries, word: string, variants: readonly string[]): Entries | undefined {
  const to = cleanMyWord(word);
  const added = variants.map(cleanMyWord).filter(fits);
  if (!fits(to) || added.length === 0) return undefined;
  const known = list.find((entry) => isSame(entry.to, to));
  const from = [...(known?.from ?? []), ...added].filter(
    (variant, at, all) => all.findIndex((other) => isSame(other, variant)) === at,
  );
  return known
    ? list.map((entry) => (entry === known ? { ...known, from } : entry))
    : [...list, { to, from }];
}
