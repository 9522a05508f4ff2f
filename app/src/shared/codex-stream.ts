import type { PlanItem, StepOutcome } from './claude-stream.ts';

/** Tokens of a whole turn; `reasoning` is part of `output`, `cached` part of `input`. */
export interface CodexBill {
  readonly input: number;
  readonly cached: number;
  readonly output: number;
  readonly reasoning: number;
}

/** `context_tokens` is the thread's size now, the next three are the last request's. */
export interface CodexUsage {
  readonly model: string;
  readonly context_tokens: number;
  readonly input_tokens: number;
  readonly output_tokens: number;
  readonly cached_input_tokens: number;
  readonly bill?: CodexBill;
  readonly window?: number;
}

export type SubAgentStatus = 'running' | 'done' | 'failed' | 'stopped';

export type CodexTurnEvent =
  | { readonly type: 'thread'; readonly threadId: string; readonly acct: string }
  | { readonly type: 'phase'; readonly phase: 'writing' | 'reconnecting' }
  | { readonly type: 'delta'; readonly text: string }
  | { readonly type: 'think'; readonly text: string }
  | {
      readonly type: 'tool';
      readonly toolId: string;
      readonly label: string;
      readonly actKind: string;
      readonly actName: string;
      readonly screen?: true;
    }
  | {
      readonly type: 'tool_done';
      readonly toolId: string;
      /** Commands only. */
      readonly outcome?: StepOutcome;
      /** Missing when a command proved neither success nor failure. */
      readonly ok?: boolean;
    }
  | { readonly type: 'todo'; readonly items: readonly PlanItem[] }
  | { readonly type: 'usage'; readonly usage: CodexUsage }
  | { readonly type: 'note'; readonly text: string }
  | {
      readonly type: 'subagent';
      readonly agentId: string;
      readonly status: SubAgentStatus;
      readonly label: string;
      readonly instanceId: string;
      readonly heartbeat?: true;
      /** The turn ended without a word about this one. */
      readonly unconfirmed?: true;
      readonly reason?: string;
    }
  | {
      readonly type: 'done';
      readonly threadId: string;
      readonly acct: string;
      readonly interrupted?: true;
      /** The workspace closed the turn itself: the server never confirmed the stop. */
      readonly stopUnconfirmed?: true;
    }
  | { readonly type: 'error'; readonly text: string };

/** What became of a second message. For display only: the queue decides. */
export interface SteerSignal {
  readonly type: 'steer_accepted' | 'steer_missed';
  readonly instanceId: string;
  readonly steerId: string;
  readonly text: string;
}

/** One event of a running Codex turn on its way to the window; `id` is the turn. `done` or `error` comes once, last. */
export type CodexStreamData = ({ readonly id: string } & CodexTurnEvent) | SteerSignal;
