// Assembles what guard G11 judges from three inputs that no caller can forge, and hands it out once, behind
// a receipt. No interface takes a material or a relation from outside.
import type { ResponseCandidate } from '../gate/record-types.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { frozenNullRecordOf, isRecord } from '../records/inert-record.ts';
import { assertG11Material, assertResponseCandidate } from '../trust/schema-capability-state.ts';
import {
  admitBlueprint,
  assertTemplatingRule,
  blueprintText,
  claimMapSnapshotFor,
} from './claim-blueprint.ts';
import { sameSnapshot } from './g11-binding.ts';
import { buildMaterial, REPORT_CONTENT_KINDS } from './g11-material.ts';
import { assertNoSelfEvidence } from './g11-self-evidence-walls.ts';
import { isPublishedBundle, type JudgingBundle } from './judging-bundle.ts';
import type { G11Material } from './material-types.ts';
import { isFrozenRecord } from './reference-forms.ts';
import { type EvidenceState, evidenceSnapshotRefFor } from './trusted-check-resolver.ts';

export { claimMapSnapshotFor, REPORT_CONTENT_KINDS };

/**
 * A frozen token that names the assembler by ref, version and hash. Its fields grant nothing: it
 * works only as the key under which createMaterialAssembler registered it.
 */
export type AssemblerAuthority = Readonly<{
  receiptKind: 'G11_MATERIAL_ASSEMBLER_AUTHORITY';
  publicationEpoch: number;
  assemblerRef: string;
  assemblerVersion: number;
  assemblerHash: string;
  authorityScope: 'CONTENT_IDENTITY_ONLY';
}>;

/**
 * Says which candidate and material it stands for, but does not carry the material. Redemption
 * goes by the identity of this object, not by its fields.
 */
export type MaterialReceipt = Pick<
  G11Material,
  'candidateRef' | 'candidateRevision' | 'materialRef' | 'materialRevision'
> &
  Readonly<{
    receiptKind: 'G11_MATERIAL_RECEIPT';
    publicationEpoch: number;
    authorityScope: 'CONTENT_IDENTITY_ONLY';
  }>;

export type AssembledMaterial = Readonly<{ candidate: ResponseCandidate; material: G11Material }>;

/**
 * The record is read-only, but both maps change during use. They are weak, so an unredeemed
 * receipt or a dropped candidate does not keep its material alive.
 */
type AssemblerState = Readonly<{
  bundle: JudgingBundle;
  receipts: WeakMap<MaterialReceipt, Readonly<{ context: object; assembled: AssembledMaterial }>>;
  /** An answer is assembled once for each blocking check. The same frozen inputs give the same material. */
  latest: WeakMap<
    ResponseCandidate,
    Readonly<{ evidence: EvidenceState; blueprint: string; material: G11Material }>
  >;
}>;

/**
 * Private to the module, so an object that merely looks like an authority finds no state here.
 */
const authorities = new WeakMap<AssemblerAuthority, AssemblerState>();

/**
 * Returns never, which lets callers put it behind "??" or "return" and go on with a narrowed type.
 */
const refuseAuthority = (): never =>
  refuseAdmission(
    'G11_MATERIAL_ASSEMBLER_AUTHORITY_INVALID',
    'Assembly requires its authority, a context and bound evidence.',
  );

/**
 * Each authority starts with empty maps of its own, so a receipt minted under one cannot be
 * redeemed under another, even when both share a bundle.
 */
export function createMaterialAssembler(
  bundleState: JudgingBundle,
  publicationEpoch: number,
): AssemblerAuthority {
  if (!isPublishedBundle(bundleState, publicationEpoch))
    refuseAdmission(
      'G11_MATERIAL_ASSEMBLER_BUNDLE_INVALID',
      'The assembler requires one compiled bundle and its epoch.',
    );
  const { roots } = bundleState;
  const authority = frozenNullRecordOf({
    receiptKind: 'G11_MATERIAL_ASSEMBLER_AUTHORITY',
    publicationEpoch,
    assemblerRef: roots.materialAssemblerRef,
    assemblerVersion: roots.materialAssemblerVersion,
    assemblerHash: roots.materialAssemblerHash,
    authorityScope: 'CONTENT_IDENTITY_ONLY',
  });
  authorities.set(authority, { bundle: bundleState, receipts: new WeakMap(), latest: new WeakMap() });
  return authority;
}

/**
 * Ref and revision are checked on the evidence state and again on the snapshot inside it, so the
 * two cannot drift apart. Evidence of revision 1 is refused for a candidate of revision 2 although
 * the action is the same.
 */
function assertOwnEvidence({ actionRef, actionRevision }: ResponseCandidate, evidence: EvidenceState): void {
  const own =
    evidence.actionRef === actionRef &&
    evidence.actionRevision === actionRevision &&
    evidence.snapshot.snapshotRef === evidenceSnapshotRefFor(actionRef) &&
    evidence.snapshot.snapshotRevision === actionRevision;
  if (!own)
    refuseAdmission(
      'G11_MATERIAL_EVIDENCE_FOREIGN_ACTION',
      'The evidence belongs to another action or revision.',
      {
        candidateActionRef: actionRef,
        evidenceActionRef: evidence.actionRef,
      },
    );
}

function materialFor(
  { bundle, latest }: AssemblerState,
  candidate: ResponseCandidate,
  text: string,
  evidence: EvidenceState,
): G11Material {
  // A hit needs the very same evidence object and an identical blueprint text. One entry is kept
  // for each candidate, so a different pair that assembles replaces the earlier one.
  const known = latest.get(candidate);
  if (known?.evidence === evidence && known.blueprint === text) return known.material;

  const blueprint = admitBlueprint(text);
  const claimMap = claimMapSnapshotFor(candidate.actionRef, blueprint);
  // The claim map is derived anew from the admitted blueprint and compared with the one in the
  // candidate. This ties the two together: a blueprint altered after the candidate was built stops
  // here.
  if (!sameSnapshot(claimMap, candidate.trustedInputs.claimMapSnapshot))
    refuseAdmission(
      'G11_MATERIAL_CLAIM_MAP_MISMATCH',
      'The blueprint is not the one that the candidate names.',
      {
        claimMapRef: claimMap.snapshotRef,
      },
    );
  assertTemplatingRule(blueprint, candidate.contentOrigin);
  const material = buildMaterial(bundle.roots, candidate, blueprint, evidence);
  // The schema check comes before the cache is written, so a material that fails it is never
  // handed out by a later hit.
  assertG11Material(bundle.schemaCapability, material);
  latest.set(candidate, { evidence, blueprint: text, material });
  return material;
}

/**
 * Checks run from the outside in: authority, context and evidence, then the candidate, then
 * whether the evidence may serve this candidate, and only then the blueprint. The evidence checks
 * also run when the material comes from the cache.
 */
export function assembleG11Material(
  authority: AssemblerAuthority,
  context: object,
  candidate: ResponseCandidate,
  rawBlueprint: unknown,
  evidenceState: EvidenceState,
): MaterialReceipt {
  const state = authorities.get(authority);
  // The cache recognises evidence by identity, which holds only if the object cannot change after
  // it was stored.
  if (!state || !isRecord(context) || !isFrozenRecord(evidenceState)) return refuseAuthority();
  assertResponseCandidate(state.bundle.schemaCapability, candidate);
  assertOwnEvidence(candidate, evidenceState);
  assertNoSelfEvidence(candidate, evidenceState);
  // The raw blueprint is turned into text once and only that text is used from here on, so a
  // caller who changes the object later cannot affect the material.
  const material = materialFor(state, candidate, blueprintText(rawBlueprint), evidenceState);

  // A new receipt is minted on each call, also when the material is reused. Two assemblies of one
  // answer give two receipts, and each can be redeemed once.
  const receipt = frozenNullRecordOf({
    receiptKind: 'G11_MATERIAL_RECEIPT',
    publicationEpoch: authority.publicationEpoch,
    candidateRef: material.candidateRef,
    candidateRevision: material.candidateRevision,
    materialRef: material.materialRef,
    materialRevision: material.materialRevision,
    authorityScope: 'CONTENT_IDENTITY_ONLY',
  });
  state.receipts.set(receipt, { context, assembled: Object.freeze({ candidate, material }) });
  return receipt;
}

/** A receipt is redeemed once, and only under the context in which it was minted. */
export function consumeG11Material(
  authority: AssemblerAuthority,
  context: object,
  receipt: MaterialReceipt,
): AssembledMaterial {
  const { receipts } = authorities.get(authority) ?? refuseAuthority();
  const minted = receipts.get(receipt);
  // An unknown receipt and one from another context get the same refusal, so the caller does not
  // learn which it was.
  if (!minted || minted.context !== context)
    refuseAdmission(
      'G11_MATERIAL_RECEIPT_INVALID',
      'Material receipt is forged, foreign or already redeemed.',
    );
  // Deleted only after the checks, so an attempt under the wrong context does not use up the
  // rightful one.
  receipts.delete(receipt);
  return minted.assembled;
}
