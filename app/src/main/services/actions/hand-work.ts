// What a change does to somebody's own work in a file that agents and programs write: the words that they have typed into it,
// taken out or marked. It is told from three states: how the file was left, what stands there, and what is to come.
import { extname, join, parse } from 'node:path';
import { orElse } from '../../core/attempt.ts';
import { breathe } from '../../core/breathe.ts';
import { fewAtOnce } from '../../core/few-at-once.ts';
import { namesIn } from '../../core/look-up.ts';
import { readFileSync } from '../../core/safe/patient-fs.ts';
import {
  documentWork,
  type HandWork,
  handWork,
  hasSameWriter,
  isSameDocument,
  isTypedDocument,
  isTypedKind,
  likelyWork,
  typedText,
} from '../files/index.ts';
import { type Base, basesOf, type Leaving, leftAs, stateOf, type WorkChange } from './agents-left.ts';
import type { FileTurn } from './file-turn.ts';
import { holdState, keepState, keptState, pruneStates } from './kept-states.ts';
import type { CopyChange } from './manifest.ts';
import { GONE } from './own-files.ts';
import { isBuild, isByOrder } from './own-output.ts';

/** A longer page is a program's, and nobody types into it. */
const LINES_MAX = 1_000;
/** Of so many files nobody waits until each has been read. */
const LARGE_RUN = 40;
/** Each takes a process of its own. */
const inTurn = fewAtOnce(4);

/** Stands for a state that nobody has kept. */
const UNKNOWN: Base = { state: 'unknown', edits: [] };
const NOTHING = { isThere: false, isUndone: false } as const;
/** Nobody knows what of the work is in the new state. What a program writes is its own, but an agent may have kept all of it. */
const allOf = (isOrder: boolean): WorkChange => ({
  ...{ isThere: true, isUndone: true },
  bases: basesFor(isOrder, isOrder ? [{ of: 'whole', count: 1 }] : []),
});

const readOf = (path: string, text: string) => ({ text: typedText(path, text), looks: {} });
type Read = ReturnType<typeof readOf>;
const isLong = (text: string): boolean => text.split('\n', LINES_MAX + 1).length > LINES_MAX;

/** What an order changes, the programs that write the file know nothing of. */
const basesFor = (isOrder: boolean, kept: HandWork['kept'] = []): Leaving['bases'] =>
  isOrder ? { agent: kept } : { agent: kept, program: kept };

const editsAfter = ({ kept, missed = [] }: HandWork) => [...kept, ...missed];

interface Run {
  readonly turn: FileTurn;
  readonly line: string;
  readonly isLarge: boolean;
}

interface States {
  readonly base: Base;
  /** Where the bytes are that the change replaces. */
  readonly mine: string;
}

/** What the file is compared with. A later command of the same answer may put right what an earlier one has undone. */
function statesFor(turn: FileTurn, change: CopyChange, isOrder: boolean): States | undefined {
  const { path, beforeRevision, mayLoseWords } = change;
  const [base, mine] = [turn.bases.get(path), turn.before.get(path)];
  if (base && mine && turn.written.get(path) === beforeRevision) return { base, mine };
  const { agent, program } = basesOf(path);
  const last = isOrder && !mayLoseWords ? agent : program;
  return last && { base: last, mine: path };
}

/** Nothing where that can't be told. */
function compare({ path, content, made }: CopyChange, { base, mine }: States, left: string) {
  if (made) return inTurn(() => documentWork([left, mine, made.isGone ? left : made.at], base.edits));
  const textAt = (place: string) => readOf(path, readFileSync(place, 'utf8'));
  return orElse(
    () => handWork([textAt(left), textAt(mine), readOf(path, content ?? '')], base.edits),
    undefined,
  );
}

/** The same where no state is kept with which it could be compared. Of many files that would take too long. */
function likelyIn({ path, content, made }: CopyChange, mine: string) {
  if (made) return made.isGone ? undefined : inTurn(() => documentWork([undefined, mine, made.at], []));
  return orElse(
    () => likelyWork(readOf(path, readFileSync(mine, 'utf8')), readOf(path, content ?? '')),
    undefined,
  );
}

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
  { turn, isLarge }: Run,
  change: CopyChange,
  isOrder: boolean,
  mine: string,
): Promise<WorkChange | undefined> {
  const { path, beforeRevision, made } = change;
  const [was, bases] = [leftAs(path, beforeRevision), basesFor(isOrder)];
  // An agent's own line may well open their letter and save it with what stood there about its writer.
  const isOutput = was === 'OUTPUT' || (!isOrder && made && !made.isGone && hasSameWriter(path, made.at));
  if (isOutput && mine === path) return { ...NOTHING, bases };
  if (!made && !was && !/\.eml$/i.test(path)) return undefined;
  const work = isLarge ? undefined : await likelyIn(change, mine);
  if (!work) return allOf(isOrder);
  // What an order changes in their own letter is told by the letter's name, and what it adds not at all.
  if (isOrder && mine === path)
    return { isThere: true, isUndone: work.kept.length + work.lost.length > 0, bases };
  const isUndone = work.lost.length > 0;
  if (isUndone && mine === path) turn.bases.set(path, UNKNOWN);
  return { isThere: true, isUndone, words: work, isGuess: true, bases };
}

async function workIn(run: Run, change: CopyChange): Promise<WorkChange | undefined> {
  const { turn, line } = run;
  const { path, operation, beforeRevision } = change;
  if (operation === 'create_file') {
    const words = { lost: [], back: ['(Whole file)'] };
    return { ...NOTHING, ...(isTakenAway(path) && { words }), bases: basesFor(false) };
  }
  const isOrder = isByOrder(change, line);
  const states = statesFor(turn, change, isOrder);
  const left = states && keptState(states.base.state);
  if (!states || !left)
    return workWithoutBase(run, change, isOrder, states?.base === UNKNOWN ? states.mine : path);
  const { base, mine } = states;
  const { agent, program } = basesOf(path);
  const [now, last] = [stateOf(beforeRevision ?? ''), [agent?.state, program?.state]];
  // "Discard changes" has brought back what an agent had left before.
  if (!last.includes(now) && leftAs(path, beforeRevision) === 'OUTPUT')
    return { ...NOTHING, bases: basesFor(isOrder) };
  const isUntouched = mine === path && base.state === now;
  if (isUntouched && base.edits.length === 0) return { ...NOTHING, bases: basesFor(isOrder) };
  const work = await compare(change, states, left);
  const count = (work?.kept.length ?? 0) + (work?.lost.length ?? 0) + (work?.back.length ?? 0);
  // A tick or a signature in a PDF is no text.
  if (!work || (count === 0 && !isUntouched && extname(path).toLowerCase() === '.pdf')) return allOf(isOrder);
  const isUndone = work.lost.length + work.back.length > 0;
  if (isUndone && mine === path) {
    turn.bases.set(path, base);
    holdState(base.state);
  }
  return {
    isThere: count > 0,
    isUndone,
    words: work,
    bases: basesFor(isOrder, editsAfter(work)),
  };
}

async function withWork(run: Run, change: CopyChange): Promise<CopyChange> {
  const { path, made, movedFrom, content } = change;
  const isDocument = made !== undefined && isTypedDocument(path);
  const isPage = !made && isTypedKind(path) && !isLong(content ?? '');
  if (movedFrom || isBuild(change) || content === null || !(isPage || isDocument)) return change;
  if (made && !made.isGone && isSameDocument(path, made.at)) return { ...change, isSame: true };
  return { ...change, work: await workIn(run, change) };
}

export async function withWorkRead(
  turn: FileTurn,
  changes: readonly CopyChange[],
  line = '',
): Promise<CopyChange[]> {
  const run = { turn, line, isLarge: changes.length > LARGE_RUN };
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
  for (const { path, made, content } of typed) {
    await breathe();
    keepState(stateOf(turn.written.get(path) ?? ''), made ? { at: made.at } : { text: content ?? '' });
  }
  if (typed.length > 0) pruneStates();
}

/** After a file tool has written a page. `old`: null where there was none. */
export function workAfterTool(path: string, old: string | null, next: string): Leaving['bases'] {
  if (!isTypedKind(path) || isLong(next)) return undefined;
  if (old === null) return basesFor(false);
  const { agent } = basesOf(path);
  const left = agent && keptState(agent.state);
  if (!left) return undefined;
  const base = readFileSync(left, 'utf8');
  const states = [base, old, next].map((text) => readOf(path, text)) as [Read, Read, Read];
  const isUntouched = base === old && agent.edits.length === 0;
  return basesFor(true, isUntouched ? [] : editsAfter(handWork(states, agent.edits)));
}
