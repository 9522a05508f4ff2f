// Whether a change keeps what somebody has done in a file since a program last wrote it. Three states tell it: how that program
// left the file, what stands there, and what is to come.
import { basename, extname, join, parse } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { breathe } from '../../core/breathe.ts';
import { fewAtOnce } from '../../core/few-at-once.ts';
import { namesIn } from '../../core/look-up.ts';
import { readFileSync } from '../../core/safe/patient-fs.ts';
import { replacedDir } from '../edits/provider-edits.ts';
import {
  documentWork,
  type HandEdit,
  handWork,
  hasSamePainter,
  hasSameWriter,
  isData,
  isMail,
  isOfficeKind,
  isSameDocument,
  isTypedKind,
  JUDGED_MAX_BYTES,
  readableText,
  typedText,
  UNSURE,
} from '../files/index.ts';
import {
  type FirstState,
  followBeforeRemade,
  followRenamed,
  GONE,
  type Leaving,
  leftAs,
  noteLeft,
  notesOf,
  stateOf,
  type WorkChange,
} from './agents-left.ts';
import type { FileTurn } from './file-turn.ts';
import { holdState, keepState, keptState, pruneStates } from './kept-states.ts';
import type { CopyChange } from './manifest.ts';
import { isBuild, isByOrder, namesInPieces } from './own-output.ts';
import { writtenInTerminal } from './person-runs.ts';
import { isBroughtBack } from './tables-read.ts';

/** A longer page is a program's, and nobody types into it. */
const LINES_MAX = 1_000;
/** Of so many files nobody waits until each has been read. */
const LARGE_RUN = 40;
/** Each takes a process of its own. */
const inTurn = fewAtOnce(4);

const TAG = /<(?:[^<>"']|"[^"]*"|'[^']*')+>/g;
const ADDED = /^<(?:\/?(?:html|head|body|tbody)|!doctype html)>$/i;
/** The studio saves a page as a browser writes it: with other line breaks, and with tags that nobody need type. */
const asSaved = (page: string): string =>
  page
    .replace(TAG, (tag) => {
      const written = tag.replace(/\s+/g, ' ').replace(/ ?\/?>$/, '>');
      return ADDED.test(written) ? '' : written;
    })
    .replace(/>\s*</g, '>\n<');

/** Into a page people also write how it looks. */
const readOf = (path: string, text: string) => ({
  text: /\.(?:html?|svg)$/i.test(path) ? asSaved(text) : typedText(path, text),
  looks: {},
});
const readAt = (path: string, place: string) => readOf(path, readableText(readFileSync(place)));
const isLong = (path: string, text: string): boolean =>
  typedText(path, text).split('\n', LINES_MAX + 1).length > LINES_MAX;

interface Run {
  readonly turn: FileTurn;
  readonly line: string;
  readonly isLarge: boolean;
  readonly inTerminal: ReadonlySet<string>;
}

/**
 * What the person may miss: the state in which the answer finds the file. Where it has put something in by order itself, that
 * counts as well once a program writes the file. Nothing where the answer has made it.
 */
function firstState(
  { turn, isLarge, inTerminal }: Run,
  change: CopyChange,
  isRun: boolean,
): FirstState | undefined {
  const { path, beforeRevision } = change;
  const state = stateOf(beforeRevision ?? '');
  const found = turn.first.get(path);
  const notes = notesOf(path);
  const isOfAnswer = turn.written.get(path) === beforeRevision;
  if (isOfAnswer && !(found && isRun && notes.base !== state)) return found;
  const ofProgram = inTerminal.has(path) ? state : notes.base;
  // An order changes what stood there last, whoever had written it.
  const base = isRun ? ofProgram : notes.states[0];
  const first = { ...notes, state, base, was: leftAs(path, beforeRevision) };
  turn.first.set(path, first);
  for (const each of [state, base]) if (each) holdState(each);
  if (!isLarge || notes.base) keepState(state, { at: path });
  return first;
}

/** `left`: where the bytes of the program's last run are. Nothing where the states can't be read. */
function compare(
  { path, content, made }: CopyChange,
  left: string | undefined,
  mine: string,
  edits: readonly HandEdit[],
) {
  if (made) return inTurn(() => documentWork(path, [left, mine, (made.isGone && left) || made.at], edits));
  const base = () => (left ? readAt(path, left) : undefined);
  return orElse(() => handWork([base(), readAt(path, mine), readOf(path, content ?? '')], edits), undefined);
}

/** By somebody else than an agent. Who empties the whole folder only makes room for the next run. */
function isTakenAway(path: string): boolean {
  if (leftAs(path, GONE) !== 'CHANGED') return false;
  const { dir, name, ext } = parse(path);
  // Others of its kind, or the same list in another form.
  const isLike = (other: string) => extname(other) === ext || parse(other).name === name;
  return namesIn(dir).some((other) => isLike(other) && leftAs(join(dir, other), null) !== undefined);
}

/** Nobody knows how a program has left the file: it may be the person's own, whole or in part. */
async function workInOwn({ isLarge }: Run, change: CopyChange, mine: string, isRun: boolean) {
  const { path, made } = change;
  // Whose a table or a mail is nobody can tell, and a page counts as the agent's text.
  if (isData(path)) return { isThere: false, isRun, kept: [] };
  if (!made) return isRun ? { isThere: false, isKept: true, isRun, kept: [] } : undefined;
  if (made.isGone) return { isThere: true, isKept: false, isRun, kept: [] };
  // Who opens their letter and changes a day there leaves the rest. What an order changes in a list is told by its cells.
  const isOnlyChanged = hasSameWriter(mine, made.at) || (!isRun && /\.(?:xlsx|ods)$/i.test(path));
  if (isOnlyChanged) return { isThere: !isRun, isKept: true, isRun, kept: [UNSURE] };
  const work = isLarge ? undefined : await compare(change, undefined, mine, []);
  const isKept = work?.isKept ?? isSameDocument(mine, made.at);
  return { isThere: true, isKept, isRun, kept: isRun && !isKept ? [] : [UNSURE] };
}

/**
 * An order for a word of what they have saved in an office program opens that, or its copy, and leaves the rest. A program that
 * makes letters names itself in them.
 */
function isOpened({ path, outputKind, made }: CopyChange, mine: string): boolean {
  const left = keptState(notesOf(path).base ?? '');
  if (outputKind || !made || !left) return false;
  return hasSameWriter(mine, made.at) && !hasSameWriter(left, mine);
}

/** Who deletes a list and then orders it by its name wants it back. */
const isOrderedByName = ({ turn, line }: Run, path: string): boolean =>
  [turn.userText, line].every((text) => text?.includes(basename(path)));

async function workIn(run: Run, change: CopyChange): Promise<WorkChange | undefined> {
  const { path, operation, made, beforeRevision } = change;
  const untouched = { isThere: false, isKept: true, kept: [] };
  if (operation === 'create_file')
    return { ...untouched, isRun: true, isBack: isTakenAway(path) && !isOrderedByName(run, path) };
  const isRun = !isByOrder(change, run.line);
  const first = firstState(run, change, isRun);
  const { state = '', base = '', was, states = [], edits = [] } = first ?? {};
  const mine = first && (state === stateOf(beforeRevision ?? '') ? path : keptState(state));
  const left = keptState(base);
  const isAsLeft = state === base && edits.length === 0;
  // "Discard changes" may have brought back what an agent had left before.
  const isOlder = was === 'OUTPUT' && (!left || ![base, states[0]].includes(state));
  if (!mine || isAsLeft || isOlder) return { ...untouched, isRun };
  const known = edits.filter(({ look }) => look !== UNSURE.look);
  const isUnsure = known.length < edits.length;
  const isOfProgram = made && [mine, left].some((each) => each && hasSameWriter(each, made.at));
  if (!left || (isUnsure && isRun && !isOfProgram)) return workInOwn(run, change, mine, isRun);
  if (known.length === 0 && state === base) return { ...untouched, isRun, kept: edits };
  const work = await compare(change, left, mine, edits);
  // A tick or a signature in a PDF is no text.
  if (!work || (!work.isThere && state !== base && extname(path).toLowerCase() === '.pdf'))
    return { isThere: true, isKept: false, isRun, kept: isRun ? [] : [UNSURE] };
  // What only an order had changed there, a newer one may change again: the day in all letters of a script.
  const isOfOrders = state === states[0] && edits.length === 0;
  if (isRun && isOfOrders && work.isRenewed) return { ...untouched, isRun, kept: work.kept };
  // A word that an order has changed in their sentence leaves it theirs, and is no run of the program.
  const isReworded = !change.outputKind && work.isReworded === true;
  return {
    ...work,
    isRun: isRun && !isReworded,
    isKept: work.isKept || isReworded || isOpened(change, mine),
  };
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
  const isPicture = made !== undefined && operation === 'edit_file' && /\.png$/i.test(path);
  if (isPicture && !made.isGone && hasSamePainter(path, made.at)) return { ...given, isSame: true };
  if (movedFrom || isBuild(change) || content === null || !(isPage || isDocument)) return given;
  const found = await workIn(run, change);
  // Who orders a kept copy back misses nothing of what came after it. A script may write such a state by itself.
  const isCopy = run.line.includes(replacedDir()) && (await isBroughtBack(given));
  const work = found && { ...found, isKept: found.isKept || isCopy };
  const isSame = work && made && !made.isGone && isSameDocument(path, made.at);
  return { ...given, work, ...(isSame && ({ isSame: true } as const)) };
}

export async function withWorkRead(
  turn: FileTurn,
  changes: readonly CopyChange[],
  line = '',
): Promise<CopyChange[]> {
  const run = { turn, line, isLarge: changes.length > LARGE_RUN, inTerminal: writtenInTerminal(changes) };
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
  const typed = changes.filter(({ work, made }) => work && !made?.isGone);
  for (const { path, made, content } of typed) {
    await breathe();
    keepState(stateOf(turn.written.get(path) ?? ''), made ? { at: made.at } : { text: content ?? '' });
  }
  if (typed.length > 0) pruneStates();
}

function notePage(path: string, at: string): void {
  const bytes = readFileSync(at);
  if (bytes.length > JUDGED_MAX_BYTES || isLong(path, readableText(bytes))) return;
  const revision = sha256Hex(bytes);
  noteLeft(path, revision, { work: { isRun: true, kept: [] } });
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
export function workAfterTool(path: string, old: string | null, next: string): Leaving['work'] {
  if (!isTypedKind(path) || isLong(path, next)) return undefined;
  if (old === null) return { isRun: true, kept: [] };
  followRenamed([path]);
  const { states, edits } = notesOf(path);
  if (states.length === 0 && isData(path)) return { isRun: false, kept: [] };
  const left = keptState(states[0] ?? '');
  if (!left) return undefined;
  const { kept } = handWork([readAt(path, left), readOf(path, old), readOf(path, next)], edits);
  return { isRun: false, kept };
}

/** Whether a page has all again that stood there when the answer first changed it. */
export function hasAllAgain({ first }: FileTurn, path: string, next: string): boolean {
  const { state = '', base = '', edits } = first.get(path) ?? {};
  const [left, mine] = [keptState(base), keptState(state)];
  const read = (place?: string) => (place ? readAt(path, place) : undefined);
  return orElse(
    () => !!mine && handWork([read(left), readAt(path, mine), readOf(path, next)], edits).isKept,
    false,
  );
}
