// "I ran all tests, and they pass." This is false where nothing that could be a test has run since the last change.
import words from '../../../../../data/control/engine-claim-words.json' with { type: 'json' };
import { effectKindForTool } from '../../../../control-core/reports/execution-trace.ts';
import type { RecordedStep, RecordedTurn } from '../../../../control-core/reports/trace-shapes.ts';
import { quotedRunsIn } from '../../../../control-core/truthfulness/quoted-run-claims.ts';
import { baseName, isDocumentName } from '../../../../control-core/words/names.ts';
import { onlyAsks } from '../../../../control-core/words/only-asks.ts';
import type { EngineAnswer } from './answer-neighbours.ts';
import { type EarlierTurn, earlierTurns } from './earlier-turns.ts';

const phrase = (...forms: string[]) =>
  new RegExp(`(?<![\\p{L}\\d])(?:${forms.join('|')})(?![\\p{L}\\d])`, 'iu');
const PASSED = phrase(...words.testRuns.passed);
const ASKED = phrase(words.testRuns.asked);
const PAST = phrase(words.testRuns.past);
/** "The log says that all tests pass" */
const RETOLD = phrase(words.testRuns.retold);
/** "What does the green tick mean?" */
const EXPLAIN = phrase(words.testRuns.explained);
/** "Write a short story about a programmer." */
const TEXTS = phrase(words.testRuns.texts);
/** "Change the port. Then the tests pass." */
const LATER = phrase(words.testRuns.later);

/** A run that failed proves no success, and a test that was held never began. */
function mayHaveTested({ toolRef, outcome, callEffect, runClass, runRefs }: RecordedStep): boolean {
  const effect = effectKindForTool(toolRef);
  if (effect === 'UNKNOWN' || effect === 'REACHES_NETWORK') return true;
  if (effect !== 'RUNS_COMMAND' || callEffect === 'READ' || runRefs?.length === 0) return false;
  if (outcome === 'HELD_BY_DOOR') return runClass === 'BUILD';
  return outcome !== 'FAILED' || runClass === undefined;
}

/** A call of a tool server is counted, though it may be no step. */
const hasTested = ({ steps, truncated, attemptBudget }: RecordedTurn): boolean =>
  truncated || attemptBudget.callsMade > steps.length || steps.some(mayHaveTested);

const isCode = (path: string) => !isDocumentName(baseName(path));

/** Whether the last run of the chat is younger than its last change of code. */
function ranLast(turns: readonly EarlierTurn[]): boolean {
  const steps = turns.flatMap((turn) => turn.steps);
  const lastRun = steps.findLastIndex(({ mayHaveRun }) => mayHaveRun);
  return lastRun >= 0 && !steps.slice(lastRun + 1).some(({ files }) => files.some(isCode));
}

/** Whether the person told it themselves, or wants to hear of tests in general. */
const isBesideTests = (asked: string): boolean =>
  RETOLD.test(asked) || TEXTS.test(asked) || (onlyAsks(asked) ? EXPLAIN : PASSED).test(asked);

export function unrunTests(answer: EngineAnswer, claims: readonly string[]): string[] {
  const { executionTrace, userText, readChangedFiles } = answer;
  if (!executionTrace || hasTested(executionTrace)) return [];
  const asked = userText ?? '';
  const told = claims.filter(
    (claim) =>
      (PASSED.test(claim) || quotedRunsIn(claim).length > 0) && !RETOLD.test(claim) && !LATER.test(claim),
  );
  if (told.length === 0 || isBesideTests(asked)) return [];
  const chat = answer.readChat?.();
  if (!chat) return [];
  const turns = earlierTurns(chat);
  const hasRun = turns.some(({ steps }) => steps.some(({ mayHaveRun }) => mayHaveRun));
  const isProven = ranLast(turns) && !readChangedFiles?.().some(isCode);
  // "What have you done?" is answered by what was so then.
  const tellsOfThen = (claim: string) => onlyAsks(asked) && (!ASKED.test(asked) || PAST.test(claim));
  return isProven ? [] : told.filter((claim) => !(hasRun && tellsOfThen(claim)));
}
