import { capped } from '../../../../control-core/reports/counts.ts';
import type { TreeMark } from '../../../../shared/channels/tree-marks.ts';
import { oldLines } from './changed-part.ts';
import {
  type DuplicateFindings,
  duplicateFacts,
  noFindings,
  type OverlapPlace,
  type SecondDefinition,
  turnFindings,
} from './duplicate-facts.ts';
import { type DuplicateNames, withRelativePath } from './duplicate-names.ts';
import { relOfPath } from './enabled-projects.ts';
import { MAX_MATCHES } from './snapshot-record.ts';
import { readText } from './snapshot-walk.ts';
import { marksOf, publishMarks } from './tree-marks.ts';
import { canBeWeighed, type TurnChangeRecord } from './turn-record.ts';

export const DUPLICATES_GUARD = 'G04';

type From = { readonly from: string };
type Places = Pick<DuplicateFindings, 'secondDefinitions' | 'overlaps'>;

export interface TurnDuplicateLook {
  /** For the word to the agent. */
  readonly names: DuplicateNames & {
    readonly definitions: readonly (SecondDefinition & From)[];
    readonly overlaps: readonly (OverlapPlace & From)[];
    readonly excess: readonly string[];
  };
  /** For the sealed report. */
  readonly words: {
    readonly changedFiles: number;
    readonly addedSecondDefinitions: number;
    readonly addedOverlapCandidates: number;
    readonly meaningOpinions: number;
    readonly excessOpinions: number;
    readonly opinionState: 'NOT_ASKED' | 'ANSWERED' | 'SILENT';
  };
}

/** What a finished turn added in duplicates. A turn is weighed whole or not at all. */
export function turnDuplicateLook(turn: TurnChangeRecord | null | undefined): TurnDuplicateLook | null {
  if (!canBeWeighed(turn)) return null;
  const definitions: (SecondDefinition & From)[] = [];
  const overlaps: (OverlapPlace & From)[] = [];
  for (const [real, { before: old, findings: before, overlapsSettled }] of turn.files) {
    const text = readText(real);
    const now = turnFindings(real, text);
    if (!now || !before) return null;
    const added = writtenAnew(addedSince(before, now), real, old, text);
    markFile(real, now, added);
    const from = relOfPath(real);
    definitions.push(...added.secondDefinitions.map((place) => ({ ...withRelativePath(place), from })));
    // The agent has dealt with these once, and the person may have agreed to them.
    if (!overlapsSettled)
      overlaps.push(...added.overlaps.map((place) => ({ ...withRelativePath(place), from })));
  }
  const opinions = turn.opinions.map(({ path, otherPath }) => ({
    path: relOfPath(path),
    otherPath: relOfPath(otherPath),
  }));
  const excess = turn.excess.map(({ path }) => relOfPath(path));
  const unanswered = turn.asked > 0 ? 'SILENT' : 'NOT_ASKED';
  return {
    names: { candidates: [], definitions, overlaps, opinions, excess },
    words: {
      changedFiles: capped(turn.files.size),
      addedSecondDefinitions: capped(definitions.length),
      addedOverlapCandidates: capped(overlaps.length),
      meaningOpinions: capped(opinions.length),
      excessOpinions: capped(excess.length),
      opinionState: turn.answered > 0 ? 'ANSWERED' : unanswered,
    },
  };
}

/** Lines don't count: moving an old duplicate adds none. */
function addedSince(before: Places, now: Places): Places {
  const identity = ({ kind, name, path }: SecondDefinition) => [kind, name, path].join('\n');
  const defined = new Set(before.secondDefinitions.map(identity));
  const overlapped = new Set(before.overlaps.map(({ path }) => path));
  return {
    secondDefinitions: now.secondDefinitions.filter((place) => !defined.has(identity(place))),
    overlaps: now.overlaps.filter(({ path }) => !overlapped.has(path)),
  };
}

/** Without the old lines that a formatter or a new name has made equal to those of another file. */
function writtenAnew(added: Places, real: string, old: string | null, text: string | null): Places {
  const { secondDefinitions, overlaps } = added;
  if (!old || text === null || secondDefinitions.length + overlaps.length === 0) return added;
  const areOld = oldLines(old, text);
  const brought = new Set(duplicateFacts(real, old, text, MAX_MATCHES)?.overlaps.map(({ path }) => path));
  return {
    secondDefinitions: secondDefinitions.filter(({ line }) => !areOld(line)),
    overlaps: overlaps.filter(({ path }) => brought.has(path)),
  };
}

/** A file shows what was added now, and those of its older marks whose finding still stands. */
function markFile(real: string, now: Places, added: Places): void {
  const old = marksOf(DUPLICATES_GUARD).get(real) ?? [];
  const marksFor = (list: keyof Places, level: TreeMark['level']): TreeMark[] => {
    const isNew = new Set<unknown>(added[list]);
    return now[list]
      .filter(
        (place) =>
          isNew.has(place) || old.some((mark) => mark.level === level && mark.otherPath === place.path),
      )
      .map(({ line, path, otherLine }) => ({ path: real, level, line, otherPath: path, otherLine }));
  };
  publishMarks(DUPLICATES_GUARD, real, [
    ...marksFor('secondDefinitions', 'red'),
    ...marksFor('overlaps', 'yellow'),
  ]);
}

/** Keeps those marks of a file whose finding still stands. */
export function renewFactMarks(real: string): void {
  const now = turnFindings(real, readText(real));
  if (now) markFile(real, now, noFindings('SCANNED'));
}
