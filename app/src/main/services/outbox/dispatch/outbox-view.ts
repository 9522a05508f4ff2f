/*
 * Numbers outbox events and hands them to the one current page and to an observer, shapes records
 * for display, and tracks which column shows which chat. The page, the counter and the watcher map
 * are shared module state, and `init` supplies the run id, the attachment view and the observers.
 * Each change of the watchers is reported as a full list of rows, not as a difference.
 */
import type { StoredAttachment } from '../../../../shared/chat-records.ts';
import type {
  ModeNow,
  NumberedOutboxEvent,
  OutboxEvent,
  QueuedMessage,
} from '../../../../shared/outbox-events.ts';
import { attempt } from '../../../core/attempt.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import type { OutboxRecord } from '../outbox-types.ts';
import { isLeftBehind } from '../records/left-behind.ts';
import { cutTurnOf } from '../records/outbox-apply.ts';

/** Which chat a window column shows, and what it runs under. */
export interface Watcher {
  readonly agent: string;
  readonly chatId: string;
  readonly modeNow: ModeNow;
}

export type WatcherRow = Watcher & { readonly instanceId: string };

interface ViewConfig {
  runId: string;
  attView(r: OutboxRecord): StoredAttachment[];
  onEvent?(event: OutboxEvent): void;
  onWatchersChanged?(rows: WatcherRow[]): void;
}

const watchers = new Map<string, Watcher>();
let cfg: ViewConfig | null = null;
let page: PageHandle | null = null;
let revision = 0;

export function init(config: ViewConfig): void {
  cfg = config;
}

/**
 * The configuration stays in place, and the watcher observer is not told, unlike in `orphanAll`.
 */
export function reset(): void {
  watchers.clear();
  page = null;
  revision = 0;
}

/**
 * The new page replaces the former one and the count goes on, so the first number it receives can
 * be well above 1.
 */
export function subscribe(window: PageHandle): void {
  page = window;
}

export const wc = (): PageHandle | null => page;
export const windowAlive = (): boolean => page !== null && !page.isDestroyed();
export const rev = (): number => revision;

/**
 * Counts every event, also one that no window receives: a gap tells the window what it missed.
 * Showing an event never undoes what was written.
 */
export function sendEvt(event: OutboxEvent): void {
  revision++;
  const numbered: NumberedOutboxEvent = { rev: revision, ...event };
  attempt('[outbox] событие окну не ушло (окно перезагружается)', () => {
    if (page && !page.isDestroyed()) page.send('outbox:event', numbered);
  });
  // A separate attempt, so that a page that throws while reloading doesn't cost the observer its
  // event. The observer gets the event without its number.
  attempt('[outbox] outbox observer failed', () => cfg?.onEvent?.(event));
}

export function recView(r: OutboxRecord): QueuedMessage {
  const { qid, crid, agent, chatId, seq, state, text, quotes, extraProfiles } = r;
  const cutTurn = cutTurnOf(r);
  // An empty hold, reason or column becomes null, while the last three fields are left out unless
  // they apply. A failure text still on the record is shown only in the state 'failed'.
  return {
    qid,
    crid,
    agent,
    chatId,
    seq,
    state,
    hold: r.hold || null,
    reason: r.reason || null,
    text,
    quotes,
    atts: cfg?.attView(r) ?? [],
    extraProfiles,
    instanceId: r.view?.instanceId || null,
    restart: r.runId !== cfg?.runId,
    ...(isLeftBehind(r) && { leftBehind: true }),
    ...(cutTurn && { cutTurn }),
    ...(state === 'failed' && r.failure && { failure: r.failure }),
  };
}

/**
 * Overwriting a key keeps its place in the map, so a column that switches chats keeps its rank in
 * the search of `watcherOf`.
 */
export function watch(instanceId: string, data: Watcher): void {
  watchers.set(String(instanceId), data);
  tellWatchers();
}

export function detach(instanceId: string): void {
  watchers.delete(String(instanceId));
  tellWatchers();
}

/** A reloaded page shows nothing until it attaches again. */
export function orphanAll(): void {
  watchers.clear();
  tellWatchers();
}

/** The column that shows the chat; the preferred one wins when two do. */
export function watcherOf(agent: string, chatId: string, prefer?: string | null): WatcherRow | null {
  const fits = (w: Watcher | undefined): w is Watcher => w?.agent === agent && w.chatId === chatId;
  if (prefer) {
    const own = watchers.get(String(prefer));
    if (fits(own)) return { instanceId: String(prefer), ...own };
  }
  // Insertion order decides: with w1 and w2 both on the chat and an unknown w9 preferred, w1 is
  // returned.
  for (const [instanceId, watcher] of watchers) if (fits(watcher)) return { instanceId, ...watcher };
  return null;
}

/**
 * The rows and their `modeNow` are fresh copies, so an observer that sets a field on them doesn't
 * alter the map.
 */
function tellWatchers(): void {
  attempt('[outbox] outbox route observer failed', () =>
    cfg?.onWatchersChanged?.(
      [...watchers].map(([instanceId, { agent, chatId, modeNow }]) => ({
        instanceId,
        agent,
        chatId,
        modeNow: { ...modeNow },
      })),
    ),
  );
}
