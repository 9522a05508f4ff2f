import type { CardPage } from '../../permissions/permission-types.ts';
import type { PlanScope, TaskPlan } from './task-plan-types.ts';
import type { TaskContext, TaskSource } from './task-source.ts';

interface TaskProposal {
  readonly version: number;
  readonly sourceRevision: number;
  /** Names the plan together with the exact messages that it answers. */
  readonly hash: string;
  readonly plan: TaskPlan;
}

export interface TaskConfirmation {
  readonly proposalHash: string;
  readonly decision: 'ALLOW' | 'DENY';
  /** Begins with `CARD_RECEIPT` when the person decided on a card, and not their mode. */
  readonly receiptRef: string;
}

export const CARD_RECEIPT = 'card:';

export type EvidenceKind = 'CHECK' | 'USER_ACCEPTANCE';

/** What a task keeps of a receipt. Whether the receipt still stands is asked anew each time. */
export interface EvidenceLink {
  readonly evidenceRef: string;
  readonly contractHash: string;
  readonly receiptHash: string;
  readonly requirementId: string;
  readonly kind: EvidenceKind;
  readonly checkRef: string | null;
  readonly attempt: number;
}

/** A task as its journal tells it. Deep-frozen. */
export interface TaskAggregate {
  readonly schemaVersion: 1;
  readonly taskId: string;
  /** One more for each event. */
  readonly revision: number;
  /** One more for each clarification. */
  readonly sourceRevision: number;
  /** One more for each proposal. */
  readonly contractSequence: number;
  readonly context: TaskContext;
  readonly sources: readonly TaskSource[];
  readonly phase: 'DRAFT' | 'PROPOSED' | 'ACTIVE' | 'DECLINED';
  readonly proposal: TaskProposal | null;
  readonly confirmation: TaskConfirmation | null;
  readonly evidenceRefs: readonly EvidenceLink[];
  readonly actionCount: number;
  readonly pendingActionCount: number;
  /** The revision at which the last change or command began or ended. */
  readonly acceptanceRevision?: number;
  readonly pendingSourceCount?: number;
}

/** The task while the reducer works on it: its parts stay frozen and are replaced whole. */
export type TaskDraft = { -readonly [Key in keyof TaskAggregate]: TaskAggregate[Key] };

export type TaskEventType =
  | 'CREATE'
  | 'CREATE_DRAFT'
  | 'SOURCE_PREPARE'
  | 'SOURCE_RESOLVE'
  | 'SOURCE'
  | 'PROPOSE'
  | 'DECIDE'
  | 'EVIDENCE_LINK'
  | 'ACTION_START'
  | 'ACTION_RESULT'
  | 'CHECK_RESULT'
  | 'USER_ACCEPTANCE_START'
  | 'USER_ACCEPTANCE'
  | 'TASK_REVIEW'
  | 'REQUIREMENT_BLOCK'
  | 'REQUIREMENT_SOURCE_PARTS'
  | 'SELECT';

export interface TaskEvent {
  readonly type: TaskEventType;
  readonly taskId: string;
  /** The revision that the writer read; 0 for a creation. */
  readonly expectedRevision: number;
  readonly data: unknown;
}

/** What the store hands to its companions. */
export interface TaskPort {
  read(taskId: string): TaskAggregate;
  append(event: TaskEvent): TaskAggregate;
}

/** How the cards of a task reach the person. */
export interface TaskPresentation {
  /** Whose card transport is used: "claude", or "codex" for all others. */
  readonly agent: string;
  /** The engine or provider that runs the turn. */
  readonly principal: string;
  readonly instanceId: string;
  readonly wc: CardPage | null | undefined;
  readonly signal: AbortSignal;
  isAlive(): boolean;
  readonly context: TaskContext;
  /** What the agent tried in vain in this turn, "Not created: Prices.md", or that it has changed no file. */
  readonly unmade?: readonly string[];
}

/** The bounds of a confirmed plan, with the folder under which its relative names lie. */
interface PlanBounds extends Pick<PlanScope, 'operations' | 'targets' | 'exclusions' | 'paidAllowed'> {
  readonly root: string;
}

/** What the doors know of a turn's task. */
export interface TaskIntentState {
  readonly taskId: string | null;
  readonly contractHash: string | null;
  /** The hash of the task's sources. */
  readonly sourceRevision: string | null;
  readonly sourceError?: 'TASK_QUESTION_SOURCE_UNSAVED';
  readonly pending: number;
  readonly unreviewedSourceIds: readonly string[];
  /** The selected task is confirmed, for this very message and every other one that it holds. */
  readonly ready: boolean;
  readonly phase: TaskAggregate['phase'] | null;
  readonly approval: 'NONE' | 'CURRENT' | 'REVOKED';
  /** The turn can never change a file, so no plan is asked of it. */
  readonly readOnly?: true;
  /** The person declined a plan for this message that never became the selected task's. */
  readonly planDeclined?: true;
  readonly commandRoute: boolean;
  readonly commandTool: boolean;
  /** A command of this turn may reach other machines. */
  readonly commandNetwork: boolean;
  readonly scope: PlanBounds | null;
  /** Those that the person last confirmed on a card: only they reach protected places without a further one. */
  readonly cardScope: PlanBounds | null;
  readonly documentLaw: NonNullable<TaskPlan['documentLaw']> | null;
  /** These four only when ready. */
  readonly admittedRuns?: NonNullable<PlanScope['verificationRuns']>;
  readonly budgetState?: 'UNLIMITED' | 'AVAILABLE' | 'SUMMARY_READS' | 'EXHAUSTED';
  readonly runBudgetState?: 'UNLIMITED' | 'AVAILABLE' | 'EXHAUSTED';
  readonly paidPolicy?: 'ALLOWED' | 'FORBIDDEN';
}

/** The current proposal, while the person's yes stands for exactly that version. */
export function confirmedProposal(task: TaskAggregate | null | undefined): TaskProposal | null {
  if (task?.phase !== 'ACTIVE' || task.confirmation?.decision !== 'ALLOW') return null;
  return task.confirmation.proposalHash === task.proposal?.hash ? task.proposal : null;
}

/** An event for the task as it was read. */
export const eventOf = (task: TaskAggregate, type: TaskEventType, data: unknown): TaskEvent => ({
  type,
  taskId: task.taskId,
  expectedRevision: task.revision,
  data,
});
