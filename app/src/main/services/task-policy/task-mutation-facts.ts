// What the confirmed plan says about one proposed change: counts, digests and closed words. It grants nothing.
import { resolveSafe } from '../../core/safe/index.ts';
import { frozen, hash, sameSource } from '../../core/task-values.ts';
import type { TaskAggregate, TaskPlan, TaskSource } from '../tasks/contract/task-contract.ts';
import { type AreaPlan, areaPlanOf } from './area-plan.ts';
import { liesAt, scopeStateOf, targetKey } from './plan-scope.ts';
import { type DocumentLawFacts, documentLawFacts } from './task-document-law.ts';
import { type DebtState, debtState } from './task-quality-debt.ts';
import { type ReceiptWord, searchReceiptFor } from './task-search-receipt.ts';

export { scopeStateOf, targetKey };

const ASSIGNMENT_MAX = 8000;

/**
 * The starting value for every count. Zeros beside confirmed: false mean that nothing was counted,
 * not that the plan has no gaps, so confirmed has to be read first.
 */
const NO_COUNTS = {
  requirementCount: 0,
  linkedRequirementCount: 0,
  matchingImpactCount: 0,
  declaredOwnerCount: 0,
  declaredCheckCount: 0,
  uncoveredSourceCount: 0,
  uncoveredRequirementCount: 0,
  hiddenConflictCount: 0,
  unclearRequirementCount: 0,
};

/** The messages that no requirement serves. A note is the engine's own addition and demands nothing. */
export function unservedSources({ requirements }: TaskPlan, sources: readonly TaskSource[]): TaskSource[] {
  // One citation by any requirement is enough. With messages s1, s2 and a note s3, and
  // requirements that cite only s1, the result is s2 alone.
  const cited = new Set(requirements.flatMap(({ sourceRefs }) => sourceRefs));
  return sources.filter(({ relation, sourceId }) => relation !== 'NOTE' && !cited.has(sourceId));
}

export interface TaskMutationFacts extends Readonly<typeof NO_COUNTS> {
  readonly taskIdHash: string | null;
  readonly contractHash: string | null;
  readonly targetHash: string | null;
  /**
   * True only after every check in taskMutationFacts has passed; the counts and plan words below
   * carry meaning only then.
   */
  readonly confirmed: boolean;
  readonly documentLaw: DocumentLawFacts | null;
  readonly debtState: DebtState;
  readonly searchReceipt: ReceiptWord | null;
  /** COMPLETE: the turn holds exactly the confirmed plan. */
  readonly recoveryState: 'NOT_APPLICABLE' | 'COMPLETE' | 'INCOMPLETE';
  readonly areaPlan: AreaPlan | null;
  /** The confirmed objective and requirements, for the local judge of meaning. It enters no record. */
  readonly assignment: string | null;
}

type Task = Pick<TaskAggregate, 'taskId' | 'phase' | 'proposal' | 'confirmation' | 'sources'>;
type Locate = (name: string) => string | null;

/**
 * `packetHash` names the plan that this turn last received whole; `partialRefs` are the attachments that
 * reached the agent only in part.
 */
export function taskMutationFacts(
  task: Task | null | undefined,
  source: Parameters<typeof sameSource>[0],
  sourceConfirmed: boolean,
  projectRoot: string,
  target: string,
  packetHash: string | null = null,
  partialRefs: readonly string[] = [],
  isOneOfMany = false,
): TaskMutationFacts {
  // The cache lives for this one call, so a change on disk between two proposals is seen by the
  // next one.
  const locate = locator(projectRoot);
  const key = locate(target);
  // The answer for each early return. It still carries the hashes of task, proposal and target, so
  // an unconfirmed change can be identified without its path.
  const unconfirmed: TaskMutationFacts = {
    taskIdHash: task ? hash(task.taskId) : null,
    contractHash: task?.proposal?.hash ?? null,
    targetHash: key && hash(key),
    confirmed: false,
    ...NO_COUNTS,
    documentLaw: null,
    debtState: 'NOT_DECLARED',
    searchReceipt: null,
    recoveryState: 'NOT_APPLICABLE',
    areaPlan: null,
    assignment: null,
  };
  const allowed =
    task?.phase === 'ACTIVE' && task.confirmation?.decision === 'ALLOW' && sourceConfirmed === true;
  // The confirmation holds for one exact proposal. If a newer proposal has replaced it, the hashes
  // differ and the old consent does not carry over.
  if (!allowed || !task.proposal || task.proposal.hash !== task.confirmation?.proposalHash)
    return frozen(unconfirmed);
  // The message behind this change must be one of the task's own sources; a confirmed task does
  // not speak for other messages.
  if (!task.sources.some((own) => sameSource(own, source))) return frozen(unconfirmed);

  const { plan } = task.proposal;
  // The order of the spreads matters: later facts overwrite the zeros and nulls of unconfirmed.
  // When the target has no key, the && yields false, which spreads to nothing, and the target's
  // facts keep their empty values.
  return frozen<TaskMutationFacts>({
    ...unconfirmed,
    confirmed: true,
    requirementCount: plan.requirements.length,
    ...ledgerFacts(plan, task.sources, locate, partialRefs),
    ...(key !== null && targetFacts(plan, resolveSafe(projectRoot), key, locate, isOneOfMany)),
    recoveryState: packetHash === task.proposal.hash ? 'COMPLETE' : 'INCOMPLETE',
    areaPlan: areaPlanOf(plan, locate),
    assignment: assignmentOf(plan),
  });
}

/** Each name of the plan asks the disk once. */
function locator(root: string): Locate {
  const keys = new Map<string, string | null>();
  return (name) => {
    // has() rather than a test of the value, because null is a valid answer and would otherwise be
    // looked up again each time.
    if (!keys.has(name)) keys.set(name, targetKey(root, name));
    return keys.get(name) ?? null;
  };
}

function assignmentOf({ objective, requirements }: TaskPlan): string {
  // The objective comes first, so the cut at ASSIGNMENT_MAX takes the last requirements. The count
  // is in UTF-16 units.
  const text = [objective, ...requirements.map(({ id, text }) => `${id}: ${text}`)].join('\n');
  // Half a character is no exact JSON, and the whole record would be refused.
  return text.slice(0, ASSIGNMENT_MAX).replace(/[\ud800-\udbff]$/, '');
}

/**
 * No plan names each file that a formatter changes, that moves with its folder, or each chart of a script: those without
 * an entry of their own have their folder's.
 */
function targetFacts(
  plan: TaskPlan,
  root: string,
  key: string,
  locate: Locate,
  isOneOfMany: boolean,
): Partial<TaskMutationFacts> {
  // Keeps the entries at or above the target. Their places all lead to the same key, so the longer
  // place is the deeper one, and its length can serve as depth.
  const around = plan.impact.flatMap((entry) => {
    const place = locate(entry.target);
    return place !== null && liesAt(key, place) ? [{ entry, depth: place.length }] : [];
  });
  // A single change needs an entry for the file itself, whose place is as long as the key. With
  // key src/a/x.ts (10) and entries src (3) and src/a (5), nothing matches; as one of many, the
  // nearest is 5 and src/a answers. With no entries Math.max gives -Infinity, which is harmless
  // since there is nothing to filter.
  const nearest = isOneOfMany ? Math.max(...around.map(({ depth }) => depth)) : key.length;
  const matching = around.filter(({ depth }) => depth === nearest).map(({ entry }) => entry);
  const linked = new Set(matching.flatMap((entry) => entry.requirementIds));
  // Names that have no place are dropped: ?? [] adds nothing to the flattened list.
  const planned = plan.impact.flatMap((entry) => locate(entry.target) ?? []);
  // Owners are counted per entry, checks by distinct name: two entries that both list the same
  // check give one. The document law hears only the first matching entry's owner, and the debt is
  // judged by today's day in UTC.
  return {
    linkedRequirementCount: plan.requirements.filter(({ id }) => linked.has(id)).length,
    matchingImpactCount: matching.length,
    declaredOwnerCount: matching.filter(({ owner }) => owner.trim() !== '').length,
    declaredCheckCount: new Set(matching.flatMap((entry) => entry.checks)).size,
    documentLaw: documentLawFacts(plan.documentLaw, root, key, matching[0]?.owner ?? null, planned),
    debtState: debtState(plan.debt, root, key, new Date().toISOString().slice(0, 10)),
    searchReceipt: searchReceiptFor(plan.searchReceipts, locate, key),
  };
}

/** Counted over the whole plan, whatever the target. */
function ledgerFacts(
  plan: TaskPlan,
  sources: readonly TaskSource[],
  locate: Locate,
  partialRefs: readonly string[],
) {
  const served = new Set(plan.impact.flatMap(({ requirementIds }) => requirementIds));
  const idsOf = (holds: (source: TaskSource) => boolean) =>
    new Set(sources.filter(holds).map(({ sourceId }) => sourceId));
  const worded = idsOf(({ text }) => text.trim() !== '');
  // An attachment that reached the agent only in part taints its whole message, and with it each
  // requirement that cites the message.
  const partlyRead = idsOf(({ attachmentRefs }) => attachmentRefs.some((ref) => partialRefs.includes(ref)));
  // A requirement is unclear for any one of three reasons: its acceptance only repeats its text,
  // none of its messages has words, or one of them was partly read. It counts once even if several
  // apply.
  const unclear = plan.requirements.filter(
    ({ text, acceptance, sourceRefs }) =>
      acceptance.trim() === text.trim() ||
      !sourceRefs.some((ref) => worded.has(ref)) ||
      sourceRefs.some((ref) => partlyRead.has(ref)),
  );
  return {
    uncoveredSourceCount: unservedSources(plan, sources).length,
    uncoveredRequirementCount: plan.requirements.filter(({ id }) => !served.has(id)).length,
    hiddenConflictCount: clashingCriteria(plan) + forbiddenImpact(plan, locate),
    unclearRequirementCount: unclear.length,
  };
}

/**
 * Counts verifiers that contradict the first one for the same target. Expectations A, B, A for one
 * file give 1; A, B, B give 2. Targets are compared as written, without asking the disk.
 */
function clashingCriteria({ verifiers = [] }: TaskPlan): number {
  // The kind is part of the hash, so a JSON and a text criterion for one file clash even when
  // their expected values look alike.
  const shapeOf = (one: (typeof verifiers)[number]) =>
    hash({
      kind: one.kind,
      expected: one.kind === 'FILE_JSON_EQUALS_V1' ? one.expectedValue : one.expectedText,
    });
  return verifiers.filter((verifier) => {
    const first = verifiers.find(({ target }) => target === verifier.target) ?? verifier;
    return first !== verifier && shapeOf(first) !== shapeOf(verifier);
  }).length;
}

/**
 * Counts impact entries that the plan's own exclusions forbid. An entry under two exclusions
 * counts once, but two entries for the same place count twice.
 */
function forbiddenImpact(plan: TaskPlan, locate: Locate): number {
  const excluded = plan.scope.exclusions.flatMap((name) => locate(name) ?? []);
  const targets = plan.impact.flatMap((entry) => locate(entry.target) ?? []);
  return targets.filter((target) => excluded.some((place) => liesAt(target, place))).length;
}
