// The old names of what a command has moved or deleted in its copy: they go once everything else is written.
import { breathe } from '../../core/breathe.ts';
import { taskCodeOf } from '../../core/task-values.ts';
import { movesWhole } from '../files/index.ts';
import type { FileTurn } from './file-turn.ts';
import type { CopyChange } from './manifest.ts';
import { refusedWord } from './publication-words.ts';
import { isStill, mayRetire, NOT_RETIRED, retire } from './retired-file.ts';
import { removeEmptied, takePlace } from './whole-move.ts';

export const IMPACT_CHANGED = { ok: false, code: 'TASK_IMPACT_RESULT_CHANGED' } as const;

/** Why one of them may not go, for the agent. Else what is to be noted once all is written. */
export async function readMoved(
  { readMap }: FileTurn,
  changes: readonly CopyChange[],
): Promise<{ readonly refusal: string } | { readonly notes: readonly (() => void)[] }> {
  const notes: (() => void)[] = [];
  for (const { path, movedFrom, movedText, isWhole, content, made } of changes) {
    const from = made?.isGone ? path : movedFrom;
    if (!from) continue;
    if (!mayRetire(from)) return { refusal: refusedWord(from, NOT_RETIRED) };
    if (!movedFrom) continue;
    await breathe();
    const text = movedText ?? content ?? '';
    if (!(isWhole ? movesWhole(movedFrom) : isStill(movedFrom, Buffer.from(text))))
      return { refusal: refusedWord(movedFrom, 'It has just changed: run this again.') };
    if (isWhole) continue;
    notes.push(readMap.ownMove(movedFrom, path));
    readMap.noteReadOutput(movedFrom, text);
  }
  return { notes };
}

/** What stands in the way of the old names: somebody has changed a file meanwhile, or its new place is on another disk. */
export async function retireMoved({ readMap }: FileTurn, changes: readonly CopyChange[]) {
  const stayed: string[] = [];
  let isChanged = false;
  for (const { path, movedFrom, movedText, isWhole, content, made } of changes) {
    if (made?.isGone && !removeEmptied(path, readMap)) isChanged = true;
    if (!movedFrom) continue;
    await breathe();
    try {
      const isGone = isWhole
        ? takePlace(movedFrom, path, readMap)
        : retire(movedFrom, Buffer.from(movedText ?? content ?? ''), readMap);
      if (!isGone) isChanged = true;
    } catch (error) {
      if (taskCodeOf(error) === 'TASK_MOVE_SOURCE_TOO_LARGE') stayed.push(movedFrom);
      else isChanged = true;
    }
  }
  if (isChanged) return IMPACT_CHANGED;
  return stayed.length > 0
    ? ({ ok: false, code: 'TASK_WORKCOPY_OTHER_DISK', files: stayed } as const)
    : undefined;
}
