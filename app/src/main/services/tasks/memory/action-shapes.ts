// The data of the two action events. Both checks take exact, frozen values and hand them back.
import { isDigest } from '../../../../control-core/records/digests.ts';
import { exactOwnKeys, isRecord } from '../../../../control-core/records/inert-record.ts';
import { isTargetRefList } from '../../../../control-core/reports/execution-trace.ts';
import {
  ACTION_KINDS,
  ACTION_OUTCOMES,
  type ActionResult,
  type ActionStart,
} from '../contract/action-types.ts';
import { fail, recordWith, type TaskAggregate, text, VERIFICATION_RUNS } from '../contract/task-contract.ts';

/**
 * Serves both as the required members and as the list that `sameStart` compares, so a name added
 * here changes both.
 */
const START = ['actionRef', 'contractHash', 'sourceId', 'engineId', 'kind', 'inputHash'] as const;
const KNOWN_LATER = ['runClass', 'targetHashes'];
/**
 * A result repeats the members of its start, which is why `checkStart` can judge either.
 */
const RESULT = [...START, 'outcome', 'resultHash'];
const RESULT_OPTIONAL = [...KNOWN_LATER, 'impactResult'];
const IMPACT_DIGESTS = ['profileHash', 'snapshotHash', 'resultHash'];

export function actionStart(input: unknown, task: TaskAggregate): ActionStart {
  // The shape is settled before the cast, so `checkStart` can rely on the required members being
  // there, though not on their values.
  recordWith(input, START, KNOWN_LATER);
  checkStart(input as ActionStart, task);
  return input as ActionStart;
}

export function actionRecord(input: unknown, task: TaskAggregate): ActionResult {
  recordWith(input, RESULT, RESULT_OPTIONAL);
  const result = input as ActionResult;
  checkStart(result, task);
  if (!isDigest(result.resultHash)) fail('TASK_ACTION_HASH');
  // An impact receipt must carry the same `resultHash` as the action around it, so one taken from
  // another result is refused.
  if ('impactResult' in result && !isImpactReceipt(result.impactResult, result.resultHash))
    fail('TASK_ACTION_RESULT');
  if (!ACTION_OUTCOMES.includes(result.outcome)) fail('TASK_ACTION_RESULT');
  return result;
}

/** Whether a start, or a result, tells of this very start. */
export const sameStart = (one: ActionStart, other: ActionStart): boolean =>
  START.every((name) => one[name] === other[name]) &&
  one.runClass === other.runClass &&
  one.targetHashes?.join() === other.targetHashes?.join();

function checkStart(start: ActionStart, task: TaskAggregate): void {
  const { actionRef, sourceId, engineId, kind, runClass, targetHashes } = start;
  for (const name of [actionRef, sourceId, engineId]) text(name, 256);
  if (!isDigest(start.contractHash) || !isDigest(start.inputHash)) fail('TASK_ACTION_HASH');
  // The optional members are tied to a kind: `runClass` to `COMMAND`, `targetHashes` to
  // `FILE_CHANGE`. A `TOOL` action with either of them is refused.
  const isSound =
    ACTION_KINDS.includes(kind) &&
    (runClass === undefined || (kind === 'COMMAND' && VERIFICATION_RUNS.includes(runClass))) &&
    (targetHashes === undefined || (kind === 'FILE_CHANGE' && isTargetRefList(targetHashes)));
  if (!isSound) fail('TASK_ACTION_RESULT');
  // Both values must match within one source. The id of one message with the engine of another is
  // refused, even if the task holds both.
  if (!task.sources.some((source) => source.sourceId === sourceId && source.engineId === engineId))
    fail('TASK_ACTION_SOURCE');
}

/**
 * Answers false for a malformed receipt and leaves the choice of code to the caller. The
 * `resultHash` inside `impact` must be a digest but is not compared with the outer one.
 */
function isImpactReceipt(receipt: unknown, resultHash: string): boolean {
  if (!isRecord(receipt) || !exactOwnKeys(receipt, ['resultHash', 'impact'])) return false;
  const { impact } = receipt;
  return (
    receipt.resultHash === resultHash &&
    isRecord(impact) &&
    exactOwnKeys(impact, ['verified', ...IMPACT_DIGESTS]) &&
    typeof impact.verified === 'boolean' &&
    IMPACT_DIGESTS.every((name) => isDigest(impact[name]))
  );
}
