/*
 * Checks the two impact judges: one asks whether the plan holds a proper entry for the target, the
 * other turns the verdict of an impact analysis into a colour and reasons. The first table varies
 * the counts of a linked target one at a time. The second passes raw analysis codes through
 * found() and expects them translated into a smaller set of reasons.
 */
import { describe } from 'vitest';
import { judgeImpactLinkBeforeMutation } from './g03.ts';
import { judgeImpactBeforeMutation } from './g03-impact.ts';
import { impact, linked, unconfirmedLink } from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

/**
 * Codes are split at single spaces, so 'A B' becomes two reason objects. A doubled space would add
 * one with an empty code.
 */
const found = (decision: 'RED' | 'YELLOW', codes: string) =>
  impact({ decision, reasons: codes.split(' ').map((code) => ({ code })) });

// Each YELLOW row breaks exactly one of the three conditions: one matching entry, one owner, a
// known target hash.
describe('the entry of the target', () => {
  judges(judgeImpactLinkBeforeMutation, [
    ['no confirmed task', unconfirmedLink(), 'GREEN'],
    ['one entry with an owner', linked(), 'GREEN'],
    ['two entries', linked({ matchingImpactCount: 2 }), 'YELLOW TARGET-IMPACT-INCOMPLETE'],
    ['no owner', linked({ declaredOwnerCount: 0 }), 'YELLOW TARGET-IMPACT-INCOMPLETE'],
    ['a target that cannot be placed', linked({ targetHash: null }), 'YELLOW TARGET-IMPACT-INCOMPLETE'],
  ]);
});

// The decision selects which codes count: a yellow code under RED is dropped, and a red code under
// YELLOW likewise. If none is left, a general reason stands in, IMPACT-VIOLATION for RED and
// IMPACT-UNPROVEN for YELLOW. Two codes with the same meaning yield one reason, and nine older
// violations are noted without costing the GREEN.
describe('the verdict of the analysis', () => {
  judges(judgeImpactBeforeMutation, [
    ['green', impact(), 'GREEN OWNERS-CONSUMERS-ROLLBACK-KNOWN'],
    [
      'green with all it proved',
      impact({ integrityProofCount: 1, decisionLimitCount: 1, preexistingViolationCount: 9 }),
      'GREEN CEILING-WITHIN-LIMIT INTEGRITY-CONTRACTS-PINNED OWNERS-CONSUMERS-ROLLBACK-KNOWN PREEXISTING-VIOLATION-NOTED',
    ],
    [
      'a red drops its yellow codes',
      found('RED', 'LAYER_DEPENDENCY_FORBIDDEN DECISION_LIMIT_MISSING'),
      'RED OWNER-LAYER-BYPASS',
    ],
    [
      'two codes of one meaning',
      found('RED', 'EXTERNAL_DEPENDENCY_NOT_APPROVED DEPENDENCY_TARGET_MISSING'),
      'RED FORBIDDEN-DEPENDENCY',
    ],
    [
      'stored state',
      found('RED', 'STATE_TRANSFER_OLD_WRITER_REMAINS STATE_MIGRATION_RENAME_CONFLICT'),
      'RED DUAL-WRITE OWNER-MUTATION-WITHOUT-INTEGRITY',
    ],
    ['a red without a known code', found('RED', 'DECISION_LIMIT_MISSING'), 'RED IMPACT-VIOLATION'],
    [
      'a yellow with codes that are not its own',
      found('YELLOW', 'TASK_IMPACT_ANALYSIS_FAILED LAYER_DEPENDENCY_FORBIDDEN'),
      'YELLOW IMPACT-UNPROVEN',
    ],
    [
      'several yellows',
      found(
        'YELLOW',
        'DECISION_LIMIT_MISSING TASK_IMPACT_SOURCE_LIMIT STATE_TRANSFER_CONTEXT_UNPROVEN STATE_MIGRATION_ROLLBACK_FAILED',
      ),
      'YELLOW CEILING-EXCEEDED IMPACT-INCOMPLETE PARITY-UNPROVEN ROLLBACK-UNPROVEN',
    ],
  ]);
});
