import { offer } from '../state/calls/index.ts';
import { startSeparateWindows } from './plan-detach.ts';
import { closePlanWindow, planStageOf } from './plan-stage.ts';

export function startPlan(): void {
  startSeparateWindows();
  offer({ closePlanWindowOf: (col) => closePlanWindow(planStageOf(col)) });
}
