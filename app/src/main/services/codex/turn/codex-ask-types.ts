import type { PageHandle } from '../../../core/shell-types.ts';
import type { CarriedMessage, TurnAttachment } from '../../engines/queued-message.ts';
import type { UserSource } from '../../tasks/contract/task-source.ts';
import type { CodexRole } from './codex-turn.ts';

export interface CodexAskOpts {
  /** The chat's thread. */
  readonly threadId?: string | null | undefined;
  readonly brainState?: unknown;
  readonly model?: string | null | undefined;
  readonly effort?: string | null | undefined;
  /** The window's access level. */
  readonly sandbox?: unknown;
  readonly web?: boolean | undefined;
  readonly instanceId?: string | undefined;
  readonly chatId?: string | undefined;
  readonly qid?: string | undefined;
  readonly userSource?: UserSource | undefined;
  readonly attachments?: readonly TurnAttachment[];
  readonly history?: readonly CarriedMessage[];
  /** The layer that the core seal adds. */
  readonly skills?: string | undefined;
}

export interface CodexAskRequest {
  readonly id: string;
  readonly agent: CodexRole;
  readonly prompt: string;
  readonly opts: CodexAskOpts;
}

export interface AskContext {
  readonly sender: PageHandle;
  /** Set by the main process only: the call comes from the queue. */
  readonly __outbox?: true;
}

/** Answers the queue once: the turn has begun, or the reason why it didn't, in a word or a sentence for the person. */
export type StartAnswer = (ok: boolean, reason?: string) => void;
