/** What a finished turn cost and how full the model's memory is. */
export interface TurnUsage {
  readonly used: number;
  /** 0 when nobody knows the model's window. */
  readonly window: number;
  readonly model: string;
  readonly estimate?: boolean;
  readonly cost: number;
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly cacheRead: number;
  readonly cacheCreation: number;
}

export type StepOutcome = 'SUCCEEDED' | 'FAILED' | 'DECLINED' | 'UNKNOWN';

export interface PlanItem {
  readonly text: string;
  readonly status: 'todo' | 'doing' | 'done';
}

/** A picture that comes as bytes. A screen shot has the id under which it was saved. */
export interface MediaEvent {
  readonly type: 'media';
  readonly mediaKind: 'image';
  readonly mime: string;
  readonly dataBase64: string;
  readonly caption?: string;
  readonly shotId?: string;
}

/** The text of a stopped turn's end, in every language: the window knows a stop by it and shows its own words. */
export const STOP_MARK = '⏹ Остановлено';

/** Why a turn failed, in the person's words. */
export interface TurnError {
  readonly text: string;
  /** A program, a login or a key is missing or was refused: the Connections tab mends it. */
  readonly connect?: true;
}

/** One event of a running Claude turn on its way to the window; `id` is the turn. `done` or `error` comes once, last. */
export type ClaudeStreamData = { readonly id: string } & (
  | { readonly type: 'delta'; readonly text: string }
  /** The last signs of the answer are written anew. */
  | { readonly type: 'redraft'; readonly length: number }
  /** A message of the person, by its id in the queue, has joined the turn above the last `late` signs. */
  | { readonly type: 'joined'; readonly qid: string; readonly late: number }
  | { readonly type: 'think' }
  | {
      readonly type: 'tool';
      readonly toolId: string;
      readonly label: string;
      readonly actKind: string;
      readonly actName: string;
      readonly screen?: true;
      readonly agentId?: string;
    }
  | {
      readonly type: 'tool_done';
      readonly toolId: string;
      readonly outcome: StepOutcome;
      readonly ok: boolean;
      readonly agentId?: string;
    }
  /** `aside`: the workspace's own word on the answer, which stands under it. */
  | { readonly type: 'note'; readonly text: string; readonly agentId?: string; readonly aside?: true }
  | { readonly type: 'todo'; readonly items: readonly PlanItem[] }
  | {
      readonly type: 'subagent';
      readonly agentId: string;
      readonly status: 'running' | 'done' | 'failed' | 'stopped';
      readonly label: string;
      readonly instanceId: string;
      readonly model?: string;
      readonly heartbeat?: true;
      readonly reason?: string;
    }
  | MediaEvent
  | { readonly type: 'subwait'; readonly waitedMs: number; readonly live: number }
  | { readonly type: 'ratelimit'; readonly info: unknown }
  | {
      readonly type: 'relay';
      readonly steerId: string;
      readonly instanceId: string;
      readonly accepted: boolean;
      readonly reason?: string;
    }
  | { readonly type: 'compaction'; readonly phase: 'start' | 'done' | 'failed' }
  | {
      readonly type: 'done';
      readonly text?: string;
      readonly interrupted?: true;
      readonly steer?: true;
      readonly sessionId?: string;
      readonly usage?: TurnUsage;
      readonly compact?: { readonly ok: boolean; readonly postTokens?: number; readonly error?: string };
    }
  /** `instanceId`: the window to be told when the turn has not begun. */
  | ({ readonly type: 'error'; readonly instanceId?: string } & TurnError)
);
