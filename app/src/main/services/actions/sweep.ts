// What a command may change though its agent hasn't read it. A formatter or a codemod changes more files than anybody
// reads one by one: the person sees them together instead.
import { changedPieces } from '../../../shared/changed-pieces.ts';
import { svgInWords } from '../../../shared/svg-in-words.ts';
import { t } from '../../core/i18n.ts';
import { alwaysAsk } from '../access/access-levels.ts';
import { isProtectedTarget } from '../doors/control-action-throat.ts';
import { readCurrent } from '../edits/provider-edits.ts';
import type { ContextFacts } from '../evidence/project/proposal-context-facts.ts';
import { without } from '../files/changes/changed-words.ts';
import { isData, isWritablePath } from '../files/index.ts';
import type { TextChange } from '../permissions/permissions.ts';
import type { FileTurn } from './file-turn.ts';
import type { CopyChange } from './manifest.ts';
import { deletesByOwnProgram, isWorkedIn, replacesPicture } from './own-output.ts';

/** A command that changes more files than this is a sweep: the agent need not know each. */
const SINGLE_MAX = 30;
/** For more files of one command the person gets one card together. */
const CARDS_MAX = 3;

export const isSweep = (changes: readonly unknown[]): boolean => changes.length > SINGLE_MAX;
export const isOneCard = (changes: readonly unknown[]): boolean => changes.length > CARDS_MAX;

/** A longer drawing is a program's, and no logo that somebody drew by hand. */
const DRAWING_READ = 10_000;
/** A chart that is drawn anew. Its thousand lines of coordinates tell nobody anything. */
export const isRedrawn = (path: string, before: string, after: string): boolean =>
  /\.svg$/i.test(path) &&
  before.length > DRAWING_READ &&
  [before, after].every((svg) => svgInWords(svg).length > 0);

/** A script's log or table that only got longer: all that stood there is there still. */
export const isAppended = (path: string, before: string, after: string): boolean =>
  /\.(?:log|[ct]sv|jsonl|ndjson)$/i.test(path) && before.endsWith('\n') && after.startsWith(before);

/** So many different words may come in the place of others, such as "Anna", "Anna's" and "ANNA". */
const RENAMED_MAX = 5;
const WORD_EDGE = /(?<=[\p{L}\p{N}])(?![\p{L}\p{N}])|(?<![\p{L}\p{N}])(?=[\p{L}\p{N}])/u;
/** Parted at their edges: a pattern for whole words runs out of room in a word of some millions of letters. */
const piecesOf = (line = ''): string[] => line.split(WORD_EDGE);

/** A name means the same wherever it stands. `true`, a number or a sign does not. */
const isName = (text: string): boolean => /[\p{L}/]/u.test(text) && !/^(?:true|false)$/i.test(text);

/** Of `listBookings` and `listTrips` only "Booking" and "Trip". */
function withoutCommon(go: string, come: string): string {
  let [start, end] = [0, 0];
  const most = Math.min(go.length, come.length);
  while (start < most && go[start] === come[start]) start += 1;
  while (end < most - start && go.at(-1 - end) === come.at(-1 - end)) end += 1;
  const own = [go, come].map((text) => text.slice(start, text.length - end));
  // All prices may get a zero, and all words lose their last letter: no name does that.
  const isPart = [go, come].every(isName) && own.every((text) => /^\p{L}+$/u.test(text));
  return (isPart ? own : [go, come]).join('\n');
}

/** What has come in whose place; undefined where more than some words is another. */
function replacedWords(before: string, after: string, isEnough = (_lines: number) => true) {
  const [old, now] = [before, after].map((text) => text.split('\n')) as [string[], string[]];
  const changed = old.flatMap((line, at) => (line === now[at] ? [] : [[line, now[at]] as const]));
  if (old.length !== now.length || !isEnough(changed.length)) return undefined;
  const words = new Set<string>();
  for (const [one, other] of changed) {
    for (const { go, come } of changedPieces(piecesOf(one), piecesOf(other)))
      words.add(withoutCommon(go.join(''), come.join('')));
    if (words.size > RENAMED_MAX) return undefined;
  }
  return words;
}

/** "Call her Hanna": the same words are others now in more lines of a book than anybody reads for that. */
export const isRenamed = (before: string, after: string): boolean =>
  replacedWords(before, after, (lines) => lines > SINGLE_MAX) !== undefined;

/** The text that a command has changed, as it was. */
function textBefore({ path, movedText, content, made }: CopyChange): string | undefined {
  const now = made || content === null ? undefined : readCurrent(path);
  return movedText ?? (now?.ok && 'content' in now ? now.content : undefined);
}

/** So many words anybody sees at a glance. */
const GLANCE_WORDS = 20;
/** `cat plan.md; echo "New plan" > plan.md`: most of the text is gone, and its agent couldn't know it when it wrote the line. */
export function rewrittenIn(changes: readonly CopyChange[]): ReadonlySet<string> {
  const wordsOf = (text: string) => piecesOf(text).filter((piece) => /^[\p{L}\p{N}]/u.test(piece));
  const files = changes.filter((change) => {
    const old = wordsOf(textBefore(change) ?? '');
    const gone = old.length > GLANCE_WORDS ? without(old, wordsOf(change.content ?? '')) : [];
    return gone.length > Math.max(GLANCE_WORDS, old.length / 2);
  });
  return new Set(files.map(({ path }) => path));
}

/**
 * `grep -rl Booking . | xargs sed -i s/Booking/Trip/g`: the files in which only the same few words are others now. The agent
 * knows these words, wherever they stand.
 */
export function renamedIn(changes: readonly CopyChange[]): ReadonlySet<string> {
  const words = new Set<string>();
  const files = (isSweep(changes) ? [] : changes).filter((change) => {
    const before = textBefore(change);
    const own = before === undefined ? undefined : replacedWords(before, change.content ?? '');
    for (const word of own ?? []) words.add(word);
    return own && [...own].every((word) => word.split('\n').every(isName));
  });
  const isMany = files.length > CARDS_MAX || changes.some(({ movedFrom }) => movedFrom);
  const isSame = words.size <= Math.min(RENAMED_MAX, files.length / 2);
  return new Set(isMany && isSame ? files.map(({ path }) => path) : []);
}

const DATA_READ = 10_000;
/**
 * An agent reads a text so as not to misunderstand it, such as a chapter in a .txt file. In long data its program looks for
 * itself, and what stood there is kept, whatever becomes of it.
 */
export const isLeftToPrograms = (path: string, before: string): boolean =>
  before.length > DATA_READ && isData(path) && !/\.txt$/i.test(path);

/** Whether a yes to the command, or to all of its files together, is enough. What always asks does so here, too. */
export const isOpenPlace = ({ path }: CopyChange): boolean =>
  !isProtectedTarget(path) && !alwaysAsk('edit', { path }, { isSafePath: isWritablePath });

/** Where most were changed by order, only those stand out in which the person has written themselves. */
function theirsAmong(files: readonly CopyChange[]): ReadonlySet<CopyChange> {
  const worked = files.filter(isWorkedIn);
  const isOfMost = worked.length * 2 > files.length;
  return new Set(isOfMost ? worked.filter(({ work }) => work?.isByHand !== false) : worked);
}

/** The person had deleted it. */
const isBack = ({ work }: CopyChange): boolean => work?.isBack === true;

/** Several files that a command has only moved. */
export function isJointMove(changes: readonly CopyChange[]): boolean {
  const files = changes.filter(({ content }) => content !== null);
  return files.length > 1 && files.every(({ movedFrom }) => movedFrom);
}

/** The whole file counts as read. */
export const asRead = (facts: ContextFacts): ContextFacts => ({
  ...facts,
  read: { fullFile: true, readEnd: 0, revision: facts.currentRevision },
});

/** What an agent would have to know of one changed file counts as known, and longer lines are no new code. */
export function asSeen(facts: ContextFacts): ContextFacts {
  const { proposalKind, quality, duplicates } = facts;
  if (proposalKind !== 'EDIT') return facts;
  const alike = duplicates?.state === 'SCANNED' ? duplicates : undefined;
  return {
    ...asRead(facts),
    lineDelta: 0,
    quality: quality?.state === 'SCANNED' ? { ...quality, exportsChanged: false } : quality,
    readDuplicatePaths: [...(alike?.symbols ?? []), ...(alike?.overlaps ?? []).map(({ path }) => path)],
  } as ContextFacts;
}

/**
 * The turn for a change of several files: one card, for a sweep in every mode. What always asks keeps its own.
 * `texts` is filled until the first.
 */
export function oneCardTurn(
  turn: FileTurn,
  changes: readonly CopyChange[],
  texts: ReadonlyMap<string, TextChange>,
  isWide: boolean,
): FileTurn {
  const covered = changes.filter(isOpenPlace);
  const isCovered = new Set(covered.map(({ path }) => path));
  // A folder comes with the files in it.
  const isFile = ({ content }: CopyChange) => content !== null;
  const written = covered.filter(isFile);
  const isGone = ({ made }: CopyChange) => made?.isGone === true;
  const theirs = theirsAmong(written);
  const rankOf = (change: CopyChange) =>
    (theirs.has(change) || isBack(change) ? 0 : 2) + (isGone(change) ? 0 : 1);
  // The documents in which the person has worked stand first, and of them and of the others what goes.
  const files = written.toSorted((one, other) => rankOf(one) - rankOf(other));
  const areTheirs = theirs.size === files.length;
  const isNew = ({ operation, movedFrom }: CopyChange) => operation === 'create_file' && !movedFrom;
  const areNew = files.every(isNew);
  const together = files.map((change) => {
    const { path, movedFrom } = change;
    if (movedFrom) return `${movedFrom} → ${path}`;
    const marks = [
      theirs.has(change) && !areTheirs && t('main.perm.isYours'),
      isGone(change) && t('main.perm.isDeleted'),
      isNew(change) && !areNew && t('main.perm.isNew'),
      isBack(change) && t('main.perm.isBack'),
    ].filter(Boolean);
    return marks.length > 0 ? `${path} (${marks.join(', ')})` : path;
  });
  const inEveryMode = isWide || files.some((file) => deletesByOwnProgram(turn, file));
  let answer: Promise<boolean> | undefined;
  return {
    ...turn,
    authorize(request) {
      if (!isCovered.has(request.input.path) || request.isPaidAtOnce) return turn.authorize(request);
      answer ??= turn.authorize({
        ...request,
        together,
        areNew,
        deletes: files.length > 0 && files.every(isGone),
        inEveryMode,
        replacesPicture: files.some((file) => replacesPicture(turn.instanceId, file)),
        changes: files.map(({ path }) => texts.get(path) ?? { newText: '' }),
      });
      return answer;
    },
  };
}
