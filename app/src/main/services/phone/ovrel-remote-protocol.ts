// The contract between the desktop and a phone: codes, keys and numbers, never words for display.
import { createHmac } from 'node:crypto';
import { sha256Hex } from '../../../control-core/records/digests.ts';
import { CHAT_AGENTS } from '../../../shared/agent-names.ts';
import { isRecord, listOf, recordOf, textOf } from '../../../shared/values.ts';
import { isSafeArg } from '../../core/safe/index.ts';

export const PROTOCOL_VERSION = 1;

export const EVENT_TYPES = Object.freeze({
  TASK_QUEUED: 'task-queued',
  CONFIRM_PENDING: 'confirm-pending',
  CONFIRM_RESOLVED: 'confirm-resolved',
  STOP_REQUESTED: 'stop-requested',
  PRESENCE: 'presence',
  SWITCHES: 'switches',
  CHATS_CHANGED: 'chats-changed',
  ANSWER_READY: 'answer-ready',
} as const);

const words = <const Word extends string>(...list: Word[]): readonly Word[] => Object.freeze(list);

/** Only the system's own dialog at the computer confirms these. */
export const MACHINE_ONLY_KINDS = words('cage-release', 'autonomy-enable');
const CARD_WARNINGS = words('text-cut', 'dst-overwrite');
export const REQUEST_KINDS = words('send-to-agent', 'attach-chunk', 'dictate');
export const BLOB_KINDS = words('attach-chunk', 'dictate');
export const AGENT_IDS = CHAT_AGENTS;
/** Being shown and taking work are different rights. */
export const WRITABLE_AGENT_IDS = words('claude', 'codex');

const REF_HANDLE = /^[A-Za-z0-9][A-Za-z0-9._-]{0,127}$/;
const ATTACHMENT_NAME_MAX = 255;

export const LIMITS = Object.freeze({
  PAIRING_CODE_TTL_MS: 600_000,
  PAIRING_MAX_FAILS: 5,
  PIN_MIN_LEN: 4,
  PIN_MAX_LEN: 6,
  PIN_MAX_FAILS: 8,
  PIN_DELAY_BASE_MS: 1000,
  PIN_DELAY_MAX_MS: 60_000,
  CONFIRM_TTL_MS: 120_000,
  RESOLVED_KEEP_MS: 240_000,
  SESSION_IDLE_MS: 900_000,
  PRESENCE_SILENCE_MS: 15_000,
  PRESENCE_BEAT_MS: 5000,
  MAX_JOURNAL_EVENTS: 1000,
  MAX_REQUESTS: 200,
  MAX_ATTACHMENTS: 10,
  ATTACHMENT_MAX_BYTES: 20 * 1024 * 1024,
  TEXT_FIELD_MAX_CHARS: 4096,
  REQUEST_KEY_MAX_CHARS: 128,
  INSTANCE_ID_MAX_CHARS: 128,
  CANONICAL_MAX_BYTES: 256 * 1024,
  BLOB_CHUNK_MAX_CHARS: 160_000,
  BLOB_MAX_CHUNKS: 512,
  MAX_CHATS: 60,
  FOLDER_PATH_MAX_CHARS: 400,
  CHAT_TITLE_MAX_CHARS: 200,
  MAX_CHAT_MESSAGES: 40,
  CHAT_MESSAGE_MAX_CHARS: 2000,
  CHAT_REPLY_MAX_BYTES: 120 * 1024,
  // These two keep a reply well under the line limit of the bot's socket.
  REQUESTS_LIST_MAX_BYTES: 256 * 1024,
  CATCH_UP_MAX_BYTES: 512 * 1024,
});

export type EventType = (typeof EVENT_TYPES)[keyof typeof EVENT_TYPES];
export type CardWarning = (typeof CARD_WARNINGS)[number];
export type WritableAgent = (typeof WRITABLE_AGENT_IDS)[number];
export type Body = Readonly<Record<string, unknown>>;
export type Refusal = { readonly ok: false; readonly reason: string };
export type RemoteReply = {
  readonly ok: boolean;
  readonly reason?: string;
  readonly [field: string]: unknown;
};
export type Append = (type: EventType, payload: object) => unknown;

/** A call as it came over the socket: nothing in it is judged yet. */
export interface RemoteCall {
  readonly deviceId?: unknown;
  readonly method?: unknown;
  readonly body?: unknown;
  readonly signature?: unknown;
}

export interface RemoteEvent {
  readonly seq: number;
  readonly eventId: string;
  readonly ts: number;
  readonly type: EventType;
  readonly payload: object;
}

/** The chat that the phone has open. */
export interface Watch {
  readonly agent: string;
  readonly chatId: string;
}

export const refuse = (reason: string): Refusal => ({ ok: false, reason });
export const isOneOf = <Word>(list: readonly Word[], value: unknown): value is Word =>
  list.includes(value as Word);
/** The queue's own form, so that it never refuses an accepted task for its address. */
export const isChatId = isSafeArg;
export const jsonBytes = (value: unknown): number => Buffer.byteLength(JSON.stringify(value));

/** Compact JSON with sorted members. Without recursion, so that no depth of brackets can throw. */
export function canonicalPayload(value: unknown): string {
  const written: string[] = [];
  // A text is written as it stands; a list of one holds a value that is still to be written.
  const rest: (string | [unknown])[] = [[value]];
  for (let next = rest.pop(); next !== undefined; next = rest.pop()) {
    if (typeof next === 'string') written.push(next);
    else for (const piece of piecesOf(next[0]).reverse()) rest.push(piece);
  }
  return written.join('');
}

function piecesOf(value: unknown): (string | [unknown])[] {
  if (Array.isArray(value))
    return ['[', ...value.flatMap((item, at) => [at ? ',' : '', [item] as [unknown]]), ']'];
  if (!isRecord(value)) return [JSON.stringify(value) ?? 'null'];
  const sorted = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([a], [b]) => (a < b ? -1 : 1));
  // A record lists the names that are whole numbers first, in their numeric order, as the contract asks.
  const members = Object.entries(Object.fromEntries(sorted));
  return [
    '{',
    ...members.flatMap(([name, member], at) => [
      `${at ? ',' : ''}${JSON.stringify(name)}:`,
      [member] as [unknown],
    ]),
    '}',
  ];
}

export const hmacSign = (keyHex: string, payloadStr: string): string =>
  createHmac('sha256', Buffer.from(keyHex, 'hex')).update(payloadStr).digest('hex');

export const normalizeCardWarnings = (raw: unknown): CardWarning[] =>
  CARD_WARNINGS.filter((code) => listOf(raw).includes(code));

/** Binds an answer to one card of one run, as it was shown. */
export const cardFingerprint = (cardId: string, text: string, warnings: unknown): string =>
  sha256Hex(canonicalPayload({ cardId, text, warnings: normalizeCardWarnings(warnings) }));

type Verdict = { readonly ok: true } | { readonly ok: false; readonly error: string };
const verdict = (error?: string): Verdict => (error ? { ok: false, error } : { ok: true });

export function validateEvent(event: unknown): Verdict {
  if (!isRecord(event)) return verdict('event-not-object');
  if (!Number.isInteger(event.seq) || Number(event.seq) < 1) return verdict('bad-seq');
  if (!textOf(event.eventId)) return verdict('bad-event-id');
  if (!Number.isFinite(event.ts)) return verdict('bad-ts');
  if (!isOneOf(Object.values(EVENT_TYPES), event.type)) return verdict('unknown-type');
  return verdict(isRecord(event.payload) ? undefined : 'bad-payload');
}

export function validateAttachment(att: unknown): Verdict {
  if (!isRecord(att)) return verdict('attachment-not-object');
  const { name, kind, size, text, ref } = att;
  if (!textOf(name) || textOf(name).length > ATTACHMENT_NAME_MAX) return verdict('bad-name');
  if (kind !== 'text' && kind !== 'ref') return verdict('bad-kind');
  if (!Number.isFinite(size) || Number(size) < 0) return verdict('bad-size');
  if (Number(size) > LIMITS.ATTACHMENT_MAX_BYTES) return verdict('too-big');
  if (kind === 'ref')
    return verdict(REF_HANDLE.test(textOf(ref)) && !textOf(ref).includes('..') ? undefined : 'bad-ref');
  if (typeof text !== 'string') return verdict('bad-text');
  return verdict(Buffer.byteLength(text) === size ? undefined : 'bad-size');
}

export function normalizeCapabilities(raw: unknown) {
  const { attachments, biometrics, voice, screen } = recordOf(raw);
  return {
    version: 1,
    attachments: !!attachments,
    biometrics: !!biometrics,
    voice: !!voice,
    screen: !!screen,
  };
}

export type Capabilities = ReturnType<typeof normalizeCapabilities>;

export const instanceIdOf = (raw: unknown): string => textOf(raw).slice(0, LIMITS.INSTANCE_ID_MAX_CHARS);

export const withoutTrailingSlashes = (path: string): string => path.replace(/[/\\]+$/, '');

/** Stands for a folder on the phone: no path leaves the desktop. */
export function folderKey(raw: unknown): string {
  const path = withoutTrailingSlashes(textOf(raw));
  return path && sha256Hex(path).slice(0, 12);
}
