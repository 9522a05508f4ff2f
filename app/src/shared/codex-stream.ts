import type { AnswerSource } from './chat-records.ts';
import type { MediaEvent, PlanItem, StepOutcome, TurnError } from './claude-stream.ts';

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
  /** The last signs of the answer are written anew. */
  | { readonly type: 'redraft'; readonly length: number }
  /** A message of the person, by its id in the queue, has joined the turn above the last `late` signs. */
  | { readonly type: 'joined'; readonly qid: string; readonly late: number }
  | { readonly type: 'think' /** Only some engines name what they think about. */; readonly text?: string }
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
      /** A model by key read a file: how many of its characters it has had by now. */
      readonly read?: { readonly current: number; readonly total: number; readonly fullFile: boolean };
    }
  | { readonly type: 'todo'; readonly items: readonly PlanItem[] }
  | { readonly type: 'compaction'; readonly phase: 'start' | 'done' | 'failed' }
  | MediaEvent
  | { readonly type: 'usage'; readonly usage: CodexUsage }
  /**
   * `aside`: the workspace's own word on the answer, which stands under it. `toPerson`: what the agent tells or asks the
   * person while it works on; it stays in sight.
   */
  | { readonly type: 'note'; readonly text: string; readonly aside?: true; readonly toPerson?: true }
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
      readonly usage?: never;
      readonly interrupted?: true;
      /** The workspace closed the turn itself: the server never confirmed the stop. */
      readonly stopUnconfirmed?: true;
    }
  | (TurnError & {
      readonly type: 'error';
      /** The window of a message that was held back before its turn began: no window knows that turn. */
      readonly instanceId?: string;
      /** What a model by key was paid before it failed: the window ends the turn here, not at its `done`. */
      readonly usage?: ProviderUsage;
      /** The service won't take this question, however often it is asked. */
      readonly refused?: true;
    });

/** Tokens of the paid requests of one answer; `cached` is part of `input`. */
export interface ProviderBill {
  readonly input: number;
  readonly output?: number;
  readonly cached?: number;
  readonly reasoning?: number;
  readonly rounds?: number;
  /** The part of requests above the model's threshold, which cost more. */
  readonly long?: { readonly input: number; readonly output?: number; readonly cached?: number };
  readonly searches?: number;
}

/** `used` is what the last request sent; `bill` sums up all of them. */
export interface ProviderUsage {
  readonly used: number;
  readonly output?: number;
  readonly cached?: number;
  readonly window?: number;
  readonly bill?: ProviderBill;
  /** The model that was paid, when it is not the window's own. */
  readonly model?: string;
}

/** What only the models by key and the media services send. Their `error` is followed by a `done`. */
type ProviderTurnEvent =
  | { readonly type: 'answer'; readonly text: string }
  | { readonly type: 'sources'; readonly list: readonly AnswerSource[] }
  | { readonly type: 'billing'; readonly usage?: ProviderUsage }
  | {
      readonly type: 'audio';
      readonly mime: string;
      readonly dataBase64: string;
      readonly voice?: string;
      readonly music?: true;
    }
  | {
      readonly type: 'done';
      readonly interrupted?: true;
      readonly usage?: ProviderUsage;
      readonly threadId?: never;
      readonly acct?: never;
      readonly stopUnconfirmed?: never;
    };

/** What became of a second message. For display only: the queue decides. */
interface SteerSignal {
  readonly type: 'steer_accepted' | 'steer_missed';
  readonly instanceId: string;
  readonly steerId: string;
  readonly text: string;
}

/** One event of a running turn of any agent but Claude on its way to the window; `id` is the turn. */
export type CodexStreamData = ({ readonly id: string } & (CodexTurnEvent | ProviderTurnEvent)) | SteerSignal;
