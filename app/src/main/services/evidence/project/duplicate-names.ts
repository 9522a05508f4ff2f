import { dirname, join } from 'node:path';
import { placesNamedIn } from '../../../../control-core/words/duplicate-words.ts';
import { lookAlikesOf } from '../../../../control-core/words/names.ts';
import type { DuplicateFindings, OverlapPlace, SecondDefinition } from './duplicate-facts.ts';
import { recordFor, relOfPath } from './enabled-projects.ts';
import type { ScanLook } from './snapshot-record.ts';

/** The places that a door word names, relative to their project; of those only what the agent still owes. */
export interface DuplicateNames {
  readonly candidates: readonly string[];
  readonly definitions: readonly SecondDefinition[];
  readonly overlaps: readonly OverlapPlace[];
  readonly opinions: readonly { readonly path: string; readonly otherPath: string }[];
  /** Folders that can't be listed: as long as there is one, every change of the project is held. */
  readonly unlisted?: readonly string[];
}

/** What is read here of a change's context facts. */
interface Context {
  readonly targetName?: string;
  readonly duplicates?: DuplicateFindings | null;
  readonly namesakes?: ScanLook | null;
  readonly document?: { readonly state?: string; readonly twins?: readonly string[] } | null;
  readonly siblings?: { readonly state: string; readonly names?: readonly string[] } | null;
  readonly readDuplicatePaths?: readonly string[];
  /** Of a confirmed plan. */
  readonly searchReceipt?: Parameters<typeof placesNamedIn>[0] | null;
}

export const withRelativePath = <Place extends { readonly path: string }>(place: Place): Place => ({
  ...place,
  path: relOfPath(place.path),
});

const scanned = <Look extends { readonly state?: string }>(look: Look | null | undefined) =>
  look?.state === 'SCANNED' ? look : undefined;

export function duplicateNames(real: string, facts: Context | null | undefined): DuplicateNames | null {
  if (!facts) return null;
  const { targetName = '', namesakes, searchReceipt, readDuplicatePaths = [] } = facts;
  const { symbols = [], secondDefinitions = [], overlaps = [] } = scanned(facts.duplicates) ?? {};
  const beside = lookAlikesOf(targetName, scanned(facts.siblings)?.names ?? []);
  const candidates = new Set([
    ...symbols,
    ...overlaps.map(({ path }) => path),
    // A name that many folders have is a habit, which no plan has to weigh.
    ...(namesakes?.oneOfMany ? [] : (scanned(namesakes)?.paths ?? [])),
    ...(scanned(facts.document)?.twins ?? []),
    ...beside.map((name) => join(dirname(real), name)),
  ]);
  /** Under a confirmed plan its search receipt has to name a place, else the turn has to read it. */
  const isSettled = searchReceipt
    ? placesNamedIn(searchReceipt)
    : (path: string) => readDuplicatePaths.includes(path);
  const isOwed = (path: string) => !isSettled(path);
  const unlisted = [...(recordFor(real)?.failed ?? [])].map(relOfPath);
  return {
    ...(unlisted.length > 0 && { unlisted }),
    candidates: [...candidates].filter(isOwed).map(relOfPath),
    definitions: secondDefinitions.map(withRelativePath),
    overlaps: overlaps.filter(({ path }) => isOwed(path)).map(withRelativePath),
    opinions: [],
  };
}
