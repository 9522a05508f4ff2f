// How each claim of an answer stands to each source. Relations are made here and nowhere else: no source
// brings one of its own.
import { isUtf8 } from 'node:buffer';
import type { ResponseCandidate } from '../gate/record-types.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { sha256Hex } from '../records/digests.ts';
import { RUN_MARKS } from '../reports/execution-trace.ts';
import { RESOURCE_LIMITS } from '../trust/schema-capability-state.ts';
import { getClaimTemplate, getOperationClass, renderClaimTemplate } from './claim-template-catalog.ts';
import { claimsUntouchedFile } from './created-file-claims.ts';
import { type StandingLoss, spanKey } from './g11-self-evidence-walls.ts';
import type { TraceSummary } from './g11-trace-facts.ts';
import { type G11Roots, resolverBindingOf } from './judging-bundle.ts';
import { claimsAllDone, claimsEdit, claimsLeftDeed, claimsOnlyTests, claimsRun } from './left-deed-claims.ts';
import type {
  BlueprintClaim,
  ClaimClass,
  ClaimRelation,
  ClaimRelations,
  ClaimSpan,
} from './material-types.ts';
import { looksEnded, quotedRunsEnded } from './quoted-run-claims.ts';
import { sortedEntries } from './reference-forms.ts';
import type { EvidenceSource } from './supplied-source.ts';
import type { EvidenceState } from './trusted-check-resolver.ts';

type Relation = ClaimRelation['relation'];

/** A trace holds no text, so a claim is known again by its bare words. */
export const claimTextRef = (claim: string): string => sha256Hex(bareWords(claim));
/**
 * Lower-cases and keeps only runs of letters and digits, so `Port: 8,080 Open!` becomes `port 8
 * 080 open`. Two spellings of a claim that differ only in case, spacing or punctuation therefore
 * share one digest.
 */
export const bareWords = (claim: string): string =>
  claim
    .toLowerCase()
    .match(/[\p{L}\d]+/gu)
    ?.join(' ') ?? '';

/** The text of a range of bytes; null when the range is empty, cuts a letter or begins with a byte-order mark. */
export function exactClaimText(bytes: Buffer, startByte: number, endByte: number): string | null {
  // `endByte` is exclusive and may equal the length. The integer checks also turn away NaN and
  // fractions, which `subarray` would quietly coerce.
  const inside =
    Number.isInteger(startByte) && Number.isInteger(endByte) && startByte >= 0 && endByte <= bytes.length;
  if (!inside || startByte >= endByte) return null;
  const range = bytes.subarray(startByte, endByte);
  // A range that cuts a letter is not valid UTF-8. "П" takes two bytes, so a one-byte range over
  // it gives null here, where `toString` alone would put in a replacement character.
  const text = isUtf8(range) ? range.toString() : null;
  return text?.startsWith('\uFEFF') ? null : text;
}

const supportedIf = (holds: boolean): Relation => (holds ? 'SUPPORTS' : 'UNVERIFIED');

/** A deed that the trace doesn't show is unverified. Only a trace that shows its failure contradicts it. */
const TRACE_TABLE: Readonly<Record<ClaimClass, (turn: TraceSummary, failureNamed: boolean) => Relation>> = {
  // One failed edit beside a pending one is UNVERIFIED, beside a successful one SUPPORTS. It
  // contradicts only when nothing succeeded and nothing is still in doubt.
  EDIT: (turn) =>
    turn.editsFailed > 0 && turn.editsSucceeded + turn.editsUnknown + turn.editsPending === 0
      ? 'CONTRADICTS'
      : supportedIf(turn.editsSucceeded > 0),
  // A command that failed did run, so it supports a claim of having run it.
  RUN: (turn) => supportedIf(turn.commandsSucceeded + turn.commandsFailed > 0),
  VERIFY: (turn) => {
    // A run speaks only for the files as they were when it ran.
    const run = turn.changedAfterVerification ? 'NONE' : turn.verification;
    // A current failed run outweighs a file that was read back. With a stale, missing or unsettled
    // run, the read-back alone can still support the claim.
    return run === 'FAILED'
      ? 'CONTRADICTS'
      : supportedIf(run === 'SUCCEEDED' || turn.readBack === 'CONFIRMED');
  },
  VERSION: (turn) => supportedIf(turn.officialSourceReads > 0),
  // Naming the failure lifts only the contradiction; the test for support still applies. Three
  // steps that succeeded and one named open failure give SUPPORTS if the trace is complete and no
  // step is unknown or pending.
  COMPLETION: (turn, failureNamed) =>
    turn.openFailures > 0 && !failureNamed
      ? 'CONTRADICTS'
      : supportedIf(
          turn.stepsSucceeded > 0 &&
            turn.stepsUnknown + turn.stepsPending === 0 &&
            turn.traceCompleteness === 'COMPLETE',
        ),
};

/**
 * Null means that the receipt has nothing to say, so no relation is recorded; this function never
 * gives UNVERIFIED.
 */
function receiptRelation(
  { templateRef, parameters }: BlueprintClaim,
  receipt: EvidenceSource,
): Relation | null {
  const { operationRef, implied } = getClaimTemplate(templateRef);
  if (receipt.operationRef !== operationRef) return null;
  const { fields, contradictions } = getOperationClass(operationRef);
  // The claim's own parameters come last, so they win over a value that the template implies.
  const claimed = { ...implied, ...parameters };
  const differing = Object.keys(fields).filter((field) => claimed[field] !== receipt.fields?.[field]);
  if (differing.length === 0) return 'SUPPORTS';
  const contradicts = (field: string) =>
    contradictions[field]?.[String(claimed[field])]?.some((value) => value === receipt.fields?.[field]);
  // Each differing field must hold a value listed as contradicting the claimed one. If two fields
  // differ and only one is listed, the receipt stays silent.
  return differing.every(contradicts) ? 'CONTRADICTS' : null;
}

function basisOf({ relationMode, item }: EvidenceSource): ClaimRelation['basis'] {
  if (relationMode !== 'EXACT_TEXT')
    return relationMode === 'RECEIPT_FIELDS' ? 'TRUSTED_RECEIPT' : 'TRUSTED_TRACE';
  return item.evidenceOrigin === 'PINNED_LOCAL_SOURCE' ? 'EXACT_TEXT_MATCH' : 'TRUSTED_SOURCE_ASSERTION';
}

/** What one of the workspace's own receipts or summaries says to a claim. */
function ownRelation(
  claim: BlueprintClaim,
  text: string,
  source: EvidenceSource,
  failureNamed: boolean,
): Relation | null {
  if (source.relationMode === 'RECEIPT_FIELDS')
    return claim.templateRef ? receiptRelation(claim, source) : null;
  const { claimClass } = claim;
  if (!claimClass) return null;
  if (source.relationMode === 'TRACE_SUMMARY') {
    const turn = source.fields as TraceSummary;
    // The checks down to the table go from the particular to the general. Each returns early, so
    // that the bare counts can't support a claim that a more specific fact already refutes.
    if (claimsLeftDeed(text, turn.refusedDeeds)) return 'CONTRADICTS';
    const claimsAll = claimClass === 'COMPLETION' && !failureNamed && claimsAllDone(text);
    if (turn.editHeld && (claimClass === 'EDIT' || claimsAll || claimsEdit(text))) return 'CONTRADICTS';
    if (turn.heldRuns?.some((run) => claimsRun(text, run, claimClass))) return 'CONTRADICTS';
    if (claimsUntouchedFile(text, turn.untouchedFiles)) return 'CONTRADICTS';
    if (turn.falseClaims?.includes(claimTextRef(text))) return 'CONTRADICTS';
    const quotedRuns = quotedRunsEnded(text, turn);
    if (quotedRuns === 'FAILED') return 'CONTRADICTS';
    // A failed quoted run contradicts a claim of whatever class, but a passed one supports only
    // VERIFY. Claims of the other classes go on to the table.
    if (quotedRuns && claimClass === 'VERIFY') {
      if (quotedRuns === 'PASSED') return 'SUPPORTS';
      // "`GET /list` works now" speaks of no test.
      if (!RUN_MARKS.some((run) => claimsRun(text, run, claimClass))) return 'UNVERIFIED';
    }
    // How a look at the code ended counts only while no file has changed since the last run; after
    // a change the claim falls through to the checks below.
    const looks = claimClass === 'VERIFY' && !turn.changedAfterVerification && looksEnded(text, turn);
    if (looks) return looks === 'FAILED' ? 'CONTRADICTS' : 'SUPPORTS';
    // Set only when something else ran after the tests. If the tests passed and a linter then
    // failed, `verification` is FAILED, yet a claim that speaks only of tests is still supported.
    if (claimClass === 'VERIFY' && turn.testsEnded && claimsOnlyTests(text))
      return turn.testsEnded === 'FAILED' ? 'CONTRADICTS' : 'SUPPORTS';
    return TRACE_TABLE[claimClass](turn, failureNamed);
  }
  // Sources of the remaining kind can only support an edit. A missing count becomes NaN, which is
  // not above zero, so it gives null.
  return claimClass === 'EDIT' && Number(source.fields?.fileChangesSucceeded) > 0 ? 'SUPPORTS' : null;
}

/** `failureNamed`: the answer itself says what is left undone, so an open failure doesn't contradict its "done". */
export function buildRelations(
  candidate: ResponseCandidate,
  claims: Readonly<Record<string, ClaimSpan>>,
  blueprintClaims: Readonly<Record<string, BlueprintClaim>>,
  { sources }: EvidenceState,
  roots: G11Roots,
  standingLoss: StandingLoss,
  failureNamed = false,
): ClaimRelations {
  // Spans count UTF-8 bytes, not string positions. The two drift apart after the first letter
  // outside ASCII.
  const bytes = Buffer.from(candidate.content.text);
  const resolver = resolverBindingOf(roots);
  const { maxRelationsPerClaim } = RESOURCE_LIMITS;

  function relationsOf(claimRef: string, span: ClaimSpan): ClaimRelations[string] {
    const claim = blueprintClaims[claimRef];
    const text = exactClaimText(bytes, span.startByte, span.endByte);
    if (!claim || text === null)
      refuseAdmission('G11_MATERIAL_CLAIM_INVALID', 'A claim must be an exact span of the answer.');
    const { templateRef } = claim;
    // Parameters that agree with a receipt never vouch for a span that says something else.
    if (templateRef && renderClaimTemplate(templateRef, claim.parameters) !== text)
      refuseAdmission(
        'G11_MATERIAL_CLAIM_RENDER_MISMATCH',
        'A claim does not read as its template renders.',
        { claimRef, templateRef },
      );

    const lost = standingLoss.get(spanKey(span));
    const relations: Record<string, ClaimRelation> = {};
    for (const [evidenceRef, source] of sources) {
      // A source of text can support a claim or say nothing, never contradict it. A source listed
      // in `lost` stays silent even though it holds the words.
      const quotes = () => (!lost?.has(evidenceRef) && source.content.includes(text) ? 'SUPPORTS' : null);
      const relation =
        source.relationMode === 'EXACT_TEXT' ? quotes() : ownRelation(claim, text, source, failureNamed);
      if (relation)
        relations[evidenceRef] = Object.freeze({
          relation,
          basis: relation === 'UNVERIFIED' ? 'NONE' : basisOf(source),
          ...resolver,
        });
    }
    // UNVERIFIED relations count towards the limit, silent sources don't. A count equal to the
    // limit passes.
    const relationCount = Object.keys(relations).length;
    if (relationCount > maxRelationsPerClaim)
      refuseAdmission('G11_MATERIAL_RELATION_LIMIT_EXCEEDED', 'A claim has too many relations.', {
        claimRef,
        relationCount,
        maxRelationsPerClaim,
      });
    return Object.freeze(relations);
  }

  return Object.freeze(
    Object.fromEntries(sortedEntries(claims).map(([ref, span]) => [ref, relationsOf(ref, span)])),
  );
}
