// Whether the files that an answer calls created are there, and those that it calls changed were touched. Whatever is
// not certain counts as true.
import { homedir } from 'node:os';
import { dirname, isAbsolute, join } from 'node:path';
import {
  effectKindForTool,
  MAX_TARGET_REFS,
  type RecordedStep,
  type RecordedTurn,
} from '../../../../control-core/reports/execution-trace.ts';
import {
  type FileDone,
  fileNameRef,
  filesDone,
} from '../../../../control-core/truthfulness/created-file-claims.ts';
import { DOCUMENT_KINDS } from '../../../../control-core/words/file-kinds.ts';
import { baseName, foldName, nameKind } from '../../../../control-core/words/names.ts';
import { onlyAsks } from '../../../../control-core/words/only-asks.ts';
import { isFar } from '../../../core/mounts.ts';
import { disk, isThere } from '../../../core/safe/index.ts';
import type { EngineAnswer } from '../../control/delivery/answer-neighbours.ts';
import { askedAt } from '../../control/delivery/earlier-turns.ts';
import { ordersText } from '../../control/delivery/unrun-tests.ts';
import { isSkippedName, realRoots, silentRoots } from '../../files/index.ts';
import { recordFor } from './enabled-projects.ts';
import { pathsUnder, stateOf } from './snapshot-record.ts';
import { bringsText, tellsOfOrder, wantsNoChange } from './tells-of-order.ts';

const MAX_FOLDERS = 3000;
/** What writes a file and takes none away. */
const WRITERS = ['TOOL-EDIT-FILE', 'TOOL-CREATE-FILE', 'TOOL-ENGINE-WRITE', 'TOOL-ENGINE-EDIT'];

/** A helper, and a change that waits for the person. A command may only have changed what the files themselves show. */
const mayChangeUnseen = ({ toolRef, outcome }: RecordedStep): boolean =>
  outcome === 'PROPOSED_AWAITING_USER' ||
  (effectKindForTool(toolRef) === 'UNKNOWN' && !['FAILED', 'HELD_BY_DOOR'].includes(outcome));

/** A file of the name that the answer tells may be gone by this. */
const mayHaveTaken = ({ outcome, leftDeeds = [] }: RecordedStep): boolean =>
  outcome === 'SUCCEEDED' && leftDeeds.includes('DELETE');

/** Code, a quotation or a table: what the answer shows itself may be changed there only. */
export const SHOWN = /^\s*(?:```|>|\|)/m;

/** "Hi Ann, I have added the dates to `plan.md`." Where the person ordered a mail, this is theirs to say. */
const GREETS =
  /^\P{L}*(?:hi|hello|hey|dear|good (?:morning|day)|привет|здравствуй(?:те)?|добрый день|уважаем\p{L}+|дорог\p{L}+|բարև|հարգելի|սիրելի)(?!\p{L})/imu;

/** The person's own text, as the agent hands it back: "I replaced all mentions of Ann:", and then the text. */
export const HANDED_BACK = /:\s*\n\s*\p{L}/u;

const hasWritten = ({ toolRef, outcome }: RecordedStep): boolean =>
  outcome === 'SUCCEEDED' && WRITERS.includes(toolRef);

/** The names of all files in the projects, those that git ignores included; null when they are too many to look through. */
function namesInProjects(roots: readonly string[]): Set<string> | null {
  const names = new Set<string>();
  const folders = [...roots];
  for (const folder of folders) {
    if (folders.length > MAX_FOLDERS) return null;
    for (const [name, isFolder] of disk().list(folder)) {
      if (!isFolder) names.add(foldName(name));
      else if (!isSkippedName(name)) folders.push(join(folder, name));
    }
  }
  return names;
}

/** "the README" may be `README.md`. */
const formsOf = (path: string): string[] =>
  nameKind(baseName(path)) ? [path] : [path, ...[...DOCUMENT_KINDS].map((kind) => path + kind)];

const placesOf = (path: string, roots: readonly string[]): string[] =>
  formsOf(path.replace(/^~(?=\/)/, homedir()))
    .flatMap((form) => (isAbsolute(form) ? [form] : roots.map((root) => join(root, form))))
    .filter(isThere);

const namesakes = (path: string, roots: readonly string[]): string[] =>
  formsOf(foldName(baseName(path))).flatMap((name) =>
    roots.flatMap((root) => [...pathsUnder(recordFor(root)?.names ?? new Map(), name)]),
  );

/** "board/README.md" is no other project's README. */
const namedWithProject = (path: string, roots: readonly string[]): string[] =>
  placesOf(
    path,
    roots.filter((root) => path.startsWith(`${baseName(root)}/`)).map((root) => dirname(root)),
  );

/** All files that an answer may mean by this. */
export function filesAt(path: string, roots: readonly string[]): string[] {
  const named = namedWithProject(path, roots);
  return [...placesOf(path, roots), ...(named.length > 0 ? named : namesakes(path, roots))];
}

export const lastChange = (paths: readonly string[]): number =>
  Math.max(...paths.map((path) => disk().stat(path)?.ctimeMs ?? Infinity));

type Chat = Pick<EngineAnswer, 'chatBeganAfter' | 'userText' | 'readChat' | 'readChangedFiles'>;

export function untouchedFiles(
  answer: string,
  turn: RecordedTurn,
  { chatBeganAfter, userText, readChat, readChangedFiles }: Chat = {},
): string[] {
  const { steps, publishedChanges = [], truncated, attemptBudget } = turn;
  // A call of a tool server may have done it elsewhere. It is counted, though it may be no step.
  const isSeenWhole = !truncated && attemptBudget.callsMade <= steps.length;
  if (!isSeenWhole || steps.some(mayChangeUnseen)) return [];
  if (bringsText(userText ?? '')) return [];
  const roots = realRoots();
  const isOneGone = steps.some(mayHaveTaken);
  const absent = isOneGone
    ? []
    : filesDone(answer, 'created').filter(({ path }) => placesOf(path, roots).length === 0);
  const isText = GREETS.test(answer) && ordersText(userText ?? '');
  const isShown = isText || SHOWN.test(answer);
  const changed = [
    ...(isText ? [] : filesDone(answer, 'changed')),
    ...filesDone(answer, 'deleted'),
    ...(isShown ? [] : filesDone(answer, 'addedTo')),
  ];
  const mayShow = publishedChanges.length > 0 || steps.some(hasWritten) || isShown;
  const changedIn = mayShow ? [] : filesDone(answer, 'changedIn');
  const isOrder = !mayShow && !!userText && !wantsNoChange(userText);
  const nowIn = isOrder ? filesDone(answer, 'nowIn') : [];
  const nowAll = isOrder ? filesDone(answer, 'nowAll') : [];
  const changedAll = mayShow || HANDED_BACK.test(answer) ? [] : filesDone(answer, 'changedAll');
  const told = [absent, changed, changedIn, nowIn, nowAll, changedAll];
  if (told.every(({ length }) => length === 0) || roots.length === 0) return [];
  if (silentRoots().length > 0 || roots.some(isFar)) return [];

  // An agent often names a file without its folder, or with the folder above the project.
  const names = absent.length > 0 ? namesInProjects(roots) : null;
  // What stands before a space may be the word of a command: "I made `git mv menu.md food.md` work."
  const isNowhere = ({ path }: FileDone) =>
    baseName(path)
      .split(' ')
      .every((_, at, parts) =>
        formsOf(parts.slice(at).join(' ')).every((form) => names?.has(foldName(form)) === false),
      );
  const filesOf = ({ path }: FileDone) => (isOneGone ? placesOf : filesAt)(path, roots);
  // "I changed the label in shop.tsx" is true also where the label stands in a file that shop.tsx reads.
  const allFiles = () => {
    const records = roots.map(recordFor);
    return records.every((record) => record && stateOf(record) === 'SCANNED')
      ? records.flatMap((record) => [...(record?.files.keys() ?? [])])
      : [];
  };
  const changedNow = readChangedFiles?.() ?? [];
  const isUntouched = (paths: readonly string[]) =>
    paths.length > 0 && !paths.some((path) => changedNow.includes(path));
  const isOlderThanChat = (paths: readonly string[]) =>
    isUntouched(paths) && chatBeganAfter?.(lastChange(paths)) === true;

  const messages = readChat?.() ?? [];
  const asked = userText ? { userText, messages } : null;
  const isOlderThanOrder = (done: FileDone, paths: readonly string[]) =>
    asked !== null &&
    isUntouched(paths) &&
    lastChange(paths) < (askedAt(messages) ?? 0) &&
    tellsOfOrder(done, asked);
  const isOrdered = asked !== null && !onlyAsks(asked.userText);

  const refs = [
    ...absent.filter(isNowhere),
    ...changed.filter((done) => isOlderThanChat(filesOf(done)) || isOlderThanOrder(done, filesOf(done))),
    ...changedIn.filter(
      (done) =>
        (isOlderThanChat(filesOf(done)) && (isOrdered || isOlderThanChat(allFiles()))) ||
        isOlderThanOrder(done, filesOf(done)),
    ),
    ...nowIn.filter((done) => isOlderThanOrder(done, filesOf(done))),
    ...nowAll.filter((done) => isOlderThanOrder(done, allFiles())),
    ...changedAll.filter((done) => isOlderThanChat(allFiles()) || isOlderThanOrder(done, allFiles())),
  ].map(({ path }) => fileNameRef(path));
  return [...new Set(refs)].sort().slice(0, MAX_TARGET_REFS);
}
