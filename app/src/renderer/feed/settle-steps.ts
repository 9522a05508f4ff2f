// At the end of a turn it shows which of the things that its steps have left undone nobody misses.
import type { LeftUndone } from '../../shared/turn-events.ts';
import type { ActKind } from './act-kinds.ts';
import { leftUndone, makeGood, type StepRow, writtenByCommands } from './step-row.ts';

const CHANGING: readonly (string | undefined)[] = ['edit', 'write', 'folder'] satisfies ActKind[];
const isToChange = (row: StepRow) =>
  CHANGING.includes(row.dataset.act) || row._changed || leftUndone(row).some(({ changed }) => changed);

export function settleSteps(rows: ReadonlySet<StepRow>): void {
  const all = [...rows];
  // Where an agent changed nothing, nor was to, a fault that its tests have found is what it was asked for.
  const hasOnlyLooked = !all.some(isToChange);
  const isOnlyRed = ({ tests, ...others }: LeftUndone) => tests && Object.keys(others).length === 0;
  // Whoever does nothing after a message has understood that it withdraws the wish.
  const lastDone = all.findLastIndex((row) => [...(row._changedFiles ?? []), ...writtenByCommands(row)][0]);
  for (const [at, row] of all.entries()) {
    const isWithdrawn = ({ gaveWay }: { readonly gaveWay?: true }) => gaveWay && at >= lastDone;
    for (const [id, left] of row._leftUndone ?? [])
      if (isWithdrawn(left) || (hasOnlyLooked && isOnlyRed(left))) makeGood(row, id);
    for (const [id, edit] of row._refusedEdits ?? []) if (isWithdrawn(edit)) makeGood(row, id);
  }
}

/** "No, forget it": nobody misses what was tried until then, nor what is under way. */
export function withdrawSteps(steps: ReadonlyMap<string, StepRow>): void {
  for (const [id, row] of steps) if (row._outcomes?.get(id) !== 'SUCCEEDED') makeGood(row, id);
}
