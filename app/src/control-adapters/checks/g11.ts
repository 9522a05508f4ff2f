// The three checks that judge an answer by its own words. They admit their input themselves, and a refusal at
// admission is thrown: it is a failure of the door, not a row.
import type { ResponseCandidate } from '../../control-core/gate/record-types.ts';
import { refuseAdmission } from '../../control-core/records/control-core-error.ts';
import {
  assertG11Material,
  assertResponseCandidate,
} from '../../control-core/trust/schema-capability-state.ts';
import {
  assertG11ContextBinding,
  assertG11ContextLease,
  consumeLeasedG11Material,
  type G11Context,
  getG11SchemaCapability,
} from '../../control-core/truthfulness/g11-context.ts';
import type { MaterialReceipt } from '../../control-core/truthfulness/g11-material-assembler.ts';
import type { G11Material } from '../../control-core/truthfulness/material-types.ts';
import { readExactInputs, spendReceipt } from './check-inputs.ts';
import { diagnosticErrorCode, outcomeFactory, type RawCheckOutcome } from './check-outcome.ts';
import { candidateSelfIdentityIsValid, identitiesHold } from './g11-identity.ts';
import { readFacts, readReport } from './g11-integrity.ts';
import { REASON } from './g11-reasons.ts';
import { styleMeasures } from './g11-style.ts';

export { REASON };

export const CHECK_REFS = Object.freeze({
  FACTUAL: 'CHECK-G11-FACTUAL-INTEGRITY',
  REPORT: 'CHECK-G11-REPORT-INTEGRITY',
  STYLE: 'CHECK-G11-DELIVERY-STYLE',
});

/**
 * The visible face of an admission. The context, candidate and material stay in `admitted`, so an
 * object built by hand with the same fields opens nothing.
 */
interface G11InputReceipt {
  readonly receiptKind: 'G11_BLOCKING_INPUT_RECEIPT' | 'G11_STYLE_INPUT_RECEIPT';
  readonly candidateRef: string;
  readonly candidateRevision: number;
  readonly authorityPolicy: 'NO_ACTION_AUTHORITY';
}

interface Judged {
  readonly context: G11Context;
  readonly candidate: ResponseCandidate;
}
/**
 * `kind` tells the two states apart, and only the blocking one carries a material. It also forms
 * the middle of `receiptKind`.
 */
type Blocking = Judged & { readonly kind: 'BLOCKING'; readonly material: G11Material };
type Admitted = Blocking | (Judged & { readonly kind: 'STYLE' });

const DENIED = 'G11_INPUT_ADMISSION_DENIED';
const INVALID = 'G11_INPUT_INVALID';
/**
 * Also serves as the list of known checks: a reference without an entry here is refused as
 * unknown.
 */
const INCOMPLETE_REASON = new Map<string, string>([
  [CHECK_REFS.FACTUAL, REASON.FACTUAL_CHECK_INCOMPLETE],
  [CHECK_REFS.REPORT, REASON.REPORT_CHECK_INCOMPLETE],
  [CHECK_REFS.STYLE, REASON.STYLE_CHECK_INCOMPLETE],
]);

const outcome = outcomeFactory('G11_RAW_CHECK_OUTCOME');
/**
 * Keyed by the receipt object itself, so a copy of a receipt finds no state. An unused entry can
 * be collected together with its receipt.
 */
const admitted = new WeakMap<object, Admitted>();

function receiptFor(state: Admitted): G11InputReceipt {
  const receipt = Object.freeze({
    receiptKind: `G11_${state.kind}_INPUT_RECEIPT`,
    candidateRef: state.candidate.candidateRef,
    candidateRevision: state.candidate.candidateRevision,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  } as const);
  admitted.set(receipt, state);
  return receipt;
}

/** Takes `{ candidate, materialReceipt }` and spends the material receipt. */
export function admitBlockingG11Input(context: G11Context, given: unknown): G11InputReceipt {
  // Comes before the material is consumed, so that a call of the wrong shape costs the caller
  // nothing.
  const inputs = readExactInputs(given, ['candidate', 'materialReceipt'], DENIED);
  const capability = getG11SchemaCapability(context);
  assertResponseCandidate(capability, inputs.candidate);
  // From here on the material receipt is spent, even if one of the checks below refuses.
  const { candidate, material } = consumeLeasedG11Material(
    context,
    inputs.materialReceipt as MaterialReceipt,
  );
  assertG11Material(capability, material);
  // Compares objects, not content: an equal copy of the candidate is refused as well.
  if (candidate !== inputs.candidate)
    refuseAdmission(DENIED, 'The material was assembled for another candidate.');
  assertG11ContextBinding(context, candidate, material);
  if (!identitiesHold(candidate, material))
    refuseAdmission(DENIED, 'Candidate and material do not prove their identity.');
  return receiptFor({ kind: 'BLOCKING', context, candidate, material });
}

export function admitStyleG11Input(context: G11Context, candidate: ResponseCandidate): G11InputReceipt {
  assertResponseCandidate(getG11SchemaCapability(context), candidate);
  if (!candidateSelfIdentityIsValid(candidate))
    refuseAdmission(DENIED, 'The candidate does not prove its identity.');
  return receiptFor({ kind: 'STYLE', context, candidate });
}

function evaluateBlocking(checkRef: string, { context, candidate, material }: Blocking): RawCheckOutcome {
  assertG11ContextBinding(context, candidate, material);
  // The same test as at admission, but here a failure becomes a red row instead of an error.
  if (!identitiesHold(candidate, material))
    return outcome(checkRef, 'RED', [REASON.CANDIDATE_MATERIAL_MISMATCH]);
  // Only the two blocking references get this far, so anything but `FACTUAL` means the report. A
  // further blocking check would need its own branch here, or it would be read as a report.
  const read = checkRef === CHECK_REFS.FACTUAL ? readFacts : readReport;
  const { decision, reasons, spans } = read(candidate, material);
  return outcome(checkRef, decision, reasons, 'COMPLETE', null, spans);
}

/**
 * What the measures find is advice and gives yellow at most. Red is left for a candidate that no
 * longer proves its identity, and that row is marked incomplete because the text was not measured.
 */
function evaluateStyle({ context, candidate }: Judged): RawCheckOutcome {
  assertG11ContextLease(context);
  if (!candidateSelfIdentityIsValid(candidate))
    return outcome(CHECK_REFS.STYLE, 'RED', [REASON.STYLE_CHECK_INCOMPLETE], 'INCOMPLETE');
  const measures = styleMeasures(candidate.content.text);
  if (measures.length === 0) return outcome(CHECK_REFS.STYLE, 'GREEN', [REASON.STYLE_NO_STRUCTURAL_WARNING]);
  return outcome(CHECK_REFS.STYLE, 'YELLOW', [REASON.DELIVERY_STYLE_WARNING, ...measures]);
}

/** Spends the receipt. Throws only for a check that is none of the three; every other failure is a red row. */
export function evaluateG11Check(checkRef: string, receipt: G11InputReceipt): RawCheckOutcome {
  // Stands outside the `try`, so the error reaches the caller, and before the spending, so the
  // receipt can still be used for a known check.
  const incomplete =
    INCOMPLETE_REASON.get(checkRef) ??
    refuseAdmission('G11_CHECK_UNKNOWN', 'This is no check of the communication guard.');
  try {
    // Spends before the kinds are compared: a receipt given to the wrong check is gone.
    const state = spendReceipt(admitted, receipt, INVALID);
    // Both sides must agree: a style receipt with the style check, or a blocking receipt with one
    // of the other two.
    if ((state.kind === 'STYLE') !== (checkRef === CHECK_REFS.STYLE))
      refuseAdmission(INVALID, 'The input receipt is of the wrong kind for this check.');
    return state.kind === 'STYLE' ? evaluateStyle(state) : evaluateBlocking(checkRef, state);
  } catch (cause) {
    // Covers failures inside the readings too, such as a released lease; the code of the error
    // survives as the diagnostic code.
    return outcome(checkRef, 'RED', [incomplete], 'INCOMPLETE', diagnosticErrorCode(cause));
  }
}
