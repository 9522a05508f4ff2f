// What the workspace says about itself passes the same door as an engine's answer.
import {
  buildFeatureStatus,
  FEATURE_UNAVAILABLE_OPERATION,
} from '../../../../control-adapters/claims/status-blueprint.ts';
import type { GateRequest } from '../../../../control-core/gate/gate-types.ts';
import { mintShadowOperationReceipt } from '../../../../control-core/graph/snapshot-loader.ts';
import { routeForFalMode } from '../../../../control-core/routes/route-catalog.ts';
import { actionSuffix } from '../../../../control-core/truthfulness/reference-forms.ts';
import { type DeliveryFields, type DeliveryRecord, remember } from '../control-delivery-journal.ts';
import { judgedFields } from '../control-delivery-record.ts';
import { readDisabledGuardIds } from '../control-guards.ts';
import { actionRefFor } from './action-refs.ts';
import { neighbours } from './answer-neighbours.ts';
import { handResult, type Send, showing } from './hand-over.ts';
import { notJudged, underLease } from './judge-answer.ts';
import { judgeAtDoor } from './wire-door.ts';

/**
 * A mode without an entry here gets an empty reference below instead of an error.
 */
const FEATURE_REFS: Readonly<Record<string, string>> = { video: 'FEATURE-VIDEO-GENERATION' };

/**
 * `mode` does four jobs: it selects the route, is recorded as the phase, is the key in
 * FEATURE_REFS, and is what the registry is asked about.
 */
interface UnavailableFeature {
  readonly providerId: string;
  readonly mode: string;
  readonly requestId: string | number;
  readonly send: Send<'note'>;
}

/** The text always says "unavailable"; the evidence is the registry's word, and the door holds a contradiction. */
function judgeFeatureStatus({ providerId, mode, requestId }: UnavailableFeature) {
  const disabledGuardIds = readDisabledGuardIds();
  const head = { providerId, phase: mode, requestId, disabledGuardIds };
  let routeBindingId: string;
  // An unknown mode ends here, before a lease is taken, so its record has neither a route nor an
  // action reference.
  try {
    ({ routeBindingId } = routeForFalMode(mode));
  } catch (cause) {
    return notJudged(head, 'CONTROL_ROUTE_UNKNOWN', cause);
  }
  const { actionRef, fallback } = actionRefFor(routeBindingId, requestId);
  const meta = { ...head, routeBindingId, actionRef, actionRefFallback: fallback };
  // Receipt and judgement use the same lease. If it can't be had, the record says
  // CONTROL_GRAPH_UNAVAILABLE; a throw in any later step here gives WIRE_FAILURE.
  return underLease(meta, (lease) => {
    // The revision is fixed at 1, as this text is never revised within a turn, unlike an engine's
    // answer.
    const action = { actionRef, actionRevision: 1 };
    const featureRef = FEATURE_REFS[mode] ?? '';
    const availability = neighbours.featureAvailability?.(providerId, mode) ?? '';
    // The receipt carries the registry's own word, while the text below is built as UNAVAILABLE
    // whatever that word is. Deriving both from one value would leave the door nothing to compare.
    const receipt = mintShadowOperationReceipt(lease, {
      ...action,
      operationRef: FEATURE_UNAVAILABLE_OPERATION,
      fields: { featureRef, availability },
    });
    const { text, blueprint } = buildFeatureStatus(
      featureRef,
      'UNAVAILABLE',
      `G11-MATERIAL-${actionSuffix(actionRef)}`,
      1,
    );
    const result = judgeAtDoor({
      lease,
      routeBindingId,
      rawText: text,
      ...action,
      evidenceLocators: [{ supplierRef: 'SUPPLIER-CODE-OWNED-RECEIPT', locator: receipt }],
      disabledGuardIds,
      // The blueprint was built together with the text, so the prepared text isn't read for claims
      // as it is for an engine's answer.
      blueprintFor: () => blueprint,
    });
    return { result, fields: judgedFields(result, meta) };
  });
}

/**
 * The last argument is null, where a provider's final passes its raw text.
 */
export const deliverFeatureUnavailable = (feature: UnavailableFeature): DeliveryRecord | null =>
  handResult(showing(feature.send, 'note'), judgeFeatureStatus(feature), null);

/** A status that the door doesn't let out is withheld without a word: the answer beside it is untouched. */
export function deliverApplicationStatus(
  request: GateRequest,
  send: Send<'note'>,
  meta: DeliveryFields,
): DeliveryRecord | null {
  // The request arrives complete, so no lease is taken here. The try also covers the handing over:
  // a throw there is recorded as WIRE_FAILURE and doesn't reach the caller.
  try {
    const result = judgeAtDoor(request);
    const fields = judgedFields(result, meta);
    if (result.delivery) return handResult(showing(send, 'note'), { result, fields }, null);
    // Nothing is shown, but the record still tells that a status was judged and kept back.
    return remember({ ...fields, journalReason: 'STATUS_NOT_DELIVERED', handoff: 'NOT_HANDED' });
  } catch (cause) {
    return remember({ ...notJudged(meta, 'WIRE_FAILURE', cause).fields, handoff: 'NOT_HANDED' });
  }
}
