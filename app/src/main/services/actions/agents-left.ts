// How agents have left pictures, documents and tables, also before the last start. A note that one of them was replaced is
// worth reading only where somebody else has worked in it since.
import { join } from 'node:path';
import { textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { userDataDir } from '../../core/user-data.ts';
import { inNewPlace, isData, isOfficeKind, isPageKind, recordFile } from '../files/index.ts';

const FILES = 10_000;
const file = recordFile(() => join(userDataDir(), 'agents-left.json'), { damaged: 'replace', mode: 0o600 });

/**
 * How an agent has left a file, by the sign before its digest. What it has put into a document in its own words, `BY_ORDER`,
 * no program knows. `WITH_THEIRS`: the person had worked in that document, so it may hold their words, too.
 */
const SIGNS = { OUTPUT: '', BY_ORDER: '+', WITH_THEIRS: '!' } as const;
const KINDS = ['OUTPUT', 'BY_ORDER', 'WITH_THEIRS'] as const;

/** By path, the digest. */
let left: Map<string, string> | undefined;
let isSaving = false;

function known(): Map<string, string> {
  left ??= new Map(Object.entries(file.read()).map(([path, revision]) => [path, textOf(revision)]));
  return left;
}

/** A script may change thousands of tables at once. They push out no letter, which may hold the person's words. */
function forgetOldest(files: Map<string, string>): void {
  for (const path of files.keys()) {
    if (files.size <= FILES) return;
    if (!isOfficeKind(path)) files.delete(path);
  }
  dropOldest(files, FILES);
}

/** A script may write a thousand letters at once, and they are saved together. */
function save(): void {
  if (isSaving) return;
  isSaving = true;
  queueMicrotask(() => {
    isSaving = false;
    forgetOldest(known());
    attempt('[actions] what agents have left is not noted', () => file.write(Object.fromEntries(known())));
  });
}

export interface Leaving {
  /** A file stays whose it was, wherever it is moved. */
  readonly movedFrom?: string | undefined;
  /** A change in the agent's own words, and not what a program has put out. */
  readonly isByOrder?: boolean;
  /** By a command: a letter, a picture, a page, or what a script keeps for its next run. */
  readonly isMade?: boolean;
  /** The digest of what it took the place of. */
  readonly before?: string | null;
}

export function noteLeft(path: string, revision: string, leaving: Leaving): void {
  const { movedFrom, isByOrder, isMade, before = null } = leaving;
  const was = leftAs(path, before);
  // What the person has typed into a page is there still after an agent's edit of another place.
  const keepsTyped = before !== null && isPageKind(path) && was === 'CHANGED';
  const isNoted = isMade || (!keepsTyped && (isData(path) || was !== undefined));
  const hadTheirs = before !== null && !['OUTPUT', 'BY_ORDER'].includes(was ?? '');
  const kind = isByOrder && isOfficeKind(path) ? (hadTheirs ? 'WITH_THEIRS' : 'BY_ORDER') : 'OUTPUT';
  const note = movedFrom === undefined ? isNoted && SIGNS[kind] + revision : known().get(movedFrom);
  if (!note) return;
  known().delete(path);
  known().set(path, note);
  save();
}

export function followLeft(from: string, to: string): void {
  left = new Map(Object.entries(inNewPlace(Object.fromEntries(known()), from, to)));
  save();
}

/** `CHANGED`: somebody else has worked in it since. Nothing where no agent ever wrote the file. */
export function leftAs(
  path: string,
  revision: string | null,
): (typeof KINDS)[number] | 'CHANGED' | undefined {
  const note = known().get(path);
  if (note === undefined) return undefined;
  return KINDS.find((kind) => note === SIGNS[kind] + revision) ?? 'CHANGED';
}
