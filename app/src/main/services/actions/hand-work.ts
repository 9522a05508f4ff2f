// What a change does to somebody's own work in a file that agents and programs write: the words that they have typed into it,
// taken out or marked. It is told from three states: how the file was left, what stands there, and what is to come.
import { extname, join, parse } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { breathe } from '../../core/breathe.ts';
import { fewAtOnce } from '../../core/few-at-once.ts';
import { namesIn } from '../../core/look-up.ts';
import { readFileSync } from '../../core/safe/patient-fs.ts';
import {
  documentWork,
  type HandWork,
  handWork,
  hasSameWriter,
  isData,
  isMail,
  isOfficeKind,
  isSameDocument,
  isTypedKind,
  JUDGED_MAX_BYTES,
  likelyWork,
  readableText,
  typedText,
} from '../files/index.ts';
import {
  type Base,
  basesOf,
  type FirstState,
  followBeforeRemade,
  followRenamed,
  GONE,
  type Leaving,
  leftAs,
  noteLeft,
  stateOf,
  type WorkChange,
} from './agents-left.ts';
import type { FileTurn } from './file-turn.ts';
import { holdState, keepState, keptState, pruneStates } from './kept-states.ts';
import type { CopyChange } from './manifest.ts';
import { isBuild, isByOrder, namesInPieces } from './own-output.ts';

/** A longer page is a program's, and nobody types into it. */
const LINES_MAX = 1_000;
/** Of so many files nobody waits until each has been read. */
const LARGE_RUN = 40;
/** Each takes a process of its own. */
const inTurn = fewAtOnce(4);

const NOTHING = { isThere: false, isUndone: false } as const;
/** Some of the file may be theirs, and nobody knows what. */
const UNSURE: HandWork['kept'] = [{ of: 'whole', count: 1 }];
/** Nobody knows what of the work is in the new state. What a program writes is its own, but an agent may have kept all of it. */
const allOf = (isOrder: boolean): WorkChange => ({
  ...{ isThere: true, isUndone: true },
  bases: basesFor(isOrder, isOrder ? UNSURE : []),
});

const readOf = (path: string, text: string) => ({ text: typedText(path, text), looks: {} });
type Read = ReturnType<typeof readOf>;
const isLong = (path: string, text: string): boolean =>
  typedText(path, text).split('\n', LINES_MAX + 1).length > LINES_MAX;

/** What an order changes, the programs that write the file know nothing of. */
const basesFor = (isOrder: boolean, kept: HandWork['kept'] = []): Leaving['bases'] =>
  isOrder ? { agent: kept } : { agent: kept, program: kept };

const editsAfter = ({ kept, missed = [] }: HandWork) => [...kept, ...missed];

interface Run {
  readonly turn: FileTurn;
  readonly line: string;
  readonly isLarge: boolean;
}

function countFrom(turn: FileTurn, path: string, first: FirstState): FirstState {
  turn.first.set(path, first);
  const { state, left } = first;
  for (const each of [state, left.agent?.state, left.program?.state, left.before?.state])
    if (each) holdState(each);
  return first;
}

/** What a later command of the answer does to the person's work counts from there: it may put right what an earlier one has undone. */
function firstState({ turn, isLarge }: Run, { path, beforeRevision }: CopyChange): FirstState | undefined {
  if (turn.written.get(path) === beforeRevision) return turn.first.get(path);
  const state = stateOf(beforeRevision ?? '');
  const first = countFrom(turn, path, { state, left: basesOf(path), was: leftAs(path, beforeRevision) });
  if (!isLarge || first.left.program) keepState(state, { at: path });
  return first;
}

interface States {
  readonly base: Base;
  /** Where the bytes are in which the person may have worked. */
  readonly mine: string;
}

const readAt = (path: string, place: string): Read => readOf(path, readableText(readFileSync(place)));

/** Nothing where that can't be told. */
function compare({ path, content, made }: CopyChange, { base, mine }: States, left: string) {
  const { edits } = base;
  if (made) return inTurn(() => documentWork(path, [left, mine, made.isGone ? left : made.at], edits));
  const next = readOf(path, content ?? '');
  return orElse(() => handWork([readAt(path, left), readAt(path, mine), next], edits), undefined);
}

/** The same where no state is kept with which it could be compared. */
function likelyIn({ path, content, made }: CopyChange, mine: string) {
  if (made) return made.isGone ? undefined : inTurn(() => documentWork(path, [undefined, mine, made.at], []));
  return orElse(() => likelyWork(readAt(path, mine), readOf(path, content ?? '')), undefined);
}

const WHOLE_FILE = '(Whole file)';
export const isBack = ({ work }: CopyChange): boolean => work?.words?.back.includes(WHOLE_FILE) === true;

/** By somebody else than an agent. Who empties the whole folder only makes room for the next run. */
function isTakenAway(path: string): boolean {
  if (leftAs(path, GONE) !== 'CHANGED') return false;
  const { dir, name, ext } = parse(path);
  // Others of its kind, or the same list in another form.
  const isLike = (other: string) => extname(other) === ext || parse(other).name === name;
  return namesIn(dir).some((other) => isLike(other) && leftAs(join(dir, other), null) !== undefined);
}

/** Nobody knows how a program has left it: it was the person's, or an earlier version kept no states. */
async function workWithoutBase(
  { isLarge }: Run,
  change: CopyChange,
  { was }: FirstState,
  { mine, isOrder, isLater }: { mine: string; isOrder: boolean; isLater: boolean },
): Promise<WorkChange | undefined> {
  const { path, made } = change;
  if (was === 'OUTPUT') return { ...NOTHING, bases: basesFor(isOrder) };
  const bases = basesFor(isOrder, UNSURE);
  // An agent's own line may well open their letter and save it with what stood there about its writer.
  if (!isOrder && made && !made.isGone && hasSameWriter(mine, made.at)) return { ...NOTHING, bases };
  // From now on it is known how a program leaves this page, or what an order has put into this table.
  if (!made && !was && !isMail(path)) {
    if (isData(path)) return { isThere: false, bases: basesFor(isOrder) };
    return isOrder ? undefined : { ...NOTHING, bases: basesFor(false) };
  }
  const work = isLarge ? undefined : await likelyIn(change, mine);
  if (!work) return allOf(isOrder);
  // What an order changes in their own letter is told by the letter's name, and what it adds not at all.
  if (isOrder && !isLater) return { isThere: true, isUndone: work.kept.length + work.lost.length > 0, bases };
  const isUndone = work.lost.length > 0;
  const told = { isThere: true, isUndone, words: work, isGuess: true } as const;
  return { ...told, bases: isUndone ? basesFor(isOrder) : bases };
}

/** Once a script writes all of a file anew, what an earlier one had only kept may have been the person's. */
async function keptBefore({ isLarge }: Run, change: CopyChange, left: string): Promise<WorkChange> {
  const { made } = change;
  const isAnew = !isLarge && made && !made.isGone && !hasSameWriter(left, made.at);
  const work = isAnew ? await likelyIn(change, left) : undefined;
  if (!work?.lost.length) return { ...NOTHING, bases: basesFor(false, UNSURE) };
  return { isThere: true, isUndone: true, words: work, isGuess: true, bases: basesFor(false) };
}

/** What an agent has put in by order, and a program now writes by itself, is nobody's work any more. */
async function editsLeft(change: CopyChange, work: HandWork, mine: string, agent?: Base) {
  const left = keptState(agent?.state ?? '');
  const theirs = agent && left ? await compare(change, { base: agent, mine }, left) : undefined;
  return editsAfter({ ...work, ...(theirs && { kept: theirs.kept }) });
}

async function workIn(run: Run, change: CopyChange, first?: FirstState): Promise<WorkChange | undefined> {
  const { turn, line } = run;
  const { path, operation, beforeRevision, mayLoseWords } = change;
  if (operation === 'create_file') {
    const words = { lost: [], back: [WHOLE_FILE] };
    return { ...NOTHING, ...(isTakenAway(path) && { words }), bases: basesFor(false) };
  }
  const isOrder = isByOrder(change, line);
  const isLater = turn.written.get(path) === beforeRevision;
  const mine = isLater ? keptState(first?.state ?? '') : path;
  // The answer itself has made it.
  if (!first || !mine) return { ...NOTHING, bases: basesFor(isOrder) };
  const { agent, program, before } = first.left;
  // What a run of this answer has left out, the agent may put back now.
  const wasLost = Boolean(turn.lost.get(path)?.gone);
  const isOrdered = isOrder && !wasLost && !(mayLoseWords && program);
  const base = isOrdered ? agent : (program ?? before);
  const left = keptState(base?.state ?? '');
  if (!base || !left) return workWithoutBase(run, change, first, { mine, isOrder, isLater });
  const isUntouched = base.state === first.state;
  // "Discard changes" has brought back what an agent had left before.
  const isOlder = first.was === 'OUTPUT' && ![agent?.state, program?.state].includes(first.state);
  if (isOlder || (isUntouched && base.edits.length === 0)) return { ...NOTHING, bases: basesFor(isOrder) };
  if (isUntouched && !isOrder && base.edits.every(({ of }) => of === 'whole'))
    return keptBefore(run, change, left);
  const work = await compare(change, { base, mine }, left);
  const count = (work?.kept.length ?? 0) + (work?.lost.length ?? 0) + (work?.back.length ?? 0);
  // A tick or a signature in a PDF is no text.
  if (!work || (count === 0 && !isUntouched && extname(path).toLowerCase() === '.pdf')) return allOf(isOrder);
  const isUndone = work.lost.length + work.back.length > 0;
  const hasOrders = !isOrder && agent?.state !== base.state && work.kept.length > 0;
  const edits = hasOrders ? await editsLeft(change, work, mine, agent) : editsAfter(work);
  const isAnew = !isOrder && !change.isLonger && (count > 0 || !isUntouched);
  // With their words the agent brings back the figures beside them, which a program had written.
  const isAgain = work.isAgain || (wasLost && work.kept.length > 0);
  return { isThere: count > 0, isUndone, isAnew, words: work, bases: basesFor(isOrder && !isAgain, edits) };
}

/** A list in the encoding of its country comes by its bytes, and people type into it as into any other. */
function asPage(change: CopyChange): CopyChange {
  const { made, ...page } = change;
  const { path } = change;
  const isText = isTypedKind(path) && !isMail(path);
  if (!made || made.isGone || !isText || made.size > JUDGED_MAX_BYTES) return change;
  return { ...page, content: readableText(readFileSync(made.at)) };
}

async function withWork(run: Run, given: CopyChange): Promise<CopyChange> {
  const change = asPage(given);
  const { path, operation, made, movedFrom, content } = change;
  const isDocument = made !== undefined && (isOfficeKind(path) || isMail(path));
  const isPage = !made && isTypedKind(path) && !isLong(path, content ?? '');
  if (movedFrom || isBuild(change) || content === null || !(isPage || isDocument)) return given;
  const first = operation === 'edit_file' ? firstState(run, change) : undefined;
  const work = await workIn(run, change, first);
  if (!made || made.isGone || !isSameDocument(path, made.at)) return { ...given, work };
  // It has kept all of their work, of which the next run may know nothing.
  return { ...given, isSame: true, work: work && { ...NOTHING, bases: work.bases } };
}

export async function withWorkRead(
  turn: FileTurn,
  changes: readonly CopyChange[],
  line = '',
): Promise<CopyChange[]> {
  const run = { turn, line, isLarge: changes.length > LARGE_RUN };
  for (const { path, operation } of changes) if (operation === 'create_file') followBeforeRemade(path);
  followRenamed(changes.flatMap(({ path, operation }) => (operation === 'edit_file' ? path : [])));
  const read: Promise<CopyChange>[] = [];
  for (const change of changes) {
    await breathe();
    read.push(withWork(run, change));
  }
  return Promise.all(read);
}

/** Once the changes are written. */
export async function keepStates(turn: FileTurn, changes: readonly CopyChange[]): Promise<void> {
  const typed = changes.filter(({ work, made }) => work?.bases && !made?.isGone);
  for (const { path, made, content, work } of typed) {
    await breathe();
    const state = stateOf(turn.written.get(path) ?? '');
    keepState(state, made ? { at: made.at } : { text: content ?? '' });
    // What the agent has brought back by order, it may undo itself later in the answer.
    if (work?.words?.isAgain) countFrom(turn, path, { state, left: basesOf(path), was: 'OUTPUT' });
  }
  if (typed.length > 0) pruneStates();
}

function notePage(path: string, at: string): void {
  const bytes = readFileSync(at);
  if (bytes.length > JUDGED_MAX_BYTES || isLong(path, readableText(bytes))) return;
  const revision = sha256Hex(bytes);
  noteLeft(path, revision, { bases: basesFor(false) });
  keepState(stateOf(revision), { at });
}

/** A program has written these files into `folder` just as they were: from now on it is known how it leaves a page. */
export function noteUnchanged(project: string, folder: string, names: readonly string[], line: string): void {
  if (names.length > LARGE_RUN) return;
  for (const name of names) {
    const path = join(project, name);
    // A table of the person stays theirs, though a program has written it again.
    const isPage = isTypedKind(path) && !isData(path) && !isMail(path);
    if (isPage && !leftAs(path, null) && !namesInPieces(line, path))
      attempt('[actions] how a page was left is not noted', () => notePage(path, join(folder, name)));
  }
}

/** After a file tool has written a page. `old`: null where there was none. */
export function workAfterTool(path: string, old: string | null, next: string): Leaving['bases'] {
  if (!isTypedKind(path) || isLong(path, next)) return undefined;
  if (old === null) return basesFor(false);
  followRenamed([path]);
  const { agent, program } = basesOf(path);
  if (!agent && !program && isData(path)) return basesFor(true);
  const left = agent && keptState(agent.state);
  if (!left) return undefined;
  const base = readFileSync(left, 'utf8');
  const states = [base, old, next].map((text) => readOf(path, text)) as [Read, Read, Read];
  const isUntouched = base === old && agent.edits.length === 0;
  return basesFor(true, isUntouched ? [] : editsAfter(handWork(states, agent.edits)));
}

/** What the answer has undone in a page so far, once a file tool has changed it, too. */
export function workSince({ first }: FileTurn, path: string, next: string): HandWork | undefined {
  const { state = '', left } = first.get(path) ?? {};
  const mine = keptState(state);
  const program = left?.program ?? left?.before;
  const base = keptState(program?.state ?? '');
  if (!mine) return undefined;
  const now = readOf(path, next);
  const read = () =>
    base
      ? handWork([readAt(path, base), readAt(path, mine), now], program?.edits)
      : likelyWork(readAt(path, mine), now);
  return orElse(read, undefined);
}
