import type { ModeNow } from '../../../shared/outbox-events.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import type { UserSource } from '../tasks/contract/task-source.ts';
import type { OutboxRecord } from './outbox-types.ts';

export type EngineAnswer = { readonly ok: true } | { readonly ok: false; readonly reason?: string };

/** A message on its way into a running turn. */
export interface InjectFrame {
  readonly text: string;
  /** Its end without the attached documents; missing when there are none. */
  readonly ownText?: string;
  readonly imagePaths: readonly string[];
  readonly attemptId: string;
  readonly userSource: UserSource;
  /** What the message's column runs under now; nothing when no column shows the chat. */
  readonly modeNow?: ModeNow;
}

/** What the queue needs of an engine. */
export interface EnginePort {
  /** Settles once: ok when the turn has begun, else with the reason; then nothing of it reached the agent. */
  start(
    record: OutboxRecord,
    attemptId: string,
    appTurnId: string,
    window: PageHandle | null,
  ): Promise<EngineAnswer>;
  /** Ok only means that the engine took the frame in hand; its fate is reported under the attempt id. */
  inject(appTurnId: string, frame: InjectFrame): EngineAnswer;
  /** True while the column runs a process or a turn. */
  busy(instanceId: string): boolean;
}
