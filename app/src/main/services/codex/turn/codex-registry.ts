import type { CodexBill } from '../../../../shared/turn-events.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import { eventTurnId, type Frame } from '../server/codex-frames.ts';
import type { CallTurn, CodexTurn } from './codex-turn.ts';

export const TOMBSTONE_CAP = 256;
export const EARLY_TURNS_CAP = 32;
export const EARLY_EVENTS_CAP = 512;

/** Whose a turn, a start or a compaction is. */
export interface Owner {
  readonly wc: PageHandle | undefined;
  readonly instanceId: string;
}

interface StartingAsk extends Owner {
  /** The thread that it keeps for itself. */
  readonly threadId?: string;
}

interface ServerTurn {
  readonly turnId: string;
  readonly hasBegun: boolean;
}

interface EarlyEvent {
  readonly method: string;
  readonly params: Frame;
}

/** Every turn the engine knows of, by the ids under which others ask for it. */
export interface CodexRegistry {
  /** Live turns by the app's turn id. */
  readonly codexTurns: Map<string, CodexTurn>;
  /** The server's turn id → the app's. */
  readonly turnToOur: Map<string, string>;
  /** The server's ids of closed turns: what it still says of them is not heard. */
  readonly closedTurnIds: Set<string>;
  /** Events that came before anyone knew whose they are. */
  readonly earlyByTurn: Map<string, EarlyEvent[]>;
  /** The person's tool servers that did not start, by thread, until a turn tells of them. */
  readonly failedServers: Map<string, string[]>;
  /** The person's tool servers that are still starting, by thread. */
  readonly startingServers: Map<string, Set<string>>;
  /** Turns with a second message on its way, also after their end. */
  readonly steerTurns: Map<string, CodexTurn>;
  /** Asks that have no turn yet. */
  readonly startingAsks: Map<string, StartingAsk>;
  /** The asks without a turn that were stopped. */
  readonly pendingStops: Set<string>;
  readonly cancelledAsks: Set<string>;
  /** The turn that the server has on each thread, sub-agents' threads included. */
  readonly childTurns: Map<string, ServerTurn>;
  /** The server's approval requests that wait for an answer: it may take one back, and its card then closes. */
  readonly openApprovals: Map<unknown, AbortController>;
  /** What each thread has spent, as the server reported it last. */
  readonly threadTotals: Map<string, CodexBill>;
  /** Threads that the server holds in memory, with the settings they were opened under. */
  readonly loadedThreads: Map<string, string>;
}

export const createRegistry = (): CodexRegistry => ({
  openApprovals: new Map(),
  codexTurns: new Map(),
  turnToOur: new Map(),
  closedTurnIds: new Set(),
  earlyByTurn: new Map(),
  failedServers: new Map(),
  startingServers: new Map(),
  steerTurns: new Map(),
  startingAsks: new Map(),
  pendingStops: new Set(),
  cancelledAsks: new Set(),
  childTurns: new Map(),
  threadTotals: new Map(),
  loadedThreads: new Map(),
});

/** A new server gives new ids: nothing that was kept under the old ones has an owner any more. */
export function forgetServerIds(registry: CodexRegistry): void {
  const stale = [
    registry.codexTurns,
    registry.turnToOur,
    registry.closedTurnIds,
    registry.earlyByTurn,
    registry.failedServers,
    registry.startingServers,
    registry.steerTurns,
    registry.childTurns,
    registry.loadedThreads,
  ];
  for (const each of stale) each.clear();
}

/** Adds as the newest; the oldest makes room. */
export function remember(ids: Set<string>, id: string): void {
  ids.delete(id);
  ids.add(id);
  dropOldest(ids, TOMBSTONE_CAP);
}

export const liveTurns = ({ codexTurns }: CodexRegistry): CodexTurn[] =>
  [...codexTurns.values()].filter(({ finished }) => !finished);

/** A live turn, and the thread that speaks for it: its own, or that of one of its sub-agents. */
export interface Caller {
  readonly turn: CodexTurn;
  readonly thread: CallTurn;
}

/** Whom a line of the server names. */
export function callerOf(registry: CodexRegistry, params: Frame): Caller | undefined {
  const threadId = params.threadId ?? params.conversationId;
  const turnId = eventTurnId(params);
  return liveTurns(registry)
    .flatMap((turn) => [turn, ...turn.subTurns.values()].map((thread) => ({ turn, thread })))
    .find(({ thread }) => thread.threadId === threadId && (!turnId || thread.turnId === turnId));
}
