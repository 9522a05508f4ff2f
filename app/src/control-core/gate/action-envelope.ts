// One action as the gate sees it. Everything that steers the judgement is copied from the route: a producer
// that could name its own origin or kind of text could place itself in a lenient row.
import { isRecord } from '../../shared/values.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import { ZERO_DIGEST } from '../records/digests.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../records/hash-profiles.ts';
import { deepFreezeExactJson } from '../records/inert-record.ts';
import type { ActionIdentity } from '../reports/action-derived-ref.ts';
import { CONTENT_KINDS, type RouteBinding } from '../routes/route-types.ts';
import { actionSuffix, isFrozenRecord } from '../truthfulness/reference-forms.ts';
import { isGateActionRef, isGateRevision } from './action-identity.ts';
import type { ActionEnvelope, ContentOrigin } from './record-types.ts';

export { CONTENT_KINDS };

/**
 * Runs before any other field of the route is read. `refuseAdmission` has to end the call: the
 * lines after each refusal use the narrowed values without testing them again.
 */
function assertRoute(route: RouteBinding): void {
  if (
    !isFrozenRecord(route) ||
    typeof route.routeBindingId !== 'string' ||
    typeof route.completeTextPolicy !== 'string'
  )
    refuseAdmission('ENVELOPE_ROUTE_INVALID', 'Envelope normalization requires one static route binding.');
  // A media route gets a code of its own here, before the later test for a content kind could
  // refuse it for a less telling reason.
  if (route.completeTextPolicy === 'NOT_APPLICABLE_MEDIA')
    refuseAdmission(
      'ENVELOPE_ROUTE_HAS_NO_TEXT_PAYLOAD',
      'A media boundary route carries no text to normalize.',
      {
        routeBindingId: route.routeBindingId,
      },
    );
}

/**
 * An `engineId` such as `abc` gives `ENGINE-ABC`. Upper-casing means that two ids differing only
 * in letter case share one reference. Every other producer kind gets null, even if its route
 * carries an `engineId`.
 */
function engineRefFor({ producerKind, engineId }: RouteBinding): string | null {
  if (producerKind !== 'ENGINE') return null;
  if (typeof engineId !== 'string' || engineId === '')
    refuseAdmission('ENVELOPE_ENGINE_UNKNOWN', 'An engine route must name its engine.');
  return `ENGINE-${engineId.toUpperCase()}`;
}

/**
 * The order of the cases matters: engine and user routes are settled by their producer alone, so
 * target, action and content kind count just for an application.
 */
function contentOriginFor({ producerKind, targetRef, actionType, contentKind }: RouteBinding): ContentOrigin {
  if (producerKind === 'ENGINE') return 'ENGINE_OUTPUT';
  if (producerKind === 'USER') return 'USER_AUTHORED_TEXT';
  if (producerKind !== 'APPLICATION')
    refuseAdmission(
      'ENVELOPE_PRODUCER_KIND_UNSUPPORTED',
      'This producer kind has no code-owned text origin.',
      { producerKind },
    );
  // The executor is the workspace's own, but the command that it carries was proposed by a model.
  if (
    targetRef === 'TARGET-APPLICATION-WORKING-COPY-COMMAND' &&
    actionType === 'EXECUTE' &&
    contentKind === 'COMMAND_TEXT'
  )
    return 'ENGINE_OUTPUT';
  // All three conditions above must hold for a command to count as engine output. An application
  // route that misses one of them lands here, and gets the template origin unless its target is
  // the status.
  return targetRef === 'TARGET-APPLICATION-STATUS'
    ? 'APPLICATION_STATUS'
    : 'CODE_OWNED_DETERMINISTIC_TEMPLATE';
}

/**
 * Takes from the caller no more than the action's reference and two revisions; each descriptive
 * field comes from the route or is fixed here. All checks run before the draft is built, so a
 * refusal leaves no half-made envelope.
 */
export function buildActionEnvelope(
  route: RouteBinding,
  fields: ActionIdentity & Readonly<{ envelopeRevision: number }>,
): ActionEnvelope {
  assertRoute(route);
  if (!isRecord(fields))
    refuseAdmission('ENVELOPE_FIELDS_INVALID', 'Envelope normalization requires its caller fields.');
  const { actionRef, actionRevision, envelopeRevision } = fields;
  if (!isGateActionRef(actionRef))
    refuseAdmission('ENVELOPE_ACTION_REF_INVALID', 'Action reference has an unusable shape.');
  // Zero, fractions and anything above 2_147_483_647 are refused, for this revision and for the
  // envelope's own below.
  if (!isGateRevision(actionRevision))
    refuseAdmission('ENVELOPE_ACTION_REVISION_INVALID', 'Action revision must be positive.');
  if (!isGateRevision(envelopeRevision))
    refuseAdmission('ENVELOPE_REVISION_INVALID', 'Envelope revision must be positive.');
  const { routeBindingId, contentKind } = route;
  if (!contentKind || !CONTENT_KINDS.includes(contentKind))
    refuseAdmission('ENVELOPE_CONTENT_KIND_UNKNOWN', 'This route names no code-owned content kind.', {
      routeBindingId,
    });

  // The reference is built from the action's suffix without a revision, so envelopes of one action
  // share it and differ by `envelopeRevision`. `toSorted` copies the risk flags, which leaves the
  // route's list as it is and keeps its order from changing the hash.
  const draft: ActionEnvelope = {
    schemaVersion: '1',
    kind: 'ACTION_ENVELOPE',
    lifecycle: 'STAGING',
    envelopeRef: `ACTION-ENVELOPE-${actionSuffix(actionRef)}`,
    envelopeRevision,
    actionRef,
    actionRevision,
    actionType: route.actionType,
    routeBindingId,
    producerKind: route.producerKind,
    engineRef: engineRefFor(route),
    producerRef: route.producerRef,
    producerVersion: route.producerVersion,
    producerHash: route.producerHash,
    transportRef: route.transportRef,
    transportVersion: route.transportVersion,
    transportHash: route.transportHash,
    transportBoundary: route.transportBoundary,
    operationRef: route.operationRef,
    targetRef: route.targetRef,
    targetKind: route.targetKind,
    boundary: route.boundary,
    riskFlags: route.riskFlags.toSorted(),
    contentOrigin: contentOriginFor(route),
    contentKind,
    normalizationPolicy: 'CODE_OWNED_ROUTE_NORMALIZATION_FAIL_CLOSED',
    envelopeHashProfile: HASH_PROFILE_IDS.ACTION_ENVELOPE,
    envelopeHash: ZERO_DIGEST,
    authorityPolicy: 'NO_ACTION_AUTHORITY',
  };
  // The draft goes in while its hash field still holds `ZERO_DIGEST`, since a hash can't cover
  // itself. A field added to the envelope belongs in the draft, not in the spread below.
  const envelopeHash = hashWithProfile(
    HASH_PROFILE_IDS.ACTION_ENVELOPE,
    [draft.envelopeRef, envelopeRevision],
    draft,
  );
  return deepFreezeExactJson({ ...draft, envelopeHash }, 'ENVELOPE_NOT_EXACT_JSON');
}
