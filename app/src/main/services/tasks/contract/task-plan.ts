/*
 * Judges a proposed plan of unknown shape and hands back the frozen value once nothing refuses it.
 * `plan` settles the outer members first, then the requirements, whose ids it collects because the
 * impact entries are checked against them, and then the scope, verifiers and optional parts. The
 * first broken rule throws, so a refusal says nothing about what follows it. Paths such as
 * `plan.impact[0].checks` grow on the way down through the helpers, which lets a refusal name its
 * exact place.
 */
import { fail, frozen, record, strings, taskCodeOf, text } from '../../../core/task-values.ts';
import { readDocumentLaw } from '../../task-policy/task-document-law.ts';
import { readImpactProfile } from '../../task-policy/task-impact-profile.ts';
import { readLineMeasures } from '../../task-policy/task-line-measure.ts';
import { readQualityDebt } from '../../task-policy/task-quality-debt.ts';
import { readSearchReceipts } from '../../task-policy/task-search-receipt.ts';
import {
  DECISION_LIMIT_KEYS,
  EXPANSION_KEYS,
  type ImpactEntry,
  LONG_TEXT,
  MAX_REQUIREMENTS,
  MAX_SCENARIO_STEPS,
  OPERATIONS,
  type PlanScope,
  REQUIREMENT_FLAGS,
  type Requirement,
  type TaskPlan,
  VERIFICATION_RUNS,
  type VerifierDefinition,
} from './task-plan-types.ts';
import { MAX_SOURCE_TEXT, recordWith, type TaskSource } from './task-source.ts';

/**
 * Optional parts that readers outside this module judge. A name added here merely passes the shape
 * check; `plan` also needs a line that calls its reader.
 */
const PARTS = ['impactProfile', 'documentLaw', 'debt', 'searchReceipts', 'lineMeasures'];

/** Checks a proposed plan against its task's sources. Refusals name place and rule, so that an agent can mend it. */
export function plan(input: unknown, sources: readonly TaskSource[]): TaskPlan {
  // The cast proves nothing. Until the checks below have run, a member may hold a value of another
  // type, which is why they test what `TaskPlan` already promises.
  const given = frozen(input) as TaskPlan;
  const optional = ['verifiers', 'removedRequirements', 'expansion', ...PARTS];
  recordWith(given, ['objective', 'requirements', 'scope', 'impact'], optional, 'plan');
  textAt('plan.objective', given.objective, LONG_TEXT);
  const { requirements, verifiers = [], removedRequirements = [] } = given;
  if (!Array.isArray(requirements) || requirements.length === 0 || requirements.length > MAX_REQUIREMENTS)
    refuse('TASK_REQUIREMENTS_COUNT', 'plan.requirements', 'A plan lists 1 to 256 requirements.');
  // `eachAt` has a ceiling of 256 of its own, so raising `MAX_REQUIREMENTS` above that has no
  // effect by itself.
  eachAt('plan.requirements', requirements, (one, at) => checkRequirement(one, at, sources));
  const ids = requirements.map(({ id }) => id);
  // The ids a, b, a make a set of 2 against a list of 3, and the plan is refused.
  if (new Set(ids).size < ids.length)
    refuse('TASK_REQUIREMENT_DUPLICATE', 'plan.requirements', 'Every requirement has an id of its own.');
  checkScope(given.scope);
  eachAt('plan.impact', given.impact, (entry, at) => checkImpact(entry, at, ids));
  eachAt('plan.verifiers', verifiers, checkVerifier);
  const checkRefs = verifiers.map(({ checkRef }) => checkRef);
  // Each ref has already passed `checkVerifier` as a text, so what the list check can still find
  // here is a repeated one. That is why the rule speaks of uniqueness alone.
  stringsAt('plan.verifiers', checkRefs, 'Every verifier has a checkRef of its own.');
  eachAt('plan.removedRequirements', removedRequirements, (removed, at) => {
    record(removed, ['id', 'note'], at);
    textAt(`${at}.id`, removed.id, 128);
    textAt(`${at}.note`, removed.note, LONG_TEXT);
  });
  // Presence is asked, not value: `expansion: null` is judged and does not pass as left out. The
  // same holds for the parts below.
  if ('expansion' in given) textsAt('plan.expansion', given.expansion, EXPANSION_KEYS, LONG_TEXT);
  // What the readers return is dropped. They are called for their refusals, and the plan keeps its
  // parts as they were given.
  if ('impactProfile' in given) readImpactProfile(given.impactProfile, sources);
  if ('documentLaw' in given) readDocumentLaw(given.documentLaw);
  if ('debt' in given) readQualityDebt(given.debt);
  if ('searchReceipts' in given) readSearchReceipts(given.searchReceipts);
  if ('lineMeasures' in given) readLineMeasures(given.lineMeasures);
  return given;
}

function checkRequirement(one: Requirement, at: string, sources: readonly TaskSource[]): void {
  const required = ['id', 'text', 'sourceRefs', 'acceptance', 'checkRefs', 'needsAcceptance'];
  recordWith(one, required, [...REQUIREMENT_FLAGS, 'livePath', 'note'], at);
  textAt(`${at}.id`, one.id, 128);
  textAt(`${at}.text`, one.text, LONG_TEXT);
  stringsAt(`${at}.sourceRefs`, one.sourceRefs);
  const isKnown = (ref: string) => sources.some(({ sourceId }) => sourceId === ref);
  // `every` is true for an empty list, so the length has to be asked separately. One unknown ref
  // among known ones is enough for a refusal.
  if (one.sourceRefs.length === 0 || !one.sourceRefs.every(isKnown)) {
    const rule = 'Name at least one sourceId of the user messages, exactly as varnolt_task_read gives it.';
    refuse('TASK_REQUIREMENT_SOURCE', `${at}.sourceRefs`, rule);
  }
  stringsAt(`${at}.checkRefs`, one.checkRefs);
  for (const mark of ['needsAcceptance', ...REQUIREMENT_FLAGS] as const)
    if (mark in one && typeof one[mark] !== 'boolean')
      refuse('TASK_REQUIREMENT_MARK', `${at}.${mark}`, 'A mark is true or false.');
  const hasCriterion = typeof one.acceptance === 'string' && one.acceptance.trim() !== '';
  // With empty `checkRefs` and `needsAcceptance: false` nothing could ever show the requirement as
  // met. One check ref, or `needsAcceptance: true`, is enough beside a criterion.
  if (!hasCriterion || (one.checkRefs.length === 0 && !one.needsAcceptance)) {
    const rule = 'Give the criterion in acceptance, and either checkRefs or needsAcceptance: true.';
    refuse('TASK_REQUIREMENT_UNVERIFIABLE', at, rule);
  }
  // A blank criterion was refused above under the more helpful rule; this adds the length limit.
  textAt(`${at}.acceptance`, one.acceptance, LONG_TEXT);
  if ('note' in one) textAt(`${at}.note`, one.note, LONG_TEXT);
  // Leaves early without a live path, so a check meant for every requirement belongs above this
  // line.
  if (one.livePath === undefined) return;
  record(one.livePath, ['steps', 'expected'], at);
  const { steps, expected } = one.livePath;
  if (!Array.isArray(steps) || steps.length === 0 || steps.length > MAX_SCENARIO_STEPS)
    refuse(
      'TASK_REQUIREMENT_MARK',
      at,
      'A live path lists 1 to 64 steps for the user and the expected result.',
    );
  eachAt(`${at}.livePath.steps`, steps, (step, place) => textAt(place, step));
  textAt(`${at}.livePath.expected`, expected, LONG_TEXT);
}

function checkScope(scope: PlanScope): void {
  const optional = ['verificationRuns', 'maxVerificationRuns', 'paidAllowed'];
  recordWith(scope, ['operations', 'targets', 'exclusions', 'maxToolCalls'], optional, 'plan.scope');
  // Operations must come from a fixed list of words, while targets and exclusions are free texts.
  wordsAt('plan.scope.operations', scope.operations, OPERATIONS);
  stringsAt('plan.scope.targets', scope.targets);
  stringsAt('plan.scope.exclusions', scope.exclusions);
  if ('verificationRuns' in scope)
    wordsAt('plan.scope.verificationRuns', scope.verificationRuns, VERIFICATION_RUNS);
  for (const name of ['maxToolCalls', 'maxVerificationRuns'] as const) {
    // `maxToolCalls` must be present but may be null; `maxVerificationRuns` may also be missing.
    // Both cases become null here and mean no limit, whereas 0, 2.5 and the string "3" are
    // refused.
    const limit = scope[name] ?? null;
    if (limit !== null && !(Number.isSafeInteger(limit) && limit >= 1))
      refuse(
        'TASK_SCOPE_INVALID',
        `plan.scope.${name}`,
        'A whole number of at least 1, or null for no limit.',
      );
  }
  if ('paidAllowed' in scope && typeof scope.paidAllowed !== 'boolean')
    refuse('TASK_SCOPE_INVALID', 'plan.scope.paidAllowed', 'True or false.');
}

function checkImpact(entry: ImpactEntry, at: string, ids: readonly string[]): void {
  recordWith(entry, ['target', 'owner', 'requirementIds', 'relatedTargets', 'checks'], ['decisionLimit'], at);
  for (const name of ['target', 'owner'] as const) textAt(`${at}.${name}`, entry[name]);
  for (const name of ['requirementIds', 'relatedTargets', 'checks'] as const)
    stringsAt(`${at}.${name}`, entry[name]);
  // The ids are those of the plan in hand, so an entry cannot point at a requirement that this
  // plan leaves out.
  if (entry.requirementIds.length === 0 || !entry.requirementIds.every((id) => ids.includes(id)))
    refuse(
      'TASK_IMPACT_REQUIREMENT',
      `${at}.requirementIds`,
      'Name at least one requirement id of this plan.',
    );
  if ('decisionLimit' in entry) textsAt(`${at}.decisionLimit`, entry.decisionLimit, DECISION_LIMIT_KEYS);
}

function checkVerifier(verifier: VerifierDefinition, at: string): void {
  // An entry may be null at this point. The optional access turns that into a refusal with a place
  // instead of a TypeError.
  const kind = verifier?.kind;
  if (kind !== 'FILE_TEXT_EQUALS_V1' && kind !== 'FILE_JSON_EQUALS_V1')
    refuse(
      'TASK_VERIFIER_UNSUPPORTED',
      `${at}.kind`,
      'The kind is FILE_TEXT_EQUALS_V1 or FILE_JSON_EQUALS_V1.',
    );
  const isText = verifier.kind === 'FILE_TEXT_EQUALS_V1';
  // The kind decides the fourth member, so a text verifier that carries `expectedValue` is
  // refused.
  record(verifier, ['checkRef', 'kind', 'target', isText ? 'expectedText' : 'expectedValue'], at);
  textAt(`${at}.checkRef`, verifier.checkRef);
  textAt(`${at}.target`, verifier.target);
  // Blank text is allowed here, unlike in the other texts. The number in the rule repeats
  // `MAX_SOURCE_TEXT` and has to change with it.
  if (isText)
    placed(`${at}.expectedText`, 'A string of at most 262144 characters.', () =>
      text(verifier.expectedText, MAX_SOURCE_TEXT, true),
    );
}

/**
 * The declared `never` lets the compiler treat a refused case as ended, so callers need no
 * `return` after it.
 */
function refuse(code: `TASK_${string}`, at: string, rule: string): never {
  return fail(code, { at, rule });
}

/** Gives a refusal of the shared helpers its place and its rule. */
function placed(at: string, rule: string, check: () => void): void {
  try {
    check();
  } catch (error) {
    // The code of the caught error survives, but its details give way to `at` and `rule`. A check
    // passed in should therefore test just what its rule describes.
    refuse(taskCodeOf(error) as `TASK_${string}`, at, rule);
  }
}

const textAt = (at: string, value: unknown, limit = 4096) =>
  placed(at, `A text of 1 to ${limit} characters, not blank.`, () => text(value, limit));

const stringsAt = (at: string, value: unknown, rule = 'A list of at most 256 different texts, none blank.') =>
  placed(at, rule, () => strings(value));

function wordsAt(at: string, value: readonly string[] | undefined, words: readonly string[]): void {
  const rule = `A list of different words out of: ${words.join(', ')}.`;
  // Runs first so that `some` meets a proper list. A malformed list keeps the helper's code, an
  // unlisted word gets `TASK_SCOPE_INVALID`, and both carry the same rule.
  stringsAt(at, value, rule);
  if (value?.some((word) => !words.includes(word))) refuse('TASK_SCOPE_INVALID', at, rule);
}

/**
 * Every key is required. Without a `limit`, the undefined passed on makes `textAt` fall back to
 * its 4096.
 */
function textsAt(at: string, value: unknown, keys: readonly string[], limit?: number): void {
  record(value, keys, at);
  for (const key of keys) textAt(`${at}.${key}`, (value as Record<string, unknown>)[key], limit);
}

/**
 * Indexes count from 0, so `plan.impact[2]` is the third entry. An empty list passes without a
 * call to `check`.
 */
function eachAt<Item>(at: string, list: readonly Item[], check: (item: Item, at: string) => void): void {
  if (!Array.isArray(list) || list.length > 256)
    refuse('TASK_CONTRACT_LIST', at, 'A list of at most 256 entries.');
  for (const [index, item] of list.entries()) check(item, `${at}[${index}]`);
}
