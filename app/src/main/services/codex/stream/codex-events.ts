/*
 * Takes each notification of the server, finds the live turn it belongs to and turns it into what
 * the window, the guards and the bookkeeping need. An event whose turn id is unknown may bind the
 * one turn that waits on its thread; otherwise it is queued under that id, and bindTurn replays
 * the queue once the id is known. The state is shared through the core: maps by turn id lead to
 * turns, and maps by thread id hold totals and tool servers. The lookup therefore comes before
 * everything else, as it can bind a turn and apply its queued events.
 */
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { dropOldest } from '../../../core/drop-oldest.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { noteCodexContextWindow } from '../../engines/codex-thread-config.ts';
import * as threadRules from '../../engines/codex-thread-rules.ts';
import { planItems } from '../../engines/plan-items.ts';
import { missingNotes } from '../../engines/tool-labels.ts';
import { forgetSeen } from '../../evidence/reads/seen-earlier.ts';
import { readMapOf } from '../../evidence/turn/watched-turn.ts';
import { notePendingItem } from '../approvals/codex-item-facts.ts';
import type { CodexCore } from '../codex-core.ts';
import { eventTurnId, type Frame } from '../server/codex-frames.ts';
import { noteCodexLogin } from '../server/codex-login-status.ts';
import { noteServerTurn } from '../server/codex-server-turns.ts';
import { trackCompaction } from '../turn/codex-compact.ts';
import { codexError, isLoginRefused } from '../turn/codex-errors.ts';
import { armTurnIdle } from '../turn/codex-idle.ts';
import {
  callerOf,
  EARLY_EVENTS_CAP,
  EARLY_TURNS_CAP,
  liveTurns,
  TOMBSTONE_CAP,
} from '../turn/codex-registry.ts';
import { type CodexTurn, send } from '../turn/codex-turn.ts';
import { threadTotal } from '../turn/codex-turn-bill.ts';
import { applyTurnStatus, failTurn } from '../turn/codex-turn-end.ts';
import { answerWordToCodex } from './codex-answer.ts';
import { CODEX_ITEM_STEPS } from './codex-feed-items.ts';
import { applyStepItem, noteSubAgentStep } from './codex-steps.ts';
import {
  applyCollabItem,
  applySubAgentActivity,
  applySubAgentTurn,
  areHalting,
  noteSubTurn,
} from './codex-sub-agents.ts';
import { observeItem } from './codex-task-items.ts';
import {
  applyAgentMessageDelta,
  beginMessage,
  completeMessage,
  dropLostMessages,
  keepReply,
  loseMessages,
  takeBackHeld,
  takeUpMessage,
  tellPerson,
} from './codex-text.ts';
import { applyReasoningItem, applyReasoningSummaryDelta } from './codex-thinking.ts';
import { usageOf, windowOf } from './codex-usage.ts';

/** These belong to one turn: they are kept for it while nobody knows which one that is. */
const OF_A_TURN: ReadonlySet<string> = new Set([
  'item/started',
  'item/completed',
  'item/agentMessage/delta',
  'item/reasoning/summaryTextDelta',
  'turn/completed',
]);

/**
 * 100 looks, 50 ms apart, let a turn wait 5 seconds at most for its sub-agents.
 */
const LOOK_MS = 50;
const HALT_LOOKS = 100;

/** A resumed thread repeats the count of its last turn, which must not be taken for the new one. */
const bindsByThread = (method: string) => method !== 'thread/tokenUsage/updated';

export function handleNotification(core: CodexCore, method: string, params: Frame): void {
  const threadId = textOf(params.threadId);
  // A found turn has its idle timer armed in turnOf; keepAlive does it for events that lead to no
  // turn.
  const turn = turnOf(core, method, params);
  if (!turn) keepAlive(core, threadId);
  trackCompaction(core, method, params);
  // Compaction is told by a notification of its own or by a completed item. Either one resets what
  // is remembered for the thread, even when no live turn is found.
  const isCompacted = method === 'item/completed' && recordOf(params.item).type === 'contextCompaction';
  if (method === 'thread/compacted' || isCompacted) {
    threadRules.compacted(threadId);
    forgetSeen(threadId);
  }
  if (method === 'turn/started') {
    noteServerTurn(core, threadId, eventTurnId(params), true);
    noteSubTurn(core, threadId, recordOf(params.turn));
  }
  // The request is settled on the server's side, so an approval still open under its id is
  // aborted. An unknown id does nothing.
  if (method === 'serverRequest/resolved') core.openApprovals.get(params.requestId)?.abort();
  if (method === 'turn/completed') core.childTurns.delete(threadId);
  if (method === 'turn/started' || method === 'turn/completed')
    applySubAgentTurn(core, threadId, recordOf(params.turn));
  if (method === 'mcpServer/startupStatus/updated') noteServerStart(core, threadId, params);

  if (OF_A_TURN.has(method)) {
    if (turn) applyTurnEvent(core, turn, method, params);
    else {
      // The event may belong to a turn not yet bound or to a sub-agent, so both paths get it.
      queueEarlyEvent(core, method, params);
      noteSubAgentItem(core, method, params);
    }
  } else if (method === 'thread/tokenUsage/updated') {
    // Runs without a turn too, because the thread's total must be kept for the next one.
    applyUsage(core, turn, threadId, recordOf(params.tokenUsage));
  } else if (turn && method === 'turn/plan/updated') applyPlan(turn, params);
  else if (turn && method === 'error') applyError(core, turn, params);
}

function noteServerStart(core: CodexCore, threadId: string, { name, status }: Frame): void {
  const { startingServers } = core;
  const server = textOf(name);
  const starting = startingServers.get(threadId) ?? new Set();
  // Any status other than starting takes the server off the list, whether it came up or failed.
  if (status === 'starting') starting.add(server);
  else starting.delete(server);
  startingServers.set(threadId, starting);
  dropOldest(startingServers, EARLY_TURNS_CAP);
  if (status === 'failed') noteFailedServer(core, threadId, server);
}

/** It mostly comes while the thread starts, before the turn is bound to it. */
function noteFailedServer(core: CodexCore, threadId: string, server: string): void {
  const { failedServers } = core;
  dropOldest(failedServers, EARLY_TURNS_CAP);
  failedServers.set(threadId, [...(failedServers.get(threadId) ?? []), server]);
  // A turn without its server id is passed over here: the failure stays in the map until bindTurn
  // calls tellMissing.
  const turn = liveTurns(core).find((live) => live.turnId && live.threadId === threadId);
  if (turn) tellMissing(core, turn);
}

/** The agent speaks or works: Codex has stopped waiting for what still starts. */
function giveUpStarting(core: CodexCore, turn: CodexTurn): void {
  const starting = core.startingServers.get(turn.threadId);
  // Called for every item but the person's own message; after the first time the set is empty and
  // the call ends here.
  if (!starting?.size) return;
  // The names are copied before the set is cleared, and noted before tellMissing asks the same
  // port what was left out.
  core.ports.toolServers.noteHanging([...starting]);
  starting.clear();
  tellMissing(core, turn);
}

function tellMissing({ failedServers, ports }: CodexCore, turn: CodexTurn): void {
  const missing = [...(failedServers.get(turn.threadId) ?? []), ...ports.toolServers.leftOut('codex')];
  // Each server is told once per turn. If a has been told and the list is a, a, b, only b is sent.
  const news = new Set(missing.filter((server) => !turn.missingServers.has(server)));
  for (const server of news) turn.missingServers.add(server);
  for (const note of missingNotes([...news])) send(turn, note);
  failedServers.delete(turn.threadId);
}

/** Every word of the server proves that it lives; one without an address speaks for all turns. */
function keepAlive(core: CodexCore, threadId: string): void {
  // A turn on another thread keeps its old timer when the event names a thread.
  for (const turn of liveTurns(core)) if (!threadId || turn.threadId === threadId) armTurnIdle(core, turn);
}

/** The live turn that an event belongs to. */
function turnOf(core: CodexCore, method: string, params: Frame): CodexTurn | undefined {
  const turnId = eventTurnId(params);
  // Closed ids are turned away before binding, so a late event of an ended turn can't claim the
  // turn that now waits on the thread.
  if (!turnId || core.closedTurnIds.has(turnId)) return undefined;
  if (!core.turnToOur.has(turnId) && bindsByThread(method)) bind(core, turnId, textOf(params.threadId));
  const turn = core.codexTurns.get(core.turnToOur.get(turnId) ?? '');
  if (!turn || turn.finished) return undefined;
  // An event that names no thread is accepted; one that names another thread than the turn's is
  // not.
  if ((textOf(params.threadId) || turn.threadId) !== turn.threadId) return undefined;
  armTurnIdle(core, turn);
  return turn;
}

/** Only the one turn that waits for its id on the thread can be meant; with two, the answers to their starts decide. */
function bind(core: CodexCore, turnId: string, threadId: string): void {
  // While a compaction is awaited on the thread, an unknown turn id is not given to a waiting
  // turn.
  if (!threadId || core.compactWaits.waits.has(threadId)) return;
  const [turn, ...more] = liveTurns(core).filter((each) => each.threadId === threadId && !each.turnId);
  if (turn && more.length === 0) bindTurn(core, turn, turnId);
}

/** The turn has its server id now: what came for it before is applied first. */
export function bindTurn(core: CodexCore, turn: CodexTurn, turnId: string): void {
  // A turn can be bound again under another id; the old id must then no longer lead to it.
  if (turn.turnId && turn.turnId !== turnId) core.turnToOur.delete(turn.turnId);
  turn.turnId = turnId;
  core.turnToOur.set(turnId, turn.ourId);
  const early = core.earlyByTurn.get(turnId) ?? [];
  // The queue is taken out of the map before the replay, so no event is applied twice.
  core.earlyByTurn.delete(turnId);
  for (const { method, params } of early) applyTurnEvent(core, turn, method, params);
  tellMissing(core, turn);
}

function queueEarlyEvent({ earlyByTurn, closedTurnIds }: CodexCore, method: string, params: Frame): void {
  const turnId = eventTurnId(params);
  if (!turnId || closedTurnIds.has(turnId)) return;
  // Room is made only for a new turn id, one below the cap because its entry is added right after.
  if (!earlyByTurn.has(turnId)) dropOldest(earlyByTurn, EARLY_TURNS_CAP - 1);
  const events = earlyByTurn.get(turnId) ?? [];
  earlyByTurn.set(turnId, events);
  // A full queue keeps its first events and drops later ones.
  if (events.length < EARLY_EVENTS_CAP) events.push({ method, params });
}

function applyTurnEvent(core: CodexCore, turn: CodexTurn, method: string, params: Frame): void {
  // Needed for the replay: a queued event may finish the turn while others still follow it.
  if (turn.finished) return;
  if (method === 'item/started' || method === 'item/completed') {
    // The item is noted and observed before it is applied, at its start as well as its end.
    notePendingItem(turn, params);
    observeItem({ turn, thread: turn }, recordOf(params.item), method === 'item/completed');
    if (recordOf(params.item).type !== 'userMessage') giveUpStarting(core, turn);
    dropLostMessages(core, turn);
    applyItem(core, turn, recordOf(params.item), method === 'item/completed');
  } else if (method === 'item/agentMessage/delta') applyAgentMessageDelta(core, turn, params);
  else if (method === 'item/reasoning/summaryTextDelta') applyReasoningSummaryDelta(turn, params);
  else endTurn(core, turn, recordOf(params.turn));
}

/** After a Stop the server ends a turn and its sub-agents in any order: the turn waits a moment for their word. */
function endTurn(core: CodexCore, turn: CodexTurn, end: Frame, looks = HALT_LOOKS): void {
  // Looks again with one look less while sub-agents are halting. With none left the status is
  // applied regardless, so a silent sub-agent can't keep the turn open.
  if (looks > 0 && areHalting(core, turn)) setTimeout(endTurn, LOOK_MS, core, turn, end, looks - 1);
  else applyTurnStatus(core, turn, end);
}

/** Of a sub-agent the window hears nothing here; the guards hear of all that it does. */
function noteSubAgentItem(core: CodexCore, method: string, params: Frame): void {
  // A turn's own end is no item and is left out here. Events without an item id, such as text
  // deltas, stop two lines below.
  const caller = method.startsWith('item/') ? callerOf(core, params) : undefined;
  const item = recordOf(params.item);
  if (!caller || !textOf(item.id)) return;
  // The server may tell the end of its last command after its own.
  if (core.childTurns.has(caller.thread.threadId))
    applySubAgentTurn(core, caller.thread.threadId, { status: 'inProgress' });
  // The facts go to the sub-agent's own thread, where applyTurnEvent uses the turn itself.
  notePendingItem(caller.thread, params);
  observeItem(caller, item, method === 'item/completed');
  noteSubAgentStep(core, caller, item);
}

/** One thing the agent said or did. The server may repeat it. */
export function applyItem(core: CodexCore, turn: CodexTurn, item: Frame, isCompleted: boolean): void {
  const type = textOf(item.type);
  // Only the start of a new step touches the reply and the held word; completions, the person's
  // messages and reasoning leave both alone.
  if (!isCompleted && type !== 'userMessage' && type !== 'reasoning') {
    keepReply(turn);
    takeBackHeld(turn);
  }
  if (type === 'agentMessage' && item.delivery === 'async') {
    // An async message is told once, at its completion, and never reaches the judge of the answer.
    if (isCompleted) tellPerson(core, turn, item);
  } else if (type === 'agentMessage') {
    const apply = isCompleted ? completeMessage : beginMessage;
    apply(core, turn, item, answerWordToCodex(core));
  } else if (type === 'userMessage') takeUpMessage(turn, item);
  else if (type === 'reasoning') applyReasoningItem(turn, item);
  else if (type === 'contextCompaction') applyCompaction(turn, item, isCompleted);
  else if (type === 'collabAgentToolCall') applyCollabItem(core, turn, item);
  else if (type === 'subAgentActivity') applySubAgentActivity(core, turn, item);
  else if (Object.hasOwn(CODEX_ITEM_STEPS, type)) {
    // Only own keys count, so a type named like an inherited member, such as toString, finds no
    // step. Unknown types are passed over.
    const spec = CODEX_ITEM_STEPS[type];
    if (spec) applyStepItem(core, turn, item, spec);
  }
}

/** The server makes room by itself in mid-turn: what was read before is no longer in the agent's memory. */
function applyCompaction(turn: CodexTurn, item: Frame, isCompleted: boolean): void {
  // The read map is cleared at the end of the compaction; its start is only shown.
  if (isCompleted) readMapOf(turn).forget(textOf(item.id));
  send(turn, { type: 'compaction', phase: isCompleted ? 'done' : 'start' });
}

function applyPlan(turn: CodexTurn, { plan }: Frame): void {
  // Steps are masked before they leave for the window. A plan without items sends nothing.
  const items = planItems(listOf(plan).map(recordOf), ({ step }) => redactSecrets(textOf(step)));
  if (items.length > 0) send(turn, { type: 'todo', items });
}

function applyUsage(
  { threadTotals }: CodexCore,
  turn: CodexTurn | undefined,
  threadId: string,
  tokenUsage: Frame,
): void {
  // The window size is noted even when no turn is found, then with an empty model name.
  const window = windowOf(tokenUsage);
  if (window) noteCodexContextWindow(window, turn?.model ?? '');
  // usageOf gets the total of the update before this one, so the new total may be stored only
  // afterwards. An update without a total leaves the old one standing.
  const usage = turn && usageOf(turn, tokenUsage, threadTotals.get(threadId));
  if (usage) send(turn, { type: 'usage', usage });
  const total = threadTotal(tokenUsage);
  if (total) threadTotals.set(threadId, total);
  dropOldest(threadTotals, TOMBSTONE_CAP);
}

function applyError(core: CodexCore, turn: CodexTurn, { error, willRetry }: Frame): void {
  // With a retry announced the turn stays alive and the window shows a reconnect. Otherwise an
  // error with a message fails the turn, and one without a message is passed over.
  if (willRetry) {
    loseMessages(turn);
    send(turn, { type: 'phase', phase: 'reconnecting' });
  } else if (textOf(recordOf(error).message)) {
    // A refused login is noted as well, since it concerns more than this one turn.
    if (isLoginRefused(error)) noteCodexLogin(false);
    failTurn(core, turn, codexError(error));
  }
}
