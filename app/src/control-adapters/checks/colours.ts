// The small words in which the checks write their readings.
import type { Decision, RawCheckOutcome } from './check-outcome.ts';

/** Makes the outcome of a finished judgement for the check at hand. */
export type Colour = (decision: Decision, reasonCodes: readonly string[]) => RawCheckOutcome;

/** Reason codes, each with whether its condition holds. */
type Conditions = Readonly<Record<string, boolean>>;

export const holding = (conditions: Conditions): string[] =>
  Object.keys(conditions).filter((code) => conditions[code]);

/** Red with every red that holds; else yellow with every yellow; else green with its notes, possibly none. */
export function firstTier(outcome: Colour, tiers: Partial<Record<Decision, Conditions>>): RawCheckOutcome {
  for (const decision of ['RED', 'YELLOW'] as const) {
    const reasons = holding(tiers[decision] ?? {});
    if (reasons.length > 0) return outcome(decision, reasons);
  }
  return outcome('GREEN', holding(tiers.GREEN ?? {}));
}

/** A count is null where it does not apply. */
export const some = (count: number | null): boolean => count !== null && count > 0;

export const someUnread = (found: number | null, weighed: number | null): boolean =>
  found !== null && weighed !== null && found > weighed;

/** The three reasons that the frame gives by itself, taken from a check's table of codes. */
export const structuralReasons = (
  codes: { readonly CHECK_INCOMPLETE: string; readonly CHECK_UNKNOWN: string } & (
    | { readonly FOREIGN_ACTION: string }
    | { readonly EVIDENCE_FOREIGN: string }
  ),
) => ({
  checkIncomplete: codes.CHECK_INCOMPLETE,
  checkUnknown: codes.CHECK_UNKNOWN,
  foreignAction: 'FOREIGN_ACTION' in codes ? codes.FOREIGN_ACTION : codes.EVIDENCE_FOREIGN,
});
