// The last step back of a removal that asked nothing, as of a whole floor. It outlives the studio and a crash.
import { readStoredRecord, writeStored } from '../base/stored.ts';

const KEY = 'studio:removed';

export const keepStep = (path: string, before: string, after: string): void =>
  writeStored(KEY, JSON.stringify({ path, before, after }));

/** The text before the removal, for as long as nothing has changed the document since. */
export function keptStep(path: string, text: string): string | undefined {
  const kept = readStoredRecord(KEY);
  return kept.path === path && kept.after === text && typeof kept.before === 'string'
    ? kept.before
    : undefined;
}
