// The routes without an engine: the media services, and what the workspace itself says or runs.
import {
  COMPLETE_TEXT,
  NO_RISK_FLAGS,
  type RouteFields,
  type RouteSource,
  routeIdOf,
} from './route-types.ts';

/**
 * These ids are constants because the route table below and the catalogue's lookups both use them;
 * a second spelling in either place would make the lookup fail.
 */
export const FAL_IMAGE_ROUTE_ID = routeIdOf('FAL', 'IMAGE');
export const FAL_VIDEO_STUB_ROUTE_ID = routeIdOf('FAL', 'VIDEO-STUB');
export const COMMAND_DISPATCH_ROUTE_ID = routeIdOf('APPLICATION', 'CONTROLLED-COMMAND-DISPATCH');
export const TASK_STATUS_ROUTE_ID = routeIdOf('APPLICATION', 'TASK-STATUS');

// A media route carries no text and so gets no envelope; as an unknown action it can never pass the gate.
const mediaRoute = (
  routeBindingId: string,
  service: 'FAL' | 'ELEVENLABS',
  operation: string,
): RouteFields => ({
  routeBindingId,
  producerKind: service === 'FAL' ? 'MEDIA_SERVICE' : 'APPLICATION',
  engineId: null,
  transportRef: `TRANSPORT-${service}-HTTPS-V1`,
  transportBoundary: 'CROSSES_EXTERNAL',
  adapterRef: `ADAPTER-${service}-MEDIA-V1`,
  operationRef: `OPERATION-${operation}-V1`,
  actionType: 'UNKNOWN_ACTION',
  targetRef: 'TARGET-EXTERNAL-MEDIA-SERVICE',
  targetKind: 'SERVICE',
  boundary: 'CROSSES_EXTERNAL',
  riskFlags: NO_RISK_FLAGS,
  contentKind: null,
  completeTextPolicy: 'NOT_APPLICABLE_MEDIA',
  observerOutcome: 'DIAGNOSTIC_MEDIA_ENVELOPE_UNAVAILABLE',
});

/**
 * For what the application produces in its own process: no engine and a local transport. Only the
 * adapter differs between its users, which also keeps their producer bindings apart.
 */
const ownSource = (adapter: string): RouteSource => ({
  producerKind: 'APPLICATION',
  engineId: null,
  transportRef: 'TRANSPORT-APPLICATION-IN-PROCESS-V1',
  transportBoundary: 'LOCAL_ONLY',
  adapterRef: `ADAPTER-${adapter}-V1`,
});

/**
 * Leaves out the operation and the content kind, which differ between the two routes that spread
 * it, so each of them has to add both. `as const` keeps the literal types that `RouteFields` asks
 * for.
 */
const LOCAL_STATUS = {
  actionType: 'ANSWER_USER',
  targetRef: 'TARGET-APPLICATION-STATUS',
  targetKind: 'APPLICATION',
  boundary: 'LOCAL_ONLY',
  riskFlags: NO_RISK_FLAGS,
  ...COMPLETE_TEXT,
} as const;

/**
 * Three of the seven routes carry no text. The video stub isn't one of them: despite its Fal name
 * it is a local answer with 'ERROR_TEXT', so it has a complete text and a known action. Spoken
 * playback is a media route whose outcome is replaced after the spread; the other order would
 * restore the default. The command route is 'LOCAL_ONLY', unlike an agent's step, whose boundary
 * is 'UNKNOWN'.
 */
export const SERVICE_ROUTE_FIELDS: readonly RouteFields[] = [
  mediaRoute(FAL_IMAGE_ROUTE_ID, 'FAL', 'GENERATE-IMAGE'),
  {
    routeBindingId: FAL_VIDEO_STUB_ROUTE_ID,
    ...ownSource('FAL-VIDEO-STUB'),
    ...LOCAL_STATUS,
    operationRef: 'OPERATION-REPORT-FEATURE-UNAVAILABLE-V1',
    contentKind: 'ERROR_TEXT',
  },
  mediaRoute(routeIdOf('ELEVENLABS', 'COLUMN-TTS'), 'ELEVENLABS', 'GENERATE-SPEECH'),
  mediaRoute(routeIdOf('ELEVENLABS', 'MUSIC'), 'ELEVENLABS', 'GENERATE-MUSIC'),
  {
    ...mediaRoute(routeIdOf('ELEVENLABS', 'SPOKEN-PLAYBACK'), 'ELEVENLABS', 'SPEAK-ANSWER'),
    observerOutcome: 'NO_EXISTING_POST_DISPATCH_HOOK',
  },
  {
    routeBindingId: COMMAND_DISPATCH_ROUTE_ID,
    ...ownSource('CONTROLLED-COMMAND'),
    operationRef: 'OPERATION-DISPATCH-CONTROLLED-COMMAND-V1',
    actionType: 'EXECUTE',
    targetRef: 'TARGET-APPLICATION-WORKING-COPY-COMMAND',
    targetKind: 'SHELL',
    boundary: 'LOCAL_ONLY',
    riskFlags: NO_RISK_FLAGS,
    contentKind: 'COMMAND_TEXT',
    ...COMPLETE_TEXT,
  },
  {
    routeBindingId: TASK_STATUS_ROUTE_ID,
    ...ownSource('TASK-STATUS'),
    ...LOCAL_STATUS,
    operationRef: 'OPERATION-REPORT-TASK-EVIDENCE-V1',
    // A kind that is a report by its route: the status names result, rest and next step.
    contentKind: 'PROGRESS_TEXT',
  },
];
