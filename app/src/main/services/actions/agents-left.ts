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

/**
 * How an agent has left a file, by the sign before its digest. What it has put into a document in its own words, `BY_ORDER`,
 * no program knows. `WITH_THEIRS`: the person had worked in that document, so it may hold their words, too. `CHANGED`: the
 * person themselves have left it so.
 */
const SIGNS = { OUTPUT: '', BY_ORDER: '+', WITH_THEIRS: '!', CHANGED: '?' } as const;
const KINDS = ['OUTPUT', 'BY_ORDER', 'WITH_THEIRS', 'CHANGED'] as const;

/** A longer page is a program's, and nobody types into it. */
const PAGE_LINES_MAX = 1_000;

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

/** What a change does to a page that an agent has made. */
export interface PageChange {
  /** What agents have written there, the latest first. All other lines the person has typed. */
  readonly lines: string;
  readonly losesTyped: boolean;
}

/** Another program may lay the same words out anew. */
const linesOf = (text: string): Set<string> =>
  new Set(
    shortPictures(text)
      .shown.split('\n')
      .flatMap((line) => {
        const words = line.replace(/[^\p{L}\p{N}]+/gu, '');
        return words ? textSum(words).toString(36) : [];
      }),
  );

/** `before`: null for a new page. Nothing for a page that no agent has made: there each order changes the person's words. */
export function pageChange(path: string, before: string | null, after: string): PageChange | undefined {
  const [, own] = before === null ? ['', ''] : noteOf(path);
  if (!isPageKind(path) || own === undefined) return undefined;
  const agents = new Set(own.split(','));
  const typed = [...linesOf(before ?? '')].filter((line) => !agents.has(line));
  const lines = linesOf(after);
  const losesTyped = typed.some((line) => !lines.has(line));
  for (const line of typed) lines.delete(line);
  if (lines.size > PAGE_LINES_MAX) return undefined;
  // "Discard changes" may bring back what they wrote before.
  const all = [...new Set([...lines, ...agents])].slice(0, PAGE_LINES_MAX);
  return { lines: all.join(','), losesTyped };
}

export interface Leaving {
  /** A file stays whose it was, wherever it is moved. */
  readonly movedFrom?: string | undefined;
  /** A change in the agent's own words, and not what a program has put out. */
  readonly isByOrder?: boolean;
  /** It has no text: a letter, a picture, or what a script keeps for its next run. */
  readonly isMade?: boolean;
  readonly page?: PageChange | undefined;
  /** The digest of what it took the place of. */
  readonly before?: string | null;
}

export function noteLeft(path: string, revision: string, leaving: Leaving): void {
  const { movedFrom, isByOrder, isMade, page, before = null } = leaving;
  const was = before === null ? 'OUTPUT' : leftAs(path, before);
  const all = statesOf(path);
  // An agent may put their words back that a script has taken away.
  const mayHaveTheirs = (was !== 'OUTPUT' && was !== 'BY_ORDER') || all.some((each) => /^[!?]/.test(each));
  const kind = isByOrder && isOfficeKind(path) ? (mayHaveTheirs ? 'WITH_THEIRS' : 'BY_ORDER') : 'OUTPUT';
  const state = SIGNS[kind] + revision.slice(0, DIGEST_CHARS);
  const theirs = was === 'CHANGED' ? [SIGNS.CHANGED + before?.slice(0, DIGEST_CHARS)] : [];
  const earlier = [...new Set([...theirs, ...all])].filter((each) => !isOf(each, revision));
  const states = [state, ...earlier].slice(0, STATES).join(',') + (page ? ` ${page.lines}` : '');
  const note = movedFrom === undefined ? (isMade || page || isData(path)) && states : known().get(movedFrom);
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
const statesOf = (path: string): string[] => noteOf(path)[0]?.split(',') ?? [];
const isOf = (state: string, revision: string | null): boolean =>
  revision?.startsWith(state.replace(/^[+!?]/, '')) === true;

/** `CHANGED`: somebody else has worked in it since. Nothing where no agent ever wrote the file. */
export function leftAs(path: string, revision: string | null): (typeof KINDS)[number] | undefined {
  const states = statesOf(path);
  if (states.length === 0) return undefined;
  const state = states.find((each) => isOf(each, revision));
  return state === undefined ? 'CHANGED' : (KINDS.find((kind) => SIGNS[kind] === state[0]) ?? 'OUTPUT');
}
