import { listOf, parseRecord } from '../../shared/values.ts';
import { sundrel } from './sundrel.ts';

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
    else writeWithRoom(key, value);
    const known = localStorage.getItem(COUNT);
    // Without one the browser has just lost all the rest: a new count would call what is left whole.
    const count = known ? String(Number(known) + 1) : undefined;
    sundrel().keepStored(key, value ?? null, count);
    if (count) localStorage.setItem(COUNT, count);
  } catch {}
}

/** Counts what was written. Missing from a storage that was lost, and from a new one. */
const COUNT = 'sundrel.storageWhole';

/**
 * On a full disk the browser deletes its storage, or writes nothing more into it until the workspace starts again.
 * True when the page has to load anew, with its language.
 */
export async function regainStored(): Promise<boolean> {
  if (!sundrel()?.keptStored) return false;
  const count = readStored(COUNT);
  const answer = await sundrel().keptStored(Number(count));
  const kept = Object.entries(answer ?? {});
  if (!answer || (!count && kept.length === 0)) {
    // A copy of unsaved chats is removed past this file, and would one day bring back what the person has deleted.
    for (const [key, value] of Object.entries(localStorage))
      if (key !== COUNT && !key.startsWith('sundrel.chats.')) sundrel().keepStored(key, value);
    // Last: a crash in between would make the rest pass for kept.
    if (count) sundrel().keepStored(COUNT, count);
  }
  const lang = readStored('ui:lang');
  for (const [key, value] of kept)
    if (value === null) localStorage.removeItem(key);
    else writeWithRoom(key, value);
  if (!readStored(COUNT)) localStorage.setItem(COUNT, '1');
  return readStored('ui:lang') !== lang;
}

/** Plans of past answers, by an id that begins with their time: of all that is stored only they grow without end. */
export const PLAN_DOC_PREFIX = 'vnt.planDoc.';
const PLANS_AT_ONCE = 50;

/** In a full storage the oldest plans make room, or a new project would be gone after the next start. */
export function writeWithRoom(key: string, value: string): void {
  const removed = new Map<string, string>();
  for (;;) {
    try {
      localStorage.setItem(key, value);
      return;
    } catch (error) {
      const plans = Object.keys(localStorage).filter((name) => name.startsWith(PLAN_DOC_PREFIX));
      if (plans.length === 0) {
        // Too much even for an empty storage: they went in vain.
        for (const [name, plan] of removed) writeStored(name, plan);
        throw error;
      }
      for (const name of plans.sort().slice(0, PLANS_AT_ONCE)) {
        removed.set(name, localStorage.getItem(name) ?? '');
        writeStored(name, null);
      }
    }
  }
}
