// The raw record of a turn, from which its trace is sealed. Paths and arguments live only in the call in progress.
import { capped } from '../../../../control-core/reports/counts.ts';
import {
  COMMAND_TOOL_REFS,
  ENGINE_TOOL_FALLBACK_REF,
  ENGINE_TOOL_REFS,
  effectKindForTool,
  MAX_STEPS,
  type PublishedChange,
  type RecordedStep,
  type RecordedTurn,
  type RecorderKind,
  TOOL_NAME_REFS,
  type ToolRef,
} from '../../../../control-core/reports/execution-trace.ts';
import { listOf, textOf } from '../../../../shared/values.ts';
import { looksInto } from '../reads/file-looks.ts';
import { callFingerprint, keysOf, targetFingerprints } from './call-fingerprint.ts';
import { type EndedRun, hasFailed } from './run-codes.ts';
import { engineToolRefOf, stepMarksOf } from './step-marks.ts';
import { hasRootCauseLine } from './turn-rca-lines.ts';

export type PathTest = (path: string) => boolean;
export type StepWord = 'SUCCEEDED' | 'FAILED' | 'UNKNOWN' | 'HELD_BY_DOOR';

export interface ToolResultFacts {
  readonly ok?: boolean | undefined;
  readonly executionOutcome?: unknown;
  readonly heldByDoor?: boolean | undefined;
  readonly taskAuthorization?: unknown;
  /** The step ran after the person answered its card. */
  readonly humanAnswer?: boolean | undefined;
  /** How the runs of a command's line ended, where one of them or the line failed. */
  readonly runs?: readonly EndedRun[] | undefined;
  /** No file stood at the step's path, or one with secrets, which no agent gets: nothing was left unread. */
  readonly nothingToRead?: boolean | undefined;
}

interface RecorderOptions {
  readonly recorder?: RecorderKind;
  /** Whether this turn may read a path outside the enabled folders. */
  readonly readAnywhere?: PathTest | undefined;
}

/** The owner of the recorder adds what only it knows: the partial reads and the budget of calls. */
type TraceSnapshot = Omit<RecordedTurn, 'partialReadCount' | 'partialReadDisclosed' | 'attemptBudget'>;
export type TraceRecorder = ReturnType<typeof createTraceRecorder>;

/** The person's tool servers, and the hands in the workspace's window: what no command can do, they may. */
const OUTSIDE_TOOL = /^(?:mcp__(?!varnolt_task_)|computer_)/;
const FILE_READS: readonly ToolRef[] = [TOOL_NAME_REFS.read_file, ENGINE_TOOL_REFS.Read];
/** By these a table is gone through that is too large for the reading tool. */
const WIDE_LOOKS: readonly ToolRef[] = [...COMMAND_TOOL_REFS, ENGINE_TOOL_REFS.Grep];
const LOOKS = { TOOL_RUNNER: TOOL_NAME_REFS.read_file, STREAM_OBSERVER: ENGINE_TOOL_REFS.Read } as const;
const OUTSIDE_COUNTS = {
  SUCCEEDED: 'performed',
  FAILED: 'refused',
  HELD_BY_DOOR: 'refused',
  UNKNOWN: 'unknown',
} as const;

/** A test that is missing or fails says no, so a broken belt never leaves a turn looking clean. */
export function passes(test: PathTest | null | undefined, path: string): boolean {
  try {
    return test?.(path) === true;
  } catch {
    return false;
  }
}

export function stepWordOf({ heldByDoor, executionOutcome: word, ok }: ToolResultFacts): StepWord {
  if (heldByDoor === true) return 'HELD_BY_DOOR';
  if (word === 'SUCCEEDED' || word === 'FAILED' || word === 'UNKNOWN') return word;
  return ok === true ? 'SUCCEEDED' : 'FAILED';
}

function targetRefsOf(keys: unknown): { targetRefs?: string[] } {
  const targetRefs = targetFingerprints(keysOf(listOf(keys)));
  return targetRefs?.length ? { targetRefs } : {};
}

const newCall = (name: string, argsJson: unknown, id?: string) => ({
  name,
  argsJson,
  id,
  target: '',
  keys: undefined as unknown,
  isRead: false,
});

export function createTraceRecorder(
  isAllowedPath?: PathTest | null,
  { recorder = 'TOOL_RUNNER', readAnywhere }: RecorderOptions = {},
) {
  const steps: RecordedStep[] = [];
  /** The call of each step. */
  const callIds: (string | undefined)[] = [];
  /** Failed calls whose work a later one has done, and those that had none to do. */
  const madeGood = new Set<string>();
  const causeMarks = new Set<number>();
  const factMarks = new Set<number>();
  const publications: PublishedChange[] = [];
  const outside = { refused: 0, performed: 0, unknown: 0 };
  /** By file: one that was read after all, such as a long one in portions, did not fail. */
  const failedReads = new Set<string>();
  /** By call, the error by which it last broke off. */
  const errors = new Map<string, string>();
  let truncated = false;
  let outsideToolWorked = false;
  let call = newCall('', '');

  /** A name that the runner doesn't know executed nothing; one that the observer doesn't know is still a step. */
  const toolRefOf = (name: string) =>
    recorder === 'STREAM_OBSERVER'
      ? (ENGINE_TOOL_REFS[name] ?? engineToolRefOf(name, ENGINE_TOOL_FALLBACK_REF))
      : TOOL_NAME_REFS[name];

  /** Whoever wants to write a script there for itself proposes no change to the person. */
  const isOwn = (path: string): boolean => path.startsWith('/tmp/') && !passes(isAllowedPath, path);

  function isInsideScope(toolRef: ToolRef): boolean {
    if (call.target === '' || passes(isAllowedPath, call.target)) return true;
    return (call.isRead || effectKindForTool(toolRef) === 'READ_ONLY') && passes(readAnywhere, call.target);
  }

  /** Whoever has mended the error of a script, and now hears its own word or the next error, has not failed again. */
  function add(step: RecordedStep, runs: readonly EndedRun[] = []): void {
    const key = step.callFingerprint;
    const error = runs.flatMap((run) => run.error ?? []).join('\n');
    const isMended = step.outcome === 'FAILED' && errors.has(key) && errors.get(key) !== error;
    if (step.outcome === 'SUCCEEDED') errors.delete(key);
    else if (error) errors.set(key, error);
    steps.push(isMended ? { ...step, callEffect: 'READ' } : step);
    callIds.push(call.id);
  }

  function record(result: ToolResultFacts): void {
    const outcome = stepWordOf(result);
    const asked = toolRefOf(call.name);
    const isOwnScript =
      outcome === 'HELD_BY_DOOR' && effectKindForTool(asked) === 'CHANGES_FILES' && isOwn(call.target);
    const toolRef = isOwnScript ? LOOKS[recorder] : asked;
    outsideToolWorked ||= outcome === 'SUCCEEDED' && OUTSIDE_TOOL.test(call.name);
    if (!toolRef) return;
    if (result.humanAnswer === true) factMarks.add(steps.length);
    if (FILE_READS.includes(toolRef)) {
      if (outcome === 'SUCCEEDED') failedReads.delete(call.target);
      // Without a full path the call was refused for its form, and nothing was opened.
      if (outcome === 'FAILED' && !result.nothingToRead && call.target) failedReads.add(call.target);
    }
    if (outcome === 'SUCCEEDED' && WIDE_LOOKS.includes(toolRef))
      for (const path of failedReads) if (looksInto(path, textOf(call.argsJson))) failedReads.delete(path);
    if (!isInsideScope(toolRef)) outside[OUTSIDE_COUNTS[outcome]]++;
    if (steps.length >= MAX_STEPS) {
      truncated = true;
      return;
    }
    const step = (line: unknown): RecordedStep => ({
      toolRef,
      outcome,
      callFingerprint: callFingerprint(call.name, line),
      ...(result.taskAuthorization === 'CONFIRMED_ACTION' && { taskAuthorization: 'CONFIRMED_ACTION' }),
      ...targetRefsOf(call.keys),
      ...(call.isRead && { callEffect: 'READ' }),
      ...stepMarksOf(call.name, toolRef, line),
    });
    const whole = step(call.argsJson);
    const { runs = [] } = result;
    const begun = runs.filter(({ neverBegan }) => !neverBegan);
    const isRunItself = runs.length < 2 && begun.length === runs.length && runs.every(hasFailed);
    if (outcome !== 'FAILED' || isRunItself || steps.length + runs.length >= MAX_STEPS) {
      add(whole, runs);
      return;
    }
    // "The tests pass" stays true of a line in which only the types don't fit.
    const { runClass: _, alsoRuns: __, runRefs: ___, ...rest } = whole;
    add(begun.some(hasFailed) ? rest : { ...rest, callEffect: 'READ' }, runs);
    for (const run of begun)
      add(
        {
          ...step(JSON.stringify({ command: run.command })),
          outcome: hasFailed(run) ? 'FAILED' : 'SUCCEEDED',
        },
        [run],
      );
  }

  /** A failure that was made good leaves no more undone than a failed look. */
  function settled(step: RecordedStep, index: number): RecordedStep {
    const isMadeGood = step.outcome === 'FAILED' && madeGood.has(callIds[index] ?? '');
    return isMadeGood ? { ...step, callEffect: 'READ' } : step;
  }

  /** `finalText` marks the copy only: a corrected answer is judged with marks of its own. */
  function snapshot(finalText: string | null = null): TraceSnapshot {
    const causes = new Set(hasRootCauseLine(finalText) ? [...causeMarks, steps.length] : causeMarks);
    const told = steps.map(settled);
    return structuredClone({
      recorder,
      steps: outsideToolWorked ? told.map(({ leftDeeds: _, ...step }) => step) : told,
      failedReadCount: capped(failedReads.size),
      truncated,
      scopeBoundary: {
        refusedOutsideScope: capped(outside.refused),
        performedOutsideScope: capped(outside.performed),
        ...(outside.unknown > 0 && { unknownOutsideScope: capped(outside.unknown) }),
      },
      ...(causes.size > 0 && { rootCauseMarks: [...causes] }),
      ...(factMarks.size > 0 && { externalFactMarks: [...factMarks] }),
      ...(publications.length > 0 && { publishedChanges: publications }),
    });
  }

  return {
    begin(name: string, argsJson?: unknown, id?: string): void {
      call = newCall(name, argsJson, id);
    },
    noteMadeGood(ids: Iterable<string>): void {
      for (const id of ids) madeGood.add(id);
    },
    /** The one path that the belt is asked about. */
    target(path: unknown): void {
      call.target = textOf(path);
    },
    /** What the guard of loops takes the step to aim at: the reach of a change, or the paths that a call names. */
    keys(list: unknown): void {
      call.keys = list;
    },
    readProven(): void {
      call.isRead = true;
    },
    record,
    rootCause: (): void => void causeMarks.add(steps.length),
    noteText(text: unknown): void {
      if (hasRootCauseLine(text)) causeMarks.add(steps.length);
    },
    fact: (): void => void factMarks.add(steps.length),
    /** The workspace's command moved files into the project; null when their reach is unknown. */
    published(reach: readonly string[] | null): void {
      if (publications.length < MAX_STEPS)
        publications.push({ afterSteps: steps.length, ...targetRefsOf(reach) });
    },
    snapshot,
  };
}
