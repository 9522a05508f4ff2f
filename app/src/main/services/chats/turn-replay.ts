import type { OutboxEvent, TurnStarted } from '../../../shared/outbox-events.ts';
import { SAFE_ARG } from '../../core/safe/index.ts';
import type { PageHandle } from '../../core/shell-types.ts';

const CHANNELS = ['claude:stream', 'codex:stream'];
const MAX_CHARS = 8 * 1024 * 1024;
/** More never run at the same time. */
const MAX_TURNS = 20;

export type Reattached = { readonly ok: true } | { readonly ok: false; readonly reason?: 'shown' | 'none' };

interface ReplayTurn {
  readonly start: TurnStarted;
  events: (readonly [channel: string, event: object])[];
  chars: number;
  /** The column that shows the turn in the current load of the page. */
  shownIn: string | undefined;
  ended: boolean;
  /** The log outgrew its cap and is gone for good. */
  lossy: boolean;
}

const turns = new Map<string, ReplayTurn>();
const tapped = new WeakSet<PageHandle>();
let replaying = false;

export function begin(event: TurnStarted): void {
  const { appTurnId, instanceId } = event;
  if (typeof appTurnId !== 'string' || !appTurnId) return;
  const [oldest] = turns.keys();
  if (turns.size >= MAX_TURNS && oldest !== undefined) turns.delete(oldest);
  turns.set(appTurnId, {
    start: { ...event, startedAt: Date.now() },
    events: [],
    chars: 0,
    shownIn: instanceId || undefined,
    ended: false,
    lossy: false,
  });
}

/** Logs one event on its way to a window. */
export function tee(channel: string, event: unknown): void {
  if (replaying || !CHANNELS.includes(channel) || typeof event !== 'object' || event === null) return;
  const { id, type } = event as { id?: unknown; type?: unknown };
  const turn = turns.get(id as string);
  if (!turn) return;
  // A silent retry of the engine makes an ended turn live again.
  turn.ended = type === 'done' || type === 'error';
  if (turn.lossy) return;
  turn.chars += sizeOf(event);
  if (turn.chars > MAX_CHARS) {
    turn.lossy = true;
    turn.events = [];
  } else turn.events.push([channel, event]);
}

/** An estimate: one pass over the fields, and JSON only for the values that need it. */
function sizeOf(event: object): number {
  let size = 64;
  for (const value of Object.values(event)) {
    if (typeof value === 'string') size += value.length;
    else if (typeof value === 'object' && value !== null) size += jsonLength(value);
  }
  return size;
}

function jsonLength(value: object): number {
  try {
    return JSON.stringify(value).length;
  } catch {
    return 1024;
  }
}

/** From now on every message to this page passes `tee` first. */
export function watch(page: PageHandle | null | undefined): void {
  if (!page || typeof page.send !== 'function' || tapped.has(page)) return;
  tapped.add(page);
  const send = page.send.bind(page);
  page.send = (channel, data) => {
    try {
      tee(channel, data);
    } catch {
      // The log is a comfort; the delivery is not.
    }
    send(channel, data);
  };
}

export function end(appTurnId: string): void {
  turns.delete(appTurnId);
}

/** The page was loaded anew: no column shows anything yet. */
export function orphanAll(): void {
  for (const turn of turns.values()) turn.shownIn = undefined;
}

/**
 * Shows the chat's running turn in the asking column: its start again, then all that was streamed since.
 * All of it goes out at once, so the next live event follows the last repeated one.
 */
export function reattach(
  agent: string,
  chatId: string,
  instanceId: string,
  sendEvt: ((event: OutboxEvent) => void) | undefined,
  page: PageHandle | null | undefined,
): Reattached {
  if (typeof chatId !== 'string' || !SAFE_ARG.test(instanceId) || !sendEvt || !page || page.isDestroyed())
    return { ok: false };
  const turn = [...turns.values()].find(
    ({ start, ended, lossy }) => start.agent === agent && start.chatId === chatId && !ended && !lossy,
  );
  if (!turn) return { ok: false, reason: 'none' };
  if (turn.shownIn) return { ok: false, reason: 'shown' };
  const { start, events } = turn;
  replaying = true;
  try {
    turn.shownIn = instanceId;
    sendEvt({ ...start, instanceId, engineIid: start.instanceId, resumed: true });
    for (const [channel, event] of events) page.send(channel, event);
    return { ok: true };
  } catch {
    turn.shownIn = undefined;
    return { ok: false };
  } finally {
    replaying = false;
  }
}

export const reset = (): void => turns.clear();
