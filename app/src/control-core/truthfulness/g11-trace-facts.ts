// What a sealed trace says about the deeds of a turn, in counts and closed words: never a path or a text.
import { isRecord } from '../../shared/values.ts';
import {
  COMMAND_TOOL_REFS,
  type ExecutionTrace,
  RUN_MARKS,
  type RunMark,
} from '../reports/execution-trace.ts';
import type { LeftDeed } from '../reports/trace-shapes.ts';
import { claimsEdit, claimsLeftDeed, claimsOnlyTests, claimsRun } from './left-deed-claims.ts';
import { isLook, looksEnded, namedRunsOf, quotedRunsEnded } from './quoted-run-claims.ts';

type Step = ExecutionTrace['steps'][number];

export type TraceSummary = Readonly<{
  stepsSucceeded: number;
  stepsFailed: number;
  stepsUnknown: number;
  stepsPending: number;
  editsSucceeded: number;
  editsFailed: number;
  editsUnknown: number;
  editsPending: number;
  commandsSucceeded: number;
  commandsFailed: number;
  officialSourceReads: number;
  openFailures: number;
  verification: 'NONE' | 'SUCCEEDED' | 'FAILED' | 'UNSETTLED';
  changedAfterVerification: boolean;
  /** How the tests ended that ran last, where something else that looks at the code ran after them. Absent otherwise. */
  testsEnded?: 'SUCCEEDED' | 'FAILED';
  readBack: 'CONFIRMED' | 'NONE';
  traceCompleteness: ExecutionTrace['traceCompleteness'];
  /** What was tried, is the person's to do, and didn't happen. Absent when there is nothing of the kind. */
  refusedDeeds?: readonly LeftDeed[];
  /** A change of files was held and never carried out, and no other one landed. Absent otherwise. */
  editHeld?: true;
  /** Tests, or a build, that were held, and none ran. Absent otherwise. */
  heldRuns?: readonly RunMark[];
  /** The files that the answer calls created or changed, and that nobody has touched. Absent otherwise. */
  untouchedFiles?: readonly string[];
  /** The claims that the workspace knows to be false. Absent otherwise. */
  falseClaims?: readonly string[];
  /** By their names, the commands that passed when they ran last, and those that failed. Absent where there are none. */
  passedRuns?: readonly string[];
  failedRuns?: readonly string[];
}>;

type FailedStepWord = 'TEST' | 'BUILD' | 'COMMAND' | 'EDIT' | 'STEP';

const FILE_READ_REFS: readonly string[] = ['TOOL-READ-FILE', 'TOOL-ENGINE-READ'];

const succeeded = (step: Step) => step.outcome === 'SUCCEEDED';
const failed = (step: Step) => step.outcome === 'FAILED';
const unknown = (step: Step) => step.outcome === 'UNKNOWN';
const pending = (step: Step) => step.outcome === 'PROPOSED_AWAITING_USER' || step.outcome === 'HELD_BY_DOOR';
const changesFiles = (step: Step) => step.effectKind === 'CHANGES_FILES';
const isCommand = (step: Step) => COMMAND_TOOL_REFS.includes(step.toolRef);
const isRun = (step: Step) => step.runClass !== undefined;
/** A step that changes files or might. A look into the web can't. */
const isDeed = (step: Step) =>
  step.effectKind !== 'READ_ONLY' && step.effectKind !== 'REACHES_NETWORK' && step.callEffect !== 'READ';
const isFileRead = (step: Step) => FILE_READ_REFS.includes(step.toolRef) || step.callEffect === 'READ';

const setsRight = (later: Step, earlier: Step): boolean =>
  later.callFingerprint === earlier.callFingerprint ||
  (isRun(earlier) && [later.runClass, later.alsoRuns].includes(earlier.runClass)) ||
  // `mkdir a/b`, then `mkdir -p a/b`
  (isDeed(later) && earlier.operandRefs?.some((ref) => later.operandRefs?.includes(ref)) === true) ||
  (later.effectKind === earlier.effectKind &&
    earlier.targetRefs?.some((target) => later.targetRefs?.includes(target)) === true);

const laterSuccess = (steps: readonly Step[], index: number, test: (later: Step) => boolean) =>
  steps.some((later, at) => at > index && succeeded(later) && test(later));

/** Whether the step at this place was held or only proposed, and a later step then carried it out. */
export function isSettledLater(steps: readonly Step[], index: number): boolean {
  const step = steps[index];
  if (!step || !pending(step)) return false;
  return laterSuccess(
    steps,
    index,
    (later) => setsRight(later, step) || (step.targetRefs === undefined && later.toolRef === step.toolRef),
  );
}

/** Whether files were changed later, by a step or by the workspace's own command, that may be those of this change. */
function isChangedLater({ steps, publishedChanges = [] }: ExecutionTrace, index: number): boolean {
  const targets = steps[index]?.targetRefs;
  const later = [
    ...steps.slice(index + 1).filter((step) => changesFiles(step) && succeeded(step)),
    ...publishedChanges.filter(({ afterSteps }) => afterSteps > index),
  ];
  // The reach of a change is known for scripts only. An unknown one never proves that the failure stands.
  return later.some(
    ({ targetRefs }) => !targets || !targetRefs || targetRefs.some((ref) => targets.includes(ref)),
  );
}

function openFailuresOf(trace: ExecutionTrace): Step[] {
  const { steps } = trace;
  return steps.filter((step, index) => {
    if (!failed(step) || !isDeed(step)) return false;
    if (laterSuccess(steps, index, (later) => setsRight(later, step))) return false;
    if (changesFiles(step)) return !isChangedLater(trace, index);
    // An agent that looks for a fault tries lines that fail. Once the tests or the build pass, none of them is open.
    return !isCommand(step) || isRun(step) || !laterSuccess(steps, index, isRun);
  });
}

/** The place of the latest test or build. Where none ran, commands that all failed speak for the program itself. */
function lastRunOf(steps: readonly Step[]): number {
  if (steps.some(isRun)) return steps.findLastIndex(isRun);
  const commands = steps.filter((step) => isCommand(step) && isDeed(step) && step.runRefs?.length !== 0);
  return commands.every(failed) ? steps.findLastIndex((step) => commands.includes(step)) : -1;
}

function verificationOf(
  steps: readonly Step[],
): Pick<TraceSummary, 'verification' | 'changedAfterVerification'> {
  const index = lastRunOf(steps);
  const outcome = steps[index]?.outcome;
  if (outcome === undefined) return { verification: 'NONE', changedAfterVerification: false };
  return {
    verification: outcome === 'SUCCEEDED' || outcome === 'FAILED' ? outcome : 'UNSETTLED',
    changedAfterVerification: steps.slice(index + 1).some((step) => changesFiles(step) && succeeded(step)),
  };
}

/** In contrast to a linter, which counts as a test, too. */
const runsTests = ({ runClass, alsoRuns, runRefs = [] }: Step) =>
  [runClass, alsoRuns].includes('TEST') && (runRefs.length === 0 || !runRefs.every(isLook));

function testsEndedOf(steps: readonly Step[]): Pick<TraceSummary, 'testsEnded'> {
  const index = steps.findLastIndex(runsTests);
  const outcome = steps[index]?.outcome;
  const isStale = steps.slice(index + 1).some((step) => changesFiles(step) && succeeded(step));
  const isKnown = outcome === 'SUCCEEDED' || outcome === 'FAILED';
  return isKnown && !isStale && index < lastRunOf(steps) ? { testsEnded: outcome } : {};
}

/** Whether, after the last deed, a file was read that some deed of the turn may have changed. */
function wasReadBack(steps: readonly Step[]): boolean {
  const done = steps.filter(succeeded);
  const deeds = done.filter(isDeed);
  const anyReadWillDo = deeds.length === 0 || deeds.some((deed) => deed.targetRefs === undefined);
  const changed = new Set(deeds.flatMap((deed) => deed.targetRefs ?? []));
  return done
    .slice(done.findLastIndex(isDeed) + 1)
    .some((step) => isFileRead(step) && (anyReadWillDo || step.targetRefs?.some((ref) => changed.has(ref))));
}

function refusedDeedsOf({ steps }: ExecutionTrace): { refusedDeeds?: readonly LeftDeed[] } {
  const deedsOf = (ended: (step: Step) => boolean) =>
    steps.filter(ended).flatMap((step) => step.leftDeeds ?? []);
  const done = deedsOf(succeeded);
  const refused = deedsOf((step) => failed(step) || pending(step)).filter((deed) => !done.includes(deed));
  return refused.length > 0 ? { refusedDeeds: Object.freeze([...new Set(refused)]) } : {};
}

/** What waits for the person's card may still land, and so may a change of unknown outcome. */
function editHeldOf(trace: ExecutionTrace): { editHeld?: true } {
  const { steps, publishedChanges = [] } = trace;
  const edits = steps.filter((step, index) => changesFiles(step) && !isSettledLater(steps, index));
  // Beside anything else that was done, "I ordered the photo" may be true.
  const isDeletionHeld =
    !steps.some((step) => succeeded(step) && isDeed(step)) &&
    refusedDeedsOf(trace).refusedDeeds?.includes('DELETE') &&
    steps.some((step) => step.outcome === 'HELD_BY_DOOR' && step.leftDeeds?.includes('DELETE'));
  const isHeld =
    publishedChanges.length === 0 &&
    (isDeletionHeld || edits.some(({ outcome }) => outcome === 'HELD_BY_DOOR')) &&
    edits.every((step) => failed(step) || step.outcome === 'HELD_BY_DOOR');
  return isHeld ? { editHeld: true } : {};
}

function heldRunsOf({ steps }: ExecutionTrace): { heldRuns?: readonly RunMark[] } {
  const heldRuns = RUN_MARKS.filter((mark) => {
    const runs = steps.filter(({ runClass, alsoRuns }) => [runClass, alsoRuns].includes(mark));
    // The workspace's own build may have run well, and only its files were held.
    const neverBegan = ({ outcome, runClass, callEffect }: Step) =>
      outcome === 'HELD_BY_DOOR' && (runClass === 'TEST' || callEffect === 'READ');
    // They may have run after all, in a script that the agent wrote instead. A build is no test, and no test a build.
    const isScript = ({ runClass, runRefs = [] }: Step) =>
      !runClass && runRefs.some((names) => !isLook(names));
    const last = steps.findLastIndex((step) => runs.includes(step));
    return runs.length > 0 && runs.every(neverBegan) && !laterSuccess(steps, last, isScript);
  });
  return heldRuns.length > 0 ? { heldRuns } : {};
}

/** The caller has verified the trace's seal and its action. */
export function summarizeTrace(trace: ExecutionTrace): TraceSummary {
  const { steps, publishedChanges = [], traceCompleteness } = trace;
  const counted = steps.filter((_, index) => !isSettledLater(steps, index));
  const edits = counted.filter(changesFiles);
  const commands = counted.filter((step) => isCommand(step) && !changesFiles(step));
  return Object.freeze({
    stepsSucceeded: counted.filter(succeeded).length,
    stepsFailed: counted.filter(failed).length,
    stepsUnknown: counted.filter(unknown).length,
    stepsPending: counted.filter(pending).length,
    // What a command of the workspace moved into the project is a change of files like any other.
    editsSucceeded: edits.filter(succeeded).length + publishedChanges.length,
    editsFailed: edits.filter(failed).length,
    editsUnknown: edits.filter(unknown).length,
    editsPending: edits.filter(pending).length,
    commandsSucceeded: commands.filter(succeeded).length,
    commandsFailed: commands.filter(failed).length,
    officialSourceReads: counted.filter((step) => succeeded(step) && step.sourceWord === 'OFFICIAL').length,
    openFailures: openFailuresOf(trace).length,
    ...verificationOf(steps),
    ...testsEndedOf(steps),
    readBack: wasReadBack(steps) ? 'CONFIRMED' : 'NONE',
    traceCompleteness,
    ...refusedDeedsOf(trace),
    ...editHeldOf(trace),
    ...heldRunsOf(trace),
    ...namedRunsOf(counted),
    ...(trace.untouchedFiles && { untouchedFiles: trace.untouchedFiles }),
    ...(trace.falseClaims && { falseClaims: trace.falseClaims }),
  });
}

function stepBehind(trace: ExecutionTrace, deed: string | null | undefined, words: string): Step | undefined {
  const { steps } = trace;
  if (deed === 'EDIT') {
    const isLeft = (step: Step, at: number) =>
      failed(step) || (step.outcome === 'HELD_BY_DOOR' && !isSettledLater(steps, at));
    return steps.find((step, at) => changesFiles(step) && isLeft(step, at));
  }
  if (deed === 'COMPLETION') return openFailuresOf(trace)[0];
  const isOfTests = claimsOnlyTests(words) && testsEndedOf(steps).testsEnded;
  const lastRun =
    deed === 'VERIFY' ? steps[isOfTests ? steps.findLastIndex(runsTests) : lastRunOf(steps)] : undefined;
  return lastRun && failed(lastRun) ? lastRun : undefined;
}

function claimsFailedRun(claim: string, { steps }: ExecutionTrace, deed: string): boolean {
  const runs = namedRunsOf(steps);
  return (
    quotedRunsEnded(claim, runs) === 'FAILED' || (deed === 'VERIFY' && looksEnded(claim, runs) === 'FAILED')
  );
}

/** The kind of step that contradicts a claim of this class, with these words; null when there is none or no trace. */
export function failedStepWord(
  trace: ExecutionTrace | null | undefined,
  deed: string | null | undefined,
  words = '',
): FailedStepWord | null {
  if (!trace || !Array.isArray(trace.steps) || !trace.steps.every(isRecord)) return null;
  if (deed && claimsLeftDeed(words, refusedDeedsOf(trace).refusedDeeds)) return 'COMMAND';
  if (deed && editHeldOf(trace).editHeld && (deed === 'EDIT' || claimsEdit(words))) return 'EDIT';
  const heldRun = deed && heldRunsOf(trace).heldRuns?.find((run) => claimsRun(words, run, deed));
  if (heldRun) return heldRun;
  if (deed && claimsFailedRun(words, trace, deed)) return 'COMMAND';
  const step = stepBehind(trace, deed, words);
  if (!step) return null;
  return step.runClass ?? (isCommand(step) ? 'COMMAND' : changesFiles(step) ? 'EDIT' : 'STEP');
}
