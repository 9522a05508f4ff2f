// How agents have left pictures, documents and tables, also before the last start: somebody else may have worked in them since.
// Of what people type into, the whole state is kept, so that the next run of a program can be compared with it.
import { basename, dirname, join } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { namesIn } from '../../core/look-up.ts';
import { isThere } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import {
  type HandEdit,
  type HandWork,
  inNewPlace,
  isData,
  isOfficeKind,
  recordFile,
} from '../files/index.ts';

const FILES = 10_000;
const file = recordFile(() => join(userDataDir(), 'agents-left.json'), { damaged: 'replace', mode: 0o600 });

/** How many states of a file are known: "Discard changes" may bring back what an agent had left before. */
const STATES = 16;
/** Enough of a digest to tell the states of one file apart. */
const DIGEST_CHARS = 12;

/** The state of a file that isn't there: who deletes one empties it first. */
export const GONE = sha256Hex('');

/** What somebody's own work in a file is compared with. */
export interface Base {
  /** The digest of the state, under which its bytes are kept. */
  readonly state: string;
  /** What they had done before, and that state has kept. */
  readonly edits: readonly HandEdit[];
}

/** By whose writing. An order of the person puts something into a file that the program knows nothing of. */
export interface Bases {
  readonly program?: Base | undefined;
  readonly agent?: Base | undefined;
  /** As it stood when an order first changed it: a script of the person may have written that, and may do so again. */
  readonly before?: Base | undefined;
}

/** How a file stands there when an answer first changes it. */
export interface FirstState {
  readonly state: string;
  readonly left: Bases;
  readonly was: 'OUTPUT' | 'CHANGED' | undefined;
}

interface Note extends Bases {
  /** In which agents have left the file, the latest first. */
  readonly states: readonly string[];
}

let left: Map<string, Note> | undefined;
let isSaving = false;

function baseIn(value: unknown): Base | undefined {
  const { state, edits } = recordOf(value);
  return textOf(state)
    ? { state: textOf(state), edits: listOf(edits).filter((edit) => textOf(recordOf(edit).of)) as never }
    : undefined;
}

function noteIn(value: unknown): Note {
  // Earlier versions noted the states in a text, and behind them sums of the words: with a sign those that an order had put
  // in, or that the person had missed. Of such a file nobody knows any more whose words it holds.
  if (typeof value === 'string') {
    const [states = '', sums = ''] = value.split(' ');
    return { states: /[+!]/.test(sums) ? [] : states.replaceAll('+', '').split(',') };
  }
  const { states, program, agent, before } = recordOf(value);
  const bases = { program: baseIn(program), agent: baseIn(agent), before: baseIn(before) };
  return { states: listOf(states).map(textOf), ...bases };
}

function known(): Map<string, Note> {
  left ??= new Map(Object.entries(file.read()).map(([path, note]) => [path, noteIn(note)]));
  return left;
}

/** A script may change thousands of tables at once. They push out no letter, which may hold the person's words. */
function forgetOldest(files: Map<string, Note>): void {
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
  /** It has no text: a letter, a picture, or what a script keeps for its next run. */
  readonly isMade?: boolean;
  /** By whom it is written now, and what of the person's work is still in it. */
  readonly bases?: Partial<Record<'program' | 'agent', readonly HandEdit[]>> | undefined;
  /** The digest of what it took the place of. */
  readonly before?: string | null;
}

/** What a change does to somebody's own work in a file. */
export interface WorkChange {
  readonly isThere: boolean;
  /** Missing where nobody knows it. */
  readonly isUndone?: boolean;
  /** Missing where the states can only be compared as a whole. */
  readonly words?: Pick<HandWork, 'lost' | 'back' | 'isAgain'>;
  /** Some of the words may be the program's own of its last run. */
  readonly isGuess?: true;
  /** A program writes all of it anew. Of their work it may also lack what no comparison sees. */
  readonly isAnew?: boolean;
  /** What the new state has kept of it. */
  readonly bases?: Leaving['bases'];
}

export const stateOf = (revision: string): string => revision.slice(0, DIGEST_CHARS);

export function noteLeft(
  path: string,
  revision: string,
  { movedFrom, isMade, bases, before }: Leaving,
): void {
  const state = stateOf(revision);
  const { states = [], program, agent, before: first } = known().get(path) ?? {};
  const isFirst = bases?.agent && before && states.length === 0;
  const next = (edits: readonly HandEdit[] | undefined, old?: Base) => (edits ? { state, edits } : old);
  const own = {
    states: [state, ...states.filter((each) => each !== state)].slice(0, STATES),
    program: next(bases?.program, program),
    agent: next(bases?.agent, agent),
    before: isFirst ? { state: stateOf(before), edits: [] } : first,
  };
  const note = movedFrom === undefined ? (isMade || bases || isData(path)) && own : known().get(movedFrom);
  if (!note) return;
  known().delete(path);
  known().set(path, note);
  save();
}

export function followLeft(from: string, to: string): void {
  left = new Map(Object.entries(inNewPlace(Object.fromEntries(known()), from, to)));
  save();
}

const isKnownThere = (path: string): boolean =>
  ![undefined, stateOf(GONE)].includes(known().get(path)?.states[0]);

/** The folder that had this file before `folder` got its name. */
function oldNameOf(folder: string, path: string, namesakes: readonly string[]): string | undefined {
  const inner = path.slice(folder.length);
  const old = namesakes
    .filter((other) => other.endsWith(inner) && isKnownThere(other))
    .map((other) => other.slice(0, -inner.length))
    .filter((other) => dirname(other) === dirname(folder) && !isThere(other));
  // Of several nobody knows which one it was.
  return old.length === 1 ? old[0] : undefined;
}

/** Nobody tells when a person gives a folder another name in their file manager. `paths`: of files that are there. */
export function followRenamed(paths: readonly string[]): void {
  const unknown = paths.filter((path) => !known().has(path));
  if (unknown.length === 0) return;
  const byName = new Map(unknown.map((path) => [basename(path), [] as string[]]));
  for (const path of known().keys()) byName.get(basename(path))?.push(path);
  for (const path of unknown) {
    const namesakes = byName.get(basename(path)) ?? [];
    for (
      let folder = dirname(path);
      !known().has(path) && folder !== dirname(folder);
      folder = dirname(folder)
    ) {
      const old = oldNameOf(folder, path, namesakes);
      if (old) followLeft(old, folder);
    }
  }
}

/** A program that doesn't know the new name of the folder makes the old one again. `path`: of a file that is to come. */
export function followBeforeRemade(path: string): void {
  let folder = dirname(path);
  if (!isKnownThere(path) || isThere(folder)) return;
  while (!isThere(dirname(folder))) folder = dirname(folder);
  const inner = path.slice(folder.length);
  const renamed = namesIn(dirname(folder))
    .map((name) => join(dirname(folder), name))
    .filter((other) => isThere(other + inner) && !known().has(other + inner));
  if (renamed.length === 1) followLeft(folder, renamed[0] as string);
}

/** `CHANGED`: somebody else has worked in it since. Nothing where no agent ever wrote the file. */
export function leftAs(path: string, revision: string | null): 'OUTPUT' | 'CHANGED' | undefined {
  const { states = [] } = known().get(path) ?? {};
  if (states.length === 0) return undefined;
  return states.includes(stateOf(revision ?? '')) ? 'OUTPUT' : 'CHANGED';
}

export const basesOf = (path: string): Bases => known().get(path) ?? {};

/** All states that some file is still compared with. */
export const statesInUse = (): ReadonlySet<string> =>
  new Set(
    [...known().values()].flatMap(({ program, agent, before }) =>
      [program, agent, before].flatMap((base) => base?.state ?? []),
    ),
  );
