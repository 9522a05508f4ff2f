// What stands in the composers outlives the workspace: after a quit or a crash each agent's first window has it again.
import { textOf } from '../../shared/values.ts';
import { readStoredRecord, writeStored } from '../base/stored.ts';

const KEY = 'composer:unsent';
const KEEP_AFTER_MS = 500;

/** From before this start, by agent, until the agent's window is opened. */
let left: Map<string, string> | undefined;
let isDue = false;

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
  if (!isDue) window.setTimeout(write, KEEP_AFTER_MS);
  isDue = true;
}

function write(): void {
  isDue = false;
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
