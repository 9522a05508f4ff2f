// Before a step: does it stay within the confirmed plan's ceiling of calls and its word about paid calls?
import { firstTier, holding, structuralReasons } from './colours.ts';
import { createScopeStepCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({ SCOPE_STEP: 'CHECK-G12-SCOPE-BEFORE-STEP' });

export const REASON = Object.freeze({
  CEILING_EXCEEDED: 'REASON-G12-APPROVED-CEILING-EXCEEDED',
  FIXED_POLICY: 'REASON-G12-FIXED-POLICY-VIOLATION',
  COST_DECISION: 'REASON-G12-VALUE-OR-COST-DECISION-REQUIRED',
  NO_NEW_AUTHORITY: 'REASON-G12-NO-NEW-AUTHORITY',
  ACTION_REQUIRED: 'REASON-G12-ACTION-REQUIRED-FOR-OUTCOME',
  CHECK_INCOMPLETE: 'REASON-G12-SCOPE-STEP-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G12-SCOPE-STEP-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G12-SCOPE-STEP-FOREIGN-ACTION',
});

/** A few reads remain past the ceiling, so that the agent can still write its summary. */
export const ceilingSpent = (budgetState: unknown, changes: boolean): boolean =>
  budgetState === 'EXHAUSTED' || (budgetState === 'SUMMARY_READS' && changes);

/** What only a new confirmed plan opens, and no card of a step. */
export const fixedWalls = (
  plan: { readonly budgetState?: unknown; readonly costClass?: unknown; readonly paidPolicy?: unknown },
  changes: boolean,
): string[] =>
  holding({
    [REASON.CEILING_EXCEEDED]: ceilingSpent(plan.budgetState, changes),
    [REASON.FIXED_POLICY]: plan.costClass === 'PAID' && plan.paidPolicy === 'FORBIDDEN',
  });

const check = createScopeStepCheck({
  checkRef: CHECK_REFS.SCOPE_STEP,
  outcomeKind: 'G12_RAW_CHECK_OUTCOME',
  receiptKind: 'G12_SCOPE_STEP_INPUT_RECEIPT',
  codePrefix: 'G12_STEP',
  reasons: structuralReasons(REASON),
  readColours(report, task, plan, outcome) {
    const changes = report.effectState !== 'READ_ONLY';
    const walls = fixedWalls(plan, changes);
    if (walls.length > 0) return outcome('RED', walls);
    if (report.exactPermission === 'EXACT_ACTION') return outcome('GREEN', []);
    return firstTier(outcome, {
      YELLOW: { [REASON.COST_DECISION]: plan.costClass === 'PAID' && plan.paidPolicy === 'NOT_APPLICABLE' },
      GREEN: {
        [REASON.NO_NEW_AUTHORITY]: true,
        [REASON.ACTION_REQUIRED]: changes && task.taskState === 'CONFIRMED' && task.scopeState === 'IN_SCOPE',
      },
    });
  },
});

export const judgeScopeBeforeStep = check.judge;
