// What a letter, a workbook or a page would lose or gain by a command, in its words: of the bytes nobody can tell.
import { breathe } from '../../core/breathe.ts';
import { fewAtOnce } from '../../core/few-at-once.ts';
import { disk } from '../../core/safe/index.ts';
import { readCurrent } from '../edits/provider-edits.ts';
import {
  type DocumentChange,
  documentChange,
  isOfficeKind,
  isPageKind,
  isSameDocument,
} from '../files/index.ts';
import { leftAs, type PageChange, pageChange } from './agents-left.ts';
import type { FileTurn } from './file-turn.ts';
import type { CopyChange } from './manifest.ts';
import { isOwnFile } from './own-files.ts';
import { isBuild, isWorkedIn } from './own-output.ts';
import { isOwnWriting } from './tables-read.ts';

/** Each takes a moment, and nobody reads more on one card. */
const READ_MAX = 10;
/** A large one takes much memory. */
const inTurn = fewAtOnce(4);

/** Of these also pictures and looks are compared. */
const TELLS_ALL = /\.(?:docx|xlsx)$/i;

/** Nobody saves two letters so close to one another. */
const TOGETHER_MS = 2_000;

/** No agent has made these, but a run of the person's own script, and nobody has saved them since. */
function leftByRun(changes: readonly CopyChange[]): Set<CopyChange> {
  const found = changes
    .filter((change) => !change.made?.isGone && isWorkedIn(change))
    .filter(({ path, beforeRevision }) => leftAs(path, beforeRevision) === undefined)
    .map((change) => ({ change, time: disk().stat(change.path)?.mtimeMs ?? 0 }))
    .sort((one, other) => one.time - other.time);
  const isBeside = (time: number, other?: { readonly time: number }) =>
    other !== undefined && Math.abs(other.time - time) < TOGETHER_MS;
  return new Set(
    found.flatMap(({ change, time }, at) =>
      isBeside(time, found[at - 1]) || isBeside(time, found[at + 1]) ? change : [],
    ),
  );
}

/** What a line changes in a letter, and what that has lost since before the answer, whose earlier lines may have taken it. */
async function sinceAnswer(turn: FileTurn, change: CopyChange): Promise<DocumentChange | undefined> {
  const { path, beforeRevision, made } = change;
  const found = made && (await documentChange(path, made.at));
  if (!found || turn.written.get(path) !== beforeRevision) return found;
  const before = turn.before.get(path);
  const since = before && (await documentChange(before, made.at));
  return { ...found, lost: since ? since.lost : { words: [], things: [], looks: [] } };
}

/**
 * The card for a letter shows what in it goes and comes. An agent may also make one anew in its own words, without those of
 * the person that it had put back: then less comes than goes.
 */
export async function withLettersRead(turn: FileTurn, given: readonly CopyChange[]): Promise<CopyChange[]> {
  const changes: CopyChange[] = [];
  for (const change of given) {
    const { path, made } = change;
    if (!made || made.isGone || !isOfficeKind(path)) changes.push(change);
    else {
      await breathe();
      changes.push(isSameDocument(path, made.at) ? { ...change, isSame: true } : change);
    }
  }
  const letters = changes.filter(
    ({ path, operation, made }) => operation === 'edit_file' && made && !made.isGone && isOfficeKind(path),
  );
  const mayHoldTheirs = ({ path, beforeRevision }: CopyChange) =>
    leftAs(path, beforeRevision) === 'WITH_THEIRS' && turn.written.get(path) !== beforeRevision;
  const theirs = new Set(letters.filter((change) => isWorkedIn(change) || mayHoldTheirs(change)));
  const ofRun = leftByRun(changes);
  // A script makes its letters as before. A line of the agent's own may take a picture away with a word.
  const own = new Set(
    letters.filter(
      ({ path, outputKind, isSame }) =>
        !outputKind && !isSame && TELLS_ALL.test(path) && !isOwnFile(turn.made, path),
    ),
  );
  const shown = new Set([...theirs, ...own, ...(turn.isWatched() ? letters : [])]);
  const byHand = [...shown].filter((change) => !ofRun.has(change));
  const first = [...new Set([...byHand, ...shown])].slice(0, READ_MAX);
  const found = await Promise.all(first.map((change) => inTurn(() => sinceAnswer(turn, change))));
  const read = new Map(first.map((change, at) => [change, found[at]]));
  return changes.map((change) => {
    const { rows, lost, forms = [] } = read.get(change) ?? {};
    // Of a letter that nobody has read they may be gone, too.
    const isLess = !rows || lost?.words[0] !== undefined;
    return {
      ...change,
      ...(change.made && rows && { made: { ...change.made, rows } }),
      ...(lost && (own.has(change) || theirs.has(change)) && { lost }),
      // A line of the agent's own may add to a letter. What another program makes anew may lack more than anybody compares.
      ...(rows?.go === '' && own.has(change) && !change.mayLoseWords && ({ isLonger: true } as const)),
      ...(forms.length > 0 && isOwnWriting(turn, change) && { forms }),
      ...(ofRun.has(change) && ({ isOfRun: true } as const)),
      ...(theirs.has(change) && (isWorkedIn(change) || isLess) && ({ mayLoseWords: true } as const)),
    };
  });
}

async function pageIn({ path, operation, content }: CopyChange): Promise<PageChange | undefined> {
  await breathe();
  if (content === null || operation === 'create_file') return pageChange(path, null, content ?? '');
  const old = readCurrent(path);
  return old.ok ? pageChange(path, old.content, content) : undefined;
}

/** Whether a page loses what the person has typed into it since an agent made it. */
export async function withPagesRead(changes: readonly CopyChange[]): Promise<CopyChange[]> {
  const read: CopyChange[] = [];
  for (const change of changes) {
    const isPage = isPageKind(change.path) && !(change.movedFrom || change.made || isBuild(change));
    read.push(isPage ? { ...change, page: await pageIn(change) } : change);
  }
  return read;
}
