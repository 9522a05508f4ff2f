import type { VerificationRun } from './task-plan-types.ts';

export const ACTION_KINDS = ['COMMAND', 'FILE_CHANGE', 'TOOL'] as const;
export type ActionKind = (typeof ACTION_KINDS)[number];

/** "DECLINED": it did not run. "UNKNOWN": nobody saw how it ended. */
export const ACTION_OUTCOMES = ['SUCCEEDED', 'FAILED', 'DECLINED', 'INTERRUPTED', 'UNKNOWN'] as const;
export type ActionOutcome = (typeof ACTION_OUTCOMES)[number];

interface ActionFacts {
  readonly actionRef: string;
  readonly contractHash: string;
  readonly sourceId: string;
  readonly engineId: string;
  readonly kind: ActionKind;
  readonly inputHash: string;
}

/** Binds one invocation to the task, the plan and the message that were current. It grants nothing. */
export interface ActionIdentity extends ActionFacts {
  readonly taskId: string;
}

/** References and digests only: no command line, path or output enters the journal. */
export interface ActionStart extends ActionFacts {
  readonly runClass?: VerificationRun;
  /** Fingerprints of what a change reaches. */
  readonly targetHashes?: readonly string[];
}

export interface ActionResult extends ActionStart {
  readonly outcome: ActionOutcome;
  readonly resultHash: string;
  readonly impactResult?: {
    readonly resultHash: string;
    readonly impact: {
      readonly verified: boolean;
      readonly profileHash: string;
      readonly snapshotHash: string;
      readonly resultHash: string;
    };
  };
}

/** What the task's whole history says about a call that is asked now. */
export interface AttemptFacts {
  readonly priorAttempts: number;
  readonly priorFailures: number;
  readonly progressSinceLastFailure: boolean;
  readonly changesSinceLastFailure: number | null;
  readonly newFactSinceLastFailure: boolean | null;
  readonly rootCauseState: 'NOT_REQUIRED' | 'MISSING' | 'WRITTEN' | 'FAILED_AFTER';
  readonly callEffect: 'ACTION';
  readonly budgetState: 'WITHIN';
  readonly stepsInTurn: number;
  readonly failuresInTurn: number;
  readonly historyRevision: number;
}

/** The agent's text, an answer of the person, the paths that a command moved into the project, or what a failed one named. */
export interface TurnSignal {
  readonly text?: string;
  readonly fact?: true;
  readonly published?: readonly string[];
  readonly faults?: { readonly actionRef: string; readonly named: readonly string[] };
}

/** True asks the plan's call ceiling for a change, "READ" for a read; false asks nothing. */
export type BudgetMode = boolean | 'READ';

export interface RecordingStatus {
  readonly pending: number;
  readonly recorded: number;
  readonly recordingFailure: boolean;
}

/** A turn's way into the journal: every action is written before it runs, and after. */
export interface ActionRecorder {
  /** Nothing without a live turn and a confirmed task. Writes nothing. */
  prepare(actionRef: string, kind: ActionKind, input: unknown): ActionIdentity | undefined;
  beginPrepared(identity: ActionIdentity, input: unknown, enforceBudget?: BudgetMode): boolean;
  begin(
    actionRef: string,
    kind: ActionKind,
    input: unknown,
    requireNew?: boolean,
    enforceBudget?: BudgetMode,
  ): boolean;
  /** False when there was nothing to write. */
  finish(actionRef: string, outcome: ActionOutcome, result: unknown): boolean;
  attemptFacts(
    kind: ActionKind,
    input: unknown,
    scope?: { readonly targets?: readonly string[] | undefined },
  ): AttemptFacts | undefined;
  noteSignal(signal: TurnSignal): void;
  /** How often the turn has changed files. */
  changeCount(): number;
  close(): void;
  markIncomplete(): void;
  status(): RecordingStatus;
}
