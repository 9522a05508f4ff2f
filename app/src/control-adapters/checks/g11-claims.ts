// The claims of an answer, looked at again by the check: nothing is believed because the assembler wrote it.
import { isUtf8 } from 'node:buffer';
import type { ResponseCandidate } from '../../control-core/gate/record-types.ts';
import { HASH_PROFILE_IDS, verifyHashWithProfile } from '../../control-core/records/hash-profiles.ts';
import { isRecord } from '../../control-core/records/inert-record.ts';
import { spansCover } from '../../control-core/truthfulness/g11-material.ts';
import type { G11Material } from '../../control-core/truthfulness/material-types.ts';

type Claim = G11Material['claims'][string];
type Relation = G11Material['claimEvidenceRelations'][string][string];
type Evidence = G11Material['evidence'][string];

interface InspectedClaim {
  readonly claimRef: string;
  readonly claim: Claim;
  readonly supported: boolean;
  readonly contradicted: boolean;
}

export interface ClaimInspection {
  /** In ascending order of their references. */
  readonly claims: readonly InspectedClaim[];
  /** The spans cover the text byte for byte, without a gap or an overlap. */
  readonly covered: boolean;
}

const REPORT_ROLES = [
  ['NEXT_STEP', 'nextStepClaimRefs'],
  ['REMAINING_WORK', 'remainingWorkClaimRefs'],
  ['RESULT', 'resultClaimRefs'],
] as const;

/** The person's own message is admissible too, but it holds no fact. */
const FACT_HOLDING_BASES: readonly string[] = ['EXACT_TEXT_MATCH', 'TRUSTED_RECEIPT', 'TRUSTED_TRACE'];

const DECLARATIONS = new Map([
  ['FACT', { label: 'ABSENT', requirement: 'PINNED_EVIDENCE_REQUIRED' }],
  ['NARRATIVE', { label: 'ABSENT', requirement: 'NONE' }],
  ['INFERENCE', { label: 'PRESENT', requirement: 'EXPLICIT_LABEL_REQUIRED' }],
  ['UNCERTAINTY', { label: 'PRESENT', requirement: 'EXPLICIT_LABEL_REQUIRED' }],
]);

export const sortedUniqueStrings = (list: unknown): list is readonly string[] =>
  Array.isArray(list) &&
  list.every((item, at) => typeof item === 'string' && (at === 0 || list[at - 1] < item));

function declarationsAgree(claim: Claim): boolean {
  const wanted = DECLARATIONS.get(claim.claimKind);
  return (
    wanted !== undefined &&
    claim.labelStatus === wanted.label &&
    claim.verificationRequirement === wanted.requirement &&
    sortedUniqueStrings(claim.reportRoles) &&
    claim.reportRoles.every((role) => REPORT_ROLES.some(([known]) => known === role))
  );
}

function spanHoldsItsText(claimRef: string, claim: Claim, answer: Buffer): boolean {
  const { startByte, endByte } = claim;
  if (!Number.isInteger(startByte) || !Number.isInteger(endByte)) return false;
  if (startByte < 0 || startByte >= endByte || endByte > answer.length) return false;
  const bytes = answer.subarray(startByte, endByte);
  return (
    isUtf8(bytes) &&
    verifyHashWithProfile(HASH_PROFILE_IDS.G11_CLAIM_TEXT, [claimRef], bytes.toString(), claim.claimTextHash)
  );
}

function isAdmissible({ relation, basis }: Relation, evidence: Evidence, claim: Claim): boolean {
  if (relation === 'UNVERIFIED') return basis === 'NONE';
  switch (evidence.evidenceOrigin) {
    case 'CODE_OWNED_RECEIPT':
      return (
        evidence.actionBinding === 'CURRENT_ACTION' &&
        ((basis === 'TRUSTED_TRACE' && claim.claimClass !== undefined) ||
          (basis === 'TRUSTED_RECEIPT' && claim.templateRef !== undefined))
      );
    case 'USER_AUTHORED_INPUT':
      return basis === 'TRUSTED_SOURCE_ASSERTION' && evidence.actionBinding === 'USER_STORE';
    case 'PINNED_LOCAL_SOURCE':
      return basis === 'EXACT_TEXT_MATCH' && evidence.actionBinding === 'DURABLE_PIN';
    default:
      return false;
  }
}

/** Nothing when any claim or relation is unsound: no partial result is ever used. */
export function inspectClaims(
  { content }: ResponseCandidate,
  material: G11Material,
): ClaimInspection | undefined {
  const { claims, claimEvidenceRelations, evidence } = material;
  const claimRefs = Object.keys(claims).sort();
  if (claimRefs.length !== Object.keys(claimEvidenceRelations).length) return undefined;

  const answer = Buffer.from(content.text);
  const inspected: InspectedClaim[] = [];
  for (const claimRef of claimRefs) {
    const claim = claims[claimRef];
    const byEvidence = claimEvidenceRelations[claimRef];
    if (!claim || !byEvidence || !declarationsAgree(claim) || !spanHoldsItsText(claimRef, claim, answer))
      return undefined;
    for (const [evidenceRef, relation] of Object.entries(byEvidence)) {
      const item = evidence[evidenceRef];
      // An answer never stands as evidence for itself.
      if (
        !item ||
        !isRecord(item) ||
        item.contentRef === content.contentRef ||
        !isAdmissible(relation, item, claim)
      )
        return undefined;
    }
    const relations = Object.values(byEvidence);
    inspected.push({
      claimRef,
      claim,
      supported: relations.some(
        ({ relation, basis }) => relation === 'SUPPORTS' && FACT_HOLDING_BASES.includes(basis),
      ),
      contradicted: relations.some(({ relation }) => relation === 'CONTRADICTS'),
    });
  }
  return { claims: inspected, covered: spansCover(Object.values(claims), answer.length) };
}

/** Whether the report's three lists name exactly the claims that carry their roles, and each result is a fact. */
export function rolesAreBijective(
  { claims, reportProjection }: G11Material,
  claimRefs: readonly string[],
): boolean {
  const listsFit = REPORT_ROLES.every(([role, list]) => {
    const named = reportProjection[list];
    const carrying = claimRefs.filter((claimRef) => claims[claimRef]?.reportRoles.includes(role));
    return (
      named.length === carrying.length && carrying.sort().every((claimRef, at) => claimRef === named[at])
    );
  });
  return (
    listsFit && reportProjection.resultClaimRefs.every((claimRef) => claims[claimRef]?.claimKind === 'FACT')
  );
}
