// The live memory of one turn's steps. The step door asks it about a call, the answer door for the whole trace.
import {
  type CallBudgetState,
  type CallEffect,
  type RootCauseState,
  SUMMARY_READS,
} from '../../../../control-core/reports/attempt-report.ts';
import { capped } from '../../../../control-core/reports/counts.ts';
import {
  ENGINE_TOOL_REFS,
  effectKindForTool,
  MAX_CALL_LIMIT,
  MAX_CALLS_MADE,
  MAX_STEPS,
  type RecordedTurn,
  TOOL_NAME_REFS,
} from '../../../../control-core/reports/execution-trace.ts';
import { listOf, textOf } from '../../../../shared/values.ts';
import { isSecretFile, resolveSafe } from '../../../core/safe/index.ts';
import { callFingerprint, keysOf } from './call-fingerprint.ts';
import { createCallHistory, type ReachOf } from './call-history.ts';
import { newTurnWork } from './left-undone.ts';
import type { EndedRun } from './run-codes.ts';
import { bareToolName, runsTests, startsApp } from './step-marks.ts';
import {
  createTraceRecorder,
  type PathTest,
  passes,
  type StepWord,
  type TraceRecorder,
} from './trace-recorder.ts';
import { hasRootCauseLine } from './turn-rca-lines.ts';

export type { StepWord };
export const CALL_LIMIT = MAX_CALL_LIMIT;
const PLACE_TESTS = ['belt', 'readAnywhere'] as const;
type PlaceTest = (typeof PLACE_TESTS)[number];
const STEP_WORDS: readonly StepWord[] = ['SUCCEEDED', 'FAILED', 'UNKNOWN', 'HELD_BY_DOOR'];

/** A call that was declined or interrupted did not run: it is no step. */
export type CallOutcome = StepWord | 'DECLINED' | 'INTERRUPTED' | boolean;
type FinishWatcher = (outcome: StepWord | 'RETIRED') => void;

export interface StepScope {
  /** Whether a path lies inside the enabled folders. Without it every target counts as outside. */
  readonly belt?: PathTest | undefined;
  readonly readAnywhere?: PathTest | undefined;
  readonly readMap?: { partialReadCount(): number } | undefined;
  readonly isFile?: PathTest | undefined;
  /** Without it a change reaches only its own targets. */
  readonly reachOf?: ReachOf | undefined;
  /** A step ran that the step door never saw. */
  readonly onPastDoor?: ((id: string, name: string) => void) | undefined;
}

export interface AttemptFacts {
  readonly priorAttempts: number;
  readonly priorFailures: number;
  readonly progressSinceLastFailure: boolean;
  readonly changesSinceLastFailure: number | null;
  readonly newFactSinceLastFailure: boolean | null;
  readonly rootCauseState: RootCauseState;
  readonly callEffect: CallEffect;
  readonly budgetState: CallBudgetState;
  readonly stepsInTurn: number;
  readonly failuresInTurn: number;
}

interface Call {
  readonly name: string;
  readonly args: unknown;
  readonly key: string;
  readonly target: unknown;
  readonly keys: readonly string[];
  readonly nothingToRead?: boolean;
  /** Where the target leads, and the tests of the scope that it has passed there. */
  readonly place?: { readonly real: string; readonly passed: readonly PlaceTest[] };
  /** How the runs of a command's line ended, where one of them failed. */
  readonly runs?: readonly EndedRun[] | undefined;
  /** The agent's program offers no such tool. */
  readonly isToolMissing?: boolean;
  readonly id?: string;
}

export type EndedCall = Pick<Call, 'name' | 'args' | 'target'> & { readonly word: StepWord };
export type TurnSteps = ReturnType<typeof createTurnSteps>;

function stepWordOf(outcome: unknown): StepWord | undefined {
  if (typeof outcome === 'boolean') return outcome ? 'SUCCEEDED' : 'FAILED';
  return STEP_WORDS.find((word) => word === outcome);
}

const effectOf = (name: string): string =>
  effectKindForTool(ENGINE_TOOL_REFS[name] ?? TOOL_NAME_REFS[bareToolName(name)]) ?? 'UNKNOWN';

const WORK = ['CHANGES_FILES', 'RUNS_COMMAND'];

/** `FILE_CHANGE` is the task memory's kind. An unknown tool may change files, but doesn't count as a change. */
const changesFiles = (name: string): boolean => name === 'FILE_CHANGE' || effectOf(name) === 'CHANGES_FILES';

/**
 * A missing tool did nothing, and mostly the agent goes on with the right one. Its call counts as a failure only if it
 * was to change files, or if it may have been the turn's only work.
 */
function isLeftUndone({ name }: Call, hasWorked: boolean): boolean {
  const effect = effectOf(name);
  return effect === 'CHANGES_FILES' || (!hasWorked && ['RUNS_COMMAND', 'UNKNOWN'].includes(effect));
}

const callOf = (name: string, args: unknown, target: unknown, keys: unknown): Call => ({
  name,
  args,
  key: callFingerprint(name, args),
  target,
  keys: keysOf(keys ?? target),
});

export function createTurnSteps(scope: StepScope = {}) {
  const reachOf: ReachOf = scope.reachOf ?? ((keys) => keys);
  const history = createCallHistory(reachOf);
  const open = new Map<string, Call & { readonly startedAt: number }>();
  const closed = new Map<string, { readonly call: Call; readonly word: StepWord }>();
  const steps: (readonly [Call, StepWord])[] = [];
  const published = new Set<string>();
  /** What happened between the steps, each with the number of steps before it. */
  const marks: { readonly after: number; readonly apply: (recorder: TraceRecorder) => void }[] = [];
  const held = new Set<string>();
  const declined = new Set<string>();
  const toolMissing = new Set<string>();
  /** As the recorder knows it. */
  const madeGood = new Set<string>();
  const atDoor = new Set<string>();
  const causeTexts = new Set<string>();
  const watchers = new Map<string, FinishWatcher>();
  let pendingText = '';
  let callsMade = 0;
  let summaryReads = 0;
  let isRetired = false;
  /** The chat's project. There a command stands that names no folder. */
  let home: string | undefined;

  const mark = (apply: (recorder: TraceRecorder) => void) => void marks.push({ after: steps.length, apply });

  /** Asked at a step's start and end: after that the person may rename the project's folder, or switch it off. */
  function placed(call: Call): Call {
    const target = textOf(call.target);
    if (!target) return call;
    const real = resolveSafe(target);
    // A link that leads elsewhere by now has passed nothing.
    const before = call.place?.real === real ? call.place.passed : [];
    const now = PLACE_TESTS.filter((test) => passes(scope[test], target));
    return { ...call, place: { real, passed: [...before, ...now] } };
  }

  /** An engine closes a refused call as a failure; that must not read as a failed attempt. */
  function settle(id: string, outcome: CallOutcome): CallOutcome {
    if (stepWordOf(outcome) === 'SUCCEEDED') return outcome;
    if (held.has(id) || toolMissing.has(id)) return 'HELD_BY_DOOR';
    return declined.has(id) ? 'DECLINED' : outcome;
  }

  function addStep(call: Call, word: StepWord, startedAt: number | undefined): void {
    callsMade++;
    const target = textOf(call.target);
    // Asked now, since the agent may create the file later.
    const nothingToRead = word === 'FAILED' && (isSecretFile(target) || scope.isFile?.(target) === false);
    // One more than a trace holds, so that its recorder sees that the turn was longer.
    if (steps.length <= MAX_STEPS) steps.push([{ ...placed(call), nothingToRead }, word]);
    if (word === 'FAILED') history.failed(call.key);
    if (word !== 'SUCCEEDED') return;
    history.succeeded(call.key, startedAt);
    if (changesFiles(call.name)) history.changed(call.keys);
  }

  /** False when the start of the call was never seen. */
  function finish(id: string, outcome: CallOutcome, runs?: readonly EndedRun[]): boolean {
    const word = stepWordOf(settle(id, outcome));
    const watcher = watchers.get(id);
    watchers.delete(id);
    watcher?.(word ?? 'UNKNOWN');
    const call = open.get(id);
    if (!call) return false;
    // The start stays for a later result that proves something.
    if (word === 'UNKNOWN') return true;
    open.delete(id);
    closed.set(id, { call, word: word ?? 'UNKNOWN' });
    try {
      if ((word === 'SUCCEEDED' || word === 'FAILED') && !atDoor.has(id)) scope.onPastDoor?.(id, call.name);
    } catch {
      // The alarm is only a record: its failure must not stop the turn.
    }
    if (word) addStep({ ...call, id, runs, isToolMissing: toolMissing.has(id) }, word, call.startedAt);
    return true;
  }

  function noteText(text: unknown): void {
    pendingText = '';
    if (typeof text !== 'string' || causeTexts.has(text) || !hasRootCauseLine(text)) return;
    causeTexts.add(text);
    history.causeWritten();
    mark((recorder) => recorder.rootCause());
  }

  function budgetStateOf(isRead: boolean): CallBudgetState {
    if (callsMade + open.size < CALL_LIMIT) return 'WITHIN';
    return isRead && summaryReads < SUMMARY_READS ? 'SUMMARY_READ' : 'EXCEEDED';
  }

  function factsFor(
    name: string,
    args: unknown,
    ask: { readonly targets?: unknown; readonly read?: unknown } = {},
  ): AttemptFacts {
    noteText(pendingText);
    return {
      ...history.factsOf(callFingerprint(name, args), keysOf(listOf(ask.targets))),
      callEffect: ask.read === true ? 'READ' : 'ACTION',
      budgetState: budgetStateOf(ask.read === true),
    };
  }

  /** Built anew each time: judging a corrected answer never adds to an earlier trace. */
  function trace(): RecordedTurn {
    noteText(pendingText);
    let place: Call['place'];
    const placeTest = (test: PlaceTest) => (path: string) =>
      place?.passed.includes(test) || scope[test]?.(path) === true;
    const recorder = createTraceRecorder(placeTest('belt'), {
      recorder: 'STREAM_OBSERVER',
      readAnywhere: placeTest('readAnywhere'),
    });
    const unfinished = [...open].map(([id, call]) => {
      const word = stepWordOf(settle(id, 'UNKNOWN'));
      return [placed(call), word === 'UNKNOWN' && startsApp(call.args) ? 'SUCCEEDED' : word] as const;
    });
    const hasWorked = steps.some(([{ name }, word]) => word === 'SUCCEEDED' && WORK.includes(effectOf(name)));
    const waiting = marks.toReversed();
    const markUpTo = (index: number) => {
      while (waiting.length > 0 && Number(waiting.at(-1)?.after) <= index) waiting.pop()?.apply(recorder);
    };
    recorder.noteMadeGood(madeGood);
    for (const [index, [call, ended]] of [...steps, ...unfinished].entries()) {
      markUpTo(index);
      const word = call.isToolMissing && isLeftUndone(call, hasWorked) ? 'FAILED' : ended;
      if (!word) continue;
      recorder.begin(call.name, call.args, call.id);
      recorder.target(call.target);
      recorder.keys(changesFiles(call.name) ? reachOf(call.keys) : history.targetsOf(call.key));
      // A call of a missing tool can have changed nothing, either.
      if (history.isProvenRead(call.key) || (word === 'HELD_BY_DOOR' && call.isToolMissing))
        recorder.readProven();
      const { nothingToRead, runs } = call;
      place = call.place;
      recorder.record({ executionOutcome: word, heldByDoor: word === 'HELD_BY_DOOR', nothingToRead, runs });
    }
    markUpTo(Infinity);
    return {
      ...recorder.snapshot(),
      partialReadCount: capped(scope.readMap?.partialReadCount() ?? 0),
      attemptBudget: { callLimit: CALL_LIMIT, callsMade: Math.min(callsMade + open.size, MAX_CALLS_MADE) },
    };
  }

  return {
    standIn(project: string): void {
      home = project;
    },
    /** A replay of the same block adds nothing. Without `keys` the target is the only key. */
    begin(id: string, name: string, args?: unknown, target?: unknown, keys?: unknown): void {
      if (!textOf(id) || !textOf(name) || open.has(id) || closed.has(id)) return;
      const place = target ?? (bareToolName(name) === 'varnolt_command' ? home : undefined);
      open.set(id, { ...placed(callOf(name, args, place, keys)), startedAt: history.now() });
    },
    finish,
    /** One closed step. `startedAt` 0 says that its start was never seen, so it can't have mended anything. */
    note(
      name: string,
      args: unknown,
      outcome: CallOutcome,
      startedAt?: number | null,
      target?: unknown,
      keys?: unknown,
    ): void {
      const word = stepWordOf(outcome);
      if (textOf(name) && word) addStep(callOf(name, args, target, keys), word, startedAt ?? undefined);
    },
    /** The name and the argument text of a call: the door must ask about it under the same ones. */
    callById(id: string): { callName: string; callArgs: string } | undefined {
      const call = open.get(id) ?? closed.get(id)?.call;
      return call && { callName: call.name, callArgs: textOf(call.args) };
    },
    /** A call that has ended, and how. One that was declined never ran, as one that the door held. */
    endedCall(id: string): EndedCall | undefined {
      const { call, word } = closed.get(id) ?? {};
      return call && { ...call, word: declined.has(id) ? 'HELD_BY_DOOR' : (word ?? 'UNKNOWN') };
    },
    /** The feed, the lines below the answer and the answer door all ask it. */
    work: newTurnWork(),
    hasTested: (ended: StepWord): boolean =>
      steps.some(([{ args }, word]) => word === ended && runsTests(args)),
    settle,
    hold: (id: string): void => void held.add(id),
    /** The agent called a tool that its program doesn't offer. */
    missTool: (id: string): void => void toolMissing.add(id),
    /** What a call that failed has named as wrong. */
    noteFaults: (id: string, faults: readonly string[]): void =>
      history.faulted(closed.get(id)?.call.key ?? '', faults),
    noteMadeGood(ids: readonly string[]): void {
      for (const id of ids) madeGood.add(id);
    },
    /** The engine answered the call's question with no, whoever decided so. */
    decline: (id: string): void => void declined.add(id),
    wasRefused: (id: string): boolean => held.has(id) || declined.has(id) || toolMissing.has(id),
    markAtDoor: (id: string): void => void atDoor.add(id),
    /** Calls back once; at once for a step that has ended and for a retired memory. */
    onFinish(id: string, watcher: FinishWatcher): void {
      const ended = isRetired ? 'RETIRED' : closed.get(id)?.word;
      if (ended) watcher(ended);
      else watchers.set(id, watcher);
    },
    noteText,
    /** A text that is still streaming; it is examined only when somebody asks. */
    notePendingText(text: string): void {
      pendingText = text;
    },
    noteFact(): void {
      history.factArrived();
      mark((recorder) => recorder.fact());
    },
    notePublished(paths: unknown): void {
      const keys = keysOf(paths);
      for (const path of keys) published.add(path);
      history.changed(keys);
      mark((recorder) => recorder.published(reachOf(keys)));
    },
    /** By the agent itself, and by the workspace's own command. */
    changedFiles: (): string[] => [
      ...published,
      ...steps.flatMap(([{ name, keys }, word]) => (word === 'SUCCEEDED' && changesFiles(name) ? keys : [])),
    ],
    /** The targets of a call as the step door expanded them, and whether it proved that the call only reads. */
    relate: (name: string, args: unknown, targets: unknown, read?: boolean): void =>
      history.relate(callFingerprint(name, args), keysOf(targets), read === true),
    factsFor,
    /** The loop word of a call that already failed `before` times outside this memory. */
    rootCauseFor: (name: string, args: unknown, before: number, targets?: unknown): RootCauseState =>
      history.loopWord(callFingerprint(name, args), before, keysOf(targets)),
    spendSummaryRead: (): void => void summaryReads++,
    trace,
    retire(): void {
      isRetired = true;
      for (const watcher of watchers.values()) watcher('RETIRED');
      watchers.clear();
    },
  };
}

const memories = new WeakMap<object, TurnSteps>();

/** A new turn of a holder (a Claude window, a Codex turn): its previous memory is retired. */
export function resetSteps(holder: object, scope?: StepScope): TurnSteps {
  memories.get(holder)?.retire();
  const steps = createTurnSteps(scope);
  memories.set(holder, steps);
  return steps;
}

export const stepsOf = (holder: object): TurnSteps => memories.get(holder) ?? resetSteps(holder);
