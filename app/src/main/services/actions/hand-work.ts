// Whether a change keeps what somebody has done in a file since a program last wrote it. Four states tell it: how that program
// left the file, how an agent has left it since by order, what stands there, and what is to come.
import { basename, extname, join, parse, resolve } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { attempt, orElse } from '../../core/attempt.ts';
import { breathe } from '../../core/breathe.ts';
import { fewAtOnce } from '../../core/few-at-once.ts';
import { namesIn } from '../../core/look-up.ts';
import { readFileSync } from '../../core/safe/patient-fs.ts';
import { isCode } from '../evidence/project/project-snapshot-facts.ts';
import { fileSnapshot } from '../evidence/reads/disk-snapshots.ts';
import {
  documentWork,
  type FileStates,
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
  namesWriter,
  readableText,
  typedText,
  UNSURE,
  without,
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
import { changedPrograms, isBuild, isByOrder, namesInPieces } from './own-output.ts';
import { writtenInTerminal } from './person-runs.ts';
import { hasNewer, isCopiedBack } from './tables-read.ts';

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
  /** The line also writes a program, whose words are no order for the files that it makes. */
  readonly hasProgram: boolean;
  readonly inTerminal: ReadonlySet<string>;
  /** What the scripts that the line calls edit where it stands. */
  readonly inPlace: string;
  readonly changedPrograms: ReadonlySet<string>;
}

const EDITS_IN_PLACE = /^.*\b(?:sed|perl)\s(?:.*\s)?-\w*i.*$/gm;

/** `bash release.sh` with `sed -i "s/^## Unreleased/## 1.9/" CHANGELOG.md` in it is an order like that line itself. */
const editedInPlace = (line: string, folder: string): string =>
  line
    .split(/[\s"';&|()]+/)
    .filter((word) => /\.(?:ba|z)?sh$/.test(word))
    .flatMap((script) => fileSnapshot(resolve(folder, script))?.text.match(EDITS_IN_PLACE) ?? [])
    .join('\n');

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
  const ofTerminal = inTerminal.has(path) && { base: state, last: state };
  const first = { last: notes.states[0], ...notes, ...ofTerminal, state, was: leftAs(path, beforeRevision) };
  if (ofTerminal && notes.base)
    noteLeft(path, beforeRevision ?? '', { work: { ...notes, isRun: true }, isPersons: true });
  turn.first.set(path, { ...first, found: found && !isOfAnswer ? withOthers(turn, path, found) : undefined });
  for (const each of [state, first.base, first.last]) if (each) holdState(each);
  if (!isLarge || notes.base) keepState(state, { at: path });
  return first;
}

/** A service may add to the list out of which an answer takes rows by several commands: all of them are told. */
function withOthers({ written }: FileTurn, path: string, { found, state }: FirstState): string | undefined {
  const [before, left] = [found ?? state, stateOf(written.get(path) ?? '')].map(keptState);
  if (!before || !left || isOfficeKind(path)) return undefined;
  return orElse(() => {
    const linesOf = (at: string) => readableText(readFileSync(at)).split('\n');
    const [wrote, now] = [linesOf(left), linesOf(path)];
    const text = [...without(linesOf(before), without(wrote, now)), ...without(now, wrote)].join('\n');
    const merged = stateOf(sha256Hex(text));
    holdState(merged);
    keepState(merged, { text });
    return merged;
  }, undefined);
}

type Before = Omit<FileStates<string>, 'next'>;

/** Where the bytes of these states are. Without those of the program's last run nothing can be told. */
function statesBefore(
  mine: string,
  { state, base = '', last = '' }: Pick<FirstState, 'state' | 'base' | 'last'>,
): Before {
  const left = keptState(base);
  // A long list is read only once.
  const placeOf = (each: string) => (each === state ? mine : keptState(each));
  return { mine, ...(left && { base: left, last: last === base ? undefined : placeOf(last) }) };
}

/** Nothing where the states can't be read. */
function workInPage(path: string, next: string, before: Before, edits: readonly HandEdit[], isRun: boolean) {
  const read = (place?: string) => (place ? readAt(path, place) : undefined);
  return orElse(() => {
    const [base, last] = [read(before.base), read(before.last)];
    const states = { base, last, mine: readAt(path, before.mine), next: readOf(path, next) };
    return handWork(states, edits, isRun);
  }, undefined);
}

function compare(change: CopyChange, before: Before, edits: readonly HandEdit[], isRun: boolean) {
  const { path, content, made } = change;
  if (!made) return workInPage(path, content ?? '', before, edits, isRun);
  const next = (made.isGone && before.base) || made.at;
  return inTurn(() => documentWork(path, { ...before, next }, edits, isRun));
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
  if (isData(path)) return { isThere: false, isRun, edits: [] };
  if (!made) {
    if (!isRun) return undefined;
    // The disk may have had no room to keep how a program had left it. Somebody has changed it since.
    const isKept = !notesOf(path).base || (await compare(change, { mine }, [], true))?.isKept !== false;
    return { isThere: !isKept, isKept, isRun, edits: [] };
  }
  if (made.isGone) return { isThere: true, isKept: false, isRun, edits: [] };
  // Who opens their letter and changes a day there leaves the rest. What an order changes in a list is told by its cells.
  const isOnlyChanged =
    [mine, path].every((each) => hasSameWriter(each, made.at)) ||
    (mine === path && !isRun && /\.(?:xls[mx]|ods)$/i.test(path));
  if (isOnlyChanged) return { isThere: !isRun, isKept: true, isRun, edits: [UNSURE] };
  const work = isLarge ? undefined : await compare(change, { mine }, [], true);
  const isKept = work?.isKept ?? isSameDocument(mine, made.at);
  const edits = isRun && !isKept ? [] : [UNSURE];
  return { isThere: true, isKept, isRun, edits, ...(!isRun && work && { missing: work.missing }) };
}

/**
 * Of what somebody has saved in an office program: who changes a word there opens that and leaves its name in it. A program that
 * makes letters names itself. Nothing where both names are the same, or where there are none, as in what a bare script writes.
 */
function isOpened({ path, made }: CopyChange): boolean | undefined {
  const { base = '', states } = notesOf(path);
  // What stood there before an agent's first order may be the person's own.
  const left = states.includes(base) ? keptState(base) : undefined;
  if (!made || !left || hasSameWriter(left, path) || ![path, made.at].some(namesWriter)) return undefined;
  // A program that opens an Excel list names itself, too.
  return hasSameWriter(path, made.at) || (/\.(?:doc[mx]|odt)$/i.test(path) ? false : undefined);
}

/**
 * An order may also put another letter into its place. What older orders had put there the agent may drop by that, but the person
 * would miss all that they have typed themselves.
 */
async function workInNewLetter(change: CopyChange, { mine, base, last }: Before, edits: readonly HandEdit[]) {
  const theirs = edits.filter(({ isOrdered }) => !isOrdered);
  const work = await compare(change, { mine, base: last ?? base }, theirs, true);
  return work && { ...work, edits: [...work.edits, ...edits.filter(({ isOrdered }) => isOrdered)] };
}

const MAY_TYPE = /<<|\b(?:echo|printf|sed|perl|python[\d.]* -c|node -e)\b/;

/**
 * One line may run a script, and then put something by order into what that has made: that is no work of the script. Words that it
 * gives to the script are.
 */
async function typedInto(
  { line, isLarge, hasProgram }: Run,
  { path, made, content, outputKind }: CopyChange,
): Promise<readonly HandEdit[]> {
  if (isLarge || hasProgram || outputKind || !MAY_TYPE.test(line)) return [];
  if (!made) {
    const page = readOf(path, content ?? '');
    return handWork({ base: page, mine: page, next: page }, [], true, line).edits;
  }
  const states = { base: made.at, mine: made.at, next: made.at };
  return (await inTurn(() => documentWork(path, states, [], true, line)))?.edits ?? [];
}

/** Who deletes a list and then orders it by its name wants it back. */
const isOrderedByName = ({ turn, line }: Run, path: string): boolean =>
  [turn.userText, line].every((text) => text?.includes(basename(path)));

async function workIn(run: Run, change: CopyChange): Promise<WorkChange | undefined> {
  const { path, operation, made, beforeRevision, outputKind } = change;
  const untouched = { isThere: false, isKept: true };
  if (operation === 'create_file') {
    const isBack = isTakenAway(path) && !isOrderedByName(run, path);
    return { ...untouched, isRun: true, isBack, edits: await typedInto(run, change) };
  }
  const hasOpened = isOpened(change);
  const isInPlace = run.inPlace !== '' && namesInPieces(run.inPlace, path);
  const isRun = !hasOpened && !isInPlace && !isByOrder(change, run.line, run.turn.made, run.changedPrograms);
  const first = firstState(run, change, isRun);
  const { state = '', base, last, was, states = [], edits = [] } = first ?? {};
  const mine = first && (state === stateOf(beforeRevision ?? '') ? path : keptState(state));
  const { base: latest = state } = isRun ? {} : notesOf(path);
  // What the answer found there may be the person's own, and counts as a program's only from the next one on. Where nobody knows
  // how a program had left it, what this answer's run has written is newer than their work.
  const before = statesBefore(mine ?? '', {
    ...{ state, last },
    base: latest === state || !base ? base : latest,
  });
  const isAsLeft = state === (isRun ? base : last);
  // "Discard changes" may have brought back what an agent had left before.
  const isOlder = was === 'OUTPUT' && (!before.base || ![base, states[0]].includes(state));
  const known = edits.filter(({ look }) => look !== UNSURE.look);
  const isUnsure = known.length < edits.length;
  if (!mine || isOlder || (isAsLeft && edits.length === 0)) return { ...untouched, isRun, edits };
  const isOfProgram = made && [mine, before.base].some((each) => each && hasSameWriter(each, made.at));
  if (!before.base || (isUnsure && isRun && !isOfProgram)) return workInOwn(run, change, mine, isRun);
  if (known.length === 0 && isAsLeft) return { ...untouched, isRun, edits };
  const work = await (!isRun && hasOpened === false
    ? workInNewLetter(change, before, edits)
    : compare(change, before, edits, isRun));
  // A tick or a signature in a PDF is no text.
  if (!work || (!work.isThere && !isAsLeft && extname(path).toLowerCase() === '.pdf'))
    return { isThere: true, isKept: false, isRun, edits: isRun ? [] : [UNSURE] };
  // What it misses now it may put back in the same answer.
  if (isRun && first) run.turn.first.set(path, { ...first, last: state, edits: work.edits });
  const newer = isRun ? work.newer : '';
  return { ...work, newer, isRun, isKept: work.isKept || (hasOpened === true && !outputKind) };
}

/**
 * What an order has changed in most files of a kind stands in their program, too, and a newer order changes it there: a day in
 * all letters. What was ordered for a few of them would be missed.
 */
function withOrdersOfFew(changes: readonly CopyChange[]): CopyChange[] {
  const kindOf = ({ path }: CopyChange) => extname(path);
  const isChangedInMost = (kind: string) => {
    const runs = changes.filter((change) => change.work?.isRun && kindOf(change) === kind);
    return runs.filter(({ work }) => work?.newer).length * 2 > runs.length;
  };
  const inMost = new Set([...new Set(changes.map(kindOf))].filter(isChangedInMost));
  return changes.map((change) => {
    const { work } = change;
    if (!work?.newer || inMost.has(kindOf(change))) return change;
    const missing = [work.missing, work.newer].filter(Boolean).join(' · ');
    return { ...change, work: { ...work, isKept: false, missing } };
  });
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
  // Who orders a kept copy back misses nothing of what agents did after it. A script may write such a state by itself.
  const isCopy = !hasNewer(given) && (await isCopiedBack(run.line, given));
  const work = found && { ...found, isKept: found.isKept || isCopy };
  const isSame = work && made && !made.isGone && isSameDocument(path, made.at);
  return { ...given, work, ...(isSame && ({ isSame: true } as const)) };
}

export async function withWorkRead(
  turn: FileTurn,
  changes: readonly CopyChange[],
  line = '',
  folder = '',
): Promise<CopyChange[]> {
  const run = {
    ...{ turn, line, isLarge: changes.length > LARGE_RUN },
    hasProgram: changes.some(({ path }) => isCode(path)),
    inTerminal: writtenInTerminal(changes),
    inPlace: editedInPlace(line, folder),
    changedPrograms: changedPrograms(changes, line),
  };
  for (const { path, operation } of changes) if (operation === 'create_file') followBeforeRemade(path);
  followRenamed(changes.flatMap(({ path, operation }) => (operation === 'edit_file' ? path : [])));
  const read: Promise<CopyChange>[] = [];
  for (const change of changes) {
    await breathe();
    read.push(withWork(run, change));
  }
  return withOrdersOfFew(await Promise.all(read));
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
  noteLeft(path, revision, { work: { isRun: true, edits: [] } });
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
export function workAfterTool(
  { first }: FileTurn,
  path: string,
  old: { readonly revision: string; readonly text: string } | null,
  next: string,
): (Leaving['work'] & Pick<Partial<WorkChange>, 'isKept'>) | undefined {
  if (!isTypedKind(path) || isLong(path, next)) return undefined;
  if (!old) return { isRun: true, edits: [] };
  followRenamed([path]);
  const { states, base, edits } = notesOf(path);
  if (states.length === 0 && !isData(path)) return undefined;
  const before = stateOf(old.revision);
  keepState(before, { text: old.text });
  const found = first.get(path) ?? { state: before, last: states[0] ?? before, edits };
  const mine = keptState(found.state);
  const isAsLeft = found.state === found.last && found.edits.length === 0;
  const work =
    mine && !isAsLeft && workInPage(path, next, statesBefore(mine, { ...found, base }), found.edits, false);
  return { isRun: false, isKept: isAsLeft, edits: found.edits, ...work };
}
