// The lines of a word that name files and places. They go to the agent only, never into a record.
import { doorText, wholeList } from './sentences.ts';

interface Place {
  readonly path: string;
  /** The changed file, when the word speaks of a whole turn. */
  readonly from?: string;
  readonly name?: string;
  readonly otherLine?: number | null;
  /** "RULE" for the number of a point in a document. */
  readonly kind?: string;
}

export interface DuplicatePlaces {
  readonly candidates?: readonly string[];
  readonly definitions?: readonly Place[];
  /** The definitions that are numbers of points. */
  readonly numbers?: readonly Place[];
  readonly overlaps?: readonly Place[];
  readonly opinions?: readonly { readonly path: string; readonly otherPath: string }[];
  readonly excess?: readonly string[];
  readonly unlisted?: readonly string[];
}

export interface ImpactFinding {
  readonly code: string;
  readonly path?: string | undefined;
}

/** A reason, the finding of the impact report whose files it names, and the line. */
const IMPACT_NAMED = [
  ['REASON-G03-OWNER-LAYER-BYPASS', 'LAYER_DEPENDENCY_FORBIDDEN', 'impactForbidden'],
  ['REASON-G03-FORBIDDEN-DEPENDENCY', 'EXTERNAL_DEPENDENCY_NOT_APPROVED', 'impactForbidden'],
  ['REASON-G03-FORBIDDEN-DEPENDENCY', 'DEPENDENCY_TARGET_MISSING', 'impactForbidden'],
  ['REASON-G03-IMPACT-INCOMPLETE', 'IMPACT_OWNER_NOT_DECLARED', 'impactUnowned'],
  ['REASON-G03-IMPACT-INCOMPLETE', 'AFFECTED_TARGET_NOT_DECLARED', 'impactUnrelated'],
  ['REASON-G03-IMPACT-INCOMPLETE', 'PROFILE_TARGET_NOT_OBSERVED', 'impactUnobserved'],
  ['REASON-G03-IMPACT-INCOMPLETE', 'DEPENDENCY_ANALYSIS_INCOMPLETE', 'impactUnread'],
  ['REASON-G03-IMPACT-INCOMPLETE', 'STATE_INTEGRITY_EVIDENCE_REQUIRED', 'impactState'],
  ['REASON-G03-CEILING-EXCEEDED', 'DECISION_LIMIT_MISSING', 'impactUnlimited'],
] as const;

/** The reasons that name each kind of place. */
const DUPLICATE_NAMED: Record<keyof DuplicatePlaces, readonly string[]> = {
  candidates: [
    'REASON-G04-COMPETING-OWNER-SAME-NAME',
    'REASON-G04-SEARCH-CANDIDATES-UNRESOLVED',
    'REASON-G04-CREATION-WITHOUT-SEARCH',
    'REASON-G04-SEARCH-RECEIPT-INCOMPLETE',
  ],
  definitions: ['REASON-G04-SECOND-DEFINITION'],
  numbers: ['REASON-G04-SECOND-DEFINITION'],
  overlaps: ['REASON-G04-TEXT-OVERLAP-CANDIDATE'],
  opinions: ['REASON-G04-MEANING-OVERLAP-OPINION'],
  excess: ['REASON-G12-EXCESS-WORK-OPINION'],
  unlisted: ['REASON-G04-CREATION-SEARCH-FAILED'],
};

export function impactNameLines(
  reasonCodes: readonly string[],
  findings: readonly ImpactFinding[],
): string[] {
  return IMPACT_NAMED.flatMap(([reason, finding, key]) => {
    const files = new Set(findings.flatMap(({ code, path }) => (code === finding && path ? path : [])));
    return reasonCodes.includes(reason) && files.size > 0 ? doorText(key, { files: [...files] }) : [];
  });
}

export function duplicateNameLines(reasonCodes: readonly string[], given: DuplicatePlaces): string[] {
  const isNumber = ({ kind }: Place) => kind === 'RULE';
  const { definitions = [] } = given;
  const duplicates: DuplicatePlaces = {
    ...given,
    definitions: definitions.filter((place) => !isNumber(place)),
    numbers: definitions.filter(isNumber),
  };
  return (Object.keys(DUPLICATE_NAMED) as (keyof DuplicatePlaces)[]).flatMap((kind) => {
    const places = new Set((duplicates[kind] ?? []).map(placeName));
    const named = DUPLICATE_NAMED[kind].some((reason) => reasonCodes.includes(reason));
    if (!named || places.size === 0) return [];
    // The agent has to deal with each candidate, so none is left out.
    return doorText(kind, { places: kind === 'candidates' ? wholeList(places) : [...places] });
  });
}

function placeName(place: string | Place | { readonly path: string; readonly otherPath: string }): string {
  if (typeof place === 'string') return place;
  if ('otherPath' in place) return `${place.path} ↔ ${place.otherPath}`;
  const { from, name, path, otherLine } = place;
  return `${from ? `${from} ↔ ` : ''}${path}${otherLine ? `:${otherLine}` : ''}${name ? ` (${name})` : ''}`;
}
