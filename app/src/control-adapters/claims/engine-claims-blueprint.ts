// Draws the claim map of an engine's free text: where each claim stands in its bytes, and of what kind it is.
// It never reads the trace and decides no colour. The same text and options always give the same map.
import { deepFreezeExactJson } from '../../control-core/records/inert-record.ts';
import { RESOURCE_LIMITS } from '../../control-core/trust/schema-capability-state.ts';
import { MIN_VERBATIM_BYTES } from '../../control-core/truthfulness/g11-self-evidence-walls.ts';
import type {
  BlueprintClaim,
  ClaimBlueprint,
  ReportRole,
  SectionStatus,
} from '../../control-core/truthfulness/material-types.ts';
import { formOf } from './answer-form.ts';
import { classesOf, type Marks, marksOf, type Unit, type UnitKind, unitsOf } from './answer-units.ts';
import { FACT, passingStyle } from './blueprint-parts.ts';

type IsFalse = (words: string) => boolean;
type Span = Marks & Readonly<{ bytes: number; kind: UnitKind }>;

const MIN_CLAIM_BYTES = MIN_VERBATIM_BYTES;
const ENGINE_MATERIAL_REF = 'G11-MATERIAL-ENGINE-ANSWER';
/** Weakest first: of two units that are joined, the stronger names the span. */
const RANK: readonly UnitKind[] = [
  'NARRATIVE',
  'UNCERTAINTY',
  'VERSION',
  'RUN',
  'EDIT',
  'VERIFY',
  'COMPLETION',
];
/** What a report states as its result. A claim about a version is a fact, but no result of the turn. */
const DEED_CLASSES: readonly UnitKind[] = ['COMPLETION', 'VERIFY', 'EDIT', 'RUN'];

const joined = (first: Span, second: Span): Span => ({
  bytes: first.bytes + second.bytes,
  kind: RANK.indexOf(second.kind) > RANK.indexOf(first.kind) ? second.kind : first.kind,
  remaining: first.remaining || second.remaining,
  remainingNone: first.remainingNone || second.remainingNone,
  next: first.next || second.next,
});

const isTooShort = (span: Span | undefined) =>
  span !== undefined && span.kind !== 'NARRATIVE' && span.bytes < MIN_CLAIM_BYTES;

function spansOf(units: readonly Unit[], isFalse?: IsFalse): Span[] {
  const spans: Span[] = [];
  const joinLast = (count: number, kind?: UnitKind) => {
    const span = spans.splice(-count).reduce(joined);
    spans.push(kind ? { ...span, kind } : span);
  };
  const kinds = classesOf(units, isFalse);
  for (const [at, unit] of units.entries()) {
    const last = spans.at(-1);
    const kind = kinds[at] ?? 'NARRATIVE';
    spans.push({ bytes: Buffer.byteLength(unit.text), kind, ...marksOf(unit) });
    // Narrative melts together, and a claim under the floor takes whatever follows it.
    if (isTooShort(last) || (last?.kind === 'NARRATIVE' && kind === 'NARRATIVE')) joinLast(2);
  }
  if (isTooShort(spans.at(-1))) joinLast(2);
  // A whole text under the floor can't carry a claim.
  if (isTooShort(spans.at(-1))) joinLast(1, 'NARRATIVE');
  const surplus = spans.length - RESOURCE_LIMITS.maxClaims;
  if (surplus > 0) joinLast(surplus + 1, 'NARRATIVE');
  return spans;
}

function declared(kind: UnitKind): Omit<BlueprintClaim, 'startByte' | 'endByte' | 'reportRoles'> {
  if (kind === 'NARRATIVE')
    return { claimKind: kind, labelStatus: 'ABSENT', verificationRequirement: 'NONE' };
  if (kind === 'UNCERTAINTY')
    return { claimKind: kind, labelStatus: 'PRESENT', verificationRequirement: 'EXPLICIT_LABEL_REQUIRED' };
  return { ...FACT, claimClass: kind };
}

const refOf = (index: number) => `CLAIM-ENGINE-${String(index + 1).padStart(4, '0')}`;

/** Null for an empty answer: it has neither claims nor narrative. */
export function buildEngineClaimsBlueprint(
  text: unknown,
  {
    materialRevision,
    materialRef = ENGINE_MATERIAL_REF,
    isFalse,
  }: Readonly<{ materialRevision: number; materialRef?: string; isFalse?: IsFalse }>,
): ClaimBlueprint | null {
  if (typeof text !== 'string' || text === '') return null;
  const units = unitsOf(text);
  const spans = spansOf(units, isFalse);

  const aboutRest = (span: Span) => span.remaining || span.remainingNone;
  const namesNextStep = spans.some((span) => span.next);
  const plays: Record<ReportRole, (span: Span) => boolean> = {
    // Without a next step of its own, what is left is what comes next.
    NEXT_STEP: (span) => (namesNextStep ? span.next : aboutRest(span)),
    REMAINING_WORK: aboutRest,
    RESULT: (span) => DEED_CLASSES.includes(span.kind),
  };
  const roles = Object.keys(plays) as ReportRole[];
  const playing = (role: ReportRole) =>
    spans.flatMap((span, index) => (plays[role](span) ? [refOf(index)] : []));
  const nothingLeft = spans.some(aboutRest) ? 'EXPLICIT_NONE' : 'ABSENT';
  const remainingWorkStatus: SectionStatus = spans.some((span) => span.remaining) ? 'PRESENT' : nothingLeft;

  let endByte = 0;
  const claims = spans.map((span, index): [string, BlueprintClaim] => {
    endByte += span.bytes;
    const reportRoles = roles.filter((role) => plays[role](span));
    return [refOf(index), { ...declared(span.kind), startByte: endByte - span.bytes, endByte, reportRoles }];
  });
  return deepFreezeExactJson<ClaimBlueprint>({
    materialRef,
    materialRevision,
    claims: Object.fromEntries(claims),
    reportProjection: {
      resultStatus: spans.some(plays.RESULT) ? 'PRESENT' : 'ABSENT',
      remainingWorkStatus,
      nextStepStatus: namesNextStep ? 'PRESENT' : remainingWorkStatus,
      resultClaimRefs: playing('RESULT'),
      remainingWorkClaimRefs: playing('REMAINING_WORK'),
      nextStepClaimRefs: playing('NEXT_STEP'),
      ...formOf(units),
    },
    styleProjection: passingStyle(),
  });
}
