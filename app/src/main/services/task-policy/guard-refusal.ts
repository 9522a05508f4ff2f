import type { GuardId } from '../../../shared/guard-ids.ts';
import { readDisabledGuardIds } from '../control/control-guards.ts';

/** The word goes to the model; the guard and its condition go into the journal. */
export interface GuardRefusal {
  readonly word: string;
  readonly guardId: GuardId;
  readonly checkReasonCodes: readonly string[];
}

/** At most this many names stand in one refusal. */
export const NAMED_LIMIT = 16;

export const guardIsOn = (guardId: GuardId): boolean => !readDisabledGuardIds().includes(guardId);

export const guardRefusal = (guardId: GuardId, reason: string, word: string): GuardRefusal =>
  Object.freeze({ word, guardId, checkReasonCodes: Object.freeze([reason]) });
