// An undone change may lie far out of view: its first words tell which it was.
import { changedPieces } from '../../shared/changed-pieces.ts';
import { shortened } from '../../shared/utils-text.ts';
import { plainPage } from './page-parts.ts';
import type { StudioFile } from './studio-state.ts';

const SHOWN_WORDS = 8;
/** A picture that stands in a text is one word, of megabytes. */
const SHOWN_CHARS = 80;

const TICK = /\[.?\]\s/g;
/** Without the signs around them: who brings back the last word of a sentence hasn't changed the one before its point. */
const WORD = /[\p{L}\p{N}]+(?:[^\s\p{L}\p{N}]+[\p{L}\p{N}]+)*/gu;

/** The words that a person reads there. A house and a design system are drawn. */
function readIn(kind: StudioFile['kind'], text: string): string[] {
  const read = kind === 'page' ? plainPage(text) : kind === 'doc' ? text.replace(TICK, '') : '';
  return read.match(WORD) ?? [];
}

/** The words that stood there and don't any more; the empty text where only other things have changed. */
export function undoneWords(kind: StudioFile['kind'], was: string, now: string): string {
  const pieces = changedPieces(readIn(kind, was), readIn(kind, now));
  const gone = pieces.find(({ go }) => go.length > 0)?.go ?? [];
  const words = gone.slice(0, SHOWN_WORDS).join(' ') + (gone.length > SHOWN_WORDS ? '…' : '');
  return shortened(words, SHOWN_CHARS);
}
