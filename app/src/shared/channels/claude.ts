import type { ClaudeUsageAnswer } from '../claude-limits.ts';
import type { ClaudeStreamData } from '../turn-events.ts';
import { event, invoke, now, send } from './contract.ts';

export interface ClaudeModelRow {
  readonly id: string;
  readonly name: string;
  /** Dictionary keys: what the model is good at, and its limits. */
  readonly ru: string;
  readonly lim: string;
  readonly contextWindow: number;
}

/** A request to shorten the memory of a chat. The window names the session; the words are not its own. */
export interface CompactionRequest {
  /** Its end comes as `done` with this id. */
  readonly id: string;
  readonly opts: {
    readonly sessionId: string;
    readonly instanceId: string;
    readonly model?: string;
    readonly effort?: string;
  };
}

export const claudeBridge = {
  onClaudeStream: event<[data: ClaudeStreamData]>('claude:stream'),
  claudeModels: now<[], readonly ClaudeModelRow[]>('claude:models', { foreign: [] }),
  claudeUsage: invoke<[], ClaudeUsageAnswer | null>('claude:usage', { foreign: null }),
  compactClaude: send<[request: CompactionRequest]>('claude:compact'),
  stopClaude: send<[request: { instanceId: string }]>('claude:stop'),
};

/** Served like the others, but the page is given no method for it: a second message joins the running turn instead. */
export const claudeSteering = {
  /** Interrupts a turn without a word in the chat; the next message goes on in the same session. */
  steerClaude: send<[request: { instanceId: string }]>('claude:steer'),
};
