import { readFileSync } from 'node:fs';
import { isExistingFile } from '../../../core/look-up.ts';
import { loadIndex } from './chat-index.ts';
import { positionOfCid } from './cid-positions.ts';
import { validAgent, validId } from './ids.ts';
import { type Journal, readJournal } from './journal.ts';
import { journalPath } from './places.ts';

interface ChatContinuation {
  readonly title: string;
  readonly customTitle?: string;
  readonly sessionId: string;
  readonly threadId: string;
  readonly acct: string;
  readonly forkPending: boolean;
  /** The folder that the chat belongs to. */
  readonly project?: string;
  readonly workFolder?: string;
}

/** What an engine needs to go on with a chat. From memory, and a copy: nobody changes the index through it. */
export function getChatMeta(agent: string, chatId: string): ChatContinuation | undefined {
  if (!validAgent(agent) || !validId(chatId)) return undefined;
  const entry = loadIndex(agent).chats.get(chatId);
  if (!entry) return undefined;
  const {
    title = '',
    customTitle,
    sessionId = '',
    threadId = '',
    acct = '',
    forkPending,
    workFolder,
  } = entry;
  // A chat that the phone put into a folder has only that.
  const project = entry.project || entry.cwd;
  return {
    title,
    ...(customTitle && { customTitle }),
    sessionId,
    threadId,
    acct,
    forkPending: forkPending === true,
    ...(project && { project }),
    ...(workFolder && { workFolder }),
  };
}

/** Whether all of the chat is younger than this time. A branch is as old as what was said before it. */
export function beganAfter(agent: string, chatId: string, time: number): boolean {
  if (!validAgent(agent) || !validId(chatId)) return false;
  const createdAt = loadIndex(agent).chats.get(chatId)?.createdAt ?? 0;
  return (
    createdAt > time &&
    readJournalSync(agent, chatId)?.messages.every(({ ts = createdAt }) => ts > time) === true
  );
}

/** Whether the chat's journal holds a message with this id. A journal that can't be read rejects. */
export const hasMessage = async (agent: string, chatId: string, cid: string | undefined): Promise<boolean> =>
  validAgent(agent) && validId(chatId) && !!cid && positionOfCid(agent, chatId, cid) !== undefined;

/** The folded journal for services that can't wait: at start-up and when a turn begins. */
export const readJournalSync = (agent: string, chatId: string): Journal | undefined =>
  validAgent(agent) && validId(chatId) ? readJournal(journalPath(agent, chatId)) : undefined;

/** The ids of all conversations that the agent's program has led for this chat. It begins a new one now and then. */
export function conversationsOf(agent: string, chatId: string): string[] {
  if (!validAgent(agent) || !validId(chatId) || !isExistingFile(journalPath(agent, chatId))) return [];
  // In a message's text the quotation marks are escaped.
  const named = readFileSync(journalPath(agent, chatId), 'utf8').matchAll(
    /"(?:sessionId|threadId|sid)":"([^"\\]+)"/g,
  );
  return [...new Set([...named].flatMap(([, id]) => id ?? []))];
}
