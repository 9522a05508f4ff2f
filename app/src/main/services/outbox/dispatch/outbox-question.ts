import type {
  ChatFields,
  ChatMessage,
  ChatSnapshot,
  StoredAttachment,
} from '../../../../shared/chat-records.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { inlineFollowups } from '../../../../shared/inline-follow-ups.ts';
import type { OutboxEvent } from '../../../../shared/outbox-events.ts';
import { tellingName } from '../../../../shared/telling-name.ts';
import { chatTitleFrom } from '../../../../shared/utils-text.ts';
import type { JournaledRecord, OutboxRecord } from '../outbox-types.ts';
import { intendQOrphan, noteQOrphan, setFlag } from '../records/outbox-record.ts';
import { type ChatFacts, chatFacts, factIn, type QuestionFact } from './chat-facts.ts';
import { retryLadder, type TimerPort } from './outbox-ladder.ts';

interface StoreAnswer {
  readonly ok: boolean;
  readonly duplicate?: boolean;
  readonly error?: string;
  readonly tooMany?: true;
}

export interface QuestionStore {
  appendMessage(agent: string, chatId: string, message: ChatMessage, snapshot: ChatSnapshot): StoreAnswer;
  replaceChat(
    agent: string,
    chatId: string,
    messages: readonly ChatMessage[],
    snapshot: ChatSnapshot,
  ): StoreAnswer;
  readJournalSync(
    agent: string,
    chatId: string,
  ): { readonly messages: readonly ChatMessage[]; readonly meta: Partial<ChatFields> } | null | undefined;
  /** Nothing for a chat that isn't stored. */
  getChatMeta(agent: string, chatId: string): object | undefined;
}

interface QuestionConfig {
  now(): number;
  log(text: string): void;
  chatStore(): QuestionStore;
  timer: TimerPort;
  /** The attachments as the chat journal keeps them, and as a window shows them. */
  attLine(rec: OutboxRecord): readonly StoredAttachment[];
  attView(rec: OutboxRecord): readonly StoredAttachment[];
  sendEvt(event: OutboxEvent): void;
}

let cfg: QuestionConfig;

export function init(config: QuestionConfig): void {
  cfg = config;
}

/** What the list tells of a chat that this message begins. */
function newChatOf({ project, text, atts, stateAt, acct }: JournaledRecord): ChatSnapshot {
  const title = chatTitleFrom(text || tellingName(atts[0]?.name));
  // The list shows a Codex chat only under its account.
  return {
    ...{ title, createdAt: stateAt, updatedAt: stateAt },
    ...(acct && { acct }),
    ...(project && { project }),
  };
}

/** A message may wait before its question is written: without a chat in the list nobody would find it. */
export function storeChatOf(rec: JournaledRecord): void {
  const { agent, chatId } = rec;
  const store = cfg.chatStore();
  if (store.getChatMeta(agent, chatId)) return;
  const answer = store.replaceChat(agent, chatId, [], newChatOf(rec));
  if (!answer.ok) cfg.log(`чат ждущего сообщения не записался (${agent}/${chatId}): ${answer.error}`);
}

/** Puts the message into the chat, once: the store refuses a second line of the same id. Says why it could not. */
export function writeQuestion(rec: OutboxRecord): 'journal' | 'tooManyChats' | undefined {
  const { agent, chatId, qid } = rec;
  const ts = cfg.now();
  const lineWith = (attachments: readonly StoredAttachment[]): ChatMessage => ({
    role: 'user',
    cid: qid,
    text: rec.text,
    ts,
    rating: null,
    comment: null,
    ...(rec.quotes.length > 0 && { quotes: [...rec.quotes] }),
    ...(rec.atts.length > 0 && { attachments }),
  });
  const store = cfg.chatStore();
  // A full disk may have kept the window from storing its new chat.
  const chat = { ...(!store.getChatMeta(agent, chatId) && newChatOf(rec)), updatedAt: ts };
  const answer = store.appendMessage(agent, chatId, lineWith(cfg.attLine(rec)), chat);
  if (answer.ok) cfg.sendEvt({ kind: 'saved', agent, chatId, qid, msg: lineWith(cfg.attView(rec)) });
  else if (!answer.duplicate) {
    cfg.log(`вопрос не записался в журнал чата (${agent}/${chatId}): ${answer.error}`);
    return answer.tooMany ? 'tooManyChats' : 'journal';
  }
  return undefined;
}

/**
 * Takes the message out of the chat again. True when nothing is left to clean up: an answered question stays, and so does
 * what was said into an answer, unless it is to be asked anew.
 */
export function dropQuestion(rec: OutboxRecord): boolean {
  const { agent, chatId, qid } = rec;
  try {
    const store = cfg.chatStore();
    const journal = store.readJournalSync(agent, chatId);
    if (!journal) return false;
    if (chatFacts(journal.messages).answered.has(qid)) return true;
    if (rec.state === 'canceled' && inlineFollowups(journal.messages).has(qid)) return true;
    const kept = journal.messages.filter((line) => line.cid !== qid);
    if (kept.length < journal.messages.length) {
      const answer = store.replaceChat(agent, chatId, kept, journal.meta);
      if (!answer.ok) {
        cfg.log(`уборка вопроса отвергнута хранилищем (${qid}): ${answer.error}`);
        return false;
      }
    }
    // Also when it was gone already: a window may have missed the earlier event.
    cfg.sendEvt({ kind: 'dropped', agent, chatId, qid });
    return true;
  } catch (error) {
    cfg.log(`уборка вопроса не удалась (${qid}): ${messageOf(error)}`);
    return false;
  }
}

/** Takes the question back for a message that returns to the queue; what can't be removed stays owed. */
export function takeBackQuestion(r: OutboxRecord): { qOrphan: boolean } {
  const qOrphan = !dropQuestion(r);
  intendQOrphan(r, qOrphan);
  return { qOrphan };
}

/** Nothing when the chat can't be read: that never counts as an absent question. */
export function factsOf(agent: string, chatId: string): ChatFacts | undefined {
  try {
    const journal = cfg.chatStore().readJournalSync(agent, chatId);
    return journal
      ? { ...chatFacts(journal.messages), isArchived: journal.meta.archived === true }
      : undefined;
  } catch (error) {
    cfg.log(`сверка с журналом чата не удалась (${agent}/${chatId}): ${messageOf(error)}`);
    return undefined;
  }
}

export function questionFact(rec: OutboxRecord): QuestionFact | 'unknown' {
  const facts = factsOf(rec.agent, rec.chatId);
  return facts ? factIn(facts, rec.qid) : 'unknown';
}

/** For a finished message whose debt missed the journal: no later line of it could carry the debt along. */
export function scheduleOrphanFlush(r: OutboxRecord): void {
  const settled = () => !r.qOrphan || r.qOrphanDisk === true;
  if (settled()) return;
  retryLadder(
    cfg.timer,
    () => {
      if (!settled()) noteQOrphan(r, true);
      return settled();
    },
    () =>
      cfg.log(
        `строка долга уборки не легла после всех повторов (${r.qid}) — доберёт сверка загрузки по факту`,
      ),
  );
}

/** Tries the removal again: one ladder for each message, since every try rewrites the chat. */
export function scheduleOrphanSweep(r: OutboxRecord): void {
  if (r.sweepOn) return;
  setFlag(r, 'sweepOn', true);
  const end = () => {
    setFlag(r, 'sweepOn', false);
    return true;
  };
  retryLadder(
    cfg.timer,
    () => {
      if (!r.qOrphan || r.state !== 'canceled') return end();
      if (!dropQuestion(r)) return false;
      noteQOrphan(r, false);
      return end();
    },
    () => {
      end();
      cfg.log(
        `уборка вопроса-сироты не удалась после всех повторов (${r.qid}) — доберёт сверка следующей загрузки`,
      );
    },
  );
}

/** Removes the question a discarded message left behind, now or by the ladder. */
export function settleOrphan(r: OutboxRecord): void {
  if (r.state !== 'canceled' || !r.qOrphan) return;
  if (dropQuestion(r)) noteQOrphan(r, false);
  else scheduleOrphanSweep(r);
}
