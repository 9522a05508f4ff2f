// What a letter or a workbook would lose or gain by a command, in its words: of the bytes nobody can tell.
import { basename } from 'node:path';
import { fewAtOnce } from '../../core/few-at-once.ts';
import { copiesOf } from '../edits/kept-copies.ts';
import { type DocumentChange, documentChange, isOfficeKind } from '../files/index.ts';
import { leftAs } from './agents-left.ts';
import type { FileTurn } from './file-turn.ts';
import { keptState } from './kept-states.ts';
import type { CopyChange } from './manifest.ts';
import { isNewInAnswer } from './own-files.ts';
import { isOwnWriting, isWorkedIn } from './own-output.ts';
import { writtenBeside } from './person-runs.ts';

/** Each takes a moment, and nobody reads more on one card. */
const READ_MAX = 10;
/** A large one takes much memory. */
const inTurn = fewAtOnce(4);

/** Of these also pictures and looks are compared. */
const TELLS_ALL = /\.(?:doc|xls)[mx]$/i;

/** No agent has made these, but a run of the person's own script, and nobody has saved them since. */
function leftByRun(changes: readonly CopyChange[]): Set<CopyChange> {
  const found = changes
    .filter((change) => !change.made?.isGone && isWorkedIn(change))
    .filter(({ path, beforeRevision }) => leftAs(path, beforeRevision) === undefined);
  return new Set(writtenBeside(found));
}

/**
 * What a line changes in a letter, and what that has lost since before the answer, whose earlier lines may have taken it. In a
 * workbook that an earlier line has broken, the formulas are compared with those from which this one starts again.
 */
async function sinceAnswer(
  turn: FileTurn,
  { path, beforeRevision, made }: CopyChange,
  line: string,
): Promise<DocumentChange | undefined> {
  const changeSince = async (before = '') => (made && before ? documentChange(before, made.at) : undefined);
  const isOfAnswer = turn.written.get(path) === beforeRevision;
  // Of a long list each takes seconds, and the command's answer waits for them.
  const [found, since, sinceCopy] = await Promise.all([
    changeSince(path),
    changeSince(isOfAnswer ? keptState(turn.first.get(path)?.state ?? '') : ''),
    changeSince(copiesOf(path).findLast((copy) => line.includes(basename(copy)))),
  ]);
  if (!found) return undefined;
  return {
    ...found,
    stale: (sinceCopy ?? since ?? found).stale ?? [],
    ...(isOfAnswer && { lost: since ? since.lost : { things: [], looks: [] } }),
    // A later line may put right what an earlier one has changed.
    cells: (since ?? found).cells ?? [],
  };
}

/** In a workbook that the agent makes a formula may be wrong from the start. */
async function formulasOfNewBooks(turn: FileTurn, changes: readonly CopyChange[]) {
  const books = changes.filter(
    ({ path, operation, made }) =>
      made &&
      !made.isGone &&
      /\.xls[mx]$/i.test(path) &&
      (operation === 'create_file' || isNewInAnswer(turn, path)),
  );
  const read = books.slice(0, READ_MAX).map(async (change) => {
    const at = change.made?.at ?? '';
    return [change, (await inTurn(() => documentChange(at, at)))?.stale ?? []] as const;
  });
  return new Map(await Promise.all(read));
}

/** The card for a letter shows what in it goes and comes. */
export async function withLettersRead(
  turn: FileTurn,
  changes: readonly CopyChange[],
  line = '',
): Promise<CopyChange[]> {
  const letters = changes.filter(
    ({ path, operation, made }) => operation === 'edit_file' && made && !made.isGone && isOfficeKind(path),
  );
  const ofRun = leftByRun(changes);
  // A script makes its letters as before. A line of the agent's own may change more in them than was ordered.
  const isByLine = ({ path, outputKind, isSame }: CopyChange) =>
    !outputKind && !isSame && !/\.pdf$/i.test(path) && !isNewInAnswer(turn, path);
  const isOwn = (change: CopyChange) => isByLine(change) && TELLS_ALL.test(change.path);
  // A program that adds rows moves none of the formulas that they have put there.
  const mayMove = ({ path, work }: CopyChange) => work?.isThere === true && /\.(?:xls[mx]|ods)$/i.test(path);
  const mayLeave = (change: CopyChange) =>
    (isOwn(change) || mayMove(change)) && !isNewInAnswer(turn, change.path);
  const shown = letters.filter((change) => turn.isWatched() || isByLine(change) || mayMove(change));
  const byHand = shown.filter((change) => !ofRun.has(change));
  const first = [...new Set([...byHand, ...shown])].slice(0, READ_MAX);
  const found = await Promise.all(first.map((change) => inTurn(() => sinceAnswer(turn, change, line))));
  const read = new Map(first.map((change, at) => [change, found[at]]));
  const ofNewBooks = await formulasOfNewBooks(turn, changes);
  return changes.map((change) => {
    const { rows, lost, isSame, cells = [], stale = [] } = read.get(change) ?? {};
    const ofNew = ofNewBooks.get(change) ?? [];
    const isUnchanged = isOwn(change) ? isSame : change.isSame && isOfficeKind(change.path);
    return {
      ...change,
      ...(change.made && rows && { made: { ...change.made, rows } }),
      ...(lost && isOwn(change) && { lost }),
      ...(cells.length > 0 && isOwnWriting(turn, change) && { cells }),
      ...(stale.length > 0 && mayLeave(change) && { stale }),
      ...(ofNew.length > 0 && { stale: ofNew }),
      ...(isUnchanged && !change.outputKind && ({ isUnchanged } as const)),
      ...(ofRun.has(change) && ({ isOfRun: true } as const)),
    };
  });
}
