// What a recorder hands over about one turn, and the trace that is sealed from it.
import type { ActionIdentity } from './action-derived-ref.ts';
import { isCount, MAX_STEPS } from './counts.ts';
import { closedList, isDigest, listOf, oneOf, orAbsent, recordWith, wholeNumber } from './facts.ts';
import { type EffectKind, isToolRef, type RecorderKind, type ToolRef } from './trace-tools.ts';

/** Also the most calls that a Claude or Codex turn may make, its reads included. */
export const MAX_CALL_LIMIT = 500;
export const MAX_CALLS_MADE = 100_000;
export const MAX_TARGET_REFS = 32;

export const STEP_OUTCOMES = closedList(
  'SUCCEEDED',
  'FAILED',
  'UNKNOWN',
  'PROPOSED_AWAITING_USER',
  'HELD_BY_DOOR',
);
export const RUN_MARKS = closedList('TEST', 'BUILD');
/** What an agent may try by a command, and only the person can do. */
export const LEFT_DEEDS = closedList('COMMIT', 'DELETE', 'INSTALL');
export type StepOutcome = (typeof STEP_OUTCOMES)[number];
export type RunMark = (typeof RUN_MARKS)[number];
export type LeftDeed = (typeof LEFT_DEEDS)[number];

export type RecordedStep = {
  readonly toolRef: ToolRef;
  readonly outcome: StepOutcome;
  readonly callFingerprint: string;
  readonly taskAuthorization?: 'CONFIRMED_ACTION';
  readonly targetRefs?: readonly string[];
  /** The step door proved that the call only reads. */
  readonly callEffect?: 'READ';
  readonly runClass?: RunMark;
  /** A build whose line ran tests, too. */
  readonly alsoRuns?: 'TEST';
  readonly sourceWord?: 'OFFICIAL';
  readonly leftDeeds?: readonly LeftDeed[];
  /** For a command: what its calls work on. Another form of a failed call is known by it. */
  readonly operandRefs?: readonly string[];
  /** For a command: the names by which an answer may speak of each of its calls. */
  readonly runRefs?: readonly (readonly string[])[];
  /** For a command: all that it ran surely was no test. The sealed trace does without it. */
  readonly runsNoTest?: boolean;
  /** For a command: it could act on nothing but the files that it tells of. The sealed trace does without it. */
  readonly isConfined?: boolean;
};
export type TraceStep = RecordedStep & { readonly stepIndex: number; readonly effectKind: EffectKind };

/** The workspace's command moved files into the project; without `targetRefs` nobody knows which. */
export type PublishedChange = { readonly afterSteps: number; readonly targetRefs?: readonly string[] };

/** After how many steps the agent wrote an analysis line, an outside fact arrived, files were published. */
type TurnMarks = {
  readonly rootCauseMarks?: readonly number[];
  readonly externalFactMarks?: readonly number[];
  readonly publishedChanges?: readonly PublishedChange[];
  /** The files that the answer calls created or changed, and that nobody has touched: fingerprints of their names. */
  readonly untouchedFiles?: readonly string[];
  /** Claims of the answer that an earlier turn or a change that was never made proves false: fingerprints of their words. */
  readonly falseClaims?: readonly string[];
};
type AttemptBudget = { readonly callLimit: number; readonly callsMade: number };
type ScopeBoundary = {
  readonly refusedOutsideScope: number;
  readonly performedOutsideScope: number;
  readonly unknownOutsideScope?: number;
};

export type RecordedTurn = TurnMarks & {
  readonly recorder?: RecorderKind;
  readonly steps: readonly RecordedStep[];
  readonly partialReadCount: number;
  readonly failedReadCount: number;
  readonly partialReadDisclosed?: boolean;
  readonly truncated: boolean;
  readonly attemptBudget: AttemptBudget;
  readonly scopeBoundary: ScopeBoundary;
};

export type ExecutionTrace = ActionIdentity &
  TurnMarks & {
    readonly schemaVersion: '1';
    readonly kind: 'EXECUTION_TRACE';
    readonly traceRef: string;
    readonly traceRevision: 1;
    readonly producerKind: 'ENGINE';
    readonly recorderRef: string;
    readonly toolAuthority: string;
    readonly steps: readonly TraceStep[];
    readonly stepSetHash: string;
    readonly readCompleteness: {
      readonly partialReadCount: number;
      readonly failedReadCount: number;
      readonly partialReadDisclosed?: true;
    };
    readonly attemptBudget: AttemptBudget;
    readonly scopeBoundary: ScopeBoundary;
    readonly traceCompleteness: 'COMPLETE' | 'TRUNCATED_BY_STEP_LIMIT';
    readonly traceHashProfile: 'VARNOLT:EXECUTION_TRACE:1';
    readonly traceHash: string;
    readonly authorityPolicy: 'NO_ACTION_AUTHORITY';
  };

const isDigestList = listOf(isDigest, MAX_TARGET_REFS);

/** Fingerprints of targets: ascending, and so without repeats. */
export const isTargetRefList = (value: unknown): value is readonly string[] =>
  isDigestList(value) && value.every((ref, index) => ref > (value[index - 1] ?? ''));

export const isRecordedStep = recordWith({
  toolRef: isToolRef,
  outcome: oneOf(STEP_OUTCOMES),
  callFingerprint: isDigest,
  taskAuthorization: orAbsent(oneOf(['CONFIRMED_ACTION'])),
  targetRefs: orAbsent(isTargetRefList),
  callEffect: orAbsent(oneOf(['READ'])),
  runClass: orAbsent(oneOf(RUN_MARKS)),
  alsoRuns: orAbsent(oneOf(['TEST'])),
  sourceWord: orAbsent(oneOf(['OFFICIAL'])),
  leftDeeds: orAbsent(listOf(oneOf(LEFT_DEEDS), LEFT_DEEDS.length)),
  operandRefs: orAbsent(isTargetRefList),
  runRefs: orAbsent(listOf(isDigestList, MAX_TARGET_REFS)),
});

// A mark may stand before the first step and after the last one.
const isMarkList = listOf(isCount, MAX_STEPS + 1);

export const hasTurnMarks = recordWith({
  rootCauseMarks: orAbsent(isMarkList),
  externalFactMarks: orAbsent(isMarkList),
  publishedChanges: orAbsent(
    listOf(recordWith({ afterSteps: isCount, targetRefs: orAbsent(isTargetRefList) }), MAX_STEPS),
  ),
  untouchedFiles: orAbsent(isTargetRefList),
  falseClaims: orAbsent(isTargetRefList),
});

export const isAttemptBudget = recordWith({
  callLimit: wholeNumber(1, MAX_CALL_LIMIT),
  callsMade: wholeNumber(0, MAX_CALLS_MADE),
});

export const isScopeBoundary = recordWith({
  refusedOutsideScope: isCount,
  performedOutsideScope: isCount,
  unknownOutsideScope: orAbsent(isCount),
});
