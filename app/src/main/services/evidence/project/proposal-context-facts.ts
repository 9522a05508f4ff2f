// What the workspace itself knows of one proposed change. Found and read paths are compared as real paths.
import type { ProposalKind } from '../../../../control-core/words/context-facts.ts';
import { MOST_NAMED } from '../../../../control-core/words/names.ts';
import { resolveSafe } from '../../../core/safe/index.ts';
import { lineChange } from '../changes/agent-change-facts.ts';
import type { QualityLook } from '../changes/code-quality-facts.ts';
import type { DocumentEditLook, DocumentLook } from '../changes/document-home-facts.ts';
import type { ReadState } from '../reads/read-records.ts';
import type { DuplicateFindings, ScanLook } from './project-snapshot.ts';

type Maybe<Value> = Value | null | undefined;

/** The edit service's look at a change's target. */
export interface TargetContext {
  readonly hash?: Maybe<string>;
  readonly lines?: Maybe<number>;
  readonly lineGrowth?: Maybe<{ readonly absolute: number | null; readonly delta: number | null }>;
  readonly fragmentEnd?: Maybe<number>;
  readonly fragmentRanges?: Maybe<readonly (readonly [number, number])[]>;
  readonly siblings?: Maybe<{ readonly state: string; readonly names: readonly string[] }>;
  readonly namesakes?: Maybe<ScanLook>;
  readonly document?: Maybe<DocumentEditLook & Partial<DocumentLook>>;
  readonly quality?: Maybe<QualityLook>;
  readonly duplicates?: Maybe<DuplicateFindings>;
}

export type ContextFacts = ReturnType<typeof contextFactsFor>;

/**
 * NaN, fractions and numbers too large to be exact become null, just as a missing value does; 0
 * stays 0.
 */
const wholeOrNull = (value: Maybe<number>): number | null =>
  Number.isSafeInteger(value) ? (value as number) : null;
/**
 * A missing list becomes an empty one. Order and repeats stay, so two names of one file give the
 * same path twice.
 */
const allReal = (paths: readonly string[] = []): string[] => paths.map((path) => resolveSafe(path));
const withRealPath = <Place extends { readonly path: string }>(place: Place): Place => ({
  ...place,
  path: resolveSafe(place.path),
});

/**
 * The helpers below decide by kind how each look is passed on. The last two are spread in because
 * each gives two fields: the look itself, and those of its paths that the turn has read.
 */
export function contextFactsFor(
  kind: ProposalKind,
  readState: ReadState,
  context: Maybe<TargetContext>,
  targetName: string,
  change: Parameters<typeof lineChange>[0],
) {
  const lines = wholeOrNull(context?.lines);
  // lineChange is asked only when the context brings no growth. With absolute 150 and 120 lines
  // the difference is 30; an unknown line count is taken as 0, so the whole new size then counts
  // as growth.
  const { absolute, delta } = context?.lineGrowth ?? lineChange(change);
  return {
    proposalKind: kind,
    targetName,
    lines,
    lineDelta: absolute === null ? delta : absolute - (lines ?? 0),
    read: readState.read,
    confirmedRead: readState.confirmedRead ?? null,
    currentRevision: context?.hash ?? null,
    fragmentEnd: wholeOrNull(context?.fragmentEnd),
    fragmentRanges: context?.fragmentRanges ?? null,
    // A road that doesn't ask for the brief puts null here.
    areaBriefServed: (readState.areaBriefServed === true) as boolean | null,
    siblings: context?.siblings ?? null,
    namesakes: namesakeFacts(kind, context),
    document: documentHomeFacts(kind, context),
    ...qualityFactsFor(kind, readState, context),
    ...duplicateFactsFor(kind, readState, context),
  };
}

function namesakeFacts(kind: ProposalKind, context: Maybe<TargetContext>) {
  const scan = (kind === 'CREATE' && context?.namesakes) || null;
  return scan && { ...scan, paths: allReal(scan.paths) };
}

function documentHomeFacts(kind: ProposalKind, context: Maybe<TargetContext>) {
  const facts = (kind !== 'CREATE_DIRECTORY' && context?.document) || null;
  // The look at an edit goes on as it is. For the other kinds, brokenPaths or twins missing from a
  // partial look become empty lists.
  if (!facts || kind === 'EDIT') return facts;
  return { ...facts, brokenPaths: allReal(facts.brokenPaths), twins: allReal(facts.twins) };
}

function qualityFactsFor(kind: ProposalKind, readState: ReadState, context: Maybe<TargetContext>) {
  const facts = (kind !== 'CREATE_DIRECTORY' && context?.quality) || null;
  // This also catches null. A look that isn't SCANNED keeps its own state, so it can be told from
  // a scan that found no users.
  if (facts?.state !== 'SCANNED') return { quality: facts, readConsumerPaths: [] };
  const { state, paths, oneOfMany } = facts.consumers;
  const all = allReal(oneOfMany ? [oneOfMany] : paths);
  // The paths must be real ones by now, or a file read under another name would count as unread.
  // filter calls hasRead without its object, so that function can't rely on this.
  const readConsumerPaths = all.filter(readState.hasRead);
  // Of more users than a word can name, one shows how they use it.
  const few = all.length > MOST_NAMED ? [...readConsumerPaths, ...all].slice(0, 1) : all;
  // The one user kept is a read one if there is any, since those stand first. readConsumerPaths
  // isn't cut and can be longer than paths. With oneOfMany the state is SCANNED whatever the look
  // at the consumers said.
  const consumers = { state: oneOfMany ? ('SCANNED' as const) : state, paths: few };
  return { quality: { ...facts, consumers }, readConsumerPaths };
}

function duplicateFactsFor(kind: ProposalKind, readState: ReadState, context: Maybe<TargetContext>) {
  const facts = context?.duplicates ?? null;
  if (kind === 'CREATE_DIRECTORY' || facts?.state !== 'SCANNED')
    return { duplicates: facts, readDuplicatePaths: [] };
  const symbols = allReal(facts.symbols);
  const overlaps = facts.overlaps.map(withRealPath);
  // Second definitions get real paths too, but only symbols and overlaps count towards the read
  // duplicates.
  return {
    duplicates: { ...facts, symbols, secondDefinitions: facts.secondDefinitions.map(withRealPath), overlaps },
    readDuplicatePaths: [...symbols, ...overlaps.map(({ path }) => path)].filter(readState.hasRead),
  };
}
