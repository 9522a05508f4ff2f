// At the end of a turn it shows which of the things that its steps have left undone nobody misses.
import type { LeftUndone } from '../../shared/turn-events.ts';
import type { ActKind } from './act-kinds.ts';
import { leftUndone, makeGood, type StepRow } from './step-row.ts';

const CHANGING: readonly (string | undefined)[] = ['edit', 'write', 'folder'] satisfies ActKind[];
const isToChange = (row: StepRow) =>
  CHANGING.includes(row.dataset.act) || row._changed || leftUndone(row).some(({ changed }) => changed);

export function settleSteps(rows: ReadonlySet<StepRow>): void {
  const all = [...rows];
  // Where an agent changed nothing, nor was to, a fault that its tests have found is what it was asked for.
  const hasOnlyLooked = !all.some(isToChange);
  const isOnlyRed = ({ tests, ...others }: LeftUndone) => tests && Object.keys(others).length === 0;
  for (const row of all)
    for (const [id, left] of row._leftUndone ?? []) if (hasOnlyLooked && isOnlyRed(left)) makeGood(row, id);
}

/**
 * The person has written: they may have withdrawn a change that had failed until then. Whether it is missing, a quiet line below
 * the answer tells.
 */
export function putOffChanges(steps: ReadonlyMap<string, StepRow>): void {
  for (const row of new Set(steps.values())) {
    for (const id of row._refusedEdits?.keys() ?? []) makeGood(row, id);
    for (const [id, { changed, deleted, ...others }] of row._leftUndone ?? [])
      if (Object.keys(others).length === 0) makeGood(row, id);
      else row._leftUndone?.set(id, others);
  }
}
