// "I ran all tests, and they pass." This is false where nothing that could be a test has run since the last change.
import words from '../../../../../data/control/engine-claim-words.json' with { type: 'json' };
import { runsNoTest } from '../../../../control-core/commands/testless-runs.ts';
import { effectKindForTool } from '../../../../control-core/reports/execution-trace.ts';
import type { RecordedStep, RecordedTurn } from '../../../../control-core/reports/trace-shapes.ts';
import { claimsOnlyTests } from '../../../../control-core/truthfulness/left-deed-claims.ts';
import { quotedLinesIn, quotedRunsIn } from '../../../../control-core/truthfulness/quoted-run-claims.ts';
import { baseName, isDocumentName } from '../../../../control-core/words/names.ts';
import { holdsOrder, onlyAsks, saidBesideQuestions } from '../../../../control-core/words/only-asks.ts';
import { phrase } from '../../../../control-core/words/phrase.ts';
import type { ChatMessage } from '../../../../shared/chat-records.ts';
import type { EngineAnswer } from './answer-neighbours.ts';
import { type EarlierStep, earlierTurns, tellsOfEarlier } from './earlier-turns.ts';

const PASSED = phrase(...words.testRuns.passed);
const ASKED = phrase(words.testRuns.asked);
const PAST = phrase(words.testRuns.past);
/** "Run the tests" is not answered by an earlier run. */
const ORDERED = phrase(words.testRuns.ordered);
const NAMED = phrase(...words.testRuns.named, ...words.testRuns.beside);
/** "The log says that all tests pass" */
const RETOLD = phrase(words.testRuns.retold);
/** "What does the green tick mean?" */
const EXPLAIN = phrase(words.testRuns.explained);
const TEXTS = phrase(words.testRuns.texts);
/** "Write a short story about a programmer", "Write a mail to Ann": the agent may not speak for itself. */
export const ordersText = (asked: string): boolean => TEXTS.test(asked);
/** "Change the port. Then the tests pass." */
const LATER = phrase(words.testRuns.later);
/** "The test files are clean", "The tests pass ESLint" */
const LOOKED = phrase(words.testRuns.looked);

/** Whether it says that tests have passed, of this project and now. */
export const saysPassed = (claim: string): boolean =>
  (PASSED.test(claim) || quotedRunsIn(claim).length > 0) && !RETOLD.test(claim) && !LATER.test(claim);

/** A run that failed proves no success, and a test that was held never began. */
function mayHaveRun({ toolRef, outcome, callEffect, runClass, runRefs }: RecordedStep): boolean {
  const effect = effectKindForTool(toolRef);
  if (effect === 'UNKNOWN' || effect === 'REACHES_NETWORK') return true;
  if (effect !== 'RUNS_COMMAND' || callEffect === 'READ' || runRefs?.length === 0) return false;
  if (outcome === 'HELD_BY_DOOR') return runClass === 'BUILD';
  return outcome !== 'FAILED' || runClass === undefined;
}

/** A call of a tool server is counted, though it may be no step. */
const mayHaveTested = ({ steps, truncated, attemptBudget }: RecordedTurn): boolean =>
  truncated ||
  attemptBudget.callsMade > steps.length ||
  steps.some((step) => !step.runsNoTest && mayHaveRun(step));

/** In contrast to "The linter is clean" and "`pnpm lint` passes". */
const needsTests = (claim: string): boolean => claimsOnlyTests(claim) && !LOOKED.test(claim);

/**
 * Beside a run that was no test, other claims may be true. "`pnpm check` passes" may be so after any look at the code, for
 * there may be no more to it, but not after a formatter.
 */
function mayRestOn(steps: readonly RecordedStep[], claim: string): boolean {
  const runs = steps.filter(mayHaveRun);
  if (runs.length === 0 || needsTests(claim)) return false;
  return runs.some(({ runClass }) => runClass) || quotedLinesIn(claim).every(runsNoTest);
}

const mayProve = ({ mayHaveRun, mayHaveTested }: EarlierStep, claim: string): boolean =>
  needsTests(claim) ? mayHaveTested : mayHaveRun;

const isCode = (path: string) => !isDocumentName(baseName(path));

/** Whether the last run of the chat that can prove the claim is younger than its last change of code. */
function ranLast(steps: readonly EarlierStep[], claim: string): boolean {
  const lastRun = steps.findLastIndex((step) => mayProve(step, claim));
  // What a formatter changed behind the tests is no such change.
  const isEdit = ({ files, mayHaveRun }: EarlierStep) => !mayHaveRun && files.some(isCode);
  return lastRun >= 0 && !steps.slice(lastRun + 1).some(isEdit);
}

const isRunWanted = (asked: string): boolean => !onlyAsks(asked) && ORDERED.test(asked) && NAMED.test(asked);

/** "The tests pass, but the page is blank", in contrast to "Do the tests pass?" and "They passed yesterday. Run them again." */
const isToldByPerson = (asked: string): boolean =>
  PASSED.test(saidBesideQuestions(asked)) && !(isRunWanted(asked) && holdsOrder(asked));

/** Whether the person told it themselves, or wants to hear of tests in general. */
const isBesideTests = (asked: string): boolean =>
  RETOLD.test(asked) ||
  ordersText(asked) ||
  isToldByPerson(asked) ||
  (onlyAsks(asked) && EXPLAIN.test(asked));

/** What was done for the same order before its answer was cut off, as by a restart: the agent is told not to do it again. */
function cutOffFrom(chat: readonly ChatMessage[], asked: string): readonly ChatMessage[] {
  const lastWhole = chat.findLastIndex(({ role, cut }) => role !== 'user' && !cut);
  const from = chat.findIndex(({ role, text }, at) => at > lastWhole && role === 'user' && text === asked);
  return from < 0 ? [] : chat.slice(from);
}

const hasEdited = ({ steps }: RecordedTurn): boolean =>
  steps.some(
    ({ toolRef, outcome }) => outcome === 'SUCCEEDED' && effectKindForTool(toolRef) === 'CHANGES_FILES',
  );

export function unrunTests(answer: EngineAnswer, claims: readonly string[]): string[] {
  const { executionTrace, userText, readChangedFiles } = answer;
  if (!executionTrace || mayHaveTested(executionTrace)) return [];
  const asked = userText ?? '';
  const told = claims.filter((claim) => saysPassed(claim) && !mayRestOn(executionTrace.steps, claim));
  if (told.length === 0 || isBesideTests(asked)) return [];
  const chat = answer.readChat?.();
  if (!chat) return [];
  const stepsIn = (messages: readonly ChatMessage[]) => earlierTurns(messages).flatMap((turn) => turn.steps);
  const steps = stepsIn(chat);
  const cutOff = cutOffFrom(chat, asked);
  const ofOrder = stepsIn(cutOff);
  // What was done before the cut counts as changed now, too.
  const before = hasEdited(executionTrace) ? [] : cutOff.flatMap(({ done = [] }) => done);
  const isChanged = readChangedFiles?.().some((path) => isCode(path) && !before.includes(path));
  // "What have you done?" is answered by what was so then.
  const tellsOfThen = (claim: string) => onlyAsks(asked) && (!ASKED.test(asked) || PAST.test(claim));
  const isProven = (claim: string) => {
    if (tellsOfThen(claim)) return steps.some((step) => mayProve(step, claim));
    const mayBeEarlier = !isRunWanted(asked) || tellsOfEarlier(claim, asked);
    return !isChanged && ranLast(mayBeEarlier ? steps : ofOrder, claim);
  };
  return told.filter((claim) => !isProven(claim));
}
