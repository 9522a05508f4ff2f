// What differs between two states of a letter or a workbook, for the person who decides between them.
import { changedPieces } from '../../../shared/changed-pieces.ts';
import type { Workers } from '../../core/workers.ts';
import { extractDocText } from './doc-extract.ts';

/** More nobody reads on a card. */
const SHOWN_MAX_CHARS = 16_000;
/** The person's card waits for it. */
const TIMEOUT_MS = 10_000;

let readers: Workers | undefined;
export const configureDocReaders = (workers: Workers): void => {
  readers = workers;
};

/** The lines that go and come; nothing where only the looks differ, or where the text can't be told. */
export async function changedWords(before: string, after: string) {
  if (!readers) return undefined;
  const read = (path: string, from: Workers) =>
    extractDocText(from, path, { isWhole: true, timeoutMs: TIMEOUT_MS });
  const [old, now] = [await read(before, readers), await read(after, readers)];
  if (!old.ok || !now.ok) return undefined;
  const pieces = changedPieces(old.content.split('\n'), now.content.split('\n'));
  const linesOf = (side: 'go' | 'come') =>
    pieces
      .flatMap((piece) => piece[side])
      .filter((line) => line.trim())
      .map((line) => `${line}\n`)
      .join('');
  const [go, come] = [linesOf('go'), linesOf('come')];
  const length = go.length + come.length;
  return length > 0 && length <= SHOWN_MAX_CHARS ? { go, come } : undefined;
}
