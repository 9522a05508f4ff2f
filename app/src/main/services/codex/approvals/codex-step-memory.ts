import type { StepOutcome } from '../../../../shared/claude-stream.ts';

export interface StepFields {
  readonly providerId: string;
  readonly requestId: string;
}

type SettledOutcome = StepOutcome | 'HELD_BY_DOOR';

/** What a turn has done so far, as the guards read it. */
export interface StepMemory {
  /** False when the step's start was never seen. */
  finish(callId: string, outcome: StepOutcome): boolean;
  note(
    name: string,
    argsJson: string,
    outcome: SettledOutcome,
    startedAt: number,
    target: string | null,
    keys?: readonly string[],
  ): void;
  settle(callId: string, outcome: StepOutcome): SettledOutcome;
  hold(callId: string): void;
  noteFact(): void;
}
