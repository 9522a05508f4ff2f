import { listOf, parseRecord } from '../../shared/values.ts';

/** The page's own storage. What can't be read counts as absent, what can't be written is let go. */
export function readStored(key: string): string | null {
  try {
    return localStorage.getItem(key);
  } catch {
    return null;
  }
}

/** A record that was stored as JSON; an empty one when there is none. */
export const readStoredRecord = (key: string): Readonly<Record<string, unknown>> =>
  parseRecord(readStored(key) ?? '') ?? {};

/** A list that was stored as JSON; an empty one when there is none. */
export function readStoredList(key: string): readonly unknown[] {
  try {
    return listOf(JSON.parse(readStored(key) ?? '[]'));
  } catch {
    return [];
  }
}

/** No value removes the key. */
export function writeStored(key: string, value: string | null | undefined): void {
  try {
    if (value === null || value === undefined) localStorage.removeItem(key);
    else localStorage.setItem(key, value);
  } catch {}
}
