// Whether the files that an answer calls created are there, and those that it calls changed were touched. Whatever is
// not certain counts as true.
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import {
  effectKindForTool,
  MAX_TARGET_REFS,
  type RecordedStep,
  type RecordedTurn,
} from '../../../../control-core/reports/execution-trace.ts';
import { fileNameRef, filesDoneIn } from '../../../../control-core/truthfulness/created-file-claims.ts';
import { baseName, foldName } from '../../../../control-core/words/names.ts';
import { isFar } from '../../../core/mounts.ts';
import { disk, isThere } from '../../../core/safe/index.ts';
import { isSkippedName, realRoots, silentRoots } from '../../files/index.ts';
import { recordFor } from './enabled-projects.ts';
import { pathsUnder, stateOf } from './snapshot-record.ts';

const MAX_FOLDERS = 3000;
const HARMLESS = ['READ_ONLY', 'REACHES_NETWORK', 'CHANGES_TASK'];

/** What writes a file and takes none away. */
const WRITERS = ['TOOL-EDIT-FILE', 'TOOL-CREATE-FILE', 'TOOL-ENGINE-WRITE', 'TOOL-ENGINE-EDIT'];

/** After any other step, a file that was created may be gone again, or may lie elsewhere. */
const leavesFiles = ({ toolRef, outcome, callEffect, runClass, leftDeeds }: RecordedStep): boolean =>
  outcome === 'FAILED' ||
  outcome === 'HELD_BY_DOOR' ||
  callEffect === 'READ' ||
  HARMLESS.includes(effectKindForTool(toolRef) ?? '') ||
  (outcome === 'SUCCEEDED' && !leftDeeds && (runClass === 'TEST' || WRITERS.includes(toolRef)));

/** Code, a quotation or a table: what the answer shows itself may be changed there only. */
const SHOWN = /^\s*(?:```|>|\|)/m;

/** The person's own text, as the agent hands it back: "I replaced all mentions of Ann:", and then the text. */
const HANDED_BACK = /:\s*\n\s*\p{L}/u;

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

/** Says whether the chat began after this time. */
export type BeganAfter = (time: number) => boolean;

export function untouchedFiles(answer: string, turn: RecordedTurn, chatBeganAfter?: BeganAfter): string[] {
  const { steps, publishedChanges = [], truncated, attemptBudget } = turn;
  // A call of a tool server may have done it elsewhere. It is counted, though it may be no step.
  const isSeenWhole = !truncated && attemptBudget.callsMade <= steps.length;
  if (!isSeenWhole || publishedChanges.length > 0 || !steps.every(leavesFiles)) return [];
  const roots = realRoots();
  const placesOf = (path: string) => {
    const full = path.replace(/^~(?=\/)/, homedir());
    return (isAbsolute(full) ? [full] : roots.map((root) => join(root, full))).filter(isThere);
  };
  const absent = filesDoneIn(answer, 'created').filter((path) => placesOf(path).length === 0);
  const changed = filesDoneIn(answer, 'changed').filter((path) => placesOf(path).length > 0);
  const mayShow = steps.some(hasWritten) || SHOWN.test(answer);
  const changedIn = mayShow ? [] : filesDoneIn(answer, 'changedIn');
  const changedAll = mayShow || HANDED_BACK.test(answer) ? [] : filesDoneIn(answer, 'changedAll');
  if (absent.length + changed.length + changedIn.length + changedAll.length === 0 || roots.length === 0)
    return [];
  if (silentRoots().length > 0 || roots.some(isFar)) return [];

  // An agent often names a file without its folder, or with the folder above the project.
  const names = absent.length > 0 ? namesInProjects(roots) : null;
  // What stands before a space may be the word of a command: "I made `git mv menu.md food.md` work."
  const isNowhere = (path: string) =>
    baseName(path)
      .split(' ')
      .every((_, at, parts) => names?.has(foldName(parts.slice(at).join(' '))) === false);
  const wereBeforeChat = (paths: readonly string[]) =>
    chatBeganAfter?.(Math.max(...paths.map((path) => disk().stat(path)?.ctimeMs ?? Infinity))) === true;
  const namesakes = (path: string) =>
    roots.flatMap((root) => [...pathsUnder(recordFor(root)?.names ?? new Map(), foldName(baseName(path)))]);
  const isOld = (path: string) => wereBeforeChat(placesOf(path)) && wereBeforeChat(namesakes(path));
  // "I changed the label in shop.tsx" is true also where the label stands in a file that shop.tsx reads.
  const isAllOld = () =>
    roots
      .map(recordFor)
      .every((record) => record && stateOf(record) === 'SCANNED' && wereBeforeChat([...record.files.keys()]));
  const unchangedIn = [
    ...changedIn.filter((path) => namesakes(path).length > 0 && isOld(path)),
    ...changedAll,
  ];
  const refs = [
    ...absent.filter(isNowhere),
    ...changed.filter(isOld),
    ...(unchangedIn.length > 0 && isAllOld() ? unchangedIn : []),
  ].map(fileNameRef);
  return [...new Set(refs)].sort().slice(0, MAX_TARGET_REFS);
}
