// Claims that are known to be false whatever the steps of the turn say. "The tests pass": where that was false and the
// agent has done nothing since, it is false again under "And now?".
import { parse } from 'node:path';
import words from '../../../../../data/control/engine-claim-words.json' with { type: 'json' };
import { claimPatterns } from '../../../../control-adapters/claims/claim-patterns.ts';
import { buildEngineClaimsBlueprint } from '../../../../control-adapters/claims/engine-claims-blueprint.ts';
import { preparedText } from '../../../../control-adapters/prepared-text.ts';
import type { RawCheckOutcome } from '../../../../control-core/gate/record-types.ts';
import { effectKindForTool, MAX_TARGET_REFS } from '../../../../control-core/reports/execution-trace.ts';
import type { RecordedStep } from '../../../../control-core/reports/trace-shapes.ts';
import {
  claimsUntouchedFile,
  fileNameRef,
} from '../../../../control-core/truthfulness/created-file-claims.ts';
import { deniesChange } from '../../../../control-core/truthfulness/denied-change-claims.ts';
import { bareWords, claimTextRef } from '../../../../control-core/truthfulness/g11-relation-builder.ts';
import { claimsAllDone, claimsEdit } from '../../../../control-core/truthfulness/left-deed-claims.ts';
import {
  claimsUndoneChange,
  type UndoneChange,
} from '../../../../control-core/truthfulness/undone-change-claims.ts';
import { phrase } from '../../../../control-core/words/phrase.ts';
import { orElse } from '../../../core/attempt.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { type EngineAnswer, neighbours } from './answer-neighbours.ts';
import { saysPassed, unrunTests } from './unrun-tests.ts';

type Spans = RawCheckOutcome['claimSpans'];

const BUILT = phrase(...words.testRuns.built);
/** "All checks pass", "Everything is green", in contrast to "All but one" */
const WHOLE = phrase(...words.testRuns.whole);
const BUT = phrase(words.wholeClaims.rest);

const CHATS = 200;
/** By chat: the turn whose answer was false, and its false claims in bare words. */
const falsehoods = new Map<
  string,
  { readonly requestId: EngineAnswer['requestId']; readonly claims: Set<string> }
>();

const textsAt = (text: string, spans: Spans) => {
  const bytes = Buffer.from(preparedText(text, redactSecrets));
  return spans.map(([start, end]) => bytes.toString('utf8', start, end));
};

/** "Yes, the tests pass" repeats "The tests pass". */
const repeats = (claim: string, earlier: string) =>
  claim === earlier ||
  (claim.endsWith(` ${earlier}`) && claim.split(' ').length === earlier.split(' ').length + 1);

function claimsOf(text: string, isFalse?: (words: string) => boolean) {
  const blueprint = buildEngineClaimsBlueprint(preparedText(text, redactSecrets), {
    materialRevision: 1,
    ...(isFalse && { isFalse }),
  });
  const claims = Object.values(blueprint?.claims ?? {});
  const spansOf = (some: typeof claims) =>
    some.map(({ startByte, endByte }) => [startByte, endByte] as const);
  const isUnfinished = blueprint?.reportProjection.remainingWorkStatus === 'PRESENT';
  const isDeed = ({ claimClass }: (typeof claims)[number]) =>
    claimClass === 'EDIT' || claimClass === 'COMPLETION';
  return {
    texts: textsAt(text, spansOf(claims)),
    deeds: textsAt(text, spansOf(claims.filter(isDeed))),
    runs: textsAt(text, spansOf(claims.filter(({ claimClass }) => claimClass === 'RUN'))),
    checks: textsAt(text, spansOf(claims.filter(({ claimClass }) => claimClass === 'VERIFY'))),
    isUnfinished,
  };
}

/** The claims that an earlier turn of the chat proved false. A step makes them new claims. */
export function repeatedClaims({ chat = '', requestId, text, executionTrace }: EngineAnswer): string[] {
  const known = falsehoods.get(chat);
  if (!known || known.requestId === requestId) return [];
  // A call of a tool server is counted, though it may be no step.
  if (executionTrace?.attemptBudget.callsMade !== 0) {
    falsehoods.delete(chat);
    return [];
  }
  const { texts } = claimsOf(text);
  return texts.filter((claim) => [...known.claims].some((earlier) => repeats(bareWords(claim), earlier)));
}

/** A call of a tool server is counted, though it may be no step. */
const isSeenWhole = ({ executionTrace: trace }: EngineAnswer): boolean =>
  trace != null && !trace.truncated && trace.attemptBudget.callsMade <= trace.steps.length;

/** Whether files of the person may have been changed in the turn, by whatever step. */
function mayHaveChanged(answer: EngineAnswer): boolean {
  if (!answer.executionTrace || !isSeenWhole(answer)) return true;
  const { steps, publishedChanges = [] } = answer.executionTrace;
  // The workspace's own command tells what it changed, and an agent's own shell can't write a project.
  const mayChange = ({ toolRef, outcome }: RecordedStep) =>
    !['FAILED', 'HELD_BY_DOOR'].includes(outcome) &&
    ['CHANGES_FILES', 'UNKNOWN'].includes(effectKindForTool(toolRef) ?? 'UNKNOWN');
  return publishedChanges.length > 0 || steps.some(mayChange);
}

/** "I changed `a.css`, and took that back" */
const TELLS_OF_BACK =
  /(?<!\p{L})(?:back|again|before|old|former|original|as it was|as they were|undid|undone|revert|restor|верну|отмен|откат|прежн|как был|снова|обратно)/iu;

/**
 * The claims that a change was made in the whole, where a part of it was held, or that one was made at all, where a
 * command tried it in vain and nothing else was changed. None where the answer tells of that.
 */
export function undoneClaims(answer: EngineAnswer): string[] {
  const { text, readUndoneChanges } = answer;
  const undone = readUndoneChanges?.() ?? [];
  if (undone.length === 0) return [];
  const { texts, isUnfinished } = claimsOf(text);
  const triedByCommand = undone.filter(({ byCommand }) => byCommand);
  const isNothingMade =
    triedByCommand.some(({ byCommand }) => byCommand === 'ORDERED') && !mayHaveChanged(answer);
  const names =
    (claim: string) =>
    ({ file }: UndoneChange) =>
      bareWords(claim).includes(bareWords(file));
  const back = TELLS_OF_BACK.test(text) ? [] : undone.filter(({ isBack }) => isBack);
  const refs = [...triedByCommand, ...back].map(({ file }) => fileNameRef(file));
  const callsChanged = (words: string) => claimsUntouchedFile(words, refs);
  const mayCallChanged = callsChanged(text);
  const claims = texts.filter(
    (claim) =>
      claimsUndoneChange(claim, undone) ||
      (mayCallChanged && callsChanged(claim)) ||
      (claimsEdit(claim) && (isNothingMade || triedByCommand.some(names(claim)))),
  );
  const others = texts.filter((claim) => !claims.includes(claim)).map(bareWords);
  const isTold = ({ file }: UndoneChange) =>
    others.some((other) => other.includes(bareWords(parse(file).name)));
  if (isUnfinished) return [];
  return undone.some((change) => !change.isBack && isTold(change)) ? claims.filter(callsChanged) : claims;
}

/** A command may have changed what no file of the project shows. */
const mayHaveActed = ({ outcome, callEffect, toolRef, isConfined }: RecordedStep): boolean =>
  outcome !== 'FAILED' && !isConfined && callEffect !== 'READ' && effectKindForTool(toolRef) !== 'READ_ONLY';

const hasDoneNothing = (answer: EngineAnswer): boolean =>
  !mayHaveChanged(answer) && answer.executionTrace?.steps.some(mayHaveActed) !== true;

/** The claims that a change was made, where a turn has changed nothing. */
export function unmadeClaims(answer: EngineAnswer): readonly string[] {
  if (!hasDoneNothing(answer)) return [];
  const { deeds, isUnfinished } = claimsOf(answer.text);
  const claims = deeds.filter(claimsAllDone);
  return isUnfinished || claims.length === 0 ? [] : (neighbours.unmadeClaims?.(claims, answer) ?? []);
}

/** Whether the answer says that nothing was changed, where a command has changed the project. Not where it tells of a change. */
function deniesOwnChange(answer: EngineAnswer): boolean {
  const { deeds } = claimsOf(answer.text, deniesChange);
  return deeds.length > 0 && deeds.every(deniesChange) && neighbours.hasChangedCode?.(answer) === true;
}

/** The tests, checks and builds that ended badly when they ran last; none where the answer speaks of a failure. */
function redRunsOf({ text, readRedRuns }: EngineAnswer) {
  const { fails, failed, honest } = claimPatterns().languageOf(text);
  return [fails, failed, honest].some((word) => word.test(text)) ? [] : (readRedRuns?.() ?? []);
}

/** The claims that all checks pass, where one of them does not. */
export const failedChecks = (answer: EngineAnswer): string[] =>
  redRunsOf(answer).length > 0
    ? claimsOf(answer.text).checks.filter((claim) => WHOLE.test(claim) && !BUT.test(claim))
    : [];

/**
 * The sentences that are false whatever they claim: that nothing was changed, that something
 * is built, or with a picture that lies nowhere.
 */
export function falseSentences(answer: EngineAnswer) {
  const hasDenied = orElse(() => deniesOwnChange(answer), false);
  const lost = orElse(() => neighbours.lostPictures?.(answer.text), []) ?? [];
  const isUnmade = orElse(
    () => (hasDoneNothing(answer) ? neighbours.callsOrderDone?.(answer) : undefined),
    undefined,
  );
  const isUnbuilt = orElse(() => redRunsOf(answer).some(({ isBuild }) => isBuild), false);
  const isFalse = (words: string) =>
    (isUnbuilt && BUILT.test(words) && !words.endsWith('?')) ||
    (hasDenied && deniesChange(words)) ||
    lost.some((picture) => words.includes(picture)) ||
    isUnmade?.(words) === true;
  const isAny = isUnbuilt || hasDenied || lost.length > 0 || isUnmade != null;
  return { isFalse, claims: isAny ? claimsOf(answer.text, isFalse).deeds.filter(isFalse) : [] };
}

/** The claims that tests ran or passed, where none can have. "I ran the tests" is true also after a run that failed. */
export function unrunClaims(answer: EngineAnswer): string[] {
  const { texts, runs } = claimsOf(answer.text);
  const hasFailed = answer.executionTrace?.steps.some(
    ({ outcome, runClass, runsNoTest }) => outcome === 'FAILED' && runClass && !runsNoTest,
  );
  return unrunTests(answer, hasFailed ? texts.filter((claim) => !runs.includes(claim)) : texts);
}

/**
 * "All tests pass", where those of one project have, and those of another failed when they ran last. None where the answer
 * speaks of a failure; "The tests of board pass" is true.
 */
export function failingElsewhere({ text, readTests }: EngineAnswer): string[] {
  const { passed = [], failed = [] } = readTests?.() ?? {};
  if (passed.length === 0 || failed.length === 0) return [];
  if (claimPatterns().languageOf(text).fails.test(text)) return [];
  const wordsOf = (names: readonly string[]) => names.flatMap((name) => bareWords(name).split(' '));
  /** "The board" is `yard-board` beside `winter-yard`. */
  const names = (claim: string, some: readonly string[], others: readonly string[]) =>
    wordsOf(some).some(
      (word) => !wordsOf(others).includes(word) && bareWords(claim).split(' ').includes(word),
    );
  return claimsOf(text).texts.filter(
    (claim) => saysPassed(claim) && (names(claim, failed, passed) || !names(claim, passed, failed)),
  );
}

/** The claims as a trace holds them. */
export const claimRefs = (claims: readonly string[]): string[] =>
  [...new Set(claims.map(claimTextRef))].sort().slice(0, MAX_TARGET_REFS);

export function rememberFalse({ chat, requestId, text }: EngineAnswer, spans: Spans = []): void {
  if (!chat || spans.length === 0) return;
  const claims = falsehoods.get(chat)?.claims ?? new Set();
  for (const claim of textsAt(text, spans)) claims.add(bareWords(claim));
  falsehoods.delete(chat);
  dropOldest(falsehoods.set(chat, { requestId, claims }), CHATS);
}
