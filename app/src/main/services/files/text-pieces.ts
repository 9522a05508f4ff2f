// The sentences and rows of a document, and how one is known again in another state of it, where its figures may be new.
import { without } from './changed-words.ts';
import type { DocumentRead } from './document-looks.ts';
import { meaningOf } from './new-forms.ts';

export interface Piece {
  readonly text: string;
  readonly words: readonly string[];
  /** Of a row the cells that tell which one it is, else the words. */
  readonly parts: readonly string[];
  readonly isRow: boolean;
  /** Another program may lay the same words out anew. */
  readonly key: string;
  /** The same without its figures: by this a line is known that a program writes anew. */
  readonly names: string;
}

export interface State extends DocumentRead {
  readonly pieces: readonly Piece[];
  readonly whole: string;
  /** All words that have one. */
  readonly colours: ReadonlySet<string>;
  count(key: string): number;
}

/** Of so few words half may be the same by chance. */
const SHORT_WORDS = 3;
const DAY = /^\d+ \d+ \d+$/;
const BESIDE_WORDS = /^\((?:Picture|Chart|Comment|Text box|Shape|Row \d+)\b/;
/** In a letter it stands where it was put. */
const COMMENT = /\s*\(Comment\b[^:()]*: (?:[^()]|\([^()]*\))*\)/g;

/** Also the sign behind a word that leads to a note: "31.3*". */
export const wordsIn = (text: string): string[] =>
  text.match(/[\p{L}\p{N}]+|(?<=[\p{L}\p{N}])[*†‡]+(?![\p{L}\p{N}*])/gu) ?? [];

export const pieceOf = (text: string): Piece => {
  const cells = text.split('\t');
  // An office program that saves a list writes 12.50 as 12.5, and 2027-01-04 as 04.01.2027.
  const words = text.split(/[\t\n]/).flatMap((cell) => wordsIn(meaningOf(cell)));
  const isRow = cells.length > 1;
  // All figures of a list may be new each month.
  const telling = cells.filter((cell, at) => at === 0 || /\p{L}|^0\d[\d ]*$/u.test(cell));
  const partOf = (cell: string) => wordsIn(meaningOf(cell.replace(/[*†‡]+$/, ''))).join(' ');
  const parts = isRow ? telling.flatMap((cell) => partOf(cell) || []) : words;
  const names = words.filter((word) => /^\p{L}+$/u.test(word)).join(' ');
  return { text: text.trim(), words, parts, isRow, key: words.join(' '), names };
};

/** A row of a table on each line, or a sentence: whoever adds to a paragraph leaves the rest of it. */
export const piecesOf = (text: string): Piece[] =>
  text
    .replace(COMMENT, '')
    .split('\n')
    .filter((line) => !BESIDE_WORDS.test(line))
    .flatMap((line) => (line.includes('\t') ? line : line.split(/(?<=[.!?])\s+/)))
    .map(pieceOf)
    .filter(({ key }) => key);

export function stateOf(read: DocumentRead): State {
  const pieces = piecesOf(read.text);
  const counts = new Map<string, number>();
  for (const { key } of pieces) counts.set(key, (counts.get(key) ?? 0) + 1);
  const whole = ` ${pieces.map(({ key }) => key).join(' ')} `;
  const coloured = Object.keys(read.looks).filter((look) => kindOf(look) === 'Colour');
  const colours = new Set(coloured.flatMap((look) => wordsIn(read.looks[look] ?? '')));
  return { ...read, pieces, whole, colours, count: (key) => counts.get(key) ?? 0 };
}

export const linesOf = (text = ''): string[] => text.split('\n').filter(Boolean);
export const kindOf = (look: string): string => look.split(':', 1)[0] ?? '';

export const hasWords = ({ whole }: State, { key }: Piece): boolean => whole.includes(` ${key} `);
/** A single word may stand there by chance. */
export const says = (state: State, piece: Piece): boolean =>
  state.count(piece.key) > 0 || (piece.words.length > 1 && hasWords(state, piece));

/** Those pieces of a state that the other one doesn't have, or not as often. */
export const beyond = (state: State, other: State): Piece[] =>
  without(state.pieces, other.pieces, ({ key }) => key);

/**
 * The piece that shares most words with this one, or cells, and at least half, or has all of it. A short one is another if it
 * begins otherwise.
 */
export function nearest(pieces: readonly Piece[], { parts, isRow }: Piece): Piece | undefined {
  let best: Piece | undefined;
  let most = 0;
  // On one day, or in one town, several rows may begin so.
  const isOneOfSome =
    isRow && (DAY.test(parts[0] ?? '') || pieces.filter((each) => each.parts[0] === parts[0]).length > 1);
  for (const piece of pieces) {
    const shorter = Math.min(parts.length, piece.parts.length);
    const longer = Math.max(parts.length, piece.parts.length);
    if (longer <= SHORT_WORDS && parts[0] !== piece.parts[0]) continue;
    const shared = parts.length - without(parts, piece.parts).length;
    const isLike =
      shared * 2 >= longer + Number(isOneOfSome && shorter > 1) ||
      (shared === shorter && shorter > SHORT_WORDS);
    if (isLike && shared / longer > most) [best, most] = [piece, shared / longer];
  }
  return best;
}
