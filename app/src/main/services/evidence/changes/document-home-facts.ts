// What the text of one document says before a change of it lands: its links, its title twins, its length.
import { basename, dirname, extname, isAbsolute, join, parse, resolve } from 'node:path';
import { capped, MAX_STEPS } from '../../../../control-core/reports/counts.ts';
import { DOCUMENT_MEASURE_WORDS } from '../../../../control-core/words/file-kinds.ts';
import { isDocumentName as hasDocumentKind } from '../../../../control-core/words/names.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { linkPaths, proseWords, withoutCode } from '../../../core/document-links.ts';
import { isThere, isWithin } from '../../../core/safe/index.ts';
import { studioOf } from '../../../core/studio-place.ts';
import {
  publishMarks,
  recordFor,
  relOfPath,
  rootOf,
  type ScanState,
  titleTwins,
} from '../project/project-snapshot.ts';

export interface DocumentEditLook {
  readonly wordsBefore: number | null;
  readonly wordsAfter: number | null;
  /** These two only when the resulting text is known. */
  readonly links?: number;
  readonly brokenPaths?: readonly string[];
}

export interface DocumentLook extends Required<DocumentEditLook> {
  readonly state: ScanState;
  readonly twins: readonly string[];
}

interface LawWords {
  readonly homes: readonly string[];
  readonly map: string | null;
  readonly planned: readonly string[];
}

export const isDocumentName = (path: string): boolean => hasDocumentKind(basename(path));

/** How a door word names a link. */
export const linkWord = (from: string, to: string): string => `${relOfPath(from)} → ${relOfPath(to)}`;

/**
 * The person decides how long a text in a chat's studio is, and a plain text may be a list of members. The measure is for the
 * documents of the project.
 */
const measuredWords = (real: string, text: unknown) =>
  studioOf(relOfPath(real)) || /\.txt$/i.test(real) ? null : proseWords(text);

/**
 * Where a link of the document may lead. A site or a code host counts `/page` from the project's root. What leads out of
 * the project, as to the pages of a code host, leads nowhere that could be looked at.
 */
function placesOf(path: string, real: string, root: string): string[] {
  if (isAbsolute(path)) return [path, join(root, path)];
  const place = resolve(dirname(real), path);
  return isWithin(place, root) ? [place] : [];
}

/** A site is built elsewhere, each page from a text of its name: `jobs.html` from `content/jobs.md`. */
export const isPageOf = (page: string, file: string): boolean =>
  /\.html?$/i.test(page) && parse(page).name === parse(file).name;

/** A link that the document already had is not broken by this change. The counts stay within those of a report. */
function linkFacts(real: string, text: string, before: unknown) {
  const root = rootOf(real) ?? '/';
  const old = new Set(linkPaths(before));
  const paths = [...new Set(linkPaths(withoutCode(text)))];
  // The ending of a document may be left out.
  const leadsOn = (place: string) =>
    isThere(place) ||
    isThere(place + extname(real)) ||
    [...(recordFor(real)?.files.keys() ?? [])].some((file) => isPageOf(place, file));
  const broken = paths.flatMap((path) => {
    const places = old.has(path) ? [] : placesOf(path, real, root);
    return places.some(leadsOn) ? [] : places.slice(-1);
  });
  return { links: capped(paths.length), brokenPaths: broken.slice(0, MAX_STEPS) };
}

export function documentFacts(real: string, text: unknown): DocumentLook | null {
  if (!isDocumentName(real) || typeof text !== 'string') return null;
  const { state, paths } = titleTwins(real, text);
  return {
    ...linkFacts(real, text, null),
    state,
    twins: paths,
    wordsBefore: null,
    wordsAfter: measuredWords(real, text),
  };
}

/** Also marks a document in the file tree that is over its measure as it stands on disk. */
export function documentEditFacts(
  real: string,
  before: unknown,
  after: unknown,
  landed = false,
): DocumentEditLook | null {
  if (!isDocumentName(real)) return null;
  const [wordsBefore, wordsAfter] = [measuredWords(real, before), measuredWords(real, after)];
  const words = (landed ? wordsAfter : wordsBefore) ?? 0;
  const mark = {
    path: real,
    level: 'yellow',
    line: null,
    kind: 'SPLIT',
    words,
    measure: DOCUMENT_MEASURE_WORDS,
  } as const;
  publishMarks('G05', real, words > DOCUMENT_MEASURE_WORDS ? [mark] : []);
  return { wordsBefore, wordsAfter, ...(typeof after === 'string' && linkFacts(real, after, before)) };
}

/** The names for the door's word; they never enter a record. */
export function documentWordParams(
  real: string,
  facts: { readonly document?: unknown } | null | undefined,
  law?: LawWords | null,
) {
  const { brokenPaths, wordsAfter } = recordOf(facts?.document);
  const named = [relOfPath(real)];
  return {
    misplaced: named,
    unplaced: named,
    listed: named,
    measured: named,
    links: listOf(brokenPaths)
      .map(textOf)
      .filter((path) => !law?.planned.includes(path))
      .map((path) => linkWord(real, path)),
    home: law?.homes ?? [],
    map: law?.map ? [relOfPath(law.map)] : [],
    measure: DOCUMENT_MEASURE_WORDS,
    words: Number.isInteger(wordsAfter) ? Number(wordsAfter) : '?',
  };
}
