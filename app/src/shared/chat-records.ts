/** A file that went with a question. The derived `path` beside an `att` is never stored. */
export interface StoredAttachment {
  readonly name?: string;
  readonly kind?: string;
  /** Name of the copy in the chat's attachment folder. */
  readonly att?: string;
  readonly path?: string;
  readonly content?: string;
  readonly truncated?: boolean;
}

export interface AnswerSource {
  readonly url: string;
  readonly title?: string;
}

/** One message line of a chat journal. Every field but `role` may be missing in old chats. */
export interface ChatMessage {
  role: string;
  /** The message's stable id: a journal never holds it twice. */
  cid?: string;
  text?: string;
  ts?: number;
  rating?: 'up' | 'down' | null;
  comment?: string | null;
  reaction?: string | null;
  quotes?: readonly string[];
  /** The one quote of old questions. */
  quote?: string;
  attachments?: readonly StoredAttachment[];
  sources?: readonly AnswerSource[];
  work?: { items?: readonly unknown[]; cut?: boolean };
  dur?: number;
  shots?: readonly string[];
  planId?: string;
  /** The engine session that ended with this answer: a branch point. */
  sid?: string;
  appTurnId?: string;
  /** The questions that this answer settles. */
  sourceQids?: readonly string[];
  /** The main process finished and saved it while its window was gone. */
  rescued?: boolean;
  /** Why an answer was cut short. */
  cut?: 'stopped' | 'failed' | 'died' | 'reloaded';
  /** What the agent had changed before its answer was cut short: files by their whole paths. */
  done?: readonly string[];
  /** The steps of a cut answer that may have changed something, for a model that has no other memory of them. */
  steps?: readonly string[];
  /** The service refused this very question, for the reason that the chat shows: no model hears of it again. */
  refused?: boolean | string;
  /** The button "Continue" wrote this message: the id of the question whose answer goes on. */
  goesOnWith?: string;
}

/** What a chat knows about itself beside its messages. */
export interface ChatFields {
  title: string;
  customTitle: string;
  archived: boolean;
  createdAt: number;
  updatedAt: number;
  sessionId: string;
  threadId: string;
  acct: string;
  forkPending: boolean;
  contextSummary: string;
  contextSummaryThrough: number;
  project: string;
  color: string;
  icon: string;
  studio: string;
  cwd: string;
  /** Where the agent works in a chat of no project. */
  workFolder: string;
}

/** Sent with a write: a value sets the field, `null` clears it, a field that isn't named stays as it is. */
export type ChatSnapshot = { readonly [K in keyof ChatFields]?: ChatFields[K] | null };

/** One chat of an agent's list, as it is served without reading any journal. */
export interface ChatIndexEntry extends Partial<ChatFields> {
  id: string;
  count: number;
  preview?: string;
  /** Size and time of the journal when this entry was written. */
  bytes?: number;
  mtimeMs?: number;
}
