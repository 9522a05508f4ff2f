// Whether a candidate and a material belong to one evidence snapshot and to the roots of one publication.
import type { ResponseCandidate, SnapshotIdentity } from '../gate/record-types.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { canonicalizeJson } from '../records/exact-json.ts';
import type { G11Roots } from './judging-bundle.ts';
import type { G11Material } from './material-types.ts';
import type { EvidenceSnapshot } from './trusted-check-resolver.ts';

/**
 * All three must agree. The same reference and revision with another hash is another snapshot.
 */
export const sameSnapshot = (one: SnapshotIdentity, other: SnapshotIdentity): boolean =>
  one.snapshotRef === other.snapshotRef &&
  one.snapshotRevision === other.snapshotRevision &&
  one.snapshotHash === other.snapshotHash;

/**
 * Compares canonical text, so the order of keys makes no difference.
 */
function sameJson(one: unknown, other: unknown): boolean {
  try {
    return canonicalizeJson(one) === canonicalizeJson(other);
  } catch {
    // A value without a canonical form counts as different. The caller then refuses with its own
    // code instead of passing on a serialisation error.
    return false;
  }
}

export function assertBoundTo(
  snapshot: EvidenceSnapshot,
  roots: G11Roots,
  candidate: ResponseCandidate,
  material: G11Material,
): void {
  // The name is the common start of three root keys: 'reportProjector' is compared with
  // reportProjectorRef, reportProjectorVersion and reportProjectorHash.
  const isRoot = (
    name: 'materialAssembler' | 'reportProjector' | 'styleProjector' | 'evidenceResolver',
    ref: string,
    version: number,
    hash: string,
  ) => ref === roots[`${name}Ref`] && version === roots[`${name}Version`] && hash === roots[`${name}Hash`];
  const { reportProjection: report, styleProjection: style } = material;
  // Candidate and material are compared with the snapshot separately, so they cannot merely agree
  // with each other. The evidence is serialised last, after the cheap comparisons have passed.
  const bound =
    sameSnapshot(candidate.trustedInputs.evidenceSnapshot, snapshot) &&
    sameSnapshot(material.evidenceSnapshot, snapshot) &&
    isRoot(
      'materialAssembler',
      material.materialAssemblerRef,
      material.materialAssemblerVersion,
      material.materialAssemblerHash,
    ) &&
    isRoot('reportProjector', report.projectionRef, report.projectionVersion, report.projectionHash) &&
    isRoot('styleProjector', style.projectionRef, style.projectionVersion, style.projectionHash) &&
    sameJson(material.evidence, snapshot.evidence);
  if (!bound)
    refuseAdmission(
      'G11_CONTEXT_BINDING_MISMATCH',
      'Candidate or material is not bound to this judging context.',
    );

  // Relations are nested two levels deep, and one made by another resolver is enough to refuse the
  // whole material. Without relations there is nothing to refuse.
  for (const relations of Object.values(material.claimEvidenceRelations))
    for (const { resolverRef, resolverVersion, resolverHash } of Object.values(relations))
      if (!isRoot('evidenceResolver', resolverRef, resolverVersion, resolverHash))
        refuseAdmission('G11_CONTEXT_RESOLVER_MISMATCH', 'A claim relation was made under another resolver.');
}
