// The input schemas as an agent sees them. They are advice: each operation checks its own input.
import {
  described,
  listShape,
  recordShape,
  type Schema,
  setShape,
  textShape,
} from '../../task-policy/plan-part.ts';
import { schema as documentLaw } from '../../task-policy/task-document-law.ts';
import { schema as impactProfile } from '../../task-policy/task-impact-profile.ts';
import { schema as lineMeasures } from '../../task-policy/task-line-measure.ts';
import { schema as debt } from '../../task-policy/task-quality-debt.ts';
import { schema as searchReceipts } from '../../task-policy/task-search-receipt.ts';
import {
  FINDING_SEVERITIES,
  LONG_TEXT,
  MAX_FINDINGS,
  MAX_REQUIREMENTS,
  MAX_SCENARIO_STEPS,
  MAX_SOURCE_TEXT,
  OPERATIONS,
  VERIFICATION_RUNS,
} from '../contract/task-contract.ts';
import { CLAIMS } from '../proof/task-result.ts';

/**
 * Builds plain JSON schema objects from small shared pieces and ends in one table that gives each
 * tool name the shape of its arguments. The pieces come first because later constants use them as
 * soon as the module loads: strings and lists go into the requirement, scope, impact and verifier
 * records, those go into the plan, and the plan into the propose tool. The objects are shared, not
 * copied for each use, so a change to one piece reaches every tool built on it.
 */
const text = textShape(4096);
const long = textShape(LONG_TEXT);
/**
 * The propose tool spreads this object and replaces its type to let null through, so it has to
 * stay a plain object with its type at the top level.
 */
const id = textShape(128);
/**
 * With no arguments an empty list passes; texts(1) demands at least one entry.
 */
const texts = (least = 0, most = 256) => setShape(text, least, most);
const word = (words: readonly string[]): Schema => ({ type: 'string', enum: words });
const flag = { type: 'boolean' };
/**
 * In JSON Schema a minimum binds numbers only: null passes, 1 passes, 0 is refused.
 */
const countOrNull = { type: ['integer', 'null'], minimum: 1 };
/**
 * It sets no minimum length, so an empty string passes as file content or as the text of an edit.
 */
const content = { type: 'string', maxLength: MAX_SOURCE_TEXT };
/**
 * One lower-case letter and up to 63 more characters, so 64 at most. Dots, slashes and capitals
 * don't match.
 */
const libraryName = { type: 'string', pattern: '^[a-z][a-z0-9-]{0,63}$' };

const requirement = recordShape(
  { id, text: long, sourceRefs: texts(1), acceptance: long, checkRefs: texts(), needsAcceptance: flag },
  {
    independentReview: flag,
    livePath: recordShape({ steps: listShape(text, 1, MAX_SCENARIO_STEPS), expected: long }),
    note: long,
  },
);
/**
 * The plan takes this constant by shorthand, so its name is also the field name that the agent
 * sends.
 */
const scope = recordShape(
  {
    operations: setShape(word(OPERATIONS), 0, 256),
    targets: texts(),
    exclusions: texts(),
    maxToolCalls: countOrNull,
  },
  {
    verificationRuns: setShape(word(VERIFICATION_RUNS), 0, 3),
    maxVerificationRuns: countOrNull,
    paidAllowed: flag,
  },
);
const impactEntry = recordShape(
  { target: text, owner: text, requirementIds: texts(1), relatedTargets: texts(), checks: texts() },
  { decisionLimit: recordShape({ grows: text, limit: text, noRewrite: text }) },
);
/**
 * The single-word enum on kind lets at most one branch match. The empty schema for expectedValue
 * accepts any JSON value, null and false included.
 */
const verifier = {
  anyOf: [
    recordShape({ checkRef: text, kind: word(['FILE_TEXT_EQUALS_V1']), target: text, expectedText: content }),
    recordShape({ checkRef: text, kind: word(['FILE_JSON_EQUALS_V1']), target: text, expectedValue: {} }),
  ],
};
/**
 * The imported schemas are spread by shorthand too: their import aliases become field names of the
 * plan.
 */
const plan = recordShape(
  {
    objective: long,
    requirements: listShape(requirement, 1, MAX_REQUIREMENTS),
    scope,
    impact: listShape(impactEntry, 0, 256),
  },
  {
    ...{ impactProfile, documentLaw, debt, searchReceipts, lineMeasures },
    removedRequirements: listShape(recordShape({ id, note: long }), 0, 256),
    expansion: recordShape({ what: long, why: long, cost: long }),
    verifiers: listShape(verifier, 0, 256),
  },
);

/**
 * Kept as a bare record of fields, not a finished shape, so that the command tool can spread it
 * beside cwd and tryOut.
 */
const order = {
  ordered: described(
    long,
    "Where the user's message asks something: the sentence in it that wants this change all the same, whole and exactly as it stands there. A question that only wants an answer is no order.",
  ),
};

/** In the order in which the tools are offered. */
export const INPUT_SCHEMAS = {
  varnolt_task_read: recordShape({}),
  varnolt_task_status: recordShape({}),
  varnolt_task_question: recordShape({
    id,
    question: text,
    recommendation: text,
    options: listShape(recordShape({ label: textShape(200), description: textShape(200) }), 0, 3),
  }),
  varnolt_task_result: recordShape({ claim: word(CLAIMS), requirementIds: texts() }),
  varnolt_task_verify: recordShape({ checkRef: text }),
  varnolt_task_review: recordShape({
    findings: listShape(recordShape({ severity: word(FINDING_SEVERITIES), text }), 0, MAX_FINDINGS),
  }),
  varnolt_task_accept: recordShape({ resultText: long }, { requirementIds: texts(0, 64) }),
  varnolt_task_block: recordShape({ requirementId: id, reason: long }),
  varnolt_task_propose: recordShape({
    taskId: { ...id, type: ['string', 'null'] },
    expectedRevision: countOrNull,
    plan,
  }),
  varnolt_file_edit: recordShape({ path: text, old_text: content, new_text: content }, order),
  varnolt_file_create: recordShape({ path: text, content }, order),
  varnolt_file_move: recordShape({ path: text, to: text }, order),
  varnolt_file_mkdir: recordShape({ path: text }, order),
  varnolt_file_recover: recordShape({ path: text }, order),
  varnolt_specialist_map: recordShape({}, { specialist: libraryName }),
  varnolt_specialist_read: recordShape(
    { specialist: libraryName, skill: libraryName },
    { section: id, file: word(['method', 'sources']) },
  ),
  varnolt_command: recordShape(
    { executable: text, argv: listShape({ type: 'string', maxLength: LONG_TEXT }, 0, 128) },
    { cwd: text, tryOut: flag, ...order },
  ),
};
