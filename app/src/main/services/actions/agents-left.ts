// How agents have left pictures, documents and tables, also before the last start. A note that one of them was replaced is
// worth reading only where somebody else has worked in it since.
import { join } from 'node:path';
import { textSum } from '../../../shared/text-sum.ts';
import { textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { userDataDir } from '../../core/user-data.ts';
import { inNewPlace, isData, isOfficeKind, isPageKind, recordFile, shortPictures } from '../files/index.ts';

const FILES = 10_000;
const file = recordFile(() => join(userDataDir(), 'agents-left.json'), { damaged: 'replace', mode: 0o600 });

/** A longer page is a program's, and nobody types into it. */
const PAGE_LINES_MAX = 1_000;
/** Of so many states of a document the pieces are known: a script may write hundreds each month. */
const GENERATIONS = 4;
/** Stands before the sum of a line that an order has put into a document: no program knows it. */
const ORDERED = '+';
/** The person had typed it, and it has gone. Whoever puts it back puts back their word. */
const MISSED = '!';

/** How many states of a file are known: "Discard changes" may bring back what an agent had left before. */
const STATES = 16;
/** Enough of a digest to tell the states of one file apart. */
const DIGEST_CHARS = 12;

/**
 * By path, the states in which agents have left the file, the latest first, and behind a blank the sums of those lines of a
 * page that they have written.
 */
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

/** What a change does to a page that an agent has made, or to a document. */
export interface PageChange {
  /** What agents have written there, the latest first. All other lines the person has typed. */
  readonly lines: string;
  readonly holdsTyped: boolean;
  readonly losesTyped: boolean;
  /** What has gone from a document that the person had put there, or before a program an order. */
  readonly missing?: readonly string[];
}

/** Of a document. */
interface Writing {
  /** In the agent's own words, and not what a program has put out. */
  readonly isByOrder: boolean;
  /** A program ran that knows nothing of what orders have put there. */
  readonly runsProgram: boolean;
  /** It is compared as a whole, so the new one may hold the person's words, too. */
  readonly mayHoldTyped: boolean;
  /** The digest of the old one. */
  readonly revision: string | null;
}

/** By its sum. Another program may lay the same words out anew. */
const linesOf = (text: string): Map<string, string> =>
  new Map(
    shortPictures(text)
      .shown.split('\n')
      .flatMap((line) => {
        const words = line.replace(/[^\p{L}\p{N}]+/gu, '');
        return words ? [[textSum(words).toString(36), line]] : [];
      }),
  );

/** `before`: null for a new page. Nothing for a page that no agent has made: there each order changes the person's words. */
export function pageChange(
  path: string,
  before: string | null,
  after: string,
  writing?: Writing,
): PageChange | undefined {
  const [, noted] = before === null ? ['', ''] : noteOf(path);
  if (!(writing || (isPageKind(path) && noted !== undefined))) return undefined;
  const [old, lines] = [linesOf(before ?? ''), linesOf(after)];
  if (!writing && lines.size > PAGE_LINES_MAX) return undefined;
  // An earlier version noted no words of documents.
  const was = noted === undefined ? leftAs(path, writing?.revision ?? null) : undefined;
  const agents = new Set(was === 'OUTPUT' ? old.keys() : noted?.split(','));
  const isOrdered = (line: string) => agents.has(ORDERED + line);
  const typed = [...old.keys()].filter((line) => !agents.has(line));
  const gone = typed.filter((line) => !lines.has(line));
  const missing = gone.filter((line) => writing?.runsProgram || !isOrdered(line));
  const losesTyped = missing.length > 0;
  // A letter that no agent knew is a program's of the person, which has now made all of it again.
  const isKnown = (noted ?? was) !== undefined || !writing?.runsProgram;
  const isPersons = (line: string) =>
    isKnown && ((old.has(line) && !agents.has(line)) || agents.has(MISSED + line));
  const signed = (line: string) => (!writing?.isByOrder || agents.has(line) ? line : ORDERED + line);
  const own =
    writing?.mayHoldTyped && losesTyped && writing.isByOrder
      ? []
      : [...lines.keys()].filter((line) => !isPersons(line)).map(signed);
  const kept = typed.filter((line) => lines.has(line) && isOrdered(line)).map((line) => ORDERED + line);
  const missed = isKnown ? gone.filter((line) => !isOrdered(line)).map((line) => MISSED + line) : [];
  // "Discard changes" may bring back what they wrote before.
  const all = [...new Set([...own, ...kept, ...missed, ...agents])];
  return {
    lines: all.slice(0, writing ? lines.size * GENERATIONS + STATES : PAGE_LINES_MAX).join(','),
    holdsTyped: typed.some((line) => !isOrdered(line)),
    losesTyped,
    ...(isKnown &&
      writing &&
      !writing.mayHoldTyped && { missing: missing.flatMap((line) => old.get(line) ?? []) }),
  };
}

export interface Leaving {
  /** A file stays whose it was, wherever it is moved. */
  readonly movedFrom?: string | undefined;
  /** It has no text: a letter, a picture, or what a script keeps for its next run. */
  readonly isMade?: boolean;
  readonly page?: PageChange | undefined;
}

export function noteLeft(path: string, revision: string, { movedFrom, isMade, page }: Leaving): void {
  const state = revision.slice(0, DIGEST_CHARS);
  const states = [state, ...statesOf(path).filter((each) => each !== state)].slice(0, STATES).join(',');
  // A document that says the same as before has no new lines.
  const lines = page ? page.lines : isOfficeKind(path) ? noteOf(path)[1] : undefined;
  const all = lines === undefined ? states : `${states} ${lines}`;
  const note = movedFrom === undefined ? (isMade || page || isData(path)) && all : known().get(movedFrom);
  if (!note) return;
  known().delete(path);
  known().set(path, note);
  save();
}

export function followLeft(from: string, to: string): void {
  left = new Map(Object.entries(inNewPlace(Object.fromEntries(known()), from, to)));
  save();
}

const noteOf = (path: string): string[] => known().get(path)?.split(' ') ?? [];
/** Earlier versions have a plus before a state in which an order has left a document. */
const statesOf = (path: string): string[] => noteOf(path)[0]?.replaceAll('+', '').split(',') ?? [];

/** `CHANGED`: somebody else has worked in it since. Nothing where no agent ever wrote the file. */
export function leftAs(path: string, revision: string | null): 'OUTPUT' | 'CHANGED' | undefined {
  const states = statesOf(path);
  if (states.length === 0) return undefined;
  return states.includes(revision?.slice(0, DIGEST_CHARS) ?? '') ? 'OUTPUT' : 'CHANGED';
}
