import { dirname, join } from 'node:path';
import { placesNamedIn } from '../../../../control-core/words/duplicate-words.ts';
import { foldName, lookAlikesOf } from '../../../../control-core/words/names.ts';
import { doorText } from '../../control/words/sentences.ts';
import type { DuplicateFindings, OverlapPlace, SecondDefinition } from './duplicate-facts.ts';
import { recordFor, relOfPath } from './enabled-projects.ts';
import { isDocument, kindOf, nearestByName } from './project-snapshot-facts.ts';
import type { ScanLook } from './snapshot-record.ts';

const NEAREST_KIN = 3;

/** The places that a door word names, relative to their project; of the candidates only what the agent still owes. */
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
  readonly document?: {
    readonly state?: string;
    readonly twins?: readonly string[];
    readonly oneOfMany?: string | undefined;
  } | null;
  readonly siblings?: { readonly state: string; readonly names?: readonly string[] } | null;
  readonly readSiblingNames?: readonly string[];
  readonly readNamesakePaths?: readonly string[];
  readonly readTwinPaths?: readonly string[];
  readonly readDuplicatePaths?: readonly string[];
  /** Of a confirmed plan. */
  readonly searchReceipt?: Parameters<typeof placesNamedIn>[0] | null;
}

export const withRelativePath = <Place extends { readonly path: string }>(place: Place): Place => ({
  ...place,
  path: relOfPath(place.path),
});

/** For the word about more files than it can name. */
export function alikeParam({ namesakes, document, duplicates }: Context): { alike: string | string[] } {
  const one = [namesakes, document, duplicates].flatMap((look) => look?.oneOfMany ?? [])[0];
  return { alike: one ? [relOfPath(one)] : doorText('closestFile') };
}

const scanned = <Look extends { readonly state?: string }>(look: Look | null | undefined) =>
  look?.state === 'SCANNED' ? look : undefined;

export function duplicateNames(real: string, facts: Context | null | undefined): DuplicateNames | null {
  if (!facts) return null;
  const { symbols = [], secondDefinitions = [], overlaps = [] } = scanned(facts.duplicates) ?? {};
  const candidates = new Set([
    ...symbols,
    ...overlaps.map(({ path }) => path),
    ...(scanned(facts.namesakes)?.paths ?? []),
    ...(scanned(facts.document)?.twins ?? []),
    ...neighbours(facts).map((name) => join(dirname(real), name)),
  ]);
  const isOwed = owedBy(real, facts);
  const unlisted = [...(recordFor(real)?.failed ?? [])].map(relOfPath);
  return {
    ...(unlisted.length > 0 && { unlisted }),
    candidates: [...candidates].filter(isOwed).map(relOfPath),
    definitions: secondDefinitions.map(withRelativePath),
    overlaps: overlaps.filter(({ path }) => isOwed(path)).map(withRelativePath),
    opinions: [],
  };
}

/** Whether a place is still to be read, or missing from the plan's search receipt. */
function owedBy(real: string, facts: Context): (path: string) => boolean {
  const {
    readSiblingNames = [],
    readNamesakePaths = [],
    readTwinPaths = [],
    readDuplicatePaths = [],
  } = facts;
  const beside = readSiblingNames.map((name) => join(dirname(real), name));
  const read = new Set([...beside, ...readNamesakePaths, ...readTwinPaths, ...readDuplicatePaths]);
  const isNamed = facts.searchReceipt ? placesNamedIn(facts.searchReceipt) : () => true;
  return (path) => !read.has(path) || !(isNamed(path) || path === facts.namesakes?.oneOfMany);
}

/** Look-alike names in a new file's folder; for a document whose kin is all unread also the nearest of those. */
function neighbours({ targetName, siblings, readSiblingNames = [] }: Context): string[] {
  if (!targetName) return [];
  const others = (scanned(siblings)?.names ?? []).filter((name) => foldName(name) !== foldName(targetName));
  const alike = lookAlikesOf(targetName, others);
  const kin = isDocument(targetName) ? others.filter((name) => kindOf(name) === kindOf(targetName)) : [];
  const read = new Set(readSiblingNames.map(foldName));
  if (kin.some((name) => read.has(foldName(name)))) return alike;
  return [...alike, ...nearestByName(kin, targetName, NEAREST_KIN)];
}
