// The gateway: every call of a phone is judged here in one order. It has no timer; time acts at a call and at a beat.
// Its two sides are apart, so that no door of the phone can widen the remote's own powers.
import { randomBytes } from 'node:crypto';
import type { RemoteChange } from '../../../shared/channels/phone.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { attempt } from '../../core/attempt.ts';
import { createEventJournal } from './event-journal.ts';
import { type ChatPorts, createChatDoors } from './ovrel-remote-chat-doors.ts';
import { type CardListeners, createConfirmQueue } from './ovrel-remote-confirms.ts';
import { createDeviceRegistry } from './ovrel-remote-devices.ts';
import {
  type Body,
  type Capabilities,
  canonicalPayload,
  EVENT_TYPES,
  instanceIdOf,
  isChatId,
  LIMITS,
  normalizeCapabilities,
  type Refusal,
  type RemoteCall,
  type RemoteEvent,
  type RemoteReply,
  refuse,
  type Watch,
} from './ovrel-remote-protocol.ts';
import { createRequestRing, type RequestPorts } from './ovrel-remote-requests.ts';
import { createSessions } from './ovrel-remote-session.ts';
import { type BoardPorts, createSnapshotBuilder } from './ovrel-remote-snapshot.ts';

/**
 * The device has been authenticated and the instance id has gone through `instanceIdOf`, but
 * `agent` and `chatId` are passed on as the phone sent them. Whoever takes the stop must check
 * both.
 */
export interface StopRequest {
  readonly deviceId: string;
  readonly instanceId: string;
  readonly agent: unknown;
  readonly chatId: unknown;
}

interface RemoteDeps extends CardListeners, RequestPorts, BoardPorts, ChatPorts {
  now?(): number;
  getUserDataDir(): string;
  onEvent?(event: RemoteEvent): void;
  /**
   * The fields of its reply are laid over `{ ok: true }`, so a refusal has to set `ok` itself.
   */
  onStop?(stop: StopRequest): RemoteReply;
  /** A phone paired itself, wrong guesses ended the pairing code, or PIN misses locked a phone. */
  onDevicesChanged?(): void;
  /** The remote went off, or its last phone is revoked or locked. */
  onOutOfReach?(reason: string): void;
}

/** Only what a person does: polling would hold the remote open for ever in a pocket. */
const EXTENDING_METHODS = ['submit-request', 'answer-confirm', 'request-stop', 'set-chat-folder', 'new-chat'];
/** Their bodies name this run, so that a recorded call is worth nothing after a restart. */
const MUTATION_METHODS = [...EXTENDING_METHODS, 'unlock', 'lock'];
/**
 * `unlock` has to work while locked, or no session could ever begin. A snapshot is let through as
 * well, so `snapshot` must check the session itself and answer with the locked form.
 */
const OPEN_WITHOUT_UNLOCK = ['phone-snapshot', 'unlock', 'lock'];

export type OvrelRemote = ReturnType<typeof createOvrelRemote>;

/**
 * Wires the parts around one clock, one boot id and one journal, and returns two sides: `phone`,
 * whose doors judge a call before serving it, and `desktop`, which the app calls directly.
 * Sessions, presence and capabilities live in memory and end with the run.
 */
export function createOvrelRemote(deps: RemoteDeps) {
  const { now = Date.now } = deps;
  const bootId = randomBytes(8).toString('hex');
  const journal = createEventJournal(bootId, now, deps.onEvent);
  const { append } = journal;
  // `now` comes after the spread, so that the default clock isn't overwritten by an absent one in
  // `deps`.
  const shared = { ...deps, now, bootId, append };
  // The snapshot builder holds this very object and reads `status` at each call, so change its
  // fields and never replace it. With `lastBeat` at 0, the first beat counts as a return from
  // absence.
  const presenceState = { status: 'sleeping', lastBeat: 0 };
  const capabilities = new Map<string, Capabilities>();
  const devices = createDeviceRegistry(shared);
  const sessions = createSessions({ now, verifyPin: devices.verifyPin });
  const confirms = createConfirmQueue(shared);
  const requests = createRequestRing(shared);
  const snapshots = createSnapshotBuilder({
    ...shared,
    journal,
    presenceState,
    devices,
    confirms,
    requests,
    capabilities,
  });
  // `authorize` is a hoisted declaration, so it can be passed on before its place in the code. The
  // chat doors receive it instead of being wrapped in `door`.
  const chatDoors = createChatDoors({ ...deps, authorize });

  const isOn = () => devices.getSwitches().remoteEnabled;
  const working = () =>
    devices.listDevices().filter(({ revokedAt, locked }) => revokedAt === null && !locked);

  /** Why no phone could answer a card now. */
  const outOfReach = () => (isOn() ? (working().length > 0 ? undefined : 'no-device') : 'remote-disabled');

  // Does nothing while at least one phone can still answer, so it may be called after any change
  // to switches or devices.
  function checkReach(): void {
    const reason = outOfReach();
    if (reason) deps.onOutOfReach?.(reason);
  }

  // Only a change makes an event. Without this check every beat would fill the journal with the
  // same status.
  function setPresence(status: 'online' | 'sleeping'): void {
    if (presenceState.status === status) return;
    presenceState.status = status;
    append(EVENT_TYPES.PRESENCE, { status });
  }

  // All work that depends on time: closes overdue cards, notices the desktop's silence, and
  // forgets capabilities and sessions of phones that are revoked or locked.
  function tick(): void {
    const at = now();
    confirms.sweep(at);
    if (at - presenceState.lastBeat > LIMITS.PRESENCE_SILENCE_MS) setPresence('sleeping');
    const live = new Set(working().map(({ deviceId }) => deviceId));
    for (const deviceId of capabilities.keys()) if (!live.has(deviceId)) capabilities.delete(deviceId);
    sessions.sweep(live);
  }

  // Returns the first refusal, or undefined when the call may be served. The order matters: size
  // is checked before the signature so that an oversized body costs no verification, and the
  // session comes last because `use` may extend it.
  function authorize(method: string, { deviceId, body, signature }: RemoteCall): Refusal | undefined {
    if (!isOn()) return refuse('remote-disabled');
    if (typeof deviceId !== 'string') return refuse('unknown-device');
    // The method and the device are part of what is signed, so a signature made for one door fails
    // at another. An absent body counts as `{}`.
    const signed = canonicalPayload({ body: body ?? {}, deviceId, method });
    if (Buffer.byteLength(signed) > LIMITS.CANONICAL_MAX_BYTES) return refuse('bad-body');
    const verdict = devices.verifySignature(deviceId, signed, signature);
    if (!verdict.ok) return verdict;
    if (MUTATION_METHODS.includes(method) && recordOf(body).bootId !== bootId) return refuse('stale-boot');
    // After the signature: a stranger must not learn whether the remote is unlocked.
    if (!OPEN_WITHOUT_UNLOCK.includes(method) && !sessions.use(deviceId, EXTENDING_METHODS.includes(method)))
      return refuse('session-locked');
    // Runs before the door serves the call, so the answer already reflects expired cards and a
    // sleeping desktop. A refused call moves nothing.
    tick();
    return undefined;
  }

  // `authorize` gives undefined for a good call, and only then does `??` go on to `serve`.
  const door =
    <Reply>(method: string, serve: (deviceId: string, body: Body) => Reply) =>
    (call: RemoteCall): Reply | Refusal =>
      authorize(method, call) ?? serve(textOf(call.deviceId), recordOf(call.body));

  // Asks without extending, because a phone polls this. Capabilities are stored only for an open
  // session.
  function snapshot(deviceId: string, body: Body): RemoteReply {
    if (!sessions.use(deviceId, false)) return snapshots.locked();
    if (body.capabilities !== undefined) capabilities.set(deviceId, normalizeCapabilities(body.capabilities));
    return snapshots.build(deviceId, watchOf(body));
  }

  function catchUp(deviceId: string, body: Body): RemoteReply {
    if (!Number.isInteger(body.cursor) || Number(body.cursor) < 0) return refuse('bad-cursor');
    const events = journal.after(Number(body.cursor));
    // An empty list is truthy: a phone that is up to date gets no events, not a resync. Only when
    // the journal can't serve the cursor does the whole board follow.
    if (events) return { ok: true, cursor: journal.cursor(), events };
    return { ok: true, resync: true, snapshot: snapshots.build(deviceId, watchOf(body)) };
  }

  function stop(deviceId: string, { agent, chatId, ...body }: Body): RemoteReply {
    const instanceId = instanceIdOf(body.instanceId);
    // Recorded before the listener runs, so the journal shows the request whatever comes of it.
    append(EVENT_TYPES.STOP_REQUESTED, { instanceId, by: deviceId });
    const reply = { ok: true };
    attempt('[ovrel-remote] onStop listener failed', () =>
      Object.assign(reply, deps.onStop?.({ deviceId, instanceId, agent, chatId })),
    );
    return reply;
  }

  function unlock(deviceId: string, { pin }: Body): RemoteReply {
    const reply = sessions.unlock(deviceId, pin);
    if (reply.reason !== 'locked') return reply;
    checkReach();
    deps.onDevicesChanged?.();
    return reply;
  }

  /** Unsigned, for the phone has no key yet: the code on the desktop's screen is its proof. */
  function pair({ body }: RemoteCall): RemoteReply {
    if (!isOn()) return refuse('remote-disabled');
    // A code goes away both when a phone pairs and when wrong guesses use it up. Comparing before
    // and after catches both, while a single wrong guess that leaves the code standing stays
    // quiet.
    const hadCode = devices.hasCode();
    const reply = devices.completePairing(body);
    if (hadCode && !devices.hasCode()) deps.onDevicesChanged?.();
    return reply;
  }

  // Each key must equal the method name given to its `door`, because that name is what the
  // signature is checked against.
  const phone = {
    'phone-snapshot': door('phone-snapshot', snapshot),
    'phone-events': door('phone-events', catchUp),
    'phone-chat': chatDoors.chatMessages,
    'submit-request': door('submit-request', requests.submit),
    'answer-confirm': door('answer-confirm', confirms.answer),
    'request-stop': door('request-stop', stop),
    unlock: door('unlock', unlock),
    lock: door('lock', sessions.lock),
    'set-chat-folder': chatDoors.setChatFolder,
    'new-chat': chatDoors.newChat,
    pair,
  };

  const desktop = {
    devices,
    outOfReach,

    setSwitches(patch: unknown): RemoteChange {
      const wasOn = isOn();
      const answer = devices.setSwitches(patch);
      // A refused patch, or one that changes nothing, ends here without an event.
      if (isOn() === wasOn) return answer;
      // Otherwise switching off and on again would bring the phones back without a PIN.
      if (wasOn) sessions.drop(null);
      append(EVENT_TYPES.SWITCHES, devices.getSwitches());
      checkReach();
      return answer;
    },

    revokeDevice(deviceId: unknown): RemoteChange {
      const answer = devices.revokeDevice(deviceId);
      // `changed` counts too: a revocation that reports a failure but did change something must
      // still close the session.
      if (answer.ok || answer.changed) sessions.drop(textOf(deviceId));
      checkReach();
      return answer;
    },

    /** The phone enters its PIN again: it never returns into the session that was open when the lock fell. */
    unlockDevice(deviceId: unknown): RemoteChange {
      const answer = devices.unlockDevice(deviceId);
      if (answer.ok) sessions.drop(textOf(deviceId));
      return answer;
    },

    beat(): void {
      // Must be read before `lastBeat` is overwritten, and `renew` must come before `tick`, or the
      // sweep would close cards whose time ran out while the desktop was away.
      const wasAway = now() - presenceState.lastBeat > LIMITS.PRESENCE_SILENCE_MS;
      presenceState.lastBeat = now();
      setPresence('online');
      if (wasAway) confirms.renew();
      tick();
    },

    createConfirm: confirms.create,
    closeConfirm: confirms.close,
    // The payload is empty: the phone learns that there is something to fetch, not what it is.
    answerReady: (): void => void append(EVENT_TYPES.ANSWER_READY, {}),
    chatsChanged: (): void => void append(EVENT_TYPES.CHATS_CHANGED, {}),
  };

  return { phone, desktop };
}

/**
 * Both parts or nothing: a valid chat without an agent gives no watch at all.
 */
function watchOf({ watch }: Body): Watch | undefined {
  const { agent, chatId } = recordOf(watch);
  return typeof agent === 'string' && isChatId(chatId) ? { agent, chatId } : undefined;
}
