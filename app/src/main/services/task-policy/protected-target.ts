import { isProtectedZonePath } from '../../../control-core/commands/step-verb-signals.ts';
import { textOf } from '../../../shared/values.ts';
import { isSecretFile } from '../../core/safe/index.ts';
import { isProjectZonePath } from '../control/control-guards.ts';

const CONSENTS = ['EXACT_ACTION', 'CURRENT_TASK', 'CARD_AHEAD'] as const;

/** The one definition of a protected place: a secret file, a zone of the closed list, or a zone the person marked. */
export const isProtectedTarget = (target: unknown): boolean =>
  typeof target === 'string' &&
  target !== '' &&
  (isSecretFile(target) || isProtectedZonePath(target) || isProjectZonePath(target));

/** For the word to the agent, never for a record. */
export const protectedTargetOf = (fields: {
  readonly stepTargets?: readonly unknown[] | null | undefined;
}): string | null => textOf(fields.stepTargets?.find(isProtectedTarget)) || null;

/** `permission` is the road's word about the person's consent to this very change. */
export function changeProtectionFacts(
  target: unknown,
  permission?: unknown,
): { targetProtection: 'PROTECTED' | 'NONE'; changePermission: (typeof CONSENTS)[number] | 'NONE' } {
  if (!isProtectedTarget(target)) return { targetProtection: 'NONE', changePermission: 'NONE' };
  return {
    targetProtection: 'PROTECTED',
    changePermission: CONSENTS.find((word) => word === permission) ?? 'NONE',
  };
}
