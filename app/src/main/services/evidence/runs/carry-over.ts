// Which of the files that a command wrote can be published in the project, as texts.
import { stat } from 'node:fs/promises';
import { devNull } from 'node:os';
import { basename, dirname, extname, join, sep } from 'node:path';
import { sha256Hex } from '../../../../control-core/records/digests.ts';
import { isDatabaseInUse } from '../../../core/in-use.ts';
import { isFolder } from '../../../core/look-up.ts';
import { isSecretFile, isThere, readPlainFile } from '../../../core/safe/index.ts';
import {
  isBinaryName,
  isBuiltKind,
  isData,
  isDatabase,
  isTypedKind,
  JUDGED_MAX_BYTES,
  MADE_MAX_BYTES,
  movesWhole,
  textMaxBytes,
} from '../../files/index.ts';
import { isCode } from '../project/project-snapshot-facts.ts';
import { isAlike, isRenamed } from './alike-texts.ts';
import { changedRows, keepsAll } from './changed-rows.ts';
import type { CopyCode } from './copy-baseline.ts';
import { hasOtherMode } from './file-modes.ts';
import { isOfSameKind, type KnownBytes, knownBytes, type Places } from './known-bytes.ts';
import { type FileState, fileState, haveSameBytes, isText } from './project-files.ts';
import {
  asMade,
  type Content,
  contentIn,
  dataIn,
  isPage,
  lengthOf,
  type MadeFile,
  TOO_LARGE,
  textIn,
  type Unfit,
} from './written-content.ts';

export type { MadeFile } from './written-content.ts';

interface CollectedChange {
  readonly relative: string;
  readonly operation: 'edit_file' | 'create_file';
  readonly beforeRevision: string | null;
  readonly content: string;
  /** Of a created file only. */
  readonly mode?: number;
  /** A file with the same text, which the command took away. */
  readonly movedFrom?: string;
  /** What stood there, where the command has also changed it. */
  readonly movedText?: string;
  /** It moves without being read, so `content` is empty. */
  readonly isWhole?: true;
  /** With it `content` is empty, too. */
  readonly made?: MadeFile;
  /** All that stood there is there still, as in a log. */
  readonly isLonger?: true;
}

/** Stands behind the name of a file that the command has deleted. */
export const DELETED = ' (deleted)';
export const nameToTell = ({ relative, made }: Pick<CollectedChange, 'relative' | 'made'>): string =>
  relative + (made?.isGone ? DELETED : '');

interface CollectedFolder {
  readonly relative: string;
  readonly mode: number;
}

/** Why nothing can be carried over, and the files that stand in the way. */
interface Obstacle {
  readonly code: CopyCode;
  readonly files: readonly string[];
  /** What the command wrote beside them, which stays away with them. */
  readonly otherFiles: readonly string[];
}

interface Carried {
  readonly changes: readonly CollectedChange[];
  /** The folders on the way to new files that the project lacks, top first. */
  readonly directories: readonly CollectedFolder[];
  /** Those that the command took away after it had moved their files, the deepest first. */
  readonly goneFolders: readonly string[];
}

export type Collection = (Carried | Obstacle) & {
  /** What was written and never reaches the project; a folder's name ends with a slash. */
  readonly dropped: readonly string[];
  /** The project's own files that the command changed, moved or deleted. */
  readonly altered: readonly string[];
};

interface Written extends Places {
  readonly emptyFolders: readonly string[];
  readonly deleted: readonly string[];
  /** Those of them that git doesn't know: they go from the project, too. */
  readonly mayGo?: ReadonlySet<string>;
  /** The output of a program, where git ignores it: it comes by its bytes, whatever they are. */
  isUnjudged?(name: string): boolean;
  /** Empty ones that are new under the same name elsewhere. */
  readonly movedFolders?: readonly string[];
  /** Folders with other permission bits than the project's. */
  readonly remoded: readonly string[];
  /** Links and whatever else no publication can carry. A folder that can't be read ends with a slash. */
  readonly special: readonly string[];
  readonly dropped: readonly string[];
  /** What else must not come, with the reason. */
  readonly unfit?: readonly { readonly name: string; readonly why: string }[];
  /** How the command found a file that it works on as a copy. */
  foundAs?(name: string): FileState | undefined;
  /** The agent itself has made it, and may make it a program. */
  isOwnFile?(name: string): boolean;
  /** Someone else changed this file of the project meanwhile. */
  isOvertaken(name: string): Promise<boolean>;
  /** What they have left there will do: the command's own needn't come. */
  isAsGood?(name: string): Promise<boolean>;
}

interface Hurdle {
  readonly code: CopyCode;
  readonly why?: string;
}

/** In the order in which an agent should hear of them. */
const ORDER: readonly CopyCode[] = [
  'TASK_WORKCOPY_DELETE_UNSUPPORTED',
  'TASK_WORKCOPY_MODE_CHANGE',
  'TASK_WORKCOPY_UNSUPPORTED_CHANGE',
  'TASK_WORKCOPY_SOURCE_CHANGED',
];

/** A picture that a script draws anew is no such change: it is the script's output. */
const ALTERING: readonly CopyCode[] = ['TASK_WORKCOPY_MODE_CHANGE', 'TASK_WORKCOPY_SOURCE_CHANGED'];

export async function carryOver(written: Written): Promise<Collection> {
  const { project, files, deleted, remoded, special, alive } = written;
  const dropped = [...written.dropped];
  const made: CollectedChange[] = [];
  const obstacles = new Map<CopyCode, readonly string[]>([
    ['TASK_WORKCOPY_MODE_CHANGE', remoded],
    [
      'TASK_WORKCOPY_UNSUPPORTED_CHANGE',
      special.map((name) => `${name} (${name.endsWith('/') ? 'closed to everyone' : 'a link'})`),
    ],
  ]);
  const hinder = (name: string, { code, why }: Hurdle) =>
    obstacles.set(code, [...(obstacles.get(code) ?? []), why ? `${name} (${why})` : name]);
  for (const { name, why } of written.unfit ?? [])
    hinder(name, { code: 'TASK_WORKCOPY_UNSUPPORTED_CHANGE', why });
  const known = knownBytes(written);
  const { moves: wholeMoves, turned } = await wholeMovesOf(written, known);
  for (const name of turned)
    hinder(name, { code: 'TASK_WORKCOPY_UNSUPPORTED_CHANGE', why: 'was a file of another kind' });
  const smaller = (name: string) =>
    !wholeMoves.some(({ relative, movedFrom }) => [relative, movedFrom].includes(name));
  for (const name of files.filter(smaller)) {
    alive();
    // The person may have a file of their own there tomorrow. What a script notes for itself it would miss.
    const isNew = !isThere(join(project, name)) && !written.isUnjudged?.(name);
    if (isNew && isSecretFile(join(written.folder, name))) {
      dropped.push(name);
      continue;
    }
    const change = await changeOf(written, name, known);
    if (change && 'code' in change) hinder(name, change);
    else if (change) made.push(change);
  }
  const { moved, gone } = await withMoves(written, [...wholeMoves, ...made], deleted.filter(smaller));
  const changes = [...moved];
  for (const name of gone) {
    const change = await deletionOf(written, name);
    if (change && 'code' in change) hinder(name, change);
    else if (change) changes.push(change);
  }
  const edited = changes.filter(({ operation }) => operation === 'edit_file').map(({ relative }) => relative);
  const blocked = ALTERING.flatMap((each) => obstacles.get(each) ?? []);
  const altered = [...edited, ...deleted, ...blocked];
  const code = ORDER.find((each) => obstacles.get(each)?.length);
  const otherFiles = changes.map(nameToTell);
  if (code) return { code, files: obstacles.get(code) ?? [], otherFiles, dropped, altered };
  const directories = await missingFolders(written, changes);
  return { changes, directories, goneFolders: goneFolders(written, changes), dropped, altered };
}

/** The photos, films and long texts that are gone in one place and new in another. */
async function wholeMovesOf({ project, folder, files, deleted, alive }: Written, known: KnownBytes) {
  const moves: CollectedChange[] = [];
  /** Those that a command could not have made under their new name. */
  const turned: string[] = [];
  const gone = deleted.filter((name) => movesWhole(join(project, name)));
  if (gone.length === 0) return { moves, turned };
  const names = new Set(gone.map((name) => basename(name)));
  const isNamesake = (name: string) => names.has(basename(name));
  // A photo that was also copied, as for a cover, has moved to where its own name is.
  for (const relative of [...files.filter(isNamesake), ...files.filter((name) => !isNamesake(name))]) {
    alive();
    const [path, state] = [join(folder, relative), await fileState(join(folder, relative))];
    if (!state || isThere(join(project, relative))) continue;
    for (const movedFrom of gone) {
      const old = join(project, movedFrom);
      if (moves.some((move) => move.movedFrom === movedFrom) || (await fileState(old))?.size !== state.size)
        continue;
      // One empty file is like any other.
      if (state.size === 0 && basename(relative) !== basename(movedFrom)) continue;
      if (!(await haveSameBytes(path, old))) continue;
      // A text is judged by its words.
      if (!isOfSameKind(relative, movedFrom) && !isText(readPlainFile(path))) {
        const found = await contentIn(path, state.size, alive);
        if ('why' in found || (await known.faultIn(path, join(project, relative)))) turned.push(relative);
      }
      const { mode } = state;
      moves.push({
        ...{ relative, movedFrom, mode, content: '', isWhole: true },
        operation: 'create_file',
        beforeRevision: null,
      });
      break;
    }
  }
  return { moves, turned };
}

/** Each is held against each. */
const RENAMED_MAX = 30;

/** The new files that may be this one under another name. */
function renamedIn(created: readonly CollectedChange[], name: string): readonly CollectedChange[] {
  const alike = created.filter(({ relative }) => extname(relative) === extname(name));
  return alike.length > RENAMED_MAX ? [] : alike;
}

/** A file that is gone in one place and new in another has moved. `gone`: what the command really deleted. */
async function withMoves(
  { project, isOvertaken }: Written,
  made: readonly CollectedChange[],
  deleted: readonly string[],
) {
  const moves = new Map<CollectedChange, CollectedChange>();
  const gone: string[] = [];
  // Of a renamed folder each file would else be held against all others.
  const [byText, byName] = [new Map<string, CollectedChange[]>(), new Map<string, CollectedChange[]>()];
  const byFolder = new Map<string, CollectedChange[]>();
  const created = made.filter(
    ({ operation, movedFrom, made: output }) => operation === 'create_file' && !movedFrom && !output,
  );
  for (const change of created) {
    const [text, name] = [change.content, basename(change.relative)];
    byText.set(text, [...(byText.get(text) ?? []), change]);
    byName.set(name, [...(byName.get(name) ?? []), change]);
    const folder = dirname(change.relative);
    const beside = byFolder.get(folder) ?? [];
    if (beside.push(change) === 1) byFolder.set(folder, beside);
  }
  // Of a renamed folder most files keep their names.
  const oldNames = new Set(deleted.map((name) => basename(name)));
  const newlyNamed = created.filter(({ relative }) => !oldNames.has(basename(relative)));
  // The letter for April may be the one for March but for that word. Beside a program such a text goes along with its new name.
  const hasProgram = deleted.some(isCode);
  const mayBeRenamed = (name: string) => hasProgram || !(isTypedKind(name) || isData(name));
  const isLeft = (change: CollectedChange) => !moves.has(change);
  const textOf = ({ relative, content }: CollectedChange) => ({ name: relative, text: content });
  for (const name of deleted) {
    const path = join(project, name);
    const state = await fileState(path);
    const text = state && textIn(path, state.size);
    const same = typeof text === 'string' ? (byText.get(text) ?? []).filter(isLeft) : [];
    const changed =
      typeof text === 'string' &&
      same.length === 0 &&
      (byName.get(basename(name))?.find((each) => isLeft(each) && isAlike({ name, text }, textOf(each))) ??
        renamedIn(byFolder.get(dirname(name)) ?? newlyNamed, name).find(
          (each) => mayBeRenamed(name) && isLeft(each) && isRenamed({ name, text }, textOf(each)),
        ));
    const namesake = same.find(({ relative }) => basename(relative) === basename(name));
    // Any new empty file is like any other: only its name tells that it has moved.
    const change = namesake ?? (same[0]?.content.trim() ? same[0] : undefined);
    if (change) moves.set(change, { ...change, movedFrom: name });
    else if (changed && !(await isOvertaken(name)))
      moves.set(changed, { ...changed, movedFrom: name, movedText: text });
    else gone.push(name);
  }
  return { moved: made.map((change) => moves.get(change) ?? change), gone };
}

const NOTHING = { at: devNull, hash: sha256Hex(''), size: 0, isGone: true } as const;

/** Only the person deletes what git knows. Of what it doesn't, their scripts do, and the old bytes are kept. */
async function deletionOf(written: Written, relative: string): Promise<CollectedChange | Hurdle | null> {
  const { project, mayGo, isOvertaken } = written;
  const code = 'TASK_WORKCOPY_DELETE_UNSUPPORTED';
  const path = join(project, relative);
  const state = await fileState(path);
  if (!state) return { code };
  const { size } = state;
  if (!mayGo?.has(relative)) {
    const text = textIn(path, size);
    return typeof text === 'string' ? { code } : { code, ...text };
  }
  if (await isOvertaken(relative)) return overtaken(written, relative);
  if (size > MADE_MAX_BYTES) return { code, why: TOO_LARGE };
  const beforeRevision = sha256Hex(readPlainFile(path));
  const made = { ...NOTHING, before: { size } };
  return { relative, operation: 'edit_file', beforeRevision, content: '', made };
}

function goneFolders({ folder, movedFolders }: Written, changes: readonly CollectedChange[]): string[] {
  const gone = new Set(movedFolders);
  const left = changes.flatMap(({ relative, movedFrom, made }) =>
    made?.isGone ? relative : (movedFrom ?? []),
  );
  for (const old of [...gone, ...left]) {
    let name = dirname(old);
    for (; name !== '.' && !isFolder(join(folder, name)); name = dirname(name)) gone.add(name);
  }
  return [...gone].sort((one, other) => other.length - one.length);
}

const overtaken = async ({ isAsGood }: Written, relative: string): Promise<Hurdle | null> =>
  (await isAsGood?.(relative)) ? null : { code: 'TASK_WORKCOPY_SOURCE_CHANGED' };

/** One file's change, or what stands in its way. */
async function changeOf(
  written: Written,
  relative: string,
  known: KnownBytes,
): Promise<CollectedChange | Hurdle | null> {
  const [path, target] = [join(written.folder, relative), join(written.project, relative)];
  const [state, before] = [await fileState(path), await fileState(target)];
  if (!state) return { code: 'TASK_WORKCOPY_UNSUPPORTED_CHANGE' };
  const isSame = before?.size === state.size && (await haveSameBytes(path, target));
  const isOwn = written.isOwnFile?.(relative) === true;
  const shown = before !== null && (written.foundAs?.(relative) ?? before);
  const isRemoded = shown && hasOtherMode(shown, state, { isSame, isOwn });
  if (isSame && !isRemoded) return null;
  if (await written.isOvertaken(relative)) return overtaken(written, relative);
  if (isRemoded) return { code: 'TASK_WORKCOPY_MODE_CHANGE' };
  // A long table of which the command left three lines is no short text: nobody would see what is gone.
  const mayBeAny = written.isUnjudged?.(relative) === true && state.size <= MADE_MAX_BYTES;
  let found: Content | Unfit =
    mayBeAny && isBuiltKind(relative)
      ? asMade(path, readPlainFile(path))
      : await contentIn(path, Math.max(state.size, before?.size ?? 0), written.alive);
  // A table that the script turned into UTF-8: an edit can't replace one in another encoding, its bytes can.
  const isRecoded =
    'content' in found && !found.made && before && isData(path) && !isText(readPlainFile(target));
  if (isRecoded) found = await dataIn(path, state.size, written.alive);
  const fault = 'why' in found ? undefined : await known.faultIn(path, target);
  if (fault) found = { why: fault };
  // A long text holds no key by now, and is too much to be judged by its words. A page is long by its photos.
  const isLong = 'content' in found && !found.made && state.size > JUDGED_MAX_BYTES && !isPage(relative);
  const isOther = 'why' in found && state.size <= MADE_MAX_BYTES && !isShortText(path, state.size);
  const mayBeCopy = isLong || isOther;
  if (mayBeCopy && (await known.isCopy(path, state.size))) found = asMade(path, readPlainFile(path));
  if ('why' in found && mayBeAny) found = asMade(path, readPlainFile(path));
  if (before && isDatabase(path) && (await isDatabaseInUse(target)))
    found = { why: 'another program has it open, and has to end first' };
  if (!('why' in found) && [path, target].some(isSecretFile)) found = { why: 'a file of secrets' };
  if ('why' in found) return { code: 'TASK_WORKCOPY_UNSUPPORTED_CHANGE', ...found };
  const change = { relative, ...found };
  const { made } = found;
  const isTable = made?.lines !== undefined;
  if (!before) {
    const rows = isTable && changedRows(Buffer.alloc(0), readPlainFile(path));
    const isNew = { operation: 'create_file', beforeRevision: null, mode: state.mode } as const;
    return { ...change, ...(rows && { made: { ...made, rows } }), ...isNew };
  }
  const old = readPlainFile(target);
  // To look through a long table takes seconds, in which the person may have saved it.
  if (await written.isOvertaken(relative)) return overtaken(written, relative);
  const now = readPlainFile(path);
  const rows = isTable && changedRows(old, now);
  return {
    ...change,
    ...(keepsAll(old, now) && { isLonger: true }),
    ...(made && { made: { ...made, before: await lengthOf(old, isTable), ...(rows && { rows }) } }),
    operation: 'edit_file',
    beforeRevision: sha256Hex(old),
  };
}

/** It is judged by its words, even as a copy: it may hold a key. */
const isShortText = (path: string, size: number): boolean =>
  !isBinaryName(path) && size <= textMaxBytes(path) && isText(readPlainFile(path));

async function missingFolders(
  { project, folder, emptyFolders }: Written,
  changes: readonly CollectedChange[],
) {
  const found = new Map<string, CollectedFolder>();
  for (const start of [...emptyFolders, ...changes.map((change) => dirname(change.relative))]) {
    let relative = start;
    while (relative !== '.' && !found.has(relative) && !isThere(join(project, relative))) {
      found.set(relative, { relative, mode: (await stat(join(folder, relative))).mode & 0o777 });
      relative = dirname(relative);
    }
  }
  const depth = ({ relative }: CollectedFolder) => relative.split(sep).length;
  return [...found.values()].sort((one, other) => depth(one) - depth(other));
}
