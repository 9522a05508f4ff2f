// A letter or a workbook in the pieces by which two states of it are compared: its lines, sentences and rows, with the words, cells
// and looks that are counted in them.

import type { DocumentRead } from '../documents/document-read.ts';
import { isDay, meaningOf } from './table-text.ts';

/** A line or a sentence, or the words that look alike. */
export interface Piece {
  readonly look?: string;
  readonly line: string;
  /** The same in all forms of it. */
  readonly key: string;
}

/** A word, a cell or a sentence: the least that somebody changes. */
export interface Unit {
  /** Of words that look so, such as `Colour:FFFF00`, or of how a page is laid out. Missing for what is written there. */
  readonly look?: string;
  /** A sentence, the first cell of a row, or that and another one, parted by a tab. */
  readonly text: string;
}

export interface CountedUnit extends Unit {
  /** How often it stands there, or how wide it is. */
  readonly count: number;
}

/** How a document stood at one time. */
export interface State {
  readonly pieces: readonly Piece[];
  /** How wide each column is, or how much else of a sheet or a page is laid out so. */
  readonly sizes: ReadonlyMap<string, number>;
}

/** In a letter it stands behind the words that it is about. */
const COMMENT = /[ \t]*\((Comment\b[^:()\n]*: (?:[^()]|\([^()]*\))*)\)/g;
/** Some programs leave out who has written it. */
const AUTHOR = /^\(?(Comment(?: on \w+)?)(?: by [^:]*)?:\)? /;
/** An office program writes fewer digits of a share than a script. */
const SHARE = /^-?\d+\.\d{9,}$/;

/** Between the first two cells of a row, where only both together name it. */
export const BESIDE = '\u2003';

export const firstOf = (row: string): string => row.split('\t', 1)[0] ?? '';

function plainCell(cell: string): string {
  if (cell.includes(BESIDE)) return cell.split(BESIDE).map(plainCell).join(BESIDE);
  // LibreOffice saves a truth as a formula.
  const text = cell.replace(/^=(TRUE|FALSE)\(\)$/, '$1');
  const meaning = meaningOf(SHARE.test(text) ? String(Number(Number(text).toPrecision(9))) : text);
  // Where one program begins another font, the next one puts a blank.
  return meaning.replace(/\s+/g, '');
}

/** Each cell of a long list is asked for many times. */
const plainCells = new Map<string, string>();

/** To be called once all states are compared, so that the cells of a long list do not stay in memory. */
export const forgetCells = (): void => plainCells.clear();

/** The same for all forms in which programs save it: 12.50 and 12.5, or 2027-01-04 and 04.01.2027. */
const plain = (text: string): string =>
  text
    .split('\t')
    .map((cell) => {
      const known = plainCells.get(cell) ?? plainCell(cell);
      plainCells.set(cell, known);
      return known;
    })
    .join('\t')
    .trimEnd();

export const keyOf = ({ look = '', text }: Unit): string => `${look}\n${plain(text)}`;

/**
 * Several rows of a list may begin with the same day or shop. Then the second cell names them, too, if the program has put words
 * into that column: a figure may be another one at its next run, and a note is somebody's. Else only their other cells count.
 */
function nameReader(base: DocumentRead, states: Iterable<DocumentRead>): (row: string) => string {
  const rowsIn = ({ text }: DocumentRead) => text.split('\n').filter((line) => line.includes('\t'));
  const rows = rowsIn(base);
  const worded = rows.filter((row) => /^[^\t]*\t[^=\t]*\p{L}{2}/u.test(row));
  const end = worded.length * 10 < rows.length * 9 ? `${BESIDE}\t` : BESIDE;
  const shared = new Set<string>();
  for (const state of states) {
    const names = new Set<string>();
    for (const name of rowsIn(state).map((row) => plain(firstOf(row))))
      (names.has(name) ? shared : names).add(name);
  }
  const isShared = (name: string) => isDay(name) || shared.has(plain(name));
  return (row) => (isShared(firstOf(row)) ? row.replace('\t', end) : row);
}

function stateOf(
  { text, looks, ofSheets = {}, widths = {} }: DocumentRead,
  withName: (row: string) => string,
): State {
  const comments: string[] = [];
  const words = text.replace(COMMENT, (_, comment: string) => {
    comments.push(comment);
    return '';
  });
  const lines = [...words.split('\n'), ...comments]
    .map((line) => withName(line.replace(AUTHOR, '$1: ')))
    // Whoever adds a sentence to a paragraph leaves the rest of it.
    .flatMap((line) => (line.includes('\t') ? line : line.split(/(?<=[.!?])\s+/)))
    .filter((line) => line.trim());
  const marked = Object.entries(looks).flatMap(([look, all]) =>
    // It is told by its own words.
    look === 'Comment'
      ? []
      : all.split('\n').map((line) => ({ look, line, key: keyOf({ look, text: line }) })),
  );
  const sizes = [...Object.keys(ofSheets).map((look) => [look, 1] as const), ...Object.entries(widths)];
  const written = lines.map((line) => ({ line, key: keyOf({ text: line }) }));
  return { pieces: [...written, ...marked], sizes: new Map(sizes) };
}

/**
 * What is counted of a line, by its place: a cell belongs to the row that begins with the first one, whatever figures stand beside
 * it. Empty where nothing stands.
 */
export function keysAt({ look, line, key }: Piece): string[] {
  if (look) return line.split(/\s+/).map((text) => text && keyOf({ look, text }));
  const [first = '', ...cells] = key.split('\t');
  return [
    first.trim() && !first.endsWith(BESIDE) ? first : '',
    ...cells.map((cell) => cell && `${first}\t${cell}`),
  ];
}

export function unitAt({ look, line }: Piece, at: number): Unit {
  const texts = line.split(look ? /\s+/ : '\t');
  const text = texts[at] ?? '';
  return look ? { look, text } : { text: at > 0 ? `${texts[0]}\t${text}` : text };
}

/** Reads all states that are to be compared, so that a row has the same name in each. `base`: what the program had written. */
export function statesOf(reads: ReadonlySet<DocumentRead>, base: DocumentRead): Map<DocumentRead, State> {
  const withName = nameReader(base, reads);
  return new Map(Array.from(reads, (read) => [read, stateOf(read, withName)]));
}

/** By their keys. `wanted`: only these, which saves most of the time in a long list. */
export function countsOf(pieces: readonly Piece[], wanted?: ReadonlySet<string>) {
  const counts = new Map<string, CountedUnit>();
  const rows = wanted && new Set([...wanted].map(firstOf));
  for (const piece of pieces) {
    if (rows && !piece.look && !rows.has(firstOf(piece.key))) continue;
    for (const [at, key] of keysAt(piece).entries()) {
      if (!key || (wanted && !wanted.has(key))) continue;
      const known = counts.get(key) ?? { ...unitAt(piece, at), count: 0 };
      counts.set(key, { ...known, count: known.count + 1 });
    }
  }
  return counts;
}
