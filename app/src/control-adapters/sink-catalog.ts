// The places where a judged action can land. The catalogue says which exist behind a target, never that
// anything may be written to them.
import { refuseAdmission } from '../control-core/records/control-core-error.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../control-core/records/hash-profiles.ts';
import { frozenNullRecordOf } from '../control-core/records/inert-record.ts';

type SinkKind =
  | 'APPLICATION_EXECUTOR'
  | 'RENDERER_EVENT'
  | 'PERSISTED_STATE'
  | 'QUEUE'
  | 'REMOTE_MIRROR'
  | 'MEDIA_ARTIFACT'
  | 'AGENT_OWN_HANDS';

function sink(sinkId: string, sinkKind: SinkKind, targetRef: string, note: string) {
  const described = { sinkId, sinkVersion: 1, sinkKind, targetRef };
  const sinkDigest = hashWithProfile(
    HASH_PROFILE_IDS.SINK_IDENTITY,
    [sinkId, described.sinkVersion],
    described,
  );
  const sinkRef = `${sinkId}@${described.sinkVersion}#${sinkDigest}`;
  return frozenNullRecordOf({ ...described, sinkRef, sinkDigest, note, authorityScope: 'IDENTITY_ONLY' });
}
type Sink = ReturnType<typeof sink>;

const ANSWER = 'TARGET-USER-RESPONSE-SINK-SET';
const MEDIA = 'TARGET-EXTERNAL-MEDIA-SERVICE';

const SINKS: readonly Sink[] = Object.freeze([
  sink(
    'SINK-APPLICATION-COMMAND-EXECUTOR',
    'APPLICATION_EXECUTOR',
    'TARGET-APPLICATION-WORKING-COPY-COMMAND',
    'Main-owned command dispatcher; effects run in a private copy and publication is checked separately',
  ),
  sink('SINK-CHAT-WINDOW', 'RENDERER_EVENT', ANSWER, 'Live chat window of the owning renderer window'),
  sink('SINK-TURN-DRAFT', 'PERSISTED_STATE', ANSWER, 'Draft state of the current turn'),
  sink('SINK-CHAT-HISTORY', 'PERSISTED_STATE', ANSWER, 'Stored chat history of the answering chat'),
  sink('SINK-OUTBOX-QUEUE', 'QUEUE', ANSWER, 'Queue that owns turn dispatch and reporting'),
  sink('SINK-OVREL-FANOUT', 'REMOTE_MIRROR', ANSWER, 'Remote mirror of the chat for the owner other devices'),
  sink(
    'SINK-APPLICATION-RESPONSE',
    'RENDERER_EVENT',
    'TARGET-APPLICATION-RESPONSE',
    'Provider answer rendered in the application window',
  ),
  sink(
    'SINK-APPLICATION-STATUS',
    'RENDERER_EVENT',
    'TARGET-APPLICATION-STATUS',
    'Code-owned status text of an unavailable feature',
  ),
  sink(
    'SINK-MEDIA-ARTIFACT',
    'MEDIA_ARTIFACT',
    MEDIA,
    'Media artifact returned by an external media service',
  ),
  sink(
    'SINK-VOICE-PLAYBACK',
    'MEDIA_ARTIFACT',
    MEDIA,
    'Spoken audio playback; its route has no post-dispatch hook and is on HOLD',
  ),
  sink(
    'SINK-EDIT-PROPOSAL-CARD',
    'RENDERER_EVENT',
    'TARGET-ENABLED-PROJECT-FILE',
    'Edit proposal card in the chat window; the file is written only on the human accept',
  ),
  sink(
    'SINK-AGENT-STEP-PERMIT',
    'AGENT_OWN_HANDS',
    'TARGET-AGENT-SHELL',
    'Step run by the agent own hands after the door allowed it; the application writes nothing',
  ),
]);

const repeated = SINKS.find(
  ({ sinkId }, index) => SINKS.findIndex((other) => other.sinkId === sinkId) < index,
);
if (repeated)
  refuseAdmission('SINK_CATALOG_DUPLICATE', 'Sink ids and refs must be globally unique.', {
    sinkId: repeated.sinkId,
  });

const refsBehind = (targetRef: string): readonly string[] =>
  Object.freeze(SINKS.flatMap((one) => (one.targetRef === targetRef ? [one.sinkRef] : [])).sort());
const REFS_BY_TARGET = new Map<unknown, readonly string[]>(
  SINKS.map(({ targetRef }) => [targetRef, refsBehind(targetRef)]),
);

export const listSinks = (): readonly Sink[] => SINKS;

/** By the full reference: a bare id names no sink. */
export const getSink = (sinkRef: unknown): Sink =>
  SINKS.find((one) => one.sinkRef === sinkRef) ??
  refuseAdmission('SINK_UNKNOWN', 'Unknown sink reference is RED.', { sinkRef });

export const sinkRefsForTarget = (targetRef: unknown): readonly string[] =>
  REFS_BY_TARGET.get(targetRef) ??
  refuseAdmission('SINK_TARGET_UNKNOWN', 'Unknown target has no described sinks.', { targetRef });
