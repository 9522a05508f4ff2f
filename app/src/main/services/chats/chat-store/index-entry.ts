import type { ChatIndexEntry, ChatMessage } from '../../../../shared/chat-records.ts';
import { shownText } from '../../../../shared/shown-text.ts';
import { sliceUnicodeChunk } from '../../../core/text.ts';
import { sanitizeMeta } from './chat-fields.ts';
import { fingerprintOf, type Journal, readJournal } from './journal.ts';
import { journalPath } from './places.ts';

const PREVIEW_MAX = 200;
const TITLE_FROM_QUESTION_MAX = 60;

const isBlank = (text: unknown): boolean => typeof text !== 'string' || text.trim() === '';

/** One line of the last message that says something; of an answer, without the words between its steps. */
export function previewOf(messages: readonly ChatMessage[]): string {
  const message = messages.findLast(({ text }) => !isBlank(text));
  const text = message ? shownText(message) : '';
  return sliceUnicodeChunk(text.replace(/\s+/g, ' ').trim(), 0, PREVIEW_MAX).content;
}

export function applyPreview(entry: ChatIndexEntry, messages: readonly ChatMessage[]): void {
  const preview = previewOf(messages);
  if (preview) entry.preview = preview;
  else delete entry.preview;
}

/**
 * An entry made anew from a journal. A journal that says nothing yields none: no empty chat shows up in a list.
 * The former entry adds the times that stand in no journal.
 */
export function entryFromData(
  agent: string,
  chatId: string,
  journal: Journal,
  former?: ChatIndexEntry,
): ChatIndexEntry | undefined {
  const { messages, meta, bytes } = journal;
  const fields = sanitizeMeta(meta);
  if (messages.length === 0 && Object.keys(fields).length === 0) return undefined;
  const { mtimeMs } = fingerprintOf(journalPath(agent, chatId));
  const latest = messages.reduce((time, { ts }) => (typeof ts === 'number' && ts > time ? ts : time), 0);
  const entry: ChatIndexEntry = {
    id: chatId,
    title: '',
    archived: false,
    createdAt: former?.createdAt ?? 0,
    updatedAt: Math.max(latest, former?.updatedAt ?? 0) || Math.round(mtimeMs),
    count: messages.length,
    bytes,
    mtimeMs,
    ...fields,
  };
  entry.title ||= titleFromQuestion(messages);
  applyPreview(entry, messages);
  return entry;
}

function titleFromQuestion(messages: readonly ChatMessage[]): string {
  const question = messages.find(({ role, text }) => role === 'user' && !isBlank(text));
  return sliceUnicodeChunk(question?.text?.trim(), 0, TITLE_FROM_QUESTION_MAX).content;
}

export const entryFromJournal = (
  agent: string,
  chatId: string,
  former?: ChatIndexEntry,
): ChatIndexEntry | undefined =>
  entryFromData(agent, chatId, readJournal(journalPath(agent, chatId)), former);
