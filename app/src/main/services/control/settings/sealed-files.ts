// The protection files, and what lies at their places.
import { createHash } from 'node:crypto';
import { closeSync, lstatSync, openSync, readSync } from 'node:fs';
import { readPlainFile } from '../../../core/safe/index.ts';

export interface SealedFile {
  readonly name: string;
  readonly label: string;
  /** Grows by chained lines, so its length and its last line stand for all of it. */
  readonly isJournal?: true;
  /** What is safe where there is no seal to go back to; otherwise no file at all. */
  readonly safe?: SealEntry;
}

export interface SealEntry {
  readonly present: boolean;
  /** A link, a folder or something far too large: never read, and never a match. */
  readonly odd?: true;
  /** Base64. */
  readonly content?: string;
  readonly bytes?: number;
  readonly head?: string;
}

/** In the order of the signature and of the dialog's list. */
export const SEALED: readonly SealedFile[] = [
  { name: 'control-guards.json', label: 'main.seal.fileGuards' },
  { name: 'perm-policy.json', label: 'main.seal.filePerm' },
  { name: 'codex-sandbox-policy.json', label: 'main.seal.fileSandbox' },
  { name: 'project-roots.json', label: 'main.seal.fileRoots' },
  // Without this marker the next window could name the approved folders anew.
  { name: 'project-roots.initialized', label: 'main.seal.fileRoots', safe: { present: true, content: '' } },
  { name: 'task-memory/tasks.jsonl', label: 'main.seal.fileTasks', isJournal: true },
];

export const ABSENT: SealEntry = { present: false };

const SETTINGS_MAX_BYTES = 1_048_576;
const PIECE_BYTES = 65_536;
const LINE_FEED = 0x0a;

export const canonicalForm = (entry: SealEntry | undefined): string =>
  JSON.stringify(
    entry
      ? [
          entry.present === true,
          entry.odd === true,
          entry.content ?? null,
          entry.bytes ?? null,
          entry.head ?? null,
        ]
      : null,
  );

export const matches = (now: SealEntry, sealed: SealEntry | undefined): boolean =>
  !now.odd && canonicalForm(now) === canonicalForm(sealed ?? ABSENT);

export function entryAt(path: string, { isJournal }: SealedFile): SealEntry {
  const stat = lstatSync(path, { throwIfNoEntry: false });
  if (!stat) return ABSENT;
  if (!stat.isFile() || (!isJournal && stat.size > SETTINGS_MAX_BYTES)) return { present: true, odd: true };
  if (!isJournal) return { present: true, content: readPlainFile(path).toString('base64') };
  return { present: true, bytes: stat.size, head: stat.size === 0 ? '' : lineEndingAt(path, stat.size).head };
}

/** Whether a journal only grew since it was sealed. */
export function holdsSealedPart(path: string, now: SealEntry, { bytes, head }: SealEntry): boolean {
  if (bytes === undefined || !Number.isSafeInteger(bytes) || now.bytes === undefined || now.bytes < bytes)
    return false;
  if (bytes === 0) return true;
  const line = lineEndingAt(path, bytes);
  return line.isEnded && line.head === head;
}

/** Reads backwards from `end`: the journal may be 64 MiB long. */
function lineEndingAt(path: string, end: number): { head: string; isEnded: boolean } {
  const fd = openSync(path, 'r');
  const read = (from: number, to: number) => {
    const piece = Buffer.alloc(to - from);
    readSync(fd, piece, 0, piece.length, from);
    return piece;
  };
  try {
    const pieces: Buffer[] = [];
    for (let to = end - 1; to > 0; to -= PIECE_BYTES) {
      const piece = read(Math.max(0, to - PIECE_BYTES), to);
      const lastFeed = piece.lastIndexOf(LINE_FEED);
      pieces.unshift(piece.subarray(lastFeed + 1));
      if (lastFeed !== -1) break;
    }
    const head = createHash('sha256').update(Buffer.concat(pieces)).digest('hex');
    return { head, isEnded: read(end - 1, end)[0] === LINE_FEED };
  } finally {
    closeSync(fd);
  }
}
