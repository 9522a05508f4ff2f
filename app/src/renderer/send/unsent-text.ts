// What stands in the composers outlives the workspace, with its files: after a quit or a crash each agent's first window has it again.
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
  /** The chat that it was written in; none when it comes from several. */
  readonly chatId?: string | undefined;
}

const NOTHING: Unsent = { text: '', attachments: [], quotes: [] };

/** From before this start, by agent, until the agent's window is opened. */
let left: Map<string, Unsent> | undefined;
/** While a change waits to be written. */
let due: AbortController | undefined;

/** An older workspace stored the text alone. */
function readUnsent(stored: unknown): Unsent {
  const { text = stored, attachments, quotes, chatId } = recordOf(stored);
  return {
    text: textOf(text),
    attachments: listOf(attachments) as Attachment[],
    quotes: listOf(quotes) as Quote[],
    chatId: textOf(chatId) || undefined,
  };
}

function leftUnsent(): Map<string, Unsent> {
  left ??= new Map(
    Object.entries(readStoredRecord(KEY)).map(([agent, stored]) => [agent, readUnsent(stored)]),
  );
  return left;
}

export function takeUnsent(agent: string): Unsent {
  const unsent = leftUnsent().get(agent) ?? NOTHING;
  leftUnsent().delete(agent);
  return unsent;
}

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
  const unsent = new Map(leftUnsent());
  for (const field of document.querySelectorAll<HTMLTextAreaElement>('.agent-col .composer .input')) {
    const col = field.closest<HTMLElement>('.agent-col');
    // The answer to a secret question may be typed here, and is written nowhere.
    if (col?.querySelector('.perm-card [type="password"]')) continue;
    const { agent = '', instanceId = '', writtenIn } = col?.dataset ?? {};
    const { attachments = [], quotes = [], chat } = knownInst(agent, instanceId) ?? {};
    const chatId = chat?.id ?? writtenIn;
    if (!field.value.trim() && attachments.length + quotes.length === 0) continue;
    const other = unsent.get(agent);
    unsent.set(agent, {
      text: [other?.text, field.value].filter(Boolean).join('\n\n'),
      attachments: [...(other?.attachments ?? []), ...attachments],
      quotes: [...(other?.quotes ?? []), ...quotes],
      chatId: other && other.chatId !== chatId ? undefined : chatId,
    });
  }
  if (unsent.size === 0) writeStored(KEY, null);
  // Beside texts for which there is no room, the words at least are kept.
  else if (!store(unsent))
    store(new Map([...unsent].map(([agent, { text, chatId }]) => [agent, { ...NOTHING, text, chatId }])));
}

function store(unsent: ReadonlyMap<string, Unsent>): boolean {
  const text = JSON.stringify(Object.fromEntries(unsent));
  writeStored(KEY, text);
  return readStored(KEY) === text;
}
