import { setTimeout as wait } from 'node:timers/promises';
import { dropOldest } from '../../../core/drop-oldest.ts';
import type { CodexCore } from '../codex-core.ts';
import { liveTurns, TOMBSTONE_CAP } from '../turn/codex-registry.ts';
import type { CodexTurn } from '../turn/codex-turn.ts';
import { RPC_TIMEOUT_MS, RpcError } from './codex-server.ts';

const LOOK_MS = 50;

/** The server answers a start before it begins the turn: `hasBegun` tells the two apart. */
export function noteServerTurn(
  { childTurns }: CodexCore,
  threadId: string,
  turnId: string,
  hasBegun: boolean,
): void {
  if (!threadId || !turnId) return;
  const known = childTurns.get(threadId);
  childTurns.delete(threadId);
  childTurns.set(threadId, { turnId, hasBegun: hasBegun || (known?.turnId === turnId && known.hasBegun) });
  dropOldest(childTurns, TOMBSTONE_CAP);
}

/** Ends a turn on the server, which refuses that until it has begun the turn: then it is told again. */
export async function interrupt(core: CodexCore, { threadId, turnId }: CodexTurn): Promise<void> {
  for (;;) {
    const known = core.childTurns.get(threadId);
    const mayBegin = known?.turnId === turnId && !known.hasBegun;
    try {
      await core.wire.rpcSend('turn/interrupt', { threadId, turnId });
      return;
    } catch (error) {
      if (!mayBegin || !(error instanceof RpcError)) throw error;
    }
    await wait(LOOK_MS);
  }
}

/** A command that the agent has begun outlives the turn on the server, unless it is ended too. */
export const endCommands = ({ wire }: CodexCore, threadId: string): void =>
  void wire.rpcSend('thread/backgroundTerminals/clean', { threadId }).catch(() => undefined);

/**
 * Keeps a thread for one ask. The server takes a message for a busy thread into the turn that runs there, so it waits
 * for that turn's end. False when nobody wants the ask any more.
 */
export async function claimThread(core: CodexCore, askId: string, threadId: string): Promise<boolean> {
  // A turn that is closed here may never end on a server that hangs.
  let looks = RPC_TIMEOUT_MS / LOOK_MS;
  for (;;) {
    const ask = core.startingAsks.get(askId);
    if (!ask || core.pendingStops.has(askId)) return false;
    const inUse = isInUse(core, threadId);
    if (!inUse && (!core.childTurns.has(threadId) || looks === 0)) {
      core.startingAsks.set(askId, { ...ask, threadId });
      return true;
    }
    if (!inUse) looks -= 1;
    await wait(LOOK_MS);
  }
}

/** Something of the workspace runs on the thread, or is about to. */
export const isInUse = (core: CodexCore, threadId: string): boolean =>
  core.compactWaits.waits.has(threadId) ||
  [...liveTurns(core), ...core.startingAsks.values()].some((each) => each.threadId === threadId);
