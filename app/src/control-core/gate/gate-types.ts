// What the gate is built with, what it is asked, and what it answers.
import type { StepProtection } from '../commands/step-evidence.ts';
import type { SnapshotLease } from '../graph/snapshot-loader.ts';
import type { ActionIdentity } from '../reports/action-derived-ref.ts';
import type { CommandDispatchSignals } from '../reports/command-dispatch-report.ts';
import type { DocumentMoveSignals } from '../reports/document-move-report.ts';
import type { ExecutionTrace } from '../reports/execution-trace.ts';
import type { ImpactSignals } from '../reports/impact-report.ts';
import type { RedactionSignals } from '../reports/redaction-report.ts';
import type { TaskCompletionSignals } from '../reports/task-completion-report.ts';
import type { TaskMutationSignals } from '../reports/task-mutation-report.ts';
import type { TaskStateSignals } from '../reports/task-state-report.ts';
import type { TurnDuplicateSignals } from '../reports/turn-duplicate-report.ts';
import type { TurnQualitySignals } from '../reports/turn-quality-report.ts';
import type { VerificationPlanSignals } from '../reports/verification-plan-report.ts';
import type { RouteBinding } from '../routes/route-types.ts';
import type { EvidenceLocator, EvidenceReaders } from '../truthfulness/evidence-supply.ts';
import type { G11Context } from '../truthfulness/g11-context.ts';
import type { MaterialReceipt } from '../truthfulness/g11-material-assembler.ts';
import type { ClaimBlueprint } from '../truthfulness/material-types.ts';
import type { EvidenceOutcomes, JudgeName } from './evidence-checks.ts';
import type {
  ActionAuthorization,
  DecisionPacket,
  DispositionMode,
  GateFailure,
  RawCheckOutcome,
  ResponseCandidate,
} from './record-types.ts';
import type { BurialReceipt } from './response-commit-store.ts';

type Optional<Members> = { readonly [Name in keyof Members]?: Members[Name] | null | undefined };

/** Absent or null means no facts: the checks that need them are written down as not judged. */
export type WireFacts = Optional<{
  executionTrace: ExecutionTrace;
  /** The person's message of this turn. Only its counts enter a record. */
  userText: string;
  /** The producer's own word that the text held a secret before the producer redacted it. */
  secretInSource: boolean;
  /** The person has already seen the raw text. */
  sourceAlreadyDelivered: boolean;
  contextFacts: object;
  stepCommand: string;
  stepProtection: StepProtection;
  stepPermission: string;
  readOnlyStep: boolean;
  taskMutationFacts: TaskMutationSignals;
  impactFacts: ImpactSignals;
  commandDispatchFacts: CommandDispatchSignals;
  attemptFacts: object;
  taskStateFacts: TaskStateSignals;
  verificationFacts: VerificationPlanSignals;
  documentMoveFacts: DocumentMoveSignals;
  turnDuplicateFacts: TurnDuplicateSignals;
  turnQualityFacts: TurnQualitySignals;
  taskCompletionFacts: Omit<TaskCompletionSignals, 'completionClaims'>;
}>;

export type GateRequest = ActionIdentity &
  WireFacts &
  Readonly<{ rawText: string; routeBindingId: string; lease: SnapshotLease }> &
  Optional<{
    evidenceLocators: readonly EvidenceLocator[];
    taskChangeCount: number;
    /** Draws the claim map over the prepared text, the bytes that would leave. */
    blueprintFor: (preparedText: string) => ClaimBlueprint | null;
    disabledGuardIds: readonly string[];
  }>;

type EvidenceJudge = (context: G11Context, inputs: unknown) => RawCheckOutcome;

interface G11Runner {
  readonly CHECK_REFS: Readonly<Record<'FACTUAL' | 'REPORT' | 'STYLE', string>>;
  admitBlockingG11Input(
    context: G11Context,
    inputs: { candidate: ResponseCandidate; materialReceipt: MaterialReceipt },
  ): object;
  admitStyleG11Input(context: G11Context, candidate: ResponseCandidate): object;
  evaluateG11Check(checkRef: string, receipt: object): RawCheckOutcome;
}

/** Handed in once, by code. A request never carries one of these, and so can't soften its own door. */
export type GateDependencies = Readonly<{
  checkRunner: G11Runner;
  traceRunner: Readonly<Partial<Record<Exclude<JudgeName, 'judgeRedaction'>, EvidenceJudge>>>;
  redactionRunner: Readonly<{ judgeRedaction: EvidenceJudge }>;
  prepareContent: (rawText: string) => string;
  examineContent: (
    sourceText: string,
    deliveredText: string,
  ) => Omit<RedactionSignals, 'contentRef' | 'contentHash'>;
  resolveRoute: (routeBindingId: string) => RouteBinding;
  resolveSinkRefs: (targetRef: string) => readonly string[];
  dispositionMode: DispositionMode;
  readUserMessage?: EvidenceReaders['readUserMessage'];
  /** Gets one line for every failure: where it happened and its code, never a word of the judged text. */
  log?: ((line: string) => void) | undefined;
}>;

/** The only way in which committed bytes leave the gate. */
export type ResultDelivery = Readonly<{
  contentRef: string;
  contentHash: string;
  text: string;
  authorizedSinkRefs: readonly string[] | null;
  deliveryPolicy: 'DELIVERED_AS_JUDGED' | 'DELIVERED_WITHOUT_JUDGEMENT_FAIL_OPEN';
}>;

type BurialUnavailable = Readonly<{
  receiptKind: 'RESPONSE_BURIAL_UNAVAILABLE';
  idempotencyKey: string;
  outcome: 'GATE_ERROR';
  burialErrorCode: string;
}>;

export type CommitResult = Readonly<
  EvidenceOutcomes & {
    kind: 'RESPONSE_COMMIT_RESULT';
    packet: DecisionPacket | null;
    authorization: ActionAuthorization | null;
    delivery: ResultDelivery | null;
    burial: BurialReceipt | BurialUnavailable | null;
    styleOutcome: RawCheckOutcome | null;
    /** Only this carries the spans of the disputed claims. */
    factualOutcome: RawCheckOutcome | null;
    /** Null when the door judged: a denial is a verdict, not a failure. */
    gateFailure: GateFailure | null;
  }
>;
