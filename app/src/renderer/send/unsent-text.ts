// What stands in the composers outlives the workspace, with its files: after a quit or a crash the agents' windows have it again.
import { listOf, recordOf, textOf } from '../../shared/values.ts';
import { saveBeforeLeaving } from '../base/last-edits.ts';
import { readStored, readStoredRecord, writeStored } from '../base/stored.ts';
import { type Attachment, knownInst, type Quote } from '../state/windows.ts';

const KEY = 'composer:unsent';
const KEEP_AFTER_MS = 500;

export interface Unsent {
  readonly text: string;
  readonly attachments: readonly Attachment[];
  readonly quotes: readonly Quote[];
  /** The chat that it was written in. */
  readonly chatId?: string | undefined;
}

/** From before this start, by agent, one for each window that is yet to be opened. */
let left: Map<string, Unsent[]> | undefined;
/** While a change waits to be written. */
let due: AbortController | undefined;

/** An older workspace stored one for each agent, and before that the text alone. */
function readUnsent(stored: unknown): Unsent {
  const { text = stored, attachments, quotes, chatId } = recordOf(stored);
  return {
    text: textOf(text),
    attachments: listOf(attachments) as Attachment[],
    quotes: listOf(quotes) as Quote[],
    chatId: textOf(chatId) || undefined,
  };
}

function leftUnsent(): Map<string, Unsent[]> {
  left ??= new Map(
    Object.entries(readStoredRecord(KEY)).map(([agent, stored]) => [agent, [stored].flat().map(readUnsent)]),
  );
  return left;
}

export const hasUnsent = (agent: string): boolean => (leftUnsent().get(agent)?.length ?? 0) > 0;
export const takeUnsent = (agent: string): Unsent | undefined => leftUnsent().get(agent)?.shift();
export const forgetUnsent = (agent: string): void => void leftUnsent().delete(agent);

/** Runs at every key, and when a message has left its field. */
export function keepUnsent(): void {
  if (due) return;
  due = new AbortController();
  window.setTimeout(write, KEEP_AFTER_MS);
  // Else a message that was sent just before a quit would stand in its field again.
  saveBeforeLeaving(write, due.signal);
}

function write(): void {
  due?.abort();
  due = undefined;
  const unsent = [...leftUnsent()].flatMap(([agent, entries]) => entries.map((entry) => ({ agent, entry })));
  for (const field of document.querySelectorAll<HTMLTextAreaElement>('.agent-col .composer .input')) {
    // The copy that stands in for a field beside the studio.
    if (field.closest('.composer-ghost')) continue;
    const col = field.closest<HTMLElement>('.agent-col');
    // The answer to a secret question may be typed here, and is written nowhere.
    if (col?.querySelector('.perm-card [type="password"]')) continue;
    const { agent = '', instanceId = '', writtenIn } = col?.dataset ?? {};
    const { attachments = [], quotes = [], chat } = knownInst(agent, instanceId) ?? {};
    if (!field.value.trim() && attachments.length + quotes.length === 0) continue;
    unsent.push({ agent, entry: { text: field.value, attachments, quotes, chatId: chat?.id ?? writtenIn } });
  }
  if (unsent.length === 0) writeStored(KEY, null);
  // Beside texts for which there is no room, the words at least are kept.
  else if (!store(unsent))
    store(unsent.map(({ agent, entry }) => ({ agent, entry: { ...entry, attachments: [], quotes: [] } })));
}

function store(unsent: readonly { agent: string; entry: Unsent }[]): boolean {
  const byAgent: Record<string, Unsent[]> = {};
  for (const { agent, entry } of unsent) byAgent[agent] = [...(byAgent[agent] ?? []), entry];
  const text = JSON.stringify(byAgent);
  writeStored(KEY, text);
  return readStored(KEY) === text;
}
