import type { ChildProcess } from 'node:child_process';
import type { TurnError } from '../../../shared/turn-events.ts';
import { isRecord, listOf, recordOf } from '../../../shared/values.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import type { ChatProject } from '../chats/chat-project.ts';
import type { TurnEndReport } from '../engines/engine-neighbours.ts';
import type { CarriedMessage, TurnAttachment } from '../engines/queued-message.ts';
import type { EngineAnswer, InjectFrame } from '../outbox/engine-port.ts';
import type { UserSource } from '../tasks/contract/task-source.ts';
import type { Spent } from './stream/claude-usage-ctx.ts';
import type { TaskPlan } from './stream/plan-items.ts';

export interface ClaudeEvent {
  readonly sender: PageHandle;
  /** Set by the main process only: the call comes from the queue. It lives on the event, never in a payload. */
  readonly __outbox?: true;
}

interface ClaudeTurnOpts {
  readonly model?: string | undefined;
  readonly effort?: string | undefined;
  /** The chat's session to resume. */
  readonly sessionId?: string | undefined;
  readonly fork?: boolean | undefined;
  /** The access level word of the record's settings. */
  readonly mode?: string | undefined;
  readonly web?: boolean | undefined;
  readonly attachments?: readonly TurnAttachment[];
  readonly brainState?: unknown;
  readonly instanceId?: string | undefined;
  readonly chatId?: string | undefined;
  readonly project?: ChatProject | undefined;
  readonly qid?: string | undefined;
  readonly userSource?: UserSource | undefined;
  readonly history?: readonly CarriedMessage[];
  /** The assembled system prompt, added by the core seal. */
  readonly skills?: string | undefined;
}

export interface ClaudeTurnPayload {
  /** The app turn id; for a compaction the window's request id. */
  readonly id: string;
  readonly prompt: string;
  readonly opts: ClaudeTurnOpts;
  /** Answers the queue once: the process exists, or the reason why it doesn't. */
  __outboxStart?: ((ok: boolean, reason?: string) => void) | undefined;
  /** The prompt is for the program itself and goes as it stands. */
  readonly bare?: boolean;
  readonly compact?: boolean;
  readonly connLostRetry?: boolean;
  readonly emptyRetry?: boolean;
  /** The service has refused the login in this turn once. */
  readonly loginRetry?: boolean;
  /** What earlier runs of this turn have shown and done. */
  readonly soFar?: TurnSoFar;
}

/** A second message written into the turn. Only the program's echo proves that the agent has it. */
export interface Relay {
  readonly steerId: string;
  readonly isQuestion: boolean;
  state: 'written' | 'acknowledged' | 'answered';
  /** A result has waited for it once; it never waits twice. */
  waited: boolean;
}

interface TurnSoFar {
  /** The person's words: the prompt of a later run may be the workspace's own. */
  readonly question: string;
  readonly shown: string;
  readonly stepsAt: readonly number[];
  readonly gotText: boolean;
  readonly hadTool: boolean;
  readonly answeredAttempts: readonly string[];
  /** Second messages that the agent has taken up and not answered yet; none where it begins anew without them. */
  readonly joined: readonly Relay[];
  readonly spent: Spent | undefined;
}

export interface ClaudeIds {
  readonly claudeSessionId: string;
}

export type ClaudeTurnEnd = TurnEndReport<ClaudeIds>;

/** The running program of a window's current turn, with what other modules may do to it. */
export interface ClaudeProc {
  readonly child: ChildProcess;
  readonly instanceId: string;
  readonly turnId: string;
  /** Snapshots of the start: a second message joins only a turn that was opened under the same rights. */
  readonly policy: { readonly perm: string };
  readonly windowLevel: string;
  readonly windowWeb: boolean;
  stoppedByUser: boolean;
  /** The person interrupted the turn to go on differently: it ends without a word. */
  steer: boolean;
  idleTimer: NodeJS.Timeout | undefined;
  /** The machine was asleep: that was no silence of the agent. */
  noteWake(): void;
  /** Ends every timer of the turn; its live sub-agents are shown as stopped, for the reason given. */
  letGo(reason: string): void;
  interrupt(): void;
  relay(message: InjectFrame): EngineAnswer;
}

/** The pause before a turn goes on in a new process. */
interface PendingRetry {
  readonly payload: ClaudeTurnPayload;
  readonly sender: PageHandle;
  readonly sessionId: string;
  /** What the person reads when the turn can't go on after all. */
  readonly failure: TurnError;
  readonly timer: NodeJS.Timeout;
}

export interface ClaudeWin {
  readonly instanceId: string;
  proc: ClaudeProc | undefined;
  pendingRetry: PendingRetry | undefined;
  /** The application window that owns the instance, set at each turn's start. */
  wc: PageHandle | undefined;
  /** The agent's task list of the window's chat. */
  taskPlan: { readonly listId: string; readonly plan: TaskPlan } | undefined;
}

/** A frame of the program: any JSON object; every field is checked where it is read. */
export type Frame = Readonly<Record<string, unknown>>;

/** The content blocks of a message; a plain text has none. */
export const blocksOf = (frame: Frame): readonly Frame[] => {
  const { content } = recordOf(frame.message);
  return listOf(content).filter(isRecord);
};

/** The model that wrote a message; nothing for the program's own notes, which come under a made-up name. */
export const writerOf = (frame: Frame): string | undefined => {
  const { model } = recordOf(frame.message);
  return typeof model === 'string' && model !== '<synthetic>' ? model : undefined;
};
