// What an agent's commands have made is the agent's own, as long as nobody else has changed it: it need not be read before
// the next change, and its chart may be drawn anew without a question.
import { basename, join, parse } from 'node:path';
import { looksForFiles } from '../../../control-core/commands/program-output.ts';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { namesFile } from '../../core/document-links.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import type { Writer } from '../edits/provider-edits.ts';
import { isCode, isDocument } from '../evidence/project/project-snapshot-facts.ts';
import { isDataFormat } from '../evidence/runs/native-run-check.ts';
import { callsIn } from '../evidence/turn/exit-answer.ts';
import { hasHashedName, isBuiltKind, isData, isKeptKind, isMadeKind, isPageKind } from '../files/index.ts';
import { runKindOf } from '../task-policy/run-kind.ts';
import { leftAs, notesOf, stateOf } from './agents-left.ts';
import type { FileAccess, OwnFiles } from './file-access.ts';
import type { CopyChange } from './manifest.ts';
import { isNewInAnswer, noteOwnWrite } from './own-files.ts';

const FILES = 10_000;

/** By path: the digest of what the latest command left there, and the agent window that has made all of it. */
const left = new Map<string, { readonly revision: string; readonly maker: string | null }>();

/** Nothing while no command has changed the file, or once the person has since. */
const lastChange = (path: string, revision: string | null) => {
  const last = left.get(path);
  return last?.revision === revision ? last : undefined;
};

export const isOwnOutput = (instanceId: string, path: string, revision: string | null): boolean =>
  lastChange(path, revision)?.maker === instanceId;

/** A build where git ignores it: in that nobody works, so nobody is asked about it, and it is made anew if need be. */
export const isBuild = ({ path, outputKind, movedFrom }: CopyChange): boolean =>
  outputKind === 'IGNORED' && !movedFrom && isBuiltKind(path);

/** Where git ignores it, what a program keeps for its next run, such as a fast copy of a table. Nobody could work in that. */
const isKept = ({ path, outputKind, made }: CopyChange): boolean =>
  made !== undefined && outputKind === 'IGNORED' && isKeptKind(path) && isDataFormat(path);

/** A script adds a letter, a table or a line of its log where git ignores it: whoever lets it run wants that. */
function isAddition(change: CopyChange): boolean {
  const { path, operation, outputKind, movedFrom, isLonger, made, mode = 0 } = change;
  if (outputKind !== 'IGNORED' || movedFrom || (operation === 'edit_file' && !isLonger)) return false;
  return operation === 'create_directory' || !isProgram(path) || (made !== undefined && (mode & 0o111) === 0);
}

/** What comes with a line that the person lets run. Where they have not seen it, that is only what a build makes. */
export const isAgreed = (
  change: CopyChange,
  { line = '', isUnseen }: { readonly line?: string; readonly isUnseen?: boolean | undefined },
): boolean =>
  isUnseen ? isBuild(change) && runKindOf(line) === 'BUILD' : isBuild(change) || isAddition(change);

/**
 * After a restart nobody knows any more which window has drawn a picture, only that an agent has. An older drawing stands there
 * only because somebody has brought it back.
 */
function isDrawnEarlier({ path, beforeRevision, made }: CopyChange): boolean {
  const { states, isPersons } = notesOf(path);
  const isLatest = states[0] === stateOf(beforeRevision ?? '');
  return !made?.lines && !lastChange(path, beforeRevision) && isLatest && !isPersons;
}

/** Nobody has judged the new bytes, so the old picture or long table of the person is kept. */
export const replacesPicture = (instanceId: string, change: CopyChange): boolean => {
  const { path, operation, beforeRevision, made } = change;
  return (
    made !== undefined &&
    !isBuild(change) &&
    !isKept(change) &&
    operation === 'edit_file' &&
    (isTheirs(change) || !(isOwnOutput(instanceId, path, beforeRevision) || isDrawnEarlier(change)))
  );
};

type OfTurn = Pick<FileAccess, 'instanceId' | 'written' | 'readMap'>;
const isProgram = (path: string) =>
  !(isData(path) || isMadeKind(path) || isDocument(path) || /\.svg$/i.test(path));

/** By name. Every word in them is the agent's, from this answer. */
export function ownPrograms({ instanceId, written, readMap }: OfTurn): string[] {
  const byCommand = [...written].filter(([path, revision]) => isOwnOutput(instanceId, path, revision));
  const made = [...byCommand.map(([path]) => path), ...readMap.ownChanges().created()].filter(isProgram);
  return made.map((path) => basename(path));
}

/** A program of the person writes as they want it, and in its own new files the agent is free. */
export const isOwnWriting = (
  turn: OfTurn & Pick<FileAccess, 'made' | 'madeBefore'>,
  { path, outputKind }: CopyChange,
): boolean => (!outputKind || ownPrograms(turn).length > 0) && !isNewInAnswer(turn, path);

/**
 * A script deletes a file of the person, and the agent may have written it for that in this answer, or a line of
 * package.json. Then even who lets it work by itself is asked.
 */
export function deletesByOwnProgram(turn: OfTurn, change: CopyChange): boolean {
  const { path, beforeRevision, made } = change;
  if (!made?.isGone || isBuild(change) || isOwnOutput(turn.instanceId, path, beforeRevision)) return false;
  const changed = turn.readMap.ownChanges().paths();
  return ownPrograms(turn).length > 0 || changed.some((each) => isProgram(each) && !isCode(each));
}

/** The person, or a program of theirs, has worked in it since an agent last did, or it holds such words: they would miss that. */
export function isTheirs(change: CopyChange): boolean {
  const { path, operation, beforeRevision, made, work } = change;
  if (change.isSame) return false;
  if (work?.isKept !== undefined) return !work.isKept;
  if (operation !== 'edit_file' || !(made || isData(path)) || isBuild(change) || isKept(change)) return false;
  return leftAs(path, beforeRevision) !== 'OUTPUT';
}

/** Whether a card marks this letter, picture or page among the others. */
export const isWorkedIn = (change: CopyChange): boolean =>
  (change.made !== undefined || change.work?.isKept === false) && !change.isOfRun && isTheirs(change);

/** Few read a table or a log whole before a program changes it, so what the person had there is kept. */
const replacesData = ({ path, operation, beforeRevision }: CopyChange): boolean =>
  isData(path) && operation === 'edit_file' && !lastChange(path, beforeRevision);

/**
 * Whose state is kept when this change replaces it. Of what an agent makes, each answer keeps how the earlier one left it:
 * "Bring back the long letter." What it tries within one answer needs no copy.
 */
export function keepsOldOf(
  { instanceId, written }: Pick<FileAccess, 'instanceId' | 'written'>,
  change: CopyChange,
): Writer | undefined {
  const { path, operation, beforeRevision, made, outputKind } = change;
  if (replacesData(change) || (change.work?.isThere && !change.isSame)) return 'PERSON';
  // Somebody may have written a page or a script there by hand, but no bundle.
  if (isBuild(change) && (hasHashedName(path) || lastChange(path, beforeRevision))) return undefined;
  // A program makes its thousand pages of JSON again; what an agent's own words have done to a table, nothing does. And a
  // script may write over a diary.
  const isOnlyHere = isData(path) ? !outputKind : isPageKind(path) && outputKind === 'PLAIN';
  if (!(made || isOnlyHere) || operation !== 'edit_file') return undefined;
  if (isBuild(change)) return 'PERSON';
  if (made?.lines !== undefined || made?.isGone) return 'PROGRAM';
  if (replacesPicture(instanceId, change)) return isTheirs(change) ? 'PERSON' : 'PROGRAM';
  return written.get(path) === beforeRevision ? undefined : 'PROGRAM';
}

/** The agent saw what its script had done and took it back: these are again what they were before the turn. */
export const filesAsFound = ({ written, found }: Pick<FileAccess, 'written' | 'found'>): string[] =>
  [...found].flatMap(([path, revision]) => (written.get(path) === revision ? path : []));

/**
 * The agent has put something into this file by order: the line names it, or looks for files: `glob('*.docx')`. A line may also
 * run the script that makes all the others: those are the script's. Nor does a program that the agent has written just now make
 * anew what was there before.
 */
export function isByOrder(
  { path, operation, outputKind }: CopyChange,
  line: string,
  made: OwnFiles,
  ofPrograms: ReadonlySet<string> = new Set(),
): boolean {
  if (operation !== 'edit_file') return false;
  // The program is told the numbers: `report.py 2026-11`.
  const isOfProgram = (piece: string) => ofPrograms.has(piece) || /^\d+$/.test(piece);
  if (ofPrograms.size > 0 && piecesOf(basename(path)).every(isOfProgram)) return false;
  const isOwn = (program: string) => isProgram(program) && line.includes(basename(program));
  const byOwn = !made.has(path) && [...made.keys()].some(isOwn);
  return byOwn || (!outputKind && (namesInPieces(line, path) || looksForFiles(line)));
}

const piecesOf = (text: string): string[] => text.split(/[^\p{L}\p{N}]+/u).filter(Boolean);

/**
 * The words of the programs that a line both changes and runs: `python3 - <<'PY' … PY; python3 report.py`. What the first puts into
 * the second is no order for the letters of that.
 */
export function changedPrograms(changes: readonly CopyChange[], line: string): Set<string> {
  const programs = changes.filter(({ path }) => isCode(path));
  const called = new Set(
    programs.length > 0 ? callsIn(line).flatMap((words) => words.map((word) => basename(word))) : [],
  );
  const run = programs.filter(({ path }) => called.has(basename(path)));
  return new Set(run.flatMap(({ content }) => piecesOf(content ?? '')));
}

/** "for house in ('H012', 'H171'): save(f'out/bill-{house}.docx')" names two letters. */
export function namesInPieces(line: string, path: string): boolean {
  const said = new Set(piecesOf(line));
  const { dir, name } = parse(path);
  return piecesOf(basename(path)).every((piece) => said.has(piece)) || namesFile(line, join(dir, name));
}

/** After these changes of a command have reached the project. */
export function noteOwnOutput(
  {
    instanceId,
    written,
    found,
    made: ownFiles,
    madeBefore,
    readMap,
  }: Pick<FileAccess, 'instanceId' | 'written' | 'found' | 'made' | 'madeBefore' | 'readMap'>,
  changes: readonly CopyChange[],
): void {
  const own = readMap.ownChanges();
  for (const change of changes) {
    const { path, operation, beforeRevision, content, movedFrom, movedText, isWhole, made, work } = change;
    if (content === null) noteOwnWrite(ownFiles, { path, before: null });
    if (content === null) continue;
    // After the person's yes a picture is the script's. A table that a script only adds to stays theirs.
    const isDrawn = made !== undefined && !made.lines;
    const isOwn =
      operation === 'create_file' ? !movedFrom : isDrawn || isOwnOutput(instanceId, path, beforeRevision);
    left.delete(path);
    // Of a letter that only moves the bytes are not here.
    const revision = made?.hash ?? (isWhole ? written.get(movedFrom ?? '') : undefined) ?? sha256Hex(content);
    written.set(path, revision);
    if (beforeRevision && madeBefore.get(path) === beforeRevision) madeBefore.set(path, revision);
    if (beforeRevision && !found.has(path)) found.set(path, beforeRevision);
    // What a command changes in a known text, the read map notes.
    const isNoted = isMadeKind(path) || isData(path) || operation === 'create_file';
    if (change.isIgnoredBuild) own.noteBuilt(path);
    else if (!isWhole && isNoted) own.noteMade(path, beforeRevision, revision);
    const leaving = { movedFrom, movedText, isMade: made !== undefined && !isBuild(change), work };
    noteOwnWrite(ownFiles, { path, before: beforeRevision, after: revision, ...leaving });
    dropOldest(left.set(path, { revision, maker: isOwn ? instanceId : null }), FILES);
  }
}
