// What was typed into a file and not saved outlives its page: it stands there when the file is opened again.
import { isRecord, textOf } from '../../../shared/values.ts';
import { readStoredRecord, writeStored } from '../../base/stored.ts';

const KEY = 'files:unsaved';

interface UnsavedText {
  readonly text: string;
  /** The state of the file that was being changed. */
  readonly mtimeMs: number;
  /** What the file held in that state. Earlier versions didn't keep it. */
  readonly before?: string | undefined;
}

/** Left by earlier lives of the page, by path. A second window on a file of this life begins with the disk's text. */
let left: Map<string, unknown> | undefined;

/** The files that stand open in a window. */
export const openFiles = new Set<{ path: string }>();

/** The person has found a folder in another place: its open files are saved there, and its unsaved texts wait there. */
export function moveFiles(placeOf: (path: string) => string): void {
  for (const file of openFiles) file.path = placeOf(file.path);
  const move = (texts: Iterable<[string, unknown]>) =>
    [...texts].map(([path, text]): [string, unknown] => [placeOf(path), text]);
  left &&= new Map(move(left));
  const kept = move(Object.entries(readStoredRecord(KEY)));
  if (kept.length > 0) writeStored(KEY, JSON.stringify(Object.fromEntries(kept)));
}

/** Once: from then on the window that shows it keeps it. */
export function takeUnsaved(path: string): UnsavedText | undefined {
  left ??= new Map(Object.entries(readStoredRecord(KEY)));
  const kept = left.get(path);
  left.delete(path);
  if (!isRecord(kept) || typeof kept.mtimeMs !== 'number') return undefined;
  const before = typeof kept.before === 'string' ? kept.before : undefined;
  return { text: textOf(kept.text), mtimeMs: kept.mtimeMs, before };
}

/** Nothing forgets the file's text. */
export function keepUnsaved(path: string, unsaved?: UnsavedText): void {
  const { [path]: former, ...others } = readStoredRecord(KEY);
  if (!unsaved && !former) return;
  const kept = unsaved ? { ...others, [path]: unsaved } : others;
  writeStored(KEY, Object.keys(kept).length > 0 ? JSON.stringify(kept) : null);
}
