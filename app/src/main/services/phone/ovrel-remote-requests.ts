// Tasks from the phone: judged, screened for secrets, taken once for each key, and kept visible also when they fail.
import { listOf, recordOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { dropOldest } from '../../core/drop-oldest.ts';
import { isSecretFile, redactSecrets } from '../../core/safe/index.ts';
import type { Blobs } from './ovrel-remote-blobs.ts';
import {
  AGENT_IDS,
  type Append,
  BLOB_KINDS,
  type Body,
  EVENT_TYPES,
  instanceIdOf,
  isChatId,
  isOneOf,
  jsonBytes,
  LIMITS,
  REQUEST_KINDS,
  type Refusal,
  type RemoteReply,
  refuse,
  validateAttachment,
  WRITABLE_AGENT_IDS,
  type WritableAgent,
} from './ovrel-remote-protocol.ts';

/** Its content came along as `text`, or was uploaded before under the handle `ref`. */
export interface PhoneAttachment {
  readonly name: string;
  readonly kind: 'text' | 'ref';
  /**
   * Bytes as the phone declared them; for a text they must equal its UTF-8 length before masking.
   */
  readonly size: number;
  readonly text?: string;
  readonly ref?: string;
}

/**
 * What wantedBy lets through: checked, with secrets already masked.
 */
interface Wanted {
  readonly agent: WritableAgent;
  readonly chatId: string;
  readonly text: string;
  readonly attachments: readonly PhoneAttachment[];
}

/** `key` stays the same when a phone repeats its task, also after a restart. */
export type PhoneTask = Wanted & { readonly deviceId: string; readonly key: string };
export type TaskAnswer = { readonly ok: true } | { readonly ok: false; readonly error?: string };

/** Its state says only whether the task reached the queue. */
export interface RemoteRequest extends Wanted {
  readonly requestId: string;
  readonly instanceId: string;
  readonly createdAt: number;
  /**
   * A task is 'queued' only until start() has answered; `error` is set only with 'failed'.
   */
  state: 'queued' | 'sent' | 'failed';
  error?: string;
}

export interface RequestPorts {
  /**
   * Without it each task is still listed, but ends as failed with 'no-receiver'.
   */
  start?(task: PhoneTask): TaskAnswer;
  readonly blobs?: Pick<Blobs, 'take'>;
}

const WORD_MAX = 64;

/**
 * submit() judges a task, and accept() records it and hands it to start(). The ring is a Map, so
 * its insertion order is the order of age. It lives in memory alone: a key that has left it is no
 * longer recognised here as a repeat.
 */
export function createRequestRing(deps: RequestPorts & { now(): number; bootId: string; append: Append }) {
  const { now, bootId, append, start, blobs } = deps;
  // The counter begins again with each ring, so the boot id is what keeps request ids of different
  // runs apart.
  if (!bootId) throw new Error('ovrel-remote-requests: bootId is required');
  const ring = new Map<string, RemoteRequest>();
  let made = 0;

  function accept(deviceId: string, key: string, wanted: Wanted, instanceId: string): RemoteReply {
    const requestId = `req-${bootId}-${++made}`;
    // Every snapshot repeats the ring, so it keeps no attachment's content.
    const attachments = wanted.attachments.map(({ text: _content, ...listed }) => listed);
    // `attachments` must come after `...wanted`, or the list with the contents would replace the
    // stripped one.
    const entry: RemoteRequest = {
      requestId,
      instanceId,
      ...wanted,
      attachments,
      state: 'queued',
      createdAt: now(),
    };
    // Recorded before the event goes out, so whoever reacts to it already finds the task in
    // list().
    ring.set(key, entry);
    dropOldest(ring, LIMITS.MAX_REQUESTS);
    append(EVENT_TYPES.TASK_QUEUED, { requestId, instanceId });
    // start() gets `wanted` with the full contents, not the stripped entry.
    const answer = orElse(() => start?.({ ...wanted, deviceId, key }), {
      ok: false,
      error: 'listener-failed',
    });
    entry.state = answer?.ok ? 'sent' : 'failed';
    if (answer?.ok) return { ok: true, requestId };
    // An empty error counts as none, as does a missing start(), and both become 'no-receiver'.
    entry.error = answer?.error?.slice(0, WORD_MAX) || 'no-receiver';
    // The phone's key is free for another try.
    ring.delete(key);
    // Under its own request id the failure stays visible without blocking a retry. Being inserted
    // anew, it moves to the newest end.
    ring.set(`${requestId}\0failed`, entry);
    return { ...refuse(entry.error), requestId };
  }

  return {
    submit(deviceId: string, given: unknown): RemoteReply | Promise<RemoteReply> {
      const body = recordOf(given);
      const { kind, requestKey } = body;
      if (!isOneOf(REQUEST_KINDS, kind)) return refuse('unknown-kind');
      // Uploads go to their own port before the request key is looked at, and never enter the
      // ring.
      if (isOneOf(BLOB_KINDS, kind)) return blobs?.take(deviceId, body) ?? refuse('no-blobs');
      if (typeof requestKey !== 'string' || !requestKey || requestKey.length > LIMITS.REQUEST_KEY_MAX_CHARS)
        return refuse('bad-request-key');
      // The device id is part of the key, so two phones may use the same request key.
      const key = `${deviceId}\0${requestKey}`;
      const earlier = ring.get(key);
      // A repeat is answered before its body is judged, so it starts nothing, even if its content
      // differs.
      if (earlier) return { ok: true, requestId: earlier.requestId, duplicate: true };
      const wanted = wantedBy(body);
      return 'reason' in wanted ? wanted : accept(deviceId, key, wanted, instanceIdOf(body.instanceId));
    },

    /** The newest tasks that fit into a snapshot, oldest first. */
    list(): RemoteRequest[] {
      const entries = [...ring.values()];
      let bytes = 1;
      // Walks from the newest back and stops at the first entry that breaks the limit of 262,144.
      // With entries of 100,000 bytes the sum goes 100,002, 200,003, 300,004, so two are listed.
      // If all fit, the index is -1 and the slice takes everything; if the newest alone is too
      // large, the list is empty.
      const tooOld = entries.findLastIndex((entry) => {
        bytes += jsonBytes(entry) + 1;
        return bytes > LIMITS.REQUESTS_LIST_MAX_BYTES;
      });
      return entries.slice(tooOld + 1);
    },
  };
}

function wantedBy(body: Body): Wanted | Refusal {
  const { text, agent, chatId } = body;
  if (typeof text !== 'string' || text.length > LIMITS.TEXT_FIELD_MAX_CHARS) return refuse('bad-text');
  // Two checks, so that a known agent that takes no work gets a different reason from an unknown
  // one.
  if (!isOneOf(AGENT_IDS, agent)) return refuse('bad-agent');
  if (!isOneOf(WRITABLE_AGENT_IDS, agent)) return refuse('agent-not-writable');
  if (!isChatId(chatId)) return refuse('bad-chat');
  const sent = listOf(body.attachments);
  if (sent.length > LIMITS.MAX_ATTACHMENTS) return refuse('too-many-attachments');
  const attachments: PhoneAttachment[] = [];
  // One refused attachment refuses the whole task. Nothing is recorded by then, so the key stays
  // free.
  for (const envelope of sent) {
    const attachment = cleaned(envelope);
    if ('reason' in attachment) return attachment;
    attachments.push(attachment);
  }
  return { agent, chatId, text: redactSecrets(text), attachments };
}

function cleaned(envelope: unknown): PhoneAttachment | Refusal {
  const verdict = validateAttachment(envelope);
  if (!verdict.ok) return refuse(verdict.error === 'too-big' ? 'attachment-too-big' : 'bad-attachment');
  // The cast holds only for the field that belongs to `kind`: the validator did not check the
  // other, which may be missing. So `ref` is read only for 'ref' and `text` only for 'text'.
  const { name, kind, size, text, ref } = envelope as Required<PhoneAttachment>;
  if (isSecretFile(name) || (kind === 'ref' && isSecretFile(ref))) return refuse('secret-file');
  // Built from named fields, so anything else in the envelope is left behind.
  const shared = { name: redactSecrets(name), kind, size };
  if (kind === 'text') return { ...shared, text: redactSecrets(text) };
  // Masked, a handle would no longer find its file.
  return redactSecrets(ref) === ref ? { ...shared, ref } : refuse('secret-shaped-ref');
}
