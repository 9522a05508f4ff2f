// What the loop guard needs to know of a call, and when a loop is put before the person.
import { SUMMARY_READS } from '../../../../control-core/reports/attempt-report.ts';
import { effectKindForTool, TOOL_NAME_REFS } from '../../../../control-core/reports/trace-tools.ts';
import { recordOf } from '../../../../shared/values.ts';
import { agent, t } from '../../../core/i18n.ts';
import type { PermissionAnswer } from '../../permissions/permissions.ts';
import { callTargets, fingerprintsOf } from '../turn/attempt-targets.ts';
import type { AttemptFacts as TurnAttemptFacts, TurnSteps } from '../turn/turn-steps.ts';

export const LOOP_REFUSED = 'TASK_COMMAND_LOOP_REFUSED';

export interface AttemptFacts extends TurnAttemptFacts {
  /** The person's exact yes on the card. */
  readonly retryPermission?: 'EXACT_ACTION';
}

type KnownFacts = Partial<AttemptFacts> | null | undefined;

export interface AttemptFields {
  readonly callName?: string | null | undefined;
  readonly callArgs?: string | null | undefined;
  readonly command?: string | undefined;
  readonly stepTargets?: readonly unknown[] | null | undefined;
  readonly readOnlyTool?: boolean | undefined;
  readonly steps?: TurnSteps | null | undefined;
  /** The task memory's history of this call. It may throw. */
  readonly readAttemptFacts?:
    | ((scope: { targets: readonly string[] }) => AttemptFacts | null | undefined)
    | null
    | undefined;
}

/** Throws without a turn memory, and when the task's history can't be read: the door then holds. */
export function stepAttemptFacts(fields: AttemptFields, read = false): AttemptFacts {
  const { steps } = fields;
  if (!steps) throw new Error('A step without the memory of its turn');
  // The key under which the road stored the call: under another one no repeat is ever seen.
  const name = fields.callName || 'command';
  const args = fields.callArgs ?? fields.command?.trim() ?? '';
  const targets = callTargets(fields.stepTargets ?? []);
  steps.relate(name, args, targets, read);
  const turn = steps.factsFor(name, args, { read, targets });
  const task = taskFactsOf(fields, targets);
  if (!task) return turn;

  const cameBack = task.progressSinceLastFailure && turn.priorFailures === 0;
  const unseen = cameBack ? 0 : Math.max(0, task.priorFailures - turn.priorFailures);
  // The task memory doesn't hear all that the person says into a running turn.
  const heardPerson = turn.newFactSinceLastFailure === true && unseen === 0 && task.priorFailures > 0;
  return {
    ...task,
    newFactSinceLastFailure: heardPerson || task.newFactSinceLastFailure,
    callEffect: turn.callEffect,
    budgetState: turn.budgetState,
    rootCauseState: steps.rootCauseFor(name, args, unseen, targets),
  };
}

function taskFactsOf({ readAttemptFacts, readOnlyTool }: AttemptFields, targets: readonly string[]) {
  try {
    return readAttemptFacts?.({ targets: fingerprintsOf(targets) ?? [] });
  } catch (error) {
    // A read for a diagnosis never loops.
    if (readOnlyTool === true) return null;
    throw error;
  }
}

type Change = { readonly path: string };

/** Null when there is nothing to judge by; an empty record, which the report refuses, when the facts can't be read. */
export function changeAttemptFacts(
  fields: AttemptFields & { readonly change?: Change | null | undefined },
): Partial<AttemptFacts> | null {
  if (!fields.steps || typeof fields.callName !== 'string' || !fields.change) return null;
  try {
    return stepAttemptFacts({ ...fields, stepTargets: [fields.change.path] });
  } catch {
    return {};
  }
}

/** The written analysis didn't help, and nothing has changed or been heard since. */
export const loopNeedsCard = (facts: KnownFacts): boolean =>
  facts?.rootCauseState === 'FAILED_AFTER' &&
  facts.callEffect !== 'READ' &&
  !facts.changesSinceLastFailure &&
  !facts.newFactSinceLastFailure;

export const loopCardNote = (facts: KnownFacts): string | null =>
  loopNeedsCard(facts) ? t('main.control.loopCard') : null;

/** The guard's own word for a refused loop card. The person's own words reach the agent by themselves. */
export function loopRefusal(facts: KnownFacts, answer: PermissionAnswer | null | undefined): string | null {
  if (!loopNeedsCard(facts) || !answer || answer.closedReason || answer.message) return null;
  return answer.allow ? null : agent('main.control.loopCardRefused');
}

export function withLoopWord<Value>(value: Value): Value {
  return recordOf(value).code === LOOP_REFUSED
    ? { ...value, word: agent('main.control.loopCardRefused') }
    : value;
}

interface ChangeCard {
  holdBeforeCard?: (() => string | null) | undefined;
  refusal?: ((answer: PermissionAnswer | null | undefined) => string | null) | undefined;
  reviewText?: string | null | undefined;
}

/** Fills the loop's parts of a change's card. */
export function cardOfChangeLoop<Fields extends AttemptFields>(
  approve: ChangeCard,
  fields: Fields,
  changes: readonly Change[],
  hold: (fields: Fields) => string | null,
): void {
  const loop = changes.map((change) => changeAttemptFacts({ ...fields, change })).find(loopNeedsCard);
  approve.holdBeforeCard = () => hold(fields);
  approve.refusal = (answer) => loopRefusal(loop, answer);
  if (!loop) return;
  const review = {
    files: changes.map(({ path }) => path),
    attemptHistory: loop,
    attention: loopCardNote(loop),
  };
  approve.reviewText = JSON.stringify(review, null, 2);
}

export function spendSummaryRead(
  fields: Pick<AttemptFields, 'steps'>,
  facts: KnownFacts,
  verdict: { readonly outcome: string },
): void {
  if (verdict.outcome === 'DELIVERED' && facts?.budgetState === 'SUMMARY_READ')
    fields.steps?.spendSummaryRead();
}

/** The ceiling of calls in one turn of a model by key. Past it a few reads stay for the summary. */
export function callCeiling(limit: number): { refusal(name: string, calls: number): string | null } {
  let reads = 0;
  return {
    refusal(name, calls) {
      if (calls <= limit) return null;
      if (effectKindForTool(TOOL_NAME_REFS[name]) !== 'READ_ONLY' || reads >= SUMMARY_READS) {
        return agent('main.control.callBudgetRefused', { limit, reads: SUMMARY_READS });
      }
      reads += 1;
      return null;
    },
  };
}
