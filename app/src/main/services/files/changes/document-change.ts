// What a changed letter or workbook has lost, beside the words that everybody compares: a picture, or the yellow of who has paid.
import { isDeepStrictEqual } from 'node:util';
import type { DocumentRead } from '../documents/document-read.ts';
import { changedInSheets, changedInTables } from './changed-tables.ts';
import { type ChangedLines, changedLines, joined, without } from './changed-words.ts';
import { otherWords } from './other-words.ts';
import { shownFormulas } from './shown-formulas.ts';
import { staleFormulas } from './stale-formulas.ts';

export interface DocumentChange {
  /** The lines that go and come. Missing where that is too much to be read. */
  readonly rows?: ChangedLines;
  /** Every word, formula, look and picture is what it was, and where it was. */
  readonly isSame?: boolean;
  /** What it no longer has, a line for each: pictures, charts and comments, and the looks of words that stay. */
  readonly lost: { readonly things: readonly string[]; readonly looks: readonly string[] };
  /** Words that are others in the lines that were there before; of a workbook cells, and lost sheets. */
  readonly cells?: readonly string[];
  /** Of a workbook: formulas that have stayed as they were and count other rows than before. */
  readonly stale?: readonly string[];
}

/** So much tells the person where to look. */
const SHOWN_MAX_CHARS = 300;

export const inShort = (pieces: readonly string[]): string => {
  const shown = pieces.join(' · ');
  return shown.length > SHOWN_MAX_CHARS ? `${shown.slice(0, SHOWN_MAX_CHARS)}…` : shown;
};

/** "treasurer" is the same word before a comma. */
const bare = (word: string): string => word.replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, '');

function counted(text = ''): (word: string) => number {
  const counts = new Map<string, number>();
  for (const word of text.split(/\s+/).map(bare)) counts.set(word, (counts.get(word) ?? 0) + 1);
  return (word) => counts.get(word) ?? 0;
}

/** More come from a program that gives each figure its shade. */
const MARK_COLOURS_MAX = 100;
const linesOf = (text = ''): string[] => text.split('\n').filter(Boolean);

/** Another look of the same kind has taken over most of these pieces, and little else: orange instead of yellow. */
const takesOver = (
  other: string,
  pieces: readonly string[],
  old: DocumentRead,
  now: DocumentRead,
): boolean => {
  const gained = without(linesOf(now.looks[other]), linesOf(old.looks[other]));
  const shared = pieces.length - without(pieces, gained).length;
  return shared * 2 > Math.max(pieces.length, gained.length);
};

/** In every second row. Where somebody's mark is taken away, such a row has its stripe again. */
function isStriped({ places }: DocumentRead, look: string): boolean {
  const rows = new Set(linesOf(places?.[look]).map((place) => Number(place.split(':')[1])));
  return rows.size > 3 && new Set([...rows].map((row) => row % 2)).size === 1;
}

/**
 * The words of a workbook in this look, but for those of rows that have other values now and lose it for that, while others keep it:
 * whoever has paid is no longer red.
 */
function markedWords(old: DocumentRead, now: DocumentRead, look: string): string[] {
  const [words, places] = [linesOf(old.looks[look]), linesOf(old.places?.[look])];
  if (!(look in now.looks) || places.length !== words.length) return words;
  const [sheets, sheetsNow] = [old, now].map(({ cells }) => [...(cells?.values() ?? [])]);
  return words.filter((_, at) => {
    const [sheet = 0, row = 0] = places[at]?.split(':').map(Number) ?? [];
    const [was = [], is = []] = [sheets, sheetsNow].map((all) => all?.[sheet]?.[row]);
    const filled = was.filter(Boolean);
    const kept = was.filter((cell, column) => cell && cell === is[column]).length;
    return kept === filled.length || kept * 2 < filled.length;
  });
}

/**
 * A line for each look that words have lost which are there still. None where others have it in their place: the best month
 * is another one now, or a new row has moved the stripes of a table. Nor where they have only got another colour. But where
 * the rows are sorted anew, a few marks that stay in their places stand beside others now.
 */
function lostLooks(old: DocumentRead, now: DocumentRead): string[] {
  const colours = Object.keys(old.looks).filter((look) => look.startsWith('Colour:'));
  const changed = Object.entries(old.looks).flatMap(([look, words]) => {
    const [kind = ''] = look.split(':');
    if (kind === 'Colour' && colours.length > MARK_COLOURS_MAX) return [];
    const others = Object.keys(now.looks).filter((other) => other.startsWith(`${kind}:`));
    const plain = without(markedWords(old, now, look), linesOf(now.looks[look]));
    if (look in now.looks && isStriped(old, look)) return [];
    const taking = others.filter(
      (other) => other !== look && !isStriped(old, other) && takesOver(other, plain, old, now),
    );
    const stay = [look, ...taking].map((each) => now.looks[each] ?? '').join('');
    const pieces = without(plain, linesOf(stay));
    return pieces.length > 0 ? { look, kind, words, stay, pieces } : [];
  });
  if (changed.length === 0) return [];
  const [all, allNow] = [counted(old.text), counted(now.text)];
  const [oldWords, newWords] = [old, now].map(({ text }) => text.split(/\s+/)) as [string[], string[]];
  const isSorted = without(oldWords, newWords).length * 10 < oldWords.length;
  return changed.flatMap(({ look, kind, words, stay, pieces }) => {
    const [had, has, hasThis] = [counted(words), counted(stay), counted(now.looks[look])];
    const left = new Map<string, number>();
    const isLost = (word: string) => {
      const key = bare(word);
      const newlyPlain = Math.max(0, allNow(key) - has(key)) - Math.max(0, all(key) - had(key));
      const count = left.get(key) ?? Math.min(had(key) - has(key), newlyPlain);
      left.set(key, count - 1);
      return count > 0;
    };
    // A program that writes mere values leaves nothing in the place of a formula that nobody has worked out yet.
    const isEmptied = (word = '') => kind === 'Formula' && !(look in now.looks) && word.startsWith('=');
    // Of a sentence that has gone, a small word may well stand elsewhere.
    const lost = pieces
      .map((piece) => piece.split(/\s+/).filter(bare))
      .filter((piece) => isEmptied(piece[0]) || piece.filter(isLost).length * 2 >= Math.max(1, piece.length));
    const others = new Set((now.looks[look] ?? '').split(/\s+/).map(bare));
    const gained = [...others].filter((word) => hasThis(word) > had(word)).length;
    const [places, placesNow] = [linesOf(old.places?.[look]), linesOf(now.places?.[look])];
    const shared = places.length - without(places, placesNow).length;
    // The row that stands there now may have fewer cells, or more.
    const stays = isSorted && shared > 0 && shared === Math.min(places.length, placesNow.length);
    // A figure may well be another one, but a name has gone elsewhere.
    const isMisplaced = stays && words.length * 3 < old.text.length && /\p{L}/u.test(lost.flat().join(''));
    // One that is gone is told by its own words.
    if (kind === 'Comment' && !isMisplaced) return [];
    if (lost.flat().length <= (isMisplaced ? 0 : gained * 2)) return [];
    return `(${kind}:) ${inShort(lost.map((piece) => piece.join(' ')))}`;
  });
}

/** A program that writes mere values takes all of this away, and may name the sheet anew. */
const lostOfSheets = (old: DocumentRead, now: DocumentRead): string[] =>
  Object.entries(old.ofSheets ?? {}).flatMap(([look, names]) =>
    now.ofSheets?.[look] ? [] : `(${look}:) ${inShort(linesOf(names))}`,
  );

/** What a document shows beside its words. */
const THINGS = ['Picture', 'Chart', 'Comment', 'Text box', 'Shape'];

/** Of each kind as many as there are fewer now. One that takes another's place is no loss. */
const lostThings = (old: string, now: string): string[] =>
  THINGS.flatMap((kind) => {
    // In a workbook its words stand behind it.
    const form = new RegExp(`\\(${kind}\\b[^)]*(?:(?<=:)\\).*|\\))`, 'g');
    const [had, has] = [old.match(form) ?? [], now.match(form) ?? []];
    return without(had, has).slice(0, Math.max(0, had.length - has.length));
  });

const BESIDE_WORDS = new RegExp(`^\\((?:${THINGS.join('|')})\\b`);
const writtenLines = (text: string): string[] =>
  text.split('\n').filter((line) => line.trim() && !BESIDE_WORDS.test(line));

/** What is typed, named and hidden, to the letter: whoever mends a formula's range changes no word. */
const madeOf = ({ text, looks, places, pictures, cells = new Map() }: DocumentRead) => [
  writtenLines(text),
  looks,
  places,
  pictures,
  // One program writes empty cells at a row's end, and the next one leaves them out.
  [...cells].map(([name, rows]) => [
    name,
    ...Array.from(rows, (row: readonly string[] = []) => row.join('\t').trimEnd()),
  ]),
];

/** Whoever has left so many formulas wrong hears enough. */
const FORMULAS_MAX = 12;

const inFew = (formulas: readonly string[]): readonly string[] => {
  const more = formulas.length - FORMULAS_MAX;
  return more > 0 ? [...formulas.slice(0, FORMULAS_MAX), `and ${more} more`] : formulas;
};

/** The cells of a letter's tables, and the words beside these. */
function changedInLetter(old: DocumentRead, now: DocumentRead): string[] {
  const inTables = changedInTables(old.text, now.text);
  // The rows of a table are told by their columns, unless a single one has changed.
  const isTold = (line: string) => inTables.length > 0 && line.includes('\t');
  const [words, newWords] = [old, now].map(({ text }) => writtenLines(text).filter((line) => !isTold(line)));
  return [...otherWords(words ?? [], newWords ?? [], inTables.length), ...inTables];
}

/** Nothing where one of them has no words, such as a scan. */
export function changeOf(old: DocumentRead, now: DocumentRead, isExcel = false): DocumentChange | undefined {
  if (!old.text.trim() || !now.text.trim()) return undefined;
  const rows = changedLines(old.text, now.text);
  const [looks, marked] = [
    [...lostLooks(old, now), ...lostOfSheets(old, now)],
    [...lostLooks(now, old), ...lostOfSheets(now, old)],
  ];
  const shown = rows && { ...rows, go: rows.go + joined(looks), come: rows.come + joined(marked) };
  return {
    lost: { things: lostThings(old.text, now.text), looks },
    ...(old.cells && now.cells
      ? {
          cells: changedInSheets(old.cells, now.cells),
          stale: inFew([...(isExcel ? shownFormulas(now) : []), ...staleFormulas(old, now)]),
        }
      : { cells: changedInLetter(old, now) }),
    isSame: shown?.go === '' && shown.come === '' && isDeepStrictEqual(madeOf(old), madeOf(now)),
    ...(shown && { rows: shown }),
  };
}
