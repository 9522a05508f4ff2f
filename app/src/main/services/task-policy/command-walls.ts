// What no card opens for the workspace's own command. It is refused before the person is asked.

import { SANDBOX_REASON } from '../../../control-adapters/checks/command-dispatch.ts';
import { REASON as CONTEXT_REASON } from '../../../control-adapters/checks/g10.ts';
import { REASON } from '../../../control-adapters/checks/g12-step.ts';
import { hidingPart, readArgvVerbSignals } from '../../../control-core/commands/step-verb-signals.ts';
import { fail } from '../../core/task-values.ts';
import { reasonSentence } from '../control/control-door-word.ts';
import { type GuardRefusal, guardIsOn, guardRefusal } from './guard-refusal.ts';
import { paidClassOf } from './paid-call-facts.ts';
import { effectOf } from './run-kind.ts';

const WALLS = {
  TASK_COMMAND_PAID_FORBIDDEN: ['G12_VALUE_SCOPE', REASON.FIXED_POLICY],
  TASK_COMMAND_HIDDEN: ['G07_SECURITY_PROTECTED', SANDBOX_REASON.HIDDEN_VERB],
  TASK_COMMAND_OBFUSCATED: ['G07_SECURITY_PROTECTED', SANDBOX_REASON.ACTION_OBFUSCATED],
  TASK_COMMAND_PLAN_UNREAD: ['G10_CONTEXT_NAVIGATION', CONTEXT_REASON.RECOVERY_REQUIRED],
} as const;
type Wall = keyof typeof WALLS;

const isWall = (code: string): code is Wall => Object.hasOwn(WALLS, code);
const refuse = (code: Wall, at?: string): void => {
  if (guardIsOn(WALLS[code][0])) fail(code, at ? { at } : undefined);
};

/** For a command whose network is open: the plan's ban holds as it does for a step of a terminal. */
export function assertNoForbiddenCost(line: string, paidPolicy: unknown): void {
  if (paidPolicy !== 'FORBIDDEN') return;
  const mayReachOutside = ['REACHES_OUTSIDE', 'UNKNOWN'].includes(effectOf(line));
  if (paidClassOf(line, mayReachOutside) === 'PAID') refuse('TASK_COMMAND_PAID_FORBIDDEN');
}

/** The door would hold such a command after the person's yes. */
export function assertPlainCommand(words: readonly string[]): void {
  const { verbState } = readArgvVerbSignals(words);
  if (verbState === 'HIDDEN') refuse('TASK_COMMAND_HIDDEN', hidingPart(words));
  if (verbState === 'OBFUSCATED') refuse('TASK_COMMAND_OBFUSCATED');
}

/** The door would hold all that such a command changes, after the person's yes and the run. */
export function assertPlanRead(line: string): void {
  if (effectOf(line) !== 'READ_ONLY') refuse('TASK_COMMAND_PLAN_UNREAD');
}

/** Null for any other code. */
export function commandRefusal(code: string): GuardRefusal | null {
  if (!isWall(code)) return null;
  const [guard, reason] = WALLS[code];
  return guardRefusal(guard, reason, reasonSentence(reason));
}
