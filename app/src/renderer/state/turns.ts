import type { BrainState } from '../../shared/brain-state.ts';
import type { CodexBill } from '../../shared/turn-events.ts';
import type { Chat, OnEnd } from './windows.ts';

/** What the timer line reads: the last sign of life by the running clock, and how many steps are open. */
export interface LiveBeat {
  lastBeat: number;
  openTools: number;
}

export interface TurnZones {
  readonly bubble: HTMLElement;
  readonly worksEl: HTMLElement;
  readonly worksSummaryEl: HTMLElement;
  readonly preambleEl: HTMLElement;
  readonly timelineEl: HTMLElement;
  readonly answerEl: HTMLElement;
  readonly liveDockEl: HTMLElement;
  readonly thinkingEl: HTMLElement;
  thinkingTimer: number | undefined;
  readonly live: LiveBeat;
  turnStartedAt: number;
}

/** What a turn will have cost, as far as the window knows it. */
export interface UsageMeta {
  readonly type: 'chat' | 'audio' | 'image' | 'video';
  readonly model?: string;
  /** Data codes that prices depend on: never translated. */
  readonly unit?: 'sec' | 'chars' | 'pcs';
  readonly units?: number;
  outTokens?: number;
  cacheTokens?: number;
  bill?: CodexBill | undefined;
}

/** A question that the agent asked in a turn. */
export interface AskedQuestion {
  readonly text: string;
  /** "followed": the person has written a message since, which may answer it. */
  state: 'open' | 'answered' | 'unanswered' | 'followed';
  /** Nothing for the answer to a secret question. */
  answer?: string;
}

/** A running turn in the window. The stream's receivers fill what is optional. */
export interface PendingClaude extends TurnZones {
  /** The feed the turn draws into. */
  readonly history: HTMLElement;
  readonly steps: Map<string, HTMLElement>;
  readonly instanceId: string;
  /** The turn's own chat; the window may show another one meanwhile. */
  chat: Chat | null;
  usageMeta: UsageMeta;
  hadTool: boolean;
  preRaw: string;
  finalRaw: string;
  liveRaw: string;
  raw?: string;
  gotAnswer?: boolean;
  interrupted?: boolean;
  /** The column on which the engine runs the turn, when a reload moved its display. */
  readonly engineIid?: string | null;
  readonly agent?: string;
  readonly task?: string;
  /** The sender of the message that began the turn waits for its end. */
  readonly onEnd?: OnEnd | undefined;
  readonly viaCodexEngine?: boolean;
  readonly brainState?: BrainState;
  /** Where the message that began the turn is stored. */
  userSource?: { readonly messageRef: string; readonly conversationRef: string; readonly text: string };
  /** It began while its window showed another chat, and nobody has looked since. */
  unseen?: boolean;
  /** Input tokens of the engine's last request. */
  lastUsage?: number;
  /** More than the model can hold: the engine's counts can't be trusted. */
  ctxOverflow?: boolean;
  questions?: AskedQuestion[];
  /** The plan that the agent keeps in this turn. */
  planId?: string;
}

/** A running compaction of a chat. */
export interface PendingCompaction {
  readonly compact: true;
  readonly note: HTMLElement;
  readonly history: HTMLElement;
  readonly instanceId: string;
}

type PendingTurn = PendingClaude | PendingCompaction;

/** Claude's turns and compactions, by turn id. */
export const pending = new Map<string, PendingTurn>();
/** The turns of every other agent, by turn id. */
export const codexPending = new Map<string, PendingTurn>();

export const pendingOf = (agent: string): Map<string, PendingTurn> =>
  agent === 'claude' ? pending : codexPending;

export const isCompaction = (turn: PendingTurn): turn is PendingCompaction => 'compact' in turn;

/** Random, since the queue takes a known id for the same message again, also after a reload. */
export function nextReqId(prefix: string): string {
  const bytes = crypto.getRandomValues(new Uint8Array(12));
  return prefix + Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
