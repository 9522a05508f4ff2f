import type { ChatMessage, StoredAttachment } from './chat-records.ts';

export type OutboxAgent = 'claude' | 'codex';

export type OutboxState =
  'queued' | 'dispatching' | 'sent' | 'accepted' | 'completed' | 'canceled' | 'failed' | 'needs_decision';

export type Hold = 'restart' | 'acct' | 'mode' | 'save';

/** What a window column runs under: `mode` for Claude, `sandbox` for Codex. */
export interface ModeNow {
  mode?: string;
  sandbox?: string;
  web?: boolean;
}

export interface TurnSettings extends ModeNow {
  model?: string;
  effort?: string;
  web: boolean;
  fork: boolean;
}

/** A queued message as windows and listeners see it. */
export interface QueuedMessage {
  readonly qid: string;
  /** The sender's request id: it finds the bubble drawn before the queue answered. */
  readonly crid: string | null;
  readonly agent: OutboxAgent;
  readonly chatId: string;
  readonly seq: number;
  readonly state: OutboxState;
  readonly hold: Hold | null;
  readonly reason: string | null;
  readonly text: string;
  readonly quotes: readonly string[];
  readonly atts: readonly StoredAttachment[];
  readonly extraProfiles: readonly string[];
  readonly instanceId: string | null;
  /** It waits from an earlier run of the workspace. */
  readonly restart: boolean;
  /** The turn in which a restart or an error cut the work on it off. */
  readonly cutTurn?: string;
  /** The person went on with another message instead of deciding on this one. */
  readonly leftBehind?: true;
  /** Why its turn failed, as the person reads it; only in the run in which it did. */
  readonly failure?: string;
}

interface OfChat {
  readonly agent: OutboxAgent;
  readonly chatId: string;
}

export interface TurnStarted extends OfChat {
  readonly kind: 'turnStarted';
  readonly qid: string;
  readonly appTurnId: string;
  /** The column that shows the turn. */
  readonly instanceId: string;
  readonly settings: TurnSettings;
  readonly text: string;
  readonly extraProfiles: readonly string[];
  /** These three only when a reloaded window is shown a running turn again. */
  readonly startedAt?: number;
  /** The column on which the engine runs the turn. */
  readonly engineIid?: string;
  readonly resumed?: true;
}

export interface AnswerSaved extends OfChat {
  readonly kind: 'answerSaved';
  readonly appTurnId: string;
  readonly cid: string;
  readonly msg: ChatMessage;
}

/** What the queue tells about itself. Listeners only read it. */
export type OutboxEvent =
  | { readonly kind: 'state'; readonly rec: QueuedMessage }
  | TurnStarted
  | ({ readonly kind: 'saved'; readonly qid: string; readonly msg: ChatMessage } & OfChat)
  | ({ readonly kind: 'dropped'; readonly qid: string } & OfChat)
  | AnswerSaved
  /** The agent has answered messages that joined its turn, and works on. */
  | ({ readonly kind: 'replied'; readonly qids: readonly string[]; readonly text: string } & OfChat)
  | ({ readonly kind: 'turnEmpty'; readonly appTurnId: string } & OfChat);

/** `rev` grows by one with each event, so that a window notices what it missed. */
export type NumberedOutboxEvent = { readonly rev: number } & OutboxEvent;
