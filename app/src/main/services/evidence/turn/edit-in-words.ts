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

/** What stands in the first text and not in the other. */
function pieceOf(text: string, other: string): string {
  const [lines, others] = [linesOf(text), linesOf(other)];
  const all = lines.filter((line) => !others.includes(line)).join(' ') || lines.join(' ');
  const rest = others.filter((line) => !lines.includes(line)).join(' ');
  let start = 0;
  while (start < all.length && all[start] === rest[start]) start += 1;
  let same = 0;
  while (same < all.length - start && all.at(-1 - same) === rest.at(-1 - same)) same += 1;
  const isShort = all.length - start - same < TELLING_CHARS;
  const from = all.lastIndexOf(' ', isShort ? Math.max(start - TELLING_CHARS, 0) : start) + 1;
  const behind = all.indexOf(' ', all.length - same - 1);
  const piece = all.slice(from, isShort || behind < 0 ? undefined : behind).trim();
  const end = piece.lastIndexOf(' ', SHOWN_CHARS);
  const cut = piece.length > SHOWN_CHARS ? `${piece.slice(0, end > 0 ? end : SHOWN_CHARS)}…` : piece;
  return `${isShort && from > 0 ? '…' : ''}${cut}`;
}

/** No words for a house, a film or a design: its file is for the studio alone. */
export function editInWords({ path, old, text }: Edit, isRemoval: boolean): MissingEdit {
  if (extname(path) === '.json' && path.split(sep).includes(STUDIO_DIR)) return { words: '' };
  return isRemoval ? { words: pieceOf(old, text), isRemoval } : { words: pieceOf(text, old) };
}
