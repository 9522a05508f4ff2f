// How agents have left pictures, documents and tables, also before the last start: somebody else may have worked in them since.
// Of what people type into, the whole state is kept, so that the next run of a program can be compared with it.
import { basename, dirname, join } from 'node:path';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { namesIn } from '../../core/look-up.ts';
import { isThere } from '../../core/safe/index.ts';
import { userDataDir } from '../../core/user-data.ts';
import {
  type HandEdit,
  inNewPlace,
  isData,
  isOfficeKind,
  recordFile,
  UNSURE,
  writeInTheEnd,
} from '../files/index.ts';

const FILES = 10_000;
const file = recordFile(() => join(userDataDir(), 'agents-left.json'), { damaged: 'replace', mode: 0o600 });

/** How many states of a file are known: "Discard changes" may bring back what an agent had left before. */
const STATES = 16;
/** Enough of a digest to tell the states of one file apart. */
const DIGEST_CHARS = 12;

/** The state of a file that isn't there: who deletes one empties it first. */
export const GONE = sha256Hex('');

interface Note {
  /** In which agents have left the file, the latest first. */
  readonly states: readonly string[];
  /** How the last run of a program left it, whatever orders have changed since: its digest, under which its bytes are kept. */
  readonly base?: string | undefined;
  /** What somebody has done in it by hand, and would be missed. */
  readonly edits: readonly HandEdit[];
  /** No agent has written the latest state, but a program that the person ran. */
  readonly isPersons?: boolean | undefined;
}

/** What is known of a file as it stands there when an answer changes it. */
export interface FirstState extends Note {
  readonly state: string;
  /** How an agent or a program had left it last. What is other now was done by hand. */
  readonly last: string | undefined;
  readonly was: 'OUTPUT' | 'CHANGED' | undefined;
  /** The state in which the answer has found it first, with what others have written there since. */
  readonly found?: string | undefined;
}

let left: Map<string, Note> | undefined;
let isSaving = false;

/** The last version noted whole rows and marked sentences, and which words had stood there before. */
function earlierEdits(value: unknown): HandEdit[] {
  const { of, look, was, now } = recordOf(value);
  if (of === 'whole') return [UNSURE];
  const text = textOf(now ?? was);
  const [first = '', ...cells] = text.split('\t');
  const pieces = of === 'marks' ? text.split(/\s+/) : [first, ...cells.map((cell) => `${first}\t${cell}`)];
  const edit = now === undefined ? ({ count: 0, isGone: true } as const) : { count: 1 };
  return pieces
    .filter((piece) => piece.trim())
    .map((piece) => ({ ...(of === 'marks' && { look: textOf(look) }), text: piece, ...edit }));
}

function noteIn(value: unknown): Note {
  // Versions before that noted the states in a text, and behind them sums of the words: with a sign those that an order had put
  // in, or that the person had missed. Of such a file nobody knows any more whose words it holds.
  if (typeof value === 'string') {
    const [states = '', sums = ''] = value.split(' ');
    return { states: /[+!]/.test(sums) ? [] : states.replaceAll('+', '').split(','), edits: [] };
  }
  const { states, base, edits, isPersons, program, agent, before } = recordOf(value);
  const old = recordOf(program ?? before ?? agent);
  const latest = listOf(recordOf(agent ?? program).edits).flatMap(earlierEdits);
  const known = textOf(base ?? old.state);
  return {
    states: listOf(states).map(textOf),
    base: known || undefined,
    edits: edits === undefined ? latest : (listOf(edits) as readonly HandEdit[]),
    isPersons: isPersons === true || undefined,
  };
}

const NOTHING: Note = { states: [], edits: [] };
export const notesOf = (path: string): Note => known().get(path) ?? NOTHING;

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
    writeInTheEnd('[actions] what agents have left is not noted', () =>
      file.write(Object.fromEntries(known())),
    );
  });
}

/** What a change does to the work that somebody has done in a file since a program last wrote it. */
export interface WorkChange {
  readonly isThere: boolean;
  /** Some of it was not done by order. Missing where nobody can tell. */
  readonly isByHand?: boolean;
  /** The new state has all of it as it is. Missing where nobody knows whose the file is. */
  readonly isKept?: boolean;
  /** What the new state lacks of it, or has again, in short. Missing where nobody can tell. */
  readonly missing?: string;
  /** What an order had put there, and a newer one seems to have changed. */
  readonly newer?: string;
  /** The person had deleted the file. */
  readonly isBack?: boolean;
  /** The new state is a program's, and later changes are compared with it. */
  readonly isRun: boolean;
  readonly edits: readonly HandEdit[];
}

export interface Leaving {
  /** A file stays whose it was, wherever it is moved. */
  readonly movedFrom?: string | undefined;
  /** It has no text: a letter, a picture, or what a script keeps for its next run. */
  readonly isMade?: boolean;
  readonly work?: Pick<WorkChange, 'isRun' | 'edits'> | undefined;
  /** The digest of what it took the place of. */
  readonly before?: string | null;
  readonly isPersons?: boolean;
}

export const stateOf = (revision: string): string => revision.slice(0, DIGEST_CHARS);

export function noteLeft(
  path: string,
  revision: string,
  { movedFrom, isMade, work, before, isPersons }: Leaving,
): void {
  const state = stateOf(revision);
  const { states, base, edits } = notesOf(path);
  // A script of the person may have written what an order first changes, and may do so again.
  const first = states.length === 0 && work && before ? stateOf(before) : undefined;
  const program = work?.isRun ? state : (base ?? first);
  const own = {
    states: [state, ...states.filter((each) => each !== state)].slice(0, STATES),
    base: program,
    edits: work?.edits ?? edits,
    isPersons,
  };
  const note = movedFrom === undefined ? (isMade || work || isData(path)) && own : known().get(movedFrom);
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
  const { states } = notesOf(path);
  if (states.length === 0) return undefined;
  return states.includes(stateOf(revision ?? '')) ? 'OUTPUT' : 'CHANGED';
}

/** All states that some file is still compared with. */
export const statesInUse = (): ReadonlySet<string> =>
  new Set([...known().values()].flatMap(({ base, states }) => [base ?? [], states[0] ?? []].flat()));
