/*
 * Has the server compact a thread and answers once its events show how that ended.
 * compactCodexThread puts a wait into the core's map under the thread's id and sends the request;
 * trackCompaction then finds the wait by that id and feeds it sizes, the fact of the compaction
 * and the end of the turn. Timers, failures, closed columns and a lost server all end it through
 * the wait's resolve, which removes it and answers once. A thread closed before its turn has a
 * name is kept in kills, so that the turn can still be interrupted later.
 */
import type { CompactAnswer } from '../../../../shared/channels/codex.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { recordOf, textOf } from '../../../../shared/values.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { t } from '../../../core/i18n.ts';
import { isSafeArg, redactSecrets } from '../../../core/safe/index.ts';
import { currentAccountFp, threadOwnerAcct } from '../../engines/codex-thread-accts.ts';
import type { CodexCore } from '../codex-core.ts';
import { eventTurnId, type Frame } from '../server/codex-frames.ts';
import { isInUse } from '../server/codex-server-turns.ts';
import { ctxFromTokenUsage, windowOf } from '../stream/codex-usage.ts';
import type { CompactWait } from './codex-compact-waits.ts';
import { friendlyCodexError } from './codex-errors.ts';
import { TURN_IDLE_MS } from './codex-idle.ts';
import { type Owner, TOMBSTONE_CAP } from './codex-registry.ts';
import { loadThread } from './codex-thread.ts';

/**
 * After the fact, 1.5 s without an event ends the wait for a size, and 4 s end it whatever still
 * comes.
 */
const COMPACT_CTX_WAIT_MS = 1_500;
const COMPACT_CTX_MAX_MS = 4_000;
const UNKNOWN_METHOD = /method not found|unknown method|-32601/i;

const refused = (key: string): CompactAnswer => ({ ok: false, error: t(key) });
const told = (error: unknown): CompactAnswer => ({
  ok: false,
  error: redactSecrets(friendlyCodexError(error)),
});

/** Compacts what the server remembers of a thread; the saved chat stays as it is. */
export async function compactCodexThread(
  core: CodexCore,
  threadId: unknown,
  priorCtx: unknown,
  owner: Owner,
): Promise<CompactAnswer> {
  // Anything but a positive number counts as unknown, and with 0 no new size is ever told.
  const prior = typeof priorCtx === 'number' && priorCtx > 0 ? priorCtx : 0;
  if (!isSafeArg(threadId)) return refused('main.codex.compactNoThread');
  const account = currentAccountFp();
  if (!account || threadOwnerAcct(threadId) !== account) return refused('main.codex.compactOtherAcct');
  // Nothing is awaited between this check and the wait's entry into the map, so two calls can't
  // both pass for one thread.
  const obstacle = obstacleOf(core, threadId);
  if (obstacle) return refused(obstacle);
  // The answer and the events of the compaction may come in one read, so the wait stands before the request.
  const outcome = new Promise<CompactAnswer>((resolve) => {
    core.compactWaits.waits.set(threadId, createWait(core, threadId, prior, owner, resolve));
  });
  core.syncPower();
  const wait = core.compactWaits.waits.get(threadId);
  // Armed before the server is up, so a start that hangs runs into the time limit too.
  wait?.arm();
  try {
    await core.wire.ensureAppServer();
    // Compared by identity: another compaction of the same thread may have taken the place by now.
    if (core.compactWaits.waits.get(threadId) !== wait) {
      // It was closed before anything began: the mark would interrupt a later turn that compacts by itself.
      core.compactWaits.kills.delete(threadId);
      return outcome;
    }
    // A column closed from here on keeps its mark, so a turn that the request still starts is
    // interrupted once it is named.
    await loadThread(core, threadId);
    await core.wire.rpcSend('thread/compact/start', { threadId });
  } catch (error) {
    const isOld = UNKNOWN_METHOD.test(messageOf(error));
    // Does nothing when the wait has already ended, for example because the server's death settled
    // it first.
    wait?.resolve(isOld ? refused('main.codex.compactOldCli') : told(messageOf(error)));
  }
  return outcome;
}

function obstacleOf(core: CodexCore, threadId: string): string | undefined {
  if (core.compactWaits.waits.has(threadId)) return 'main.codex.compactInProgress';
  return isInUse(core, threadId) ? 'main.codex.compactAnswering' : undefined;
}

function createWait(
  core: CodexCore,
  threadId: string,
  prior: number,
  { wc, instanceId }: Owner,
  answer: (outcome: CompactAnswer) => void,
): CompactWait {
  const { waits } = core.compactWaits;
  let timer: NodeJS.Timeout | undefined;
  const wait: CompactWait = {
    wc,
    instanceId,
    okAt: 0,
    turnId: '',
    ctx: 0,
    window: 0,
    prior,
    resolve(outcome) {
      // A late timer or a second outcome stops here, and can't remove a newer wait of the same
      // thread.
      if (waits.get(threadId) !== wait) return;
      clearTimeout(timer);
      waits.delete(threadId);
      core.syncPower();
      answer(outcome);
    },
    arm() {
      clearTimeout(timer);
      // With the fact 3 s ago, 1 s is left and wins over the 1.5 s; past 4 s the result is
      // negative and becomes 0. Before the fact this value isn't used.
      const left = wait.okAt + COMPACT_CTX_MAX_MS - Date.now();
      timer = wait.okAt
        ? setTimeout(() => finish(wait), Math.max(0, Math.min(COMPACT_CTX_WAIT_MS, left)))
        : awakeLimit(() => wait.resolve(refused('main.codex.compactTimeout')), TURN_IDLE_MS);
      // A pending limit alone must not keep the process running.
      timer.unref();
    },
  };
  return wait;
}

/** Compacted. The new size is told only when a measurement shows that it is smaller. */
function finish(wait: CompactWait): void {
  const { ctx, window, prior } = wait;
  // From 500 to 200 is proven; 500 to 500, no measurement (0) or an unknown size before (0) is
  // not, and is answered as unconfirmed.
  const isProven = ctx > 0 && ctx < prior;
  wait.resolve(isProven ? { ok: true, ctx, ...(window && { window }) } : { ok: true, ctxUnconfirmed: true });
}

/** Hears every event of the server. */
export function trackCompaction(core: CodexCore, method: string, params: Frame): void {
  const threadId = textOf(params.threadId);
  const wait = core.compactWaits.waits.get(threadId);
  const item = recordOf(params.item);
  const isCompaction = item.type === 'contextCompaction';
  const turnId = eventTurnId(params);
  if (!wait) {
    // The mark is deleted last in the condition, so other events leave it in place, and a repeated
    // start finds it gone and sends no second interrupt.
    if (method === 'item/started' && isCompaction && turnId && core.compactWaits.kills.delete(threadId))
      core.wire.rpcSend('turn/interrupt', { threadId, turnId }).catch(() => undefined);
    return;
  }
  // Any event of the thread shows that the server is alive, also one that no branch below handles.
  wait.arm();
  if (method === 'item/started' && isCompaction && turnId) wait.turnId = turnId;
  else if (method === 'thread/tokenUsage/updated') measure(wait, turnId, recordOf(params.tokenUsage));
  else if (method === 'thread/compacted' || (method === 'item/completed' && isCompaction))
    compacted(wait, turnId, item);
  else if (method === 'turn/completed') turnOver(core, wait, turnId, recordOf(params.turn));
}

function measure(wait: CompactWait, turnId: string, usage: Frame): void {
  // The server counts the compacted thread anew just before it tells of the fact: a size without any request.
  const isRecount = recordOf(usage.last).inputTokens === 0;
  // Before the fact an ordinary size still describes the full thread. Sizes of another turn, or
  // from before the turn is known, are dropped as well.
  if (!(wait.okAt || isRecount) || !wait.turnId || turnId !== wait.turnId) return;
  // A reading of 0 doesn't wipe out an earlier one.
  wait.ctx = ctxFromTokenUsage(usage) || wait.ctx;
  wait.window = windowOf(usage) || wait.window;
}

function compacted(wait: CompactWait, turnId: string, item: Frame): void {
  if (wait.turnId && turnId && turnId !== wait.turnId) return;
  // The older notice carries no item and so no status, and passes as done.
  if (typeof item.status === 'string' && item.status !== 'completed') {
    wait.resolve(refused('main.codex.compactUnfinished'));
    return;
  }
  wait.turnId ||= turnId;
  // Both forms of the news may come for one compaction. The first sets the time, so the second
  // can't push the 4 s further out.
  if (wait.okAt) return;
  wait.okAt = Date.now();
  // Without the size before there is nothing to compare with, so nothing to wait for.
  if (wait.prior) wait.arm();
  else finish(wait);
}

function turnOver(core: CodexCore, wait: CompactWait, turnId: string, turn: Frame): void {
  // While the compaction's turn has no name, a turn that belongs to a chat message is ruled out by
  // turnToOur, and any other is taken for ours.
  const isOurs = wait.turnId ? turnId === wait.turnId : !core.turnToOur.has(turnId);
  if (!isOurs) return;
  // Checked first: once the thread is compacted, a turn that then fails or is interrupted doesn't
  // undo it.
  if (wait.okAt) finish(wait);
  else if (textOf(recordOf(turn.error).message)) wait.resolve(told(turn.error));
  else if (turn.status === 'interrupted') wait.resolve(refused('main.codex.compactStopped'));
  else wait.resolve(refused('main.codex.compactUnfinished'));
}

/** No wait is dropped without an outcome: its window would show the compaction for ever. */
export function settleCompactWaits(
  { compactWaits }: CodexCore,
  key: string,
  own: (owner: Owner) => boolean = () => true,
): void {
  for (const wait of [...compactWaits.waits.values()].filter(own)) {
    if (wait.okAt) finish(wait);
    else wait.resolve(refused(key));
  }
}

/** A compaction that nobody waits for would go on spending the account's limits. */
export function killCompactWaits(core: CodexCore, own: (owner: Owner) => boolean): void {
  const { waits, kills } = core.compactWaits;
  for (const [threadId, wait] of waits) {
    // After the fact there is nothing left to stop; the settling below answers such a wait as a
    // success.
    if (wait.okAt || !own(wait)) continue;
    const { turnId } = wait;
    if (turnId) core.wire.rpcSend('turn/interrupt', { threadId, turnId }).catch(() => undefined);
    else kills.add(threadId);
  }
  dropOldest(kills, TOMBSTONE_CAP);
  // Comes after the loop, because settling removes the waits whose thread and turn the interrupts
  // need.
  settleCompactWaits(core, 'main.codex.compactStopped', own);
}
