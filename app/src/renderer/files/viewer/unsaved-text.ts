// What was typed into a file and not saved outlives its page: it stands there when the file is opened again.
import { isRecord, textOf } from '../../../shared/values.ts';
import { ask } from '../../base/ask.ts';
import { readStoredRecord, writeStored } from '../../base/stored.ts';
import { sundrel } from '../../base/sundrel.ts';
import { projectWith } from '../../state/projects.ts';

const KEY = 'files:unsaved';

interface UnsavedText {
  readonly text: string;
  /** The state of the file that was being changed. */
  readonly mtimeMs: number;
  /** What the file held in that state. Earlier versions didn't keep it. */
  readonly before?: string | undefined;
  /** The person has chosen it over what another program wrote there, of which a copy is kept when this is saved. */
  readonly keepsOld: boolean;
}

/**
 * Left by earlier lives of the page, by path. Of two windows on one file, the second keeps its text under the path and a
 * line break, its `slot`. A second window on a file of this life begins with the disk's text.
 */
let left: Map<string, unknown> | undefined;

const leftTexts = () => {
  left ??= new Map(Object.entries(readStoredRecord(KEY)));
  return left;
};
const pathIn = (key: string) => key.replace(/\n+$/, '');

/** The files that stand open in a window. */
export const openFiles = new Set<{ path: string }>();

/** The person has found a folder in another place: its open files are saved there, and its unsaved texts wait there. */
export function moveFiles(placeOf: (path: string) => string): void {
  for (const file of openFiles) file.path = placeOf(file.path);
  const move = (texts: Iterable<[string, unknown]>) =>
    [...texts].map(([key, text]): [string, unknown] => {
      const path = pathIn(key);
      return [placeOf(path) + key.slice(path.length), text];
    });
  left &&= new Map(move(left));
  const kept = move(Object.entries(readStoredRecord(KEY)));
  if (kept.length > 0) writeStored(KEY, JSON.stringify(Object.fromEntries(kept)));
}

/** An agent may have given the file another name or folder while a text waited here. What it held tells it from others. */
export async function followMoved(path: string, content: string): Promise<void> {
  for (const [key, kept] of leftTexts()) {
    const before = pathIn(key);
    const isLike = isRecord(kept) && kept.before === content && content.trim() !== '';
    if (!isLike || before === path || projectWith(before) !== projectWith(path)) continue;
    const isThere = (await ask(() => sundrel().readFile(before))).ok;
    if (!isThere) moveFiles((each) => (each === before ? path : each));
  }
}

/** Once: from then on the window that shows it keeps it. */
export function takeUnsaved(path: string): (UnsavedText & { readonly slot: string }) | undefined {
  const texts = leftTexts();
  const key = [...texts.keys()].find((each) => pathIn(each) === path) ?? path;
  const kept = texts.get(key);
  texts.delete(key);
  if (!isRecord(kept) || typeof kept.mtimeMs !== 'number') return undefined;
  const { text, mtimeMs, before, keepsOld } = kept;
  return {
    ...{ text: textOf(text), mtimeMs, keepsOld: keepsOld === true, slot: key.slice(path.length) },
    before: typeof before === 'string' ? before : undefined,
  };
}

/** Without a slot it finds a free one. */
export function keepUnsaved(path: string, unsaved: UnsavedText, slot?: string): string {
  const kept = readStoredRecord(KEY);
  let free = '';
  while (path + free in kept) free += '\n';
  const own = slot ?? free;
  writeStored(KEY, JSON.stringify({ ...kept, [path + own]: unsaved }));
  return own;
}

export function forgetUnsaved(path: string, slot: string): void {
  const { [path + slot]: _, ...kept } = readStoredRecord(KEY);
  writeStored(KEY, Object.keys(kept).length > 0 ? JSON.stringify(kept) : null);
}
