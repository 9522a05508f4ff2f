// What a letter or a workbook would lose or gain by a command, in its words: of the bytes nobody can tell.
import { changedWords, isOfficeKind } from '../files/index.ts';
import { leftAs } from './agents-left.ts';
import type { FileTurn } from './file-turn.ts';
import type { CopyChange } from './manifest.ts';
import { isWorkedIn } from './own-output.ts';

/** Each takes a moment, and nobody reads more on one card. */
const READ_MAX = 10;

const linesOf = (text: string): number => text.split('\n').length;

/**
 * Of letters in which the person has worked the card shows what in them goes and comes. An agent may also make such a letter
 * anew in its own words, without those of the person that it had put back: then fewer lines come than go.
 */
export async function withLettersRead(turn: FileTurn, changes: readonly CopyChange[]): Promise<CopyChange[]> {
  const told: CopyChange[] = [];
  let read = 0;
  for (const change of changes) {
    const { path, made, beforeRevision } = change;
    const isTold = isWorkedIn(change);
    const mayHoldTheirs =
      leftAs(path, beforeRevision) === 'WITH_THEIRS' && turn.written.get(path) !== beforeRevision;
    if (!made || made.isGone || !isOfficeKind(path) || !(isTold || mayHoldTheirs)) {
      told.push(change);
      continue;
    }
    const rows = read < READ_MAX ? await changedWords(path, made.at) : undefined;
    read += 1;
    // Of a letter that nobody has read they may be gone, too.
    const mayLoseWords = isTold || !rows || linesOf(rows.go) > linesOf(rows.come);
    told.push(mayLoseWords ? { ...change, made: { ...made, ...(rows && { rows }) }, mayLoseWords } : change);
  }
  return told;
}
