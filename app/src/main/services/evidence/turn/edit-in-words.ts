// What the person reads of an edit: the words that it was to put into the file, or to take out.
import { extname, sep } from 'node:path';
import { STUDIO_DIR } from '../../../../shared/file-types.ts';
import type { MissingEdit } from '../../../../shared/turn-events.ts';

export interface Edit {
  readonly path: string;
  readonly old: string;
  readonly text: string;
}

const SHOWN_CHARS = 70;
/** A shorter piece is shown with the words around it. */
const TELLING_CHARS = 20;

/** The lines as a person reads them. */
function linesOf(text: string): string[] {
  const isMarkup = /<\/?\w[^<>]*>/.test(text);
  const lines = text.split('\n').map((line) => line.replace(/\s+/g, ' ').trim());
  const plain = lines.map((line) => (isMarkup ? line.replace(/ ?<[^<>]*> ?/g, ' ').trim() : line));
  return (plain.some(Boolean) ? plain : lines).filter(Boolean);
}

/** So many signs of it, and whole words. */
function headOfLine(line: string): string {
  const end = line.lastIndexOf(' ', SHOWN_CHARS);
  return line.length > SHOWN_CHARS ? `${line.slice(0, end > 0 ? end : SHOWN_CHARS)}…` : line;
}

/** What is new in a line, whole words. */
function newIn(line: string, before: string): string {
  let start = 0;
  while (start < line.length && line[start] === before[start]) start += 1;
  let same = 0;
  while (same < line.length - start && line.at(-1 - same) === before.at(-1 - same)) same += 1;
  const isShort = line.length - start - same < TELLING_CHARS;
  const from = line.lastIndexOf(' ', isShort ? Math.max(start - TELLING_CHARS, 0) : start) + 1;
  const end = isShort ? -1 : line.indexOf(' ', line.length - same - 1);
  const piece = line.slice(from, end < 0 ? undefined : end).trim();
  return `${isShort && from > 0 ? '…' : ''}${headOfLine(piece)}`;
}

/** What stands in the first text and not in the other. Of several lines the first that says something is enough. */
function pieceOf(text: string, other: string): string {
  const [lines, others] = [linesOf(text), linesOf(other)];
  const [first = text.trim(), ...more] = lines.filter((line) => !others.includes(line));
  const [before, ...otherBefore] = others.filter((line) => !lines.includes(line));
  if (more.length === 0 && before !== undefined && otherBefore.length === 0) return newIn(first, before);
  const telling = [first, ...more].find((line) => /\p{L}.*\P{L}\p{L}/u.test(line)) ?? first;
  const head = headOfLine(telling);
  return more.length > 0 && !head.endsWith('…') ? `${head}…` : head;
}

/** No words for a house, a film or a design: its file is for the studio alone. */
export function editInWords({ path, old, text }: Edit, isRemoval: boolean): MissingEdit {
  if (extname(path) === '.json' && path.split(sep).includes(STUDIO_DIR)) return { words: '' };
  return isRemoval ? { words: pieceOf(old, text), isRemoval } : { words: pieceOf(text, old) };
}
