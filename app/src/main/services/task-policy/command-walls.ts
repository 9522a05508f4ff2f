// What no card opens for the workspace's own command. It is refused before the person is asked.
import { REASON } from '../../../control-adapters/checks/g12-step.ts';
import { fail } from '../../core/task-values.ts';
import { reasonSentence } from '../control/control-door-word.ts';
import { type GuardRefusal, guardIsOn, guardRefusal } from './guard-refusal.ts';
import { paidClassOf } from './paid-call-facts.ts';
import { effectOf } from './run-kind.ts';

const GUARD = 'G12_VALUE_SCOPE';
const PAID_FORBIDDEN = 'TASK_COMMAND_PAID_FORBIDDEN';

/** For a command whose network is open: the plan's ban holds as it does for a step of a terminal. */
export function assertNoForbiddenCost(line: string, paidPolicy: unknown): void {
  if (paidPolicy !== 'FORBIDDEN' || !guardIsOn(GUARD)) return;
  const mayReachOutside = ['REACHES_OUTSIDE', 'UNKNOWN'].includes(effectOf(line));
  if (paidClassOf(line, mayReachOutside) === 'PAID') fail(PAID_FORBIDDEN);
}

/** Null for any other code. */
export const commandRefusal = (code: string): GuardRefusal | null =>
  code === PAID_FORBIDDEN
    ? guardRefusal(GUARD, REASON.FIXED_POLICY, reasonSentence(REASON.FIXED_POLICY))
    : null;
