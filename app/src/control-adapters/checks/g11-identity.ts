// Whether an answer's candidate and its material are what they say they are, and speak of each other.
// Both have passed their pinned schemas, which fix their constants; here the digests are taken again.
import type { ResponseCandidate } from '../../control-core/gate/record-types.ts';
import {
  HASH_PROFILE_IDS as PROFILE,
  verifyHashWithProfile,
} from '../../control-core/records/hash-profiles.ts';
import type { G11Material } from '../../control-core/truthfulness/material-types.ts';
import { sortedUniqueStrings } from './g11-claims.ts';

const SHARED_FIELDS = [
  'candidateRef',
  'candidateRevision',
  'candidateHash',
  'actionRef',
  'actionRevision',
  'actionType',
] as const;
const CONTENT_FIELDS = ['contentRef', 'contentKind', 'contentHash'] as const;
const SNAPSHOTS = ['actionSnapshot', 'evidenceSnapshot', 'claimMapSnapshot'] as const;
const SNAPSHOT_FIELDS = ['snapshotRef', 'snapshotRevision', 'snapshotHash'] as const;

/** The schema lets only candidates pass that are sealed throughout: proven once, one stays proven. */
const proven = new WeakSet<ResponseCandidate>();

export function candidateSelfIdentityIsValid(candidate: ResponseCandidate): boolean {
  if (!proven.has(candidate) && provesItself(candidate)) proven.add(candidate);
  return proven.has(candidate);
}

function provesItself(candidate: ResponseCandidate): boolean {
  const { content, declaredTargetSinkRefs: sinks, candidateRef, candidateRevision } = candidate;
  return (
    content.byteLength === Buffer.byteLength(content.text) &&
    verifyHashWithProfile(PROFILE.RESPONSE_CONTENT, [], content.text, content.contentHash) &&
    content.contentRef === `CONTENT-SHA256-${content.contentHash}` &&
    sortedUniqueStrings(sinks) &&
    verifyHashWithProfile(PROFILE.RESPONSE_DECLARED_SINKS, [], sinks, candidate.declaredTargetSinkSetHash) &&
    verifyHashWithProfile(
      PROFILE.RESPONSE_CANDIDATE,
      [candidateRef, candidateRevision],
      candidate,
      candidate.candidateHash,
    )
  );
}

const materialSelfIdentityIsValid = (material: G11Material): boolean =>
  verifyHashWithProfile(
    PROFILE.G11_MATERIAL,
    [material.materialRef, material.materialRevision],
    material,
    material.materialHash,
  );

const candidateAndMaterialMatch = (candidate: ResponseCandidate, material: G11Material): boolean =>
  SHARED_FIELDS.every((field) => candidate[field] === material[field]) &&
  CONTENT_FIELDS.every((field) => candidate.content[field] === material[field]) &&
  candidate.content.byteLength === material.contentByteLength &&
  SNAPSHOTS.every((name) =>
    SNAPSHOT_FIELDS.every((field) => candidate.trustedInputs[name][field] === material[name][field]),
  );

export const identitiesHold = (candidate: ResponseCandidate, material: G11Material): boolean =>
  candidateSelfIdentityIsValid(candidate) &&
  materialSelfIdentityIsValid(material) &&
  candidateAndMaterialMatch(candidate, material);
