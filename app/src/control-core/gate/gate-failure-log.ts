import { ControlCoreError } from '../records/control-core-error.ts';
import type { GateDependencies } from './gate-types.ts';

/** Only the code of a failure travels on: a message might quote the judged text. */
export const failureCodeOf = (error: unknown): string =>
  error instanceof ControlCoreError ? error.code : 'UNEXPECTED_ERROR';

export function logFailure({ log }: GateDependencies, place: string, error: unknown): void {
  const checkId =
    error instanceof ControlCoreError && typeof error.checkId === 'string' ? ` (${error.checkId})` : '';
  try {
    log?.(`[control-gate] ${place}: ${failureCodeOf(error)}${checkId}`);
  } catch {
    // A log that can't be written must not leave a slot open.
  }
}

/** For a step whose failure leaves no answer rather than stopping the decision. */
export function orNothing<T>(gate: GateDependencies, place: string, step: () => T): T | null {
  try {
    return step() ?? null;
  } catch (error) {
    logFailure(gate, place, error);
    return null;
  }
}
