// A move first gives the new names, and then takes the old ones away. What a crash cut off in between ends at the next start.
import { randomUUID } from 'node:crypto';
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { oneAtATime } from '../../../shared/one-at-a-time.ts';
import { listOf, parseRecord, recordOf, textOf } from '../../../shared/values.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { breathe } from '../../core/breathe.ts';
import { isExistingFile, namesIn } from '../../core/look-up.ts';
import { backupDir, recoveryPlan } from '../edits/provider-edits.ts';
import { inNewPlace, isAllowedPath, mkdirsDurable, movesWhole, writeFileAtomic } from '../files/index.ts';
import { isStill, readSource, retire } from './retired-file.ts';
import { isEmptyFile, removeEmptied, takePlace } from './whole-move.ts';

interface Move {
  readonly from: string;
  /** Empty for a file that goes. */
  readonly to: string;
}

const notes = (): string => join(backupDir(), 'moving');
/** The notes of moves under way. */
const live = new Set<string>();

/** While `work` moves these files, the disk knows of it. */
export async function noteMoves<Result>(
  moves: readonly Move[],
  work: () => Promise<Result>,
): Promise<Result> {
  if (moves.length === 0) return work();
  const name = `${randomUUID()}.json`;
  const note = join(notes(), name);
  live.add(name);
  try {
    mkdirsDurable(notes(), 0o700);
    writeFileAtomic(note, JSON.stringify({ moves }), { createOnly: true, mode: 0o600 });
    return await work();
  } finally {
    rmSync(note, { force: true });
    live.delete(name);
  }
}

/**
 * Once interrupted batches are settled, and a project has been opened. What lacks its new name was taken back, or thrown
 * away since. A file that somebody has changed meanwhile stays under both names.
 */
export const endCutMoves = oneAtATime(async (): Promise<void> => {
  for (const name of namesIn(notes())) {
    const note = join(notes(), name);
    const moves = live.has(name) ? [] : movesIn(note);
    if (
      moves.length === 0 ||
      !moves.every(({ from, to }) => isAllowedPath(from) && (!to || isAllowedPath(to)))
    )
      continue;
    const mayGoAgain = isHalfDone(moves);
    for (const { from } of mayGoAgain ? [] : moves.filter(({ to }) => !to))
      attempt('[move] an emptied file stays', () => removeEmptied(from));
    for (const { from, to } of moves.filter((move) => isExistingFile(move.to))) {
      await breathe();
      attempt('[move] an old name stays', () => {
        const isHollow = movesWhole(from) && isEmptyFile(to);
        // Nobody is to take the empty file for their photo.
        if (mayGoAgain) return isHollow && rmSync(to);
        if (isHollow) return takePlace(from, to);
        const bytes = isExistingFile(from) && readSource(to).bytes;
        return bytes && isStill(from, bytes) && retire(from, bytes, null);
      });
    }
    rmSync(note, { force: true });
  }
});

/** The person has found the project in another folder. */
export function followCutMoves(from: string, to: string): void {
  for (const name of namesIn(notes())) {
    const note = join(notes(), name);
    const moves = movesIn(note);
    if (moves.length > 0)
      writeFileAtomic(note, JSON.stringify(inNewPlace({ moves }, from, to)), { mode: 0o600 });
  }
}

const movesIn = (note: string): Move[] =>
  listOf(parseRecord(orElse(() => readFileSync(note, 'utf8'), ''))?.moves)
    .map(recordOf)
    .map(({ from, to }) => ({ from: textOf(from), to: textOf(to) }));

/** The new names may go again, with the rest of their change. */
const isHalfDone = ([first]: readonly Move[]): boolean =>
  orElse(() => recoveryPlan(first?.to || first?.from || '') !== null, true);
