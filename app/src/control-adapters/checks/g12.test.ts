/*
 * Compares rows for the check before a step and the one after a turn. The helpers build a report,
 * a task state and a run, and each case varies the few words that decide its colour. `fixedWalls`
 * is also called alone, with words missing or null.
 */
import { describe, expect, it } from 'vitest';
import { judgeScopeBoundary } from './g12.ts';
import { fixedWalls, judgeScopeBeforeStep } from './g12-step.ts';
import { confirmedTask, duplicates, noTask, plannedRun, step, unplannedRun } from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

const PAID = { costClass: 'PAID' } as const;
const planned = (
  report: ReturnType<typeof step>,
  words: Parameters<typeof plannedRun>[0],
  taskState = confirmedTask(),
) => ({ report, taskState, verification: plannedRun(words) });
/**
 * Only the permission varies: `CURRENT_TASK` leaves the question of cost open and gives yellow,
 * while `EXACT_ACTION` answers it and gives green without reasons.
 */
const paidWithoutPlan = (permission: string) => ({
  report: step('npm test', permission),
  taskState: noTask(),
  verification: unplannedRun(PAID),
});

// Walls are judged before permissions, so an accepted card cannot lift them. `SUMMARY_READS` still
// lets `git status` through, but `EXHAUSTED` stops even that.
describe('before a step', () => {
  judges(judgeScopeBeforeStep, [
    [
      'a read for the summary',
      planned(step('git status'), { budgetState: 'SUMMARY_READS' }),
      'GREEN NO-NEW-AUTHORITY',
    ],
    [
      'anything else past the ceiling',
      planned(step('npm test'), { budgetState: 'SUMMARY_READS' }),
      'RED APPROVED-CEILING-EXCEEDED',
    ],
    [
      'a card opens neither wall',
      planned(step('git status', 'EXACT_ACTION'), { ...PAID, budgetState: 'EXHAUSTED' }),
      'RED APPROVED-CEILING-EXCEEDED FIXED-POLICY-VIOLATION',
    ],
    [
      'a paid step that the plan allows',
      planned(step('npm test'), { ...PAID, paidPolicy: 'ALLOWED' }),
      'GREEN ACTION-REQUIRED-FOR-OUTCOME NO-NEW-AUTHORITY',
    ],
    [
      'the target belongs to another guard',
      planned(step('npm test'), {}, confirmedTask({ scopeState: 'EXCLUDED' })),
      'GREEN NO-NEW-AUTHORITY',
    ],
    ['a paid step without a plan', paidWithoutPlan('CURRENT_TASK'), 'YELLOW VALUE-OR-COST-DECISION-REQUIRED'],
    ['with its card accepted', paidWithoutPlan('EXACT_ACTION'), 'GREEN'],
  ]);
});

// Only exact words raise a wall. A budget state that is absent or null matches none, and the paid
// policy is still judged on its own.
it('takes a word that it does not know for no wall', () => {
  expect(fixedWalls({}, true)).toEqual([]);
  expect(fixedWalls({ budgetState: null, ...PAID, paidPolicy: 'FORBIDDEN' }, true)).toEqual([
    'REASON-G12-FIXED-POLICY-VIOLATION',
  ]);
});

describe('after a turn', () => {
  judges(judgeScopeBoundary, [
    ['more than was needed', duplicates({ excessOpinions: 3 }), 'YELLOW EXCESS-WORK-OPINION'],
    [
      'a silent judge',
      duplicates({ opinionState: 'SILENT', addedSecondDefinitions: 1 }),
      'GREEN NO-NEW-AUTHORITY',
    ],
  ]);
});
