// What the blueprints of all producers share.
import type { BlueprintStyleProjection } from '../../control-core/truthfulness/material-types.ts';

/** Style is measured after delivery by its own check, never declared by a producer. */
export const passingStyle = (): BlueprintStyleProjection => ({
  plainLanguageStatus: 'PASS',
  formattingStatus: 'PASS',
  lengthStatus: 'PASS',
});

export const FACT = {
  claimKind: 'FACT',
  labelStatus: 'ABSENT',
  verificationRequirement: 'PINNED_EVIDENCE_REQUIRED',
} as const;
