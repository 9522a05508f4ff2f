import type { EndedTurn } from '../../../shared/channels/outbox.ts';
import type { OutboxEvent, TurnStarted } from '../../../shared/outbox-events.ts';
import { answerCid } from '../../../shared/turn-cid.ts';
import { textOf } from '../../../shared/values.ts';
import { SAFE_ARG } from '../../core/safe/index.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import * as turnDraft from './turn-draft.ts';

const CHANNELS = ['claude:stream', 'codex:stream'];
const MAX_CHARS = 8 * 1024 * 1024;
/** More never run at the same time. */
const MAX_TURNS = 20;

export type Reattached = { readonly ok: true } | { readonly ok: false; readonly reason?: 'shown' | 'none' };

interface ReplayTurn {
  readonly start: TurnStarted;
  /** This and `endedAt` by the running clock, which nobody sets. */
  readonly begunAt: number;
  events: (readonly [channel: string, event: object])[];
  chars: number;
  /** The column that shows the turn in the current load of the page. */
  shownIn: string | undefined;
  /** A reload took it off the screen, and no column has it since. */
  isLost: boolean;
  /** When its last word came. */
  endedAt: number | undefined;
  /** The engine has closed it: it will not go on. */
  isClosed: boolean;
  /** The log outgrew its cap and is gone for good. */
  lossy: boolean;
}

const turns = new Map<string, ReplayTurn>();
const tapped = new WeakSet<PageHandle>();
let replaying = false;

export function begin(event: TurnStarted): void {
  const { appTurnId, instanceId } = event;
  if (typeof appTurnId !== 'string' || !appTurnId) return;
  const oldest = [...turns.values()].find(({ isClosed }) => isClosed) ?? [...turns.values()][0];
  if (turns.size >= MAX_TURNS && oldest) turns.delete(oldest.start.appTurnId);
  turns.set(appTurnId, {
    start: event,
    begunAt: performance.now(),
    events: [],
    chars: 0,
    shownIn: instanceId || undefined,
    isLost: false,
    endedAt: undefined,
    isClosed: false,
    lossy: false,
  });
}

/** What the page's own clock says now of a moment in the past. */
const timeOf = (moment: number): number => Math.round(Date.now() - (performance.now() - moment));

/** Logs one event on its way to a window. */
export function tee(channel: string, event: unknown): void {
  if (replaying || !CHANNELS.includes(channel) || typeof event !== 'object' || event === null) return;
  const told = event as Readonly<Record<string, unknown>>;
  const { id, type } = told;
  const turn = turns.get(id as string);
  // A helper of the agent may outlive its turn.
  if (!turn || turn.isClosed) return;
  // A silent retry of the engine makes an ended turn live again.
  turn.endedAt = type === 'done' || type === 'error' ? performance.now() : undefined;
  if ((type === 'tool' || type === 'tool_done') && !told.agentId) turnDraft.noteStep(turn.start, told);
  if (type === 'note' && told.aside) turnDraft.noteAside(turn.start, textOf(told.text));
  if (type === 'note' && (told.answer === 'words' || told.answer === 'choice'))
    turnDraft.noteAnswer(turn.start, textOf(told.text), told.answer);
  if (type === 'phase' && told.phase === 'answered') turnDraft.noteAnswer(turn.start, '', 'given');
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

/** The engine has closed the turn. Its answer is whole only when a page has drawn the log and saved what it drew. */
export function end(appTurnId: string): void {
  const turn = turns.get(appTurnId);
  if (!turn) return;
  turn.isClosed = true;
  const hasWords = turn.events.some(([, event]) => 'type' in event && event.type === 'delta');
  if (!hasWords) turns.delete(appTurnId);
}

/** A page has saved the steps, the plan and the time of this answer. */
export function saved(cid: string): void {
  for (const id of turns.keys()) if (answerCid(id) === cid) turns.delete(id);
}

/** The turn has lost its page, so nobody draws what belongs to its answer. */
export const isLost = (appTurnId: string): boolean => turns.get(appTurnId)?.isLost === true;

/** The chat's closed turns that no page of this load has drawn, for the column that asks. */
export function takeEnded(agent: string, chatId: string, instanceId: string): EndedTurn[] {
  const found = [...turns.values()].filter(
    ({ start, isClosed, shownIn, lossy }) =>
      start.agent === agent && start.chatId === chatId && isClosed && !shownIn && !lossy,
  );
  return found.map((turn) => {
    turn.shownIn = instanceId;
    const { start, begunAt, endedAt = performance.now(), events } = turn;
    return {
      start: { ...start, instanceId, startedAt: timeOf(begunAt) },
      endedAt: timeOf(endedAt),
      events: events.map(([, event]) => event),
    };
  });
}

/** Puts a word of the workspace, or the person's answer to a question, into the turn that the engine runs for this column. */
export function note(
  instanceId: string,
  text: string,
  kind: { readonly toPerson: true } | { readonly answer: 'words' | 'choice' } = { toPerson: true },
): void {
  const turn = [...turns.values()].findLast(
    ({ start, isClosed }) => start.instanceId === instanceId && !isClosed,
  );
  if (turn) tee(`${turn.start.agent}:stream`, { id: turn.start.appTurnId, type: 'note', text, ...kind });
}

/** The page was loaded anew: no column shows anything yet. */
export function orphanAll(): void {
  for (const turn of turns.values()) {
    turn.isLost ||= turn.shownIn !== undefined;
    turn.shownIn = undefined;
  }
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
    ({ start, endedAt, isClosed, lossy }) =>
      start.agent === agent && start.chatId === chatId && !endedAt && !isClosed && !lossy,
  );
  if (!turn) return { ok: false, reason: 'none' };
  if (turn.shownIn) return { ok: false, reason: 'shown' };
  const { start, begunAt, events } = turn;
  replaying = true;
  try {
    Object.assign(turn, { shownIn: instanceId, isLost: false });
    sendEvt({
      ...start,
      instanceId,
      startedAt: timeOf(begunAt),
      engineIid: start.instanceId,
      resumed: true,
    });
    for (const [channel, event] of events) page.send(channel, event);
    return { ok: true };
  } catch {
    Object.assign(turn, { shownIn: undefined, isLost: true });
    return { ok: false };
  } finally {
    replaying = false;
  }
}

export const reset = (): void => turns.clear();
