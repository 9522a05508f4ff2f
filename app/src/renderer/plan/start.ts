/*
 * Connects the plan to the rest of the app: once `startPlan` has run, its functions can be reached
 * through the shared calls.
 */
import { offer } from '../state/calls/index.ts';
import { startSeparateWindows } from './plan-detach.ts';
import { planQuoteLabel } from './plan-doc.ts';
import { planUncover } from './plan-geometry.ts';
import { closePlanWindow, planStageAround, planStageOf } from './plan-stage.ts';
import { planHandOff, planSendQuotes, renderPlan, restorePlan } from './todo-board.ts';

export function startPlan(): void {
  startSeparateWindows();
  offer({
    // A column without a window gives null, which `closePlanWindow` ignores.
    closePlanWindowOf: (col) => closePlanWindow(planStageOf(col)),
    planHandOff,
    planQuoteLabel,
    planSendQuotes,
    planUncover,
    planWindowCol: (element) => planStageAround(element)?._col ?? null,
    renderPlan,
    restorePlan,
  });
}
