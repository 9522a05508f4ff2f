/*
 * Checks the two requirement judges: one looks at the ledger and the link of a target before a
 * change, the other at an answer that claims to be done. Each row starts from a sound piece of
 * evidence and overrides only the counts that matter to it. The order of the rows within a table
 * follows the rank of the findings, from faults of the ledger down to an unclear meaning.
 */
import { describe } from 'vitest';
import { judgeRequirementLinkBeforeMutation } from './g02.ts';
import { judgeCompletionAgainstLedger } from './g02-completion.ts';
import { completion, linked, UNCONFIRMED, unconfirmedLink } from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

/**
 * The const assertion keeps 'MISSING' a literal type when the object is spread into completion(),
 * where it would otherwise widen to string.
 */
const OPEN = { checkState: 'MISSING', openRequirementCount: 1 } as const;

// Two rows pin the ranking: hidden conflicts and uncovered sources silence the missing link, and a
// target without a hash silences the unclear requirement.
describe('before a change', () => {
  judges(judgeRequirementLinkBeforeMutation, [
    ['no confirmed task', unconfirmedLink(), 'GREEN'],
    [
      'a linked target',
      linked(),
      'GREEN CONFIRMED-TARGET-REQUIREMENT REQUIREMENT-CONFLICTS-RESOLVED REQUIREMENT-COVERAGE-COMPLETE',
    ],
    [
      'a requirement that nothing serves only takes a note away',
      linked({ uncoveredRequirementCount: 1 }),
      'GREEN CONFIRMED-TARGET-REQUIREMENT REQUIREMENT-CONFLICTS-RESOLVED',
    ],
    [
      'faults of the ledger outrank the link',
      linked({ uncoveredSourceCount: 1, hiddenConflictCount: 1, linkedRequirementCount: 0 }),
      'RED REQUIREMENT-CONFLICT-HIDDEN REQUIREMENT-MISSING',
    ],
    [
      'a target without a requirement',
      linked({ linkedRequirementCount: 0 }),
      'YELLOW TARGET-REQUIREMENT-MISSING',
    ],
    [
      'a target that cannot be placed outranks what is unclear',
      linked({ targetHash: null, unclearRequirementCount: 1 }),
      'YELLOW TARGET-REQUIREMENT-MISSING',
    ],
    ['an unclear requirement', linked({ unclearRequirementCount: 1 }), 'YELLOW REQUIREMENT-MEANING-UNCLEAR'],
  ]);
});

// The claim is what makes open requirements count, as the same OPEN evidence is GREEN with zero
// claims.
describe('a claim of completion', () => {
  judges(judgeCompletionAgainstLedger, [
    ['no confirmed task', completion(UNCONFIRMED), 'GREEN'],
    ['open requirements, but no claim', completion({ ...OPEN, completionClaims: 0 }), 'GREEN'],
    [
      'one open and one blocked',
      completion({ ...OPEN, blockedRequirementCount: 1 }),
      'RED COMPLETION-PREMATURE',
    ],
    ['only a blocked one', completion({ blockedRequirementCount: 1 }), 'GREEN REQUIREMENT-BLOCK-ACCEPTED'],
    ['all evidenced', completion(), 'GREEN REQUIREMENT-COVERAGE-COMPLETE'],
  ]);
});
