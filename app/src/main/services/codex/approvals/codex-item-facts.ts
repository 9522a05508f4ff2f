/*
 * Keeps, for each turn, the actions that the server announced and compares later approval requests
 * with them. Announcements enter through notePendingItem as JSON under their item id; the two bind
 * functions and pendingCalls read them back. An item has to be noted before its approval arrives,
 * and once it has ended or the turn is forgotten, a request naming it no longer binds.
 */
import { isDeepStrictEqual } from 'node:util';
import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { eventTurnId, type Frame } from '../server/codex-frames.ts';
import type { CallTurn } from '../turn/codex-turn.ts';

/**
 * Counts ids per turn, including those spoiled by a second, different announcement. Beyond it a
 * new id is not stored, so an approval naming it is refused.
 */
const MAX_PENDING_ITEMS = 64;
const MAX_PENDING_BYTES = 8 * 1024 * 1024;

interface PendingStore {
  /** The announced action as JSON; nothing for an id that was announced with two different ones. */
  readonly items: Map<string, string | undefined>;
  /**
   * The sum of sizeOf over all items; every change to the map has to adjust it too.
   */
  bytes: number;
}

/**
 * Keyed by the identity of the turn, so a copy of a turn finds nothing, and an entry doesn't keep
 * its turn alive.
 */
const pending = new WeakMap<object, PendingStore>();

/**
 * Counts UTF-8 bytes, not characters. Unknown and spoiled ids weigh 0, so removing them leaves the
 * sum right.
 */
const sizeOf = (payload: string | undefined) => (payload === undefined ? 0 : Buffer.byteLength(payload));

/**
 * The check for a turn id keeps two missing ids from passing as equal.
 */
const isSameTurn = ({ threadId, turnId, finished }: CallTurn, params: Frame): boolean =>
  !finished && Boolean(turnId) && params.threadId === threadId && params.turnId === turnId;

/** Remembers what the server announced, until it ends: an approval is judged by this, never by its own copy. */
export function notePendingItem(turn: CallTurn, params: Frame): void {
  const item = recordOf(params.item);
  const id = textOf(item.id);
  const isKept = ['fileChange', 'commandExecution', 'mcpToolCall'].includes(textOf(item.type));
  if (!id || !isKept || !isSameTurn(turn, params)) return;
  const store = pending.get(turn) ?? { items: new Map(), bytes: 0 };
  pending.set(turn, store);
  const { items } = store;
  // Any other status, even a missing one, ends the item and frees its place.
  if (item.status !== 'inProgress') {
    store.bytes -= sizeOf(items.get(id));
    items.delete(id);
    return;
  }
  // A late or repeated start must not revive a call that is already done.
  if (turn.toolDone.has(id)) return;
  const payload = itemPayload(item);
  if (items.has(id)) {
    const known = items.get(id);
    if (known === undefined || known === payload) return;
    // Equal text was settled above; this also accepts the same action with its keys in another
    // order.
    if (payload !== undefined && isDeepStrictEqual(JSON.parse(known), JSON.parse(payload))) return;
    store.bytes -= sizeOf(known);
    // The key stays with no value, so repeating the first announcement can't make the id valid
    // again. Only the item's end clears it.
    items.set(id, undefined);
    return;
  }
  const size = sizeOf(payload);
  if (payload === undefined || items.size >= MAX_PENDING_ITEMS || store.bytes + size > MAX_PENDING_BYTES)
    return;
  items.set(id, payload);
  store.bytes += size;
}

export const forgetPendingItems = (turn: object): void => void pending.delete(turn);

/**
 * Leaves out id and status, so only a change to the action itself counts as a conflict.
 */
function itemPayload(item: Frame): string | undefined {
  const { type, changes, command, cwd, server, tool } = item;
  if (type === 'fileChange') return areValidChanges(changes) ? JSON.stringify({ type, changes }) : undefined;
  if (type === 'commandExecution')
    return textOf(command).trim() && textOf(cwd) ? JSON.stringify({ type, command, cwd }) : undefined;
  // A missing value becomes null, as JSON would otherwise drop the key.
  const args = item.arguments ?? null;
  const isCall = typeof server === 'string' && typeof tool === 'string';
  return isCall ? JSON.stringify({ type, server, tool, arguments: args }) : undefined;
}

/**
 * One malformed change voids the whole patch, and so does an empty list. A diff may be empty text,
 * but a path may not be blank.
 */
function areValidChanges(changes: unknown): boolean {
  const all = listOf(changes).map(recordOf);
  return (
    all.length > 0 &&
    all.every(({ path, diff, kind }) => {
      const word = isRecord(kind) ? kind.type : kind;
      const isKnown = word === 'add' || word === 'update' || word === 'delete';
      return isKnown && Boolean(textOf(path).trim()) && typeof diff === 'string';
    })
  );
}

/**
 * Parses afresh on each call, so callers can't alter the memory. An id announced as another type
 * yields nothing.
 */
function pendingPayload(turn: CallTurn | undefined, params: Frame, type: string): Frame | undefined {
  if (!turn || !isSameTurn(turn, params)) return undefined;
  const known = pending.get(turn)?.items.get(textOf(params.itemId));
  const payload = known === undefined ? undefined : (JSON.parse(known) as Frame);
  return payload?.type === type ? payload : undefined;
}

/** What a command approval really allows; null when it names nothing that was announced. */
export function bindCommandApproval(turn: CallTurn | undefined, params: Frame): Frame | null {
  // These are operations of their own: the announced command proves nothing about them.
  const isElsewhere = (params.environmentId ?? 'local') !== 'local';
  const isOwn = (params.approvalId ?? params.networkApprovalContext ?? null) !== null || isElsewhere;
  if (!Object.hasOwn(params, 'itemId') || isOwn) return params;
  const known = pendingPayload(turn, params, 'commandExecution');
  if (!known) return null;
  const { command, cwd } = known;
  const item = recordOf(params.item);
  // What the request leaves out counts as agreement: with `ls` in `/p` announced, a request giving
  // only the command `ls` binds, while one adding the folder `/` gets null.
  const claimed = [params.command ?? item.command ?? command, params.cwd ?? item.cwd ?? cwd];
  return isDeepStrictEqual(claimed, [command, cwd]) ? { ...params, command, cwd } : null;
}

/** What a file approval really allows; null when it names nothing that was announced. */
export function bindFileChangeApproval(turn: CallTurn | undefined, params: Frame): Frame | null {
  if (!Object.hasOwn(params, 'itemId')) return params;
  const known = pendingPayload(turn, params, 'fileChange');
  if (!known) return null;
  // Null or missing claims nothing, and the announced changes are filled in.
  const claimed = params.fileChanges ?? params.changes ?? recordOf(params.item).changes;
  const differs = claimed !== undefined && claimed !== null && !isDeepStrictEqual(claimed, known.changes);
  return differs ? null : { ...params, fileChanges: known.changes };
}

export interface PendingCall {
  readonly id: string;
  readonly server: string;
  readonly tool: string;
  readonly arguments: unknown;
}

/** The turn's announced calls of outside tools. */
export function pendingCalls(turn: CallTurn | undefined, params: Frame): PendingCall[] {
  // Unlike isSameTurn, this accepts a request without a turn id, as long as the thread matches.
  const turnId = eventTurnId(params);
  if (!turn || turn.finished || params.threadId !== turn.threadId) return [];
  if (turnId && turnId !== turn.turnId) return [];
  return [...(pending.get(turn)?.items ?? [])].flatMap(([id, known]) => {
    // Spoiled ids are skipped. The id is added back from the map's key, because the stored JSON
    // lacks it.
    const payload = known === undefined ? undefined : (JSON.parse(known) as PendingCall & Frame);
    return payload?.type === 'mcpToolCall' ? [{ ...payload, id }] : [];
  });
}
