// How agents have left pictures, documents and tables, also before the last start. A note that one of them was replaced is
// worth reading only where somebody else has worked in it since.
import { join } from 'node:path';
import { textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { userDataDir } from '../../core/user-data.ts';
import { isData, isMadeKind, isOfficeKind, recordFile } from '../files/index.ts';

const FILES = 2_000;
const file = recordFile(() => join(userDataDir(), 'agents-left.json'), { damaged: 'replace', mode: 0o600 });

/** Stands before the digest of a document that an agent has changed in its own words. No program knows what it put there. */
const BY_ORDER = '+';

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

/** A file that only moves stays whose it was. */
export function noteLeft(path: string, revision: string, movedFrom?: string, isByOrder = false): void {
  if (!(isData(path) || isMadeKind(path))) return;
  if (movedFrom !== undefined && known().get(movedFrom) !== revision) return;
  known().delete(path);
  dropOldest(known().set(path, (isByOrder && isOfficeKind(path) ? BY_ORDER : '') + revision), FILES);
  save();
}

/** An agent has worked in it before, and somebody else after that. */
export const isChangedSince = (path: string, revision: string | null): boolean =>
  known().has(path) && !isAsLeft(path, revision);

/** `isForProgram`: it would write the file anew, without what an agent has put into it by order. */
export const isAsLeft = (path: string, revision: string | null, isForProgram = false): boolean =>
  known().get(path) === revision || (!isForProgram && known().get(path) === BY_ORDER + revision);
