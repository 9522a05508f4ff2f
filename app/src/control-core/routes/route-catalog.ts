// Every way an action can leave an engine or the workspace. The catalogue, never the caller, says what kind of
// action a delivery is; what it doesn't know is refused, because a neighbouring route would be a lie in the journal.
import { refuseAdmission } from '../records/control-core-error.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../records/hash-profiles.ts';
import { exactOwnKeys, frozenNullRecordOf, isRecord, readOwnDataField } from '../records/inert-record.ts';
import { PROVIDER_ANSWER_ROUTES, TERMINAL_ANSWER_ROUTES } from './answer-routes.ts';
import { PROPOSAL_PROVIDER_PHASES, PROPOSAL_ROUTE_FIELDS } from './proposal-routes.ts';
import type { RouteBinding, RouteFields } from './route-types.ts';
import {
  COMMAND_DISPATCH_ROUTE_ID,
  FAL_IMAGE_ROUTE_ID,
  FAL_VIDEO_STUB_ROUTE_ID,
  SERVICE_ROUTE_FIELDS,
} from './service-routes.ts';

export type { RouteBinding };

/**
 * This number goes into each identity hash as well as the version fields, so raising it changes
 * all producer, binding and transport hashes at once.
 */
const VERSION = 1;

/**
 * Within one profile the hash depends on the reference and the version alone, so two routes over
 * the same transport share a transport hash.
 */
const identityHash = (profileId: string, ref: string) =>
  hashWithProfile(profileId, [ref, VERSION], { ref, version: VERSION });

/**
 * Only an engine is named by its id: 'gpt' becomes 'ENGINE-GPT'. Of the other kinds,
 * 'MEDIA_SERVICE' gets the Fal name and the rest count as the application. An engine route with a
 * null or empty id is refused.
 */
function producerOf({ producerKind, engineId, routeBindingId }: RouteFields): string {
  if (producerKind !== 'ENGINE')
    return producerKind === 'MEDIA_SERVICE' ? 'MEDIA-SERVICE-FAL' : 'APPLICATION';
  if (!engineId)
    refuseAdmission('ROUTE_BINDING_IDENTITY_INVALID', 'An engine route must name its engine.', {
      routeBindingId,
    });
  return `ENGINE-${engineId.toUpperCase()}`;
}

/**
 * Fields are copied by name and not spread, so a new field in `RouteFields` reaches the finished
 * route only if it is listed here too.
 */
function buildRoute(fields: RouteFields): RouteBinding {
  const producer = producerOf(fields);
  const producerRef = `PRODUCER-${producer}`;
  // Cuts a fixed length off the front, so each adapter reference must begin with 'ADAPTER-'. For
  // gpt, 'ADAPTER-CODEX-TERMINAL-V1' leaves 'CODEX-TERMINAL-V1' and the result is
  // 'BINDING-PRODUCER-ENGINE-GPT-VIA-CODEX-TERMINAL-V1'.
  const producerBindingRef = `BINDING-${producerRef}-VIA-${fields.adapterRef.slice('ADAPTER-'.length)}`;
  return frozenNullRecordOf({
    routeBindingId: fields.routeBindingId,
    producerKind: fields.producerKind,
    engineId: fields.engineId,
    producerRef,
    producerVersion: VERSION,
    producerHash: identityHash(HASH_PROFILE_IDS.PRODUCER_IDENTITY, producerRef),
    producerBindingRef,
    producerBindingVersion: VERSION,
    producerBindingHash: identityHash(HASH_PROFILE_IDS.PRODUCER_IDENTITY, producerBindingRef),
    transportRef: fields.transportRef,
    transportVersion: VERSION,
    transportHash: identityHash(HASH_PROFILE_IDS.TRANSPORT_IDENTITY, fields.transportRef),
    transportBoundary: fields.transportBoundary,
    adapterRef: fields.adapterRef,
    operationRef: fields.operationRef,
    actionType: fields.actionType,
    targetRef: fields.targetRef,
    targetKind: fields.targetKind,
    boundary: fields.boundary,
    riskFlags: Object.freeze([...fields.riskFlags]),
    contentKind: fields.contentKind,
    completeTextPolicy: fields.completeTextPolicy,
    observerOutcome: fields.observerOutcome,
    outcomeFlags: Object.freeze(['COMMIT_DENIED', 'NO_ACTION_AUTHORITY', 'NOT_G11_ENFORCEMENT']),
  });
}

/**
 * Built once while the module loads, so a bad entry in one of the four tables stops the import
 * instead of failing at a later lookup.
 */
const ROUTES: readonly RouteBinding[] = Object.freeze(
  [
    ...TERMINAL_ANSWER_ROUTES.values(),
    ...PROVIDER_ANSWER_ROUTES.map(({ fields }) => fields),
    ...PROPOSAL_ROUTE_FIELDS,
    ...SERVICE_ROUTE_FIELDS,
  ].map(buildRoute),
);
const BY_ID = new Map<unknown, RouteBinding>(ROUTES.map((route) => [route.routeBindingId, route]));
// A Map keeps one entry for a repeated key, so two routes with the same id would leave 52 entries
// for 53 routes. Without this check the later route would quietly replace the earlier one in
// lookups.
if (BY_ID.size !== ROUTES.length)
  refuseAdmission('ROUTE_BINDING_DUPLICATE', 'Static route binding IDs must be globally unique.');

export const listRouteBindings = (): readonly RouteBinding[] => ROUTES;

/**
 * The other lookups end here too, so a caller gets the catalogue's own object and not a copy. The
 * Map accepts a key of any type, and a value that isn't a known id is refused.
 */
export const getRouteBinding = (routeBindingId: unknown): RouteBinding =>
  BY_ID.get(routeBindingId) ??
  refuseAdmission('ROUTE_BINDING_UNKNOWN', 'Unknown route binding is RED.', { routeBindingId });

/**
 * Together with the route's id these are the only keys that an identity may have. Their order
 * decides which field is named when several differ.
 */
const COMPARED_FIELDS = ['producerKind', 'engineId', 'transportRef', 'adapterRef', 'operationRef'] as const;

/** The catalogue's own route, once every field of the identity proved equal to it. */
export function assertRouteIdentity(identity: unknown): RouteBinding {
  const code = 'ROUTE_BINDING_IDENTITY_INVALID';
  // Freezing is required so that no field can change between being checked here and being used by
  // the caller.
  if (!isRecord(identity) || !Object.isFrozen(identity))
    refuseAdmission(code, 'Route identity must be a frozen inert exact record.');
  if (!exactOwnKeys(identity, ['routeBindingId', ...COMPARED_FIELDS]))
    refuseAdmission(code, 'Route identity has missing or extra fields.');
  const read = (field: string) =>
    readOwnDataField(identity, field, code, 'Route identity fields must be enumerable own data properties.');
  // The id is resolved before anything is compared, so an unknown id is refused as
  // 'ROUTE_BINDING_UNKNOWN' and not as a mismatch.
  const route = getRouteBinding(read('routeBindingId'));
  // `find` gives the name of the first field that differs, or undefined when all five are equal.
  const field = COMPARED_FIELDS.find((name) => read(name) !== route[name]);
  if (field)
    refuseAdmission('ROUTE_BINDING_MISMATCH', 'Route identity does not match its static binding.', {
      routeBindingId: route.routeBindingId,
      field,
    });
  return route;
}

export function routeForTerminalAgent(agent: unknown): RouteBinding {
  // The type check narrows the unknown value to the Map's key type; anything but a string goes
  // straight to the refusal.
  const fields = typeof agent === 'string' ? TERMINAL_ANSWER_ROUTES.get(agent) : undefined;
  if (fields) return getRouteBinding(fields.routeBindingId);
  const message = 'Unknown terminal agent cannot fall back to a neighbouring agent.';
  return refuseAdmission('ROUTE_BINDING_UNKNOWN_TERMINAL_AGENT', message, { agent });
}

/**
 * Narrower than the terminal lookup: 'claude' is a known terminal agent but is refused here, under
 * this function's own code.
 */
export function routeForCodexAgent(agent: unknown): RouteBinding {
  if (agent === 'codex' || agent === 'gpt') return routeForTerminalAgent(agent);
  const message = 'Unknown Codex agent cannot fall back to Codex.';
  return refuseAdmission('ROUTE_BINDING_UNKNOWN_CODEX_AGENT', message, { agent });
}

/**
 * One flat list for both kinds of phase. Answer rows keep their own flag, while proposal rows get
 * undefined, because their route doesn't depend on an address.
 */
const PHASES = [
  ...PROVIDER_ANSWER_ROUTES.map(({ fields, ...phase }) => ({ ...phase, id: fields.routeBindingId })),
  ...Object.entries(PROPOSAL_PROVIDER_PHASES).flatMap(([providerId, phases]) =>
    Object.entries(phases).map(([phase, id]) => ({ providerId, phase, loopbackDefault: undefined, id })),
  ),
];

/** The address flag is read only where it decides, and there it must be true or false: it is never guessed. */
export function routeForProviderPhase(
  providerId: unknown,
  phase: unknown,
  loopbackDefault?: unknown,
): RouteBinding {
  // For ollama in 'CHAT_STREAM' with false, the default row holds true and is passed over, and the
  // custom row matches. With no flag neither matches and the call is refused. For deepseek the
  // row's flag is undefined, so whatever the caller passes is ignored.
  const row = PHASES.find(
    (known) =>
      known.providerId === providerId &&
      known.phase === phase &&
      (known.loopbackDefault === undefined || known.loopbackDefault === loopbackDefault),
  );
  if (row) return getRouteBinding(row.id);
  const message = 'Unknown provider phase cannot fall back to a neighbouring route.';
  return refuseAdmission('ROUTE_BINDING_UNKNOWN_PROVIDER_PHASE', message, {
    providerId,
    phase,
    loopbackDefault,
  });
}

/**
 * Modes are compared exactly, so 'Image' is refused. 'video' leads to a stub route on which the
 * application itself reports an error text, not to a media service.
 */
export function routeForFalMode(mode: unknown): RouteBinding {
  if (mode === 'image') return getRouteBinding(FAL_IMAGE_ROUTE_ID);
  if (mode === 'video') return getRouteBinding(FAL_VIDEO_STUB_ROUTE_ID);
  return refuseAdmission('ROUTE_BINDING_UNKNOWN_FAL_MODE', 'Unknown Fal mode cannot fall back to image.', {
    mode,
  });
}

export const routeForApplicationCommandDispatch = (): RouteBinding =>
  getRouteBinding(COMMAND_DISPATCH_ROUTE_ID);
