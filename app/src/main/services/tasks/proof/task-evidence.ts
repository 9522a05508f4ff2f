// The one place that decides whether a requirement has its evidence.
// The reads are written once, as steps that hand out each call of the provider; two drivers perform the calls.
import {
  confirmedProposal,
  type EvidenceLink,
  fail,
  frozen,
  hash,
  record,
  type TaskAggregate,
  text,
} from '../contract/task-contract.ts';
import { checkAttempt, receipt } from './evidence-receipts.ts';
import type {
  CoverageRow,
  EvidencePointer,
  EvidenceQuery,
  EvidenceReaders,
  EvidenceReceipt,
  RequirementCoverage,
} from './evidence-types.ts';

export { link, receipt, receiptLink, verification } from './evidence-receipts.ts';

/**
 * The generator gets back an untyped answer for each call it yields, so the steps check an
 * answer's shape before they rely on it. Neither driver throws into the generator: when a
 * provider's call fails, the error leaves through the driver and the steps simply don't resume.
 */
type Steps<Result> = Generator<() => unknown, Result, unknown>;
/** Requirement id to the reason of the block that the person accepted. */
type Blocked = ReadonlyMap<string, string>;

export const readReceipt = (readers: EvidenceReaders, task: TaskAggregate, ref: string) =>
  drive(receiptSteps(readers, task, ref));

export const coverage = (task: TaskAggregate, readers: EvidenceReaders, blocked: Blocked = new Map()) =>
  drive(coverageSteps(task, readers, blocked));

/**
 * The same steps as coverage, for callers that can't wait. It works only while the readers answer
 * with plain values, because a promise can't be resolved inside this loop.
 */
export function coverageSync(task: TaskAggregate, readers: EvidenceReaders, blocked: Blocked = new Map()) {
  const steps = coverageSteps(task, readers, blocked);
  let step = steps.next();
  while (!step.done) {
    const answer = step.value();
    if (answer instanceof Promise) {
      // The promise is abandoned here. Without a handler, its later rejection would surface as an
      // unhandled rejection, apart from the failure that the next line reports.
      answer.catch(() => undefined);
      fail('TASK_SYNCHRONOUS_EVIDENCE_UNAVAILABLE');
    }
    step = steps.next(answer);
  }
  return step.value;
}

async function drive<Result>(steps: Steps<Result>): Promise<Result> {
  let step = steps.next();
  // Awaiting a plain value yields the same value, so readers that answer at once also work here.
  while (!step.done) step = steps.next(await step.value());
  return step.value;
}

function* receiptSteps(
  { readEvidence }: EvidenceReaders,
  task: TaskAggregate,
  ref: string,
): Steps<EvidenceReceipt | undefined> {
  if (!readEvidence) fail('TASK_EVIDENCE_READER_UNAVAILABLE');
  text(ref, 256);
  const found = yield () =>
    readEvidence(ref, { taskId: task.taskId, contractHash: task.proposal?.hash ?? null });
  // Null and undefined both mean that the provider has nothing under this reference. That is an
  // ordinary answer, and coverageSteps counts it as missing; a malformed receipt is a matter for
  // the receipt check instead.
  return found == null ? undefined : receipt(found, task, ref);
}

/** Whether the provider, which owns the order of attempts, names this link as the current one. */
function* isCurrent(
  { readLatestEvidence }: EvidenceReaders,
  query: EvidenceQuery,
  link: EvidenceLink,
): Steps<boolean> {
  if (!readLatestEvidence) fail('TASK_EVIDENCE_LATEST_READER_UNAVAILABLE');
  const pointer = (yield () => readLatestEvidence(query)) as EvidencePointer | undefined;
  if (pointer == null) return false;
  record(pointer, ['evidenceRef', 'attempt']);
  text(pointer.evidenceRef, 256);
  checkAttempt(pointer.attempt);
  // Both parts must agree. If the provider names attempt 3, a link of attempt 2 isn't current,
  // even under the same reference.
  return pointer.evidenceRef === link.evidenceRef && pointer.attempt === link.attempt;
}

/**
 * Picks the link with the highest attempt among those that match the query in all four fields. A
 * tie at the top has no winner: attempts 3, 3, 1 give undefined, while 3, 2 give the link of
 * attempt 3. With no match both sides are undefined and the result is undefined as well.
 */
function latestLink(task: TaskAggregate, query: EvidenceQuery): EvidenceLink | undefined {
  const names = ['contractHash', 'requirementId', 'kind', 'checkRef'] as const;
  const [latest, before] = task.evidenceRefs
    .filter((link) => names.every((name) => link[name] === query[name]))
    .sort((one, other) => other.attempt - one.attempt);
  return latest?.attempt === before?.attempt ? undefined : latest;
}

function* coverageSteps(
  task: TaskAggregate,
  readers: EvidenceReaders,
  blocked: Blocked,
): Steps<RequirementCoverage> {
  const { taskId } = task;
  const proposal = confirmedProposal(task);
  // This returns before any reader is called, so an unconfirmed plan gets its answer even where no
  // readers are available.
  if (!proposal)
    return frozen({
      taskId,
      contractHash: task.proposal?.hash ?? null,
      status: 'PLAN_UNCONFIRMED',
      requirements: [],
    });
  const contractHash = proposal.hash;
  const passed: { query: EvidenceQuery; link: EvidenceLink }[] = [];
  const missing: EvidenceQuery[] = [];
  for (const { id: requirementId, checkRefs } of proposal.plan.requirements) {
    // Null stands for the person's acceptance: every requirement needs it, marked or not.
    for (const checkRef of [...checkRefs, null]) {
      const kind = checkRef === null ? 'USER_ACCEPTANCE' : 'CHECK';
      const query: EvidenceQuery = { taskId, contractHash, requirementId, kind, checkRef };
      const link = latestLink(task, query);
      const stands = link && (yield* isCurrent(readers, query, link));
      // The receipt is read only after the provider has named the link as current, so an outdated
      // link costs no second read and counts as missing.
      const found = stands ? yield* receiptSteps(readers, task, link.evidenceRef) : undefined;
      // The link keeps the hash of the receipt that it was made from. A receipt with other content
      // under the same reference stops the whole computation; it isn't treated as a mere gap.
      if (found && hash(found) !== link?.receiptHash) fail('TASK_EVIDENCE_CHANGED');
      if (link && found?.outcome === 'PASS') passed.push({ query, link });
      else missing.push(query);
    }
  }
  // A pass that was seen early must still stand after the last read.
  for (const { query, link } of passed) if (!(yield* isCurrent(readers, query, link))) missing.push(query);
  const requirements = proposal.plan.requirements.map(({ id }) => rowOf(id, missing, blocked.get(id)));
  // With no requirements at all, every gives true and the status is EVIDENCED. For that reason
  // assess in task-result.ts tests for an empty plan itself before it supports TASK_COMPLETE.
  const status = requirements.every((row) => row.status === 'EVIDENCED') ? 'EVIDENCED' : 'OPEN';
  return frozen({ taskId, contractHash, status, requirements });
}

function rowOf(
  requirementId: string,
  missing: readonly EvidenceQuery[],
  blockReason: string | undefined,
): CoverageRow {
  // A null checkRef among the gaps is the missing acceptance. Gaps of ['a', null] become
  // missingChecks ['a'] with acceptanceMissing true.
  const gaps = missing
    .filter((query) => query.requirementId === requirementId)
    .map(({ checkRef }) => checkRef);
  const row = {
    requirementId,
    missingChecks: gaps.filter((ref) => ref !== null),
    acceptanceMissing: gaps.includes(null),
  };
  // Evidence goes before a block: a requirement without gaps is EVIDENCED even when a block was
  // accepted for it. The block's reason shows only while something is missing.
  if (gaps.length === 0) return { ...row, status: 'EVIDENCED' };
  return blockReason === undefined ? { ...row, status: 'OPEN' } : { ...row, status: 'BLOCKED', blockReason };
}
