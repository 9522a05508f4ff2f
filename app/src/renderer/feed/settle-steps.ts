// Which of the things that its steps have left undone a turn takes for withdrawn.
import { makeGood, type StepRow } from './step-row.ts';

/**
 * The person has written: they may have withdrawn a change that had failed until then. Whether it is missing, a quiet line below
 * the answer tells.
 */
export function putOffChanges(steps: ReadonlyMap<string, StepRow>): void {
  for (const row of new Set(steps.values())) {
    for (const [id, { changed, deleted, ...others }] of row._leftUndone ?? [])
      if (Object.keys(others).length === 0) makeGood(row, id);
      else row._leftUndone?.set(id, others);
  }
}
