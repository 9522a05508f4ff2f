// How a changed target is linked to the confirmed plan, and how whole the ledger of that plan is.
import { createActionReportCodec, type ReportOf } from './action-report-codec.ts';
import { createFactsReader, type FactsOf, isBoolean, isDigest, orNull, wholeNumber } from './facts.ts';

const KIND = 'TASK_MUTATION_REPORT';

const isPlanCount = wholeNumber(0, 65_536);
const RULES = {
  taskIdHash: orNull(isDigest),
  contractHash: orNull(isDigest),
  targetHash: orNull(isDigest),
  confirmed: isBoolean,
  requirementCount: isPlanCount,
  linkedRequirementCount: isPlanCount,
  matchingImpactCount: isPlanCount,
  declaredOwnerCount: isPlanCount,
  declaredCheckCount: isPlanCount,
  // The last four speak of the whole plan, not of this target.
  uncoveredSourceCount: isPlanCount,
  uncoveredRequirementCount: isPlanCount,
  hiddenConflictCount: isPlanCount,
  unclearRequirementCount: isPlanCount,
};
export type TaskMutationSignals = FactsOf<typeof RULES>;
/**
 * `Object.keys` is typed as plain strings, so the cast restores the field names. It stays true
 * because the signals type is derived from the same `RULES`.
 */
export const TASK_MUTATION_FIELDS = Object.freeze(Object.keys(RULES) as (keyof TaskMutationSignals)[]);

function wordsAgree(facts: TaskMutationSignals): boolean {
  // Without a confirmed plan every count must be zero. The hashes are not numbers and pass either
  // way, so an unconfirmed task may still be named.
  if (!facts.confirmed)
    return Object.values(facts).every((value) => typeof value !== 'number' || value === 0);
  const { linkedRequirementCount, uncoveredRequirementCount, unclearRequirementCount } = facts;
  // A confirmed plan needs both hashes and at least 1 requirement, hence the 1 in `Math.max`. With
  // 2 requirements, 3 unclear ones are refused, and so is 1 declared owner beside 0 matching
  // impacts. `targetHash` may be null, and the counts of conflicts, checks and uncovered sources
  // are held only by their own range, so 65_536 hidden conflicts pass beside 2 requirements.
  return (
    facts.taskIdHash !== null &&
    facts.contractHash !== null &&
    facts.requirementCount >=
      Math.max(1, linkedRequirementCount, uncoveredRequirementCount, unclearRequirementCount) &&
    facts.declaredOwnerCount <= facts.matchingImpactCount
  );
}

export const readTaskMutationSignals = createFactsReader({
  kind: KIND,
  rules: RULES,
  agree: wordsAgree,
  message: 'Task mutation facts are inconsistent.',
});

const codec = createActionReportCodec({
  kind: KIND,
  prefix: 'REPORT-TASK-MUTATION-',
  fields: Object.keys(RULES),
  readSignals: readTaskMutationSignals,
});
export type TaskMutationReport = ReportOf<typeof codec>;
export const sealTaskMutationReport = codec.seal;
export const verifyTaskMutationReportIdentity = codec.verify;
