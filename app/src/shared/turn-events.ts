// What a running turn tells its window. Saved turns hold these events too, so their names stay.
import type { AnswerSource } from './chat-records.ts';

export type StepOutcome = 'SUCCEEDED' | 'FAILED' | 'DECLINED' | 'UNKNOWN';
export type SubAgentStatus = 'running' | 'done' | 'failed' | 'stopped';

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

/** What a step was surely to do, and the person would miss. */
export interface LeftUndone {
  /** The whole paths of files that it was to change, to create or to delete. */
  readonly changed?: readonly string[];
  /** Told only at the end of an answer that names them. */
  readonly created?: readonly string[];
  readonly deleted?: readonly string[];
  /** A push, a mailing, a script that broke off. One without words has those of its step. */
  readonly runs?: readonly string[];
  /** Tests and builds that are red. */
  readonly tests?: readonly string[];
}

/** Of a command, whose label may be cut: it runs nothing of a project, or surely no test. Missing where it may have tested. */
export type RunsNoTest = 'NOTHING' | 'NO_TEST';

/** What every agent's turn may tell, and the window draws alike. `agentId` names the helper that an event is of. */
type CommonEvent =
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
      /** The files it is about, by their whole paths: many have the same name, also in two open projects. */
      readonly files?: readonly string[];
      /** Where the file was that it moves. */
      readonly movedFrom?: string;
      /** What an edit of a model by key puts in place of what. */
      readonly rewrites?: string;
      readonly runs?: RunsNoTest;
      /** Where a command runs. */
      readonly folder?: string;
      readonly screen?: true;
      readonly agentId?: string;
    }
  | {
      readonly type: 'tool_done';
      readonly toolId: string;
      readonly outcome?: StepOutcome;
      /** Missing when a command proved neither success nor failure. */
      readonly ok?: boolean;
      readonly agentId?: string;
      /** Steps that failed or were held, and of which nothing is left undone. */
      readonly madeGood?: readonly string[];
      /** What this step and earlier ones have left undone by now, by their ids, where that is news. */
      readonly leftUndone?: Readonly<Record<string, LeftUndone>>;
      /** How many files of the project a command has changed. */
      readonly changed?: number;
      /** Their whole paths, where they are few. */
      readonly changedNames?: readonly string[];
      /** These are a build that git ignores, which is made anew whenever a source has changed. */
      readonly onlyBuilt?: true;
      /** Where files lay that it moved or deleted. */
      readonly goneNames?: readonly string[];
      /** The person's other open projects that it named or missed, and of which it saw nothing. */
      readonly unseenProjects?: readonly string[];
      /** A model by key read a file: how many of its characters it has had by now. */
      readonly read?: { readonly current: number; readonly total: number; readonly fullFile: boolean };
    }
  /**
   * `aside`: the workspace's own word on the answer, which stands under it. `toPerson`: what the agent tells or asks the
   * person while it works on; it stays in sight. `own`: what a model by key says before its next steps. `answer`: what
   * the person answered to a question, for a window that was loaded anew.
   */
  | {
      readonly type: 'note';
      readonly text: string;
      readonly agentId?: string;
      readonly aside?: true;
      readonly toPerson?: true;
      readonly own?: true;
      readonly answer?: 'words' | 'choice';
    }
  /**
   * Files that the turn has changed, and that stand at its end as before, mostly because the person went back; and new files
   * of which the answer speaks, and that are not there.
   */
  | { readonly type: 'undone'; readonly files: readonly string[]; readonly missing?: readonly string[] }
  | { readonly type: 'todo'; readonly items: readonly PlanItem[] }
  /**
   * Only Codex tells that it begins to write. `answered`: the latest words are an answer, and the agent goes on. `next`:
   * the latest message of the person gets an answer of its own, of which nothing that was said before is a part.
   */
  | { readonly type: 'phase'; readonly phase: 'writing' | 'reconnecting' | 'answered' | 'next' }
  | {
      readonly type: 'subagent';
      readonly agentId: string;
      readonly status: SubAgentStatus;
      readonly label: string;
      readonly instanceId: string;
      readonly model?: string;
      readonly heartbeat?: true;
      /** The turn ended without a word about this one. */
      readonly unconfirmed?: true;
      readonly reason?: string;
    }
  | { readonly type: 'compaction'; readonly phase: 'start' | 'done' | 'failed' }
  | MediaEvent;

/** What a finished turn of Claude cost and how full the model's memory is. */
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

/** One event of a Claude turn on its way to the window; `id` is the turn. `done` or `error` comes once, last. */
export type ClaudeStreamData = { readonly id: string } & (
  | CommonEvent
  | { readonly type: 'subwait'; readonly waitedMs: number; readonly live: number }
  | { readonly type: 'ratelimit'; readonly info: unknown }
  | {
      readonly type: 'relay';
      readonly steerId: string;
      readonly instanceId: string;
      readonly accepted: boolean;
      readonly reason?: string;
    }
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

export type CodexTurnEvent =
  | CommonEvent
  | { readonly type: 'thread'; readonly threadId: string; readonly acct: string }
  | { readonly type: 'usage'; readonly usage: CodexUsage }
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

/** Any event that names its turn. */
export type TurnEvent = ClaudeStreamData | Extract<CodexStreamData, { id: string }>;
export type TurnEvents = { readonly [E in TurnEvent as E['type']]: E };
