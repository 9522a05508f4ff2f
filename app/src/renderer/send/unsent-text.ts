// What stands in the composers outlives the workspace: after a quit or a crash each agent's first window has it again.
import { textOf } from '../../shared/values.ts';
import { saveBeforeLeaving } from '../base/last-edits.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';

const KEY = 'composer:unsent';
const KEEP_AFTER_MS = 500;

/** From before this start, by agent, until the agent's window is opened. */
let left: Map<string, string> | undefined;
/** While a change waits to be written. */
let due: AbortController | undefined;

function leftTexts(): Map<string, string> {
  left ??= new Map(Object.entries(readStoredRecord(KEY)).map(([agent, text]) => [agent, textOf(text)]));
  return left;
}

export function takeUnsentText(agent: string): string {
  const text = leftTexts().get(agent) ?? '';
  leftTexts().delete(agent);
  return text;
}

/** Runs at every key, and when a message has left its field. */
export function keepUnsentTexts(): void {
  if (due) return;
  due = new AbortController();
  window.setTimeout(write, KEEP_AFTER_MS);
  // Else a message that was sent just before a quit would stand in its field again.
  saveBeforeLeaving(write, due.signal);
}

function write(): void {
  due?.abort();
  due = undefined;
  const texts = new Map(leftTexts());
  for (const field of document.querySelectorAll<HTMLTextAreaElement>('.agent-col .composer .input')) {
    const col = field.closest<HTMLElement>('.agent-col');
    // The answer to a secret question may be typed here, and is written nowhere.
    if (col?.querySelector('.perm-card [type="password"]')) continue;
    const agent = col?.dataset.agent ?? '';
    if (field.value.trim()) texts.set(agent, [texts.get(agent), field.value].filter(Boolean).join('\n\n'));
  }
  writeStored(KEY, texts.size > 0 ? JSON.stringify(Object.fromEntries(texts)) : null);
}
