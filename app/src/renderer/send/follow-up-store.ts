import { listOf, recordOf } from '../../shared/values.ts';
import { readStoredList, writeStored } from '../base/stored.ts';
import { calls } from '../state/calls/index.ts';
import { newCid } from '../state/chat-record.ts';
import type { Attachment } from '../state/windows.ts';

// Messages that wait for the end of an answer, kept like the composers' texts: until their question is in its chat.

const KEY = 'composer:waiting';
/** Outlives a reload of the page, but no end of the workspace. */
const RUN_KEY = 'sundrel.run';
const LIFE = newCid();

export interface WaitingMessage {
  /** The id that its question gets in the chat: by that it is known to have been sent. */
  readonly cid: string;
  readonly chatId: string;
  readonly text: string;
  readonly quotes: readonly string[];
  readonly atts: readonly Attachment[];
  readonly extraProfiles: readonly string[];
}

interface Entry extends WaitingMessage {
  /** The life of the page that has the message itself. */
  readonly life: string;
  readonly run: string;
}

/** The same for all lives of the page between a start of the workspace and its end. */
export function runMark(): string {
  try {
    const known = sessionStorage.getItem(RUN_KEY) ?? newCid();
    sessionStorage.setItem(RUN_KEY, known);
    return known;
  } catch {
    return LIFE;
  }
}

const read = (): Entry[] =>
  readStoredList(KEY)
    .map((entry) => recordOf(entry) as unknown as Entry)
    .filter(({ cid, atts, quotes }) => cid && listOf(atts) === atts && listOf(quotes) === quotes);

function write(entries: readonly Entry[]): void {
  writeStored(KEY, entries.length > 0 ? JSON.stringify(entries) : null);
  calls.refreshProjectChats();
}

/** A message that is here already keeps its place. */
export function keepWaiting(message: WaitingMessage): void {
  const entries = read();
  const at = entries.findIndex(({ cid }) => cid === message.cid);
  entries.splice(at < 0 ? entries.length : at, at < 0 ? 0 : 1, { ...message, life: LIFE, run: runMark() });
  write(entries);
}

export function dropWaiting(isGone: (message: WaitingMessage) => boolean): void {
  const entries = read();
  const left = entries.filter((entry) => !isGone(entry));
  if (left.length < entries.length) write(left);
}

/** What other lives of the page left waiting in the chat. `goesOn`: it was a mere reload. */
export const leftWaiting = (chatId: string): (WaitingMessage & { readonly goesOn: boolean })[] =>
  read()
    .filter((entry) => entry.chatId === chatId && entry.life !== LIFE)
    .map((entry) => ({ ...entry, goesOn: entry.run === runMark() }));
