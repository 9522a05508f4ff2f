// The index of a library folder holds every caption and all lyrics, so one that can't be parsed is never overwritten.
import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { codeOf } from '../../../shared/errors.ts';
import { isRecord, parseRecord, recordOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { readPlainFile } from '../../core/safe/index.ts';
import { writeDenyReason } from '../files/index.ts';
import { setAside } from '../files/set-aside.ts';
import { writeJson } from './media-util.ts';

/** `items` maps a file's name to its entry. Agents can write the file: nothing in it is to be trusted. */
export interface MediaIndex<Meta> {
  items: Record<string, Meta | undefined>;
  [other: string]: unknown;
}

/** Nothing for a file that is missing or holds no record. */
export const storedRecord = (file: string): Record<string, unknown> | undefined =>
  orElse(() => parseRecord(readPlainFile(file).toString()), undefined);

/** The record that a write builds on. What can't be read is moved out of that write's way. */
export function recordToChange(file: string): Record<string, unknown> {
  try {
    const stored = parseRecord(readPlainFile(file).toString());
    if (stored) return stored;
  } catch (error) {
    // The file is not to blame for these, and may be read the next time.
    if (['EMFILE', 'ENFILE', 'EIO', 'ENOMEM'].includes(codeOf(error))) throw error;
  }
  setAside(file);
  return {};
}

const asIndex = <Meta>(stored: Record<string, unknown> = {}): MediaIndex<Meta> => ({
  ...stored,
  items: recordOf(stored.items) as Record<string, Meta>,
});

export const readIndex = <Meta>(file: string): MediaIndex<Meta> => asIndex(storedRecord(file));

export function entryOf<Meta>(index: MediaIndex<Meta>, name: string): Meta | undefined {
  const entry = index.items[name];
  return isRecord(entry) ? entry : undefined;
}

/** Reads, changes and writes in one step, so two runs lose nothing of each other. A failure only costs the change. */
export function changeIndex<Meta>(file: string, change: (index: MediaIndex<Meta>) => void): void {
  attempt('[media] index', () => {
    if (writeDenyReason(file)) return;
    const index = asIndex<Meta>(recordToChange(file));
    change(index);
    mkdirSync(dirname(file), { recursive: true });
    writeJson(file, index);
  });
}

export const setEntry = <Meta>(file: string, name: string, meta: Meta): void =>
  changeIndex<Meta>(file, ({ items }) => {
    items[name] = meta;
  });
