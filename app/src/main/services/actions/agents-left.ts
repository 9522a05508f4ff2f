// How agents have left pictures, documents and tables, also before the last start. A note that one of them was replaced is
// worth reading only where somebody else has worked in it since.
import { join } from 'node:path';
import { textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { userDataDir } from '../../core/user-data.ts';
import { isData, isOfficeKind, recordFile } from '../files/index.ts';

const FILES = 2_000;
const file = recordFile(() => join(userDataDir(), 'agents-left.json'), { damaged: 'replace', mode: 0o600 });

/** Stands before the digest of a document that an agent has changed in its own words. No program knows what it put there. */
const BY_ORDER = '+';
/** The same, where the person had worked in the document: it may hold their words. */
const WITH_THEIRS = '!';

/** By path, the digest. */
let left: Map<string, string> | undefined;
let isSaving = false;

function known(): Map<string, string> {
  left ??= new Map(Object.entries(file.read()).map(([path, revision]) => [path, textOf(revision)]));
  return left;
}

/** A script may write a thousand letters at once, and they are saved together. */
function save(): void {
  if (isSaving) return;
  isSaving = true;
  queueMicrotask(() => {
    isSaving = false;
    attempt('[actions] what agents have left is not noted', () => file.write(Object.fromEntries(known())));
  });
}

export interface Leaving {
  /** A file stays whose it was, wherever it is moved. */
  readonly movedFrom?: string | undefined;
  /** A change in the agent's own words, and not what a program has put out. */
  readonly isByOrder?: boolean;
  /** It has no text: a letter, a picture, or what a script keeps for its next run. */
  readonly isMade?: boolean;
  /** The digest of what it took the place of. */
  readonly before?: string | null;
}

export function noteLeft(path: string, revision: string, leaving: Leaving): void {
  const { movedFrom, isByOrder, isMade, before = null } = leaving;
  const isNoted = isMade || isData(path);
  const hadTheirs = before !== null && (mayHoldTheirs(path, before) || !isAsLeft(path, before));
  const mark = isByOrder && isOfficeKind(path) ? (hadTheirs ? WITH_THEIRS : BY_ORDER) : '';
  const note = movedFrom === undefined ? isNoted && mark + revision : known().get(movedFrom);
  if (!note) return;
  known().delete(path);
  dropOldest(known().set(path, note), FILES);
  save();
}

/** An agent has worked in it before, and somebody else after that. */
export const isChangedSince = (path: string, revision: string | null, isForProgram = false): boolean =>
  known().has(path) && !isAsLeft(path, revision, isForProgram);

/** `isForProgram`: it would write the file anew, without what an agent has put into it by order. */
export const isAsLeft = (path: string, revision: string | null, isForProgram = false): boolean =>
  ['', ...(isForProgram ? [] : [BY_ORDER, WITH_THEIRS])].some(
    (mark) => known().get(path) === mark + revision,
  );

/** The person has worked in it, and an agent after them, by order. */
export const mayHoldTheirs = (path: string, revision: string | null): boolean =>
  known().get(path) === WITH_THEIRS + revision;
