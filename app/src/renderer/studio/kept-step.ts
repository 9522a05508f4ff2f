// The way back from a removal that asked nothing, as of a whole floor or of all of a text. It outlives a crash.
import { readStoredRecord, writeStored } from '../base/stored.ts';

const KEY = 'studio:removed';
/** A page that holds its photos would fill the storage. */
const MAX_CHARS = 1_000_000;

const isMostGone = (before: string, after: string): boolean => after.length * 2 < before.length;

export function keepStep(path: string, before: string, after: string): void {
  if (before.length <= MAX_CHARS) writeStored(KEY, JSON.stringify({ path, before, after }));
}

export function keepIfMostGoes(path: string, before: string, after: string): void {
  if (isMostGone(before, after)) keepStep(path, before, after);
}

/** The text before the removal, for as long as the document lacks it. */
export function keptStep(path: string, text: string): string | undefined {
  const { before, ...kept } = readStoredRecord(KEY);
  if (kept.path !== path || typeof before !== 'string') return undefined;
  return kept.after === text || isMostGone(before, text) ? before : undefined;
}
