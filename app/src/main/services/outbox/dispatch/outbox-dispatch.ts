import { randomBytes } from 'node:crypto';
import { isFromAway, isScheduledTask } from '../../../../shared/channels/outbox.ts';
import { messageOf } from '../../../../shared/errors.ts';
import type { Hold, OutboxEvent } from '../../../../shared/outbox-events.ts';
import { attachmentRefusal, startWasRefused } from '../../../../shared/outbox-reasons.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import type { EngineAnswer, EnginePort, InjectFrame } from '../engine-port.ts';
import { brokenPicture, filePathOf, moveAttsToVault } from '../intake/outbox-atts.ts';
import type { Attachment, OutboxRecord, OutboxState } from '../outbox-types.ts';
import {
  allRecs,
  noteHold,
  noteNews,
  noteQOrphan,
  noteUnwritten,
  setFlag,
  setViewInstance,
  transition,
  userSourceOf,
} from '../records/outbox-record.ts';
import { TERMINAL } from '../records/outbox-states.ts';
import { askTextOf } from '../turn-text/compose-ask.ts';
import * as ladders from './fate-ladders.ts';
import { request } from './outbox-pump.ts';
import {
  dropQuestion,
  scheduleOrphanFlush,
  scheduleOrphanSweep,
  takeBackQuestion,
  writeQuestion,
} from './outbox-question.ts';
import * as turns from './outbox-turns.ts';
import type { WatcherRow } from './outbox-view.ts';

interface DispatchConfig extends ladders.LadderConfig {
  load(): void;
  now(): number;
  runId: string;
  damaged(): boolean;
  chatRecs(agent: string, chatId: string): OutboxRecord[];
  /** A live turn that the queue's own map may not hold. */
  hasLiveTurn(agent: string, chatId: string): boolean;
  watcherOf(agent: string, chatId: string, prefer?: string): WatcherRow | null;
  windowAlive(): boolean;
  wc(): PageHandle | null;
  engines(): Readonly<Partial<Record<string, EnginePort>>>;
  currentAcct(): string;
  policySnap(agent: string): { perm: string };
  sendEvt(event: OutboxEvent): void;
  windowQuotes:
    | ((instanceId: string, chatId: string, text: string) => Promise<readonly string[]>)
    | undefined;
  pictureNote(name: string, path: string, agent: string, chatId: string): string | undefined;
  /** The message stands in the turn from here on, above what the agent says next. */
  noteJoined(r: OutboxRecord, appTurnId: string): void;
}

let cfg: DispatchConfig;

export function init(config: DispatchConfig): void {
  cfg = config;
  ladders.init(config);
}

/** One pass over a chat's queue: messages join its live turn, or the first one starts a turn, or all wait. */
export async function advance(agent: string, chatId: string): Promise<void> {
  cfg.load();
  // Memory rebuilt from a damaged journal may miss that something was already sent.
  if (cfg.damaged()) return;
  const waiting = waitingIn(agent, chatId);
  const [head] = waiting;
  if (!head) return;
  const untold = waiting.filter(lacksQuotes);
  if (untold.length > 0) {
    await Promise.all(untold.map(takeQuotes));
    // Much may have happened meanwhile.
    request(agent, chatId, 'kick');
    return;
  }
  const live = turns.liveOf(agent, chatId);
  if (live) {
    // Order is stricter than speed: the first that can't join keeps the others behind it. A scheduled task is work of its
    // own: joining, it would close the question that the person is reading.
    waiting.filter(({ crid }) => !isScheduledTask(crid)).every((r) => tryInject(r, live.appTurnId));
    return;
  }
  if (cfg.hasLiveTurn(agent, chatId) || isHeld(head) || !cfg.windowAlive()) return;

  const column = cfg.watcherOf(agent, chatId, head.view.instanceId);
  // Without a column a permission question would have nowhere to appear.
  if (!column && head.modeSnap?.perm !== 'auto') return;
  if (column && column.instanceId !== head.view.instanceId) setViewInstance(head, column.instanceId);
  if (engineOf(head).busy(head.view.instanceId)) return;
  await dispatchTurn(head);
  // The others may join it.
  if (waiting.length > 1 && turns.liveOf(agent, chatId)) request(agent, chatId, 'kick');
}

/** Whoever is away writes in no window, which would tell the agent of the chat's studio and plan. */
const lacksQuotes = (r: OutboxRecord): boolean =>
  Boolean(cfg.windowQuotes && !r.news && !r.usedUp && isFromAway(r.crid) && !isScheduledTask(r.crid)) &&
  cfg.windowAlive() &&
  cfg.watcherOf(r.agent, r.chatId) !== null &&
  holdOf(r) === null;

async function takeQuotes(r: OutboxRecord): Promise<void> {
  const { agent, chatId, text, view } = r;
  const { instanceId } = cfg.watcherOf(agent, chatId, view.instanceId) ?? view;
  noteNews(r, (await cfg.windowQuotes?.(instanceId, chatId, text)) ?? []);
}

const waitingIn = (agent: string, chatId: string): OutboxRecord[] =>
  cfg.chatRecs(agent, chatId).filter((r) => r.state === 'queued' && !r.cancelPending);

/** Why the message may not go now, worked out from the facts each time. */
function holdOf(r: OutboxRecord): Hold | null {
  if (r.hold === 'restart' || r.runId !== cfg.runId) return 'restart';
  if (r.agent === 'codex' && r.acct && r.acct !== cfg.currentAcct()) return 'acct';
  const snap = r.modeSnap ?? {};
  if ((snap.perm ?? '') !== cfg.policySnap(r.agent).perm) return 'mode';
  const now = cfg.watcherOf(r.agent, r.chatId, r.view.instanceId)?.modeNow ?? {};
  const changed = (['mode', 'sandbox', 'web'] as const).some(
    (key) => snap[key] !== undefined && now[key] !== undefined && snap[key] !== now[key],
  );
  return changed ? 'mode' : null;
}

/** Marks the hold that stops the message, if any. */
function isHeld(r: OutboxRecord): boolean {
  const hold = holdOf(r);
  if (hold && r.hold !== hold) noteHold(r, hold, 'строка холда не легла', true);
  return hold !== null;
}

/** Another try would end the same way, and the messages behind would wait for it: the person decides. */
const LASTING_REFUSAL = /^(?:settings|attachment)(?::|$)/;

/** Stands for an engine that isn't there: the message stays, with a reason the window shows. */
const NO_ENGINE: EnginePort = {
  start: async () => ({ ok: false, reason: 'notReady' }),
  inject: () => ({ ok: false, reason: 'noTurn' }),
  busy: () => false,
};

const engineOf = (r: OutboxRecord): EnginePort => cfg.engines()[r.agent] ?? NO_ENGINE;

const attemptNew = (): string => `at${cfg.now().toString(36)}${randomBytes(3).toString('hex')}`;

/** From this line on the message counts as possibly sent; an approval is used up with it. */
function beginAttempt(r: OutboxRecord, attemptId: string, appTurnId: string): boolean {
  const begun = transition(r, 'dispatching', {
    attemptId,
    appTurnId,
    ...(r.resendOk && { resendOk: false }),
    // A hold whose cause is gone must not show on a message that is on its way.
    ...(r.hold && { hold: null }),
  });
  if (begun) setFlag(r, 'qSaved', false);
  return begun;
}

function decideFate(r: OutboxRecord, next: OutboxState, reason: string, debt?: { qOrphan: boolean }): void {
  if (!transition(r, next, { reason, ...debt })) ladders.scheduleFateRetry(r, next, { reason });
  // It waits for the person now; the messages behind it need not.
  if (next === 'failed') request(r.agent, r.chatId, 'turnClosed');
}

async function dispatchTurn(r: OutboxRecord): Promise<void> {
  const { agent, chatId, qid } = r;
  const attemptId = attemptNew();
  const appTurnId = `t${attemptId.slice(2)}`;
  if (!beginAttempt(r, attemptId, appTurnId)) {
    noteUnwritten(r);
    ladders.scheduleAdvanceRetry(r, isHeld);
    return;
  }
  const moved = moveAttsToVault(r);
  if (!moved.ok) {
    decideFate(r, 'failed', moved.reason);
    return;
  }
  const refusal = writeQuestion(r);
  if (refusal) {
    // The store may have written the line before it failed.
    decideFate(r, 'queued', refusal, takeBackQuestion(r));
    // There may be room again in a minute, and nobody at the desk.
    if (refusal === 'journal') ladders.scheduleAdvanceRetry(r, isHeld);
    return;
  }
  setFlag(r, 'qSaved', true);
  noteQOrphan(r, false);
  turns.open(appTurnId, { agent, chatId, originQid: qid, injects: [], meta: {} });

  const answer = await startTurn(r, attemptId, appTurnId);
  const isOurs = r.attemptId === attemptId;
  // An engine that has confirmed the turn runs it, whatever its start says.
  if (!answer.ok && !(isOurs && r.state === 'accepted')) {
    turns.drop(appTurnId);
    if (TERMINAL.has(r.state)) removeUnasked(r);
    else if (isOurs && r.state === 'dispatching') {
      const reason = answer.reason || 'startFailed';
      const debt = takeBackQuestion(r);
      // A stop whose line is still to be written has decided already.
      if (!r.cancelPending) decideFate(r, LASTING_REFUSAL.test(reason) ? 'failed' : 'queued', reason, debt);
    }
    wakeOtherChats(r, answer.reason);
    return;
  }
  if (!isOurs) return;
  transition(r, 'sent', { attemptId, appTurnId });
  // A turn that is over already would leave its window busy for good.
  if (!turns.has(appTurnId)) return;
  const { settings, text, extraProfiles, view } = r;
  const { instanceId } = view;
  cfg.sendEvt({
    kind: 'turnStarted',
    agent,
    chatId,
    qid,
    appTurnId,
    instanceId,
    settings,
    text,
    extraProfiles,
  });
}

/** The column is free again. A chat whose first message was refused itself stays: the two would wake each other for ever. */
function wakeOtherChats({ agent, chatId }: OutboxRecord, refusal: string | undefined): void {
  for (const r of allRecs()) {
    if (r.agent !== agent || r.chatId === chatId || r.state !== 'queued') continue;
    if (startWasRefused(r.reason) || r.reason === refusal) continue;
    const [head] = waitingIn(agent, r.chatId);
    if (head === r) request(agent, r.chatId, 'turnClosed');
  }
}

async function startTurn(r: OutboxRecord, attemptId: string, appTurnId: string): Promise<EngineAnswer> {
  try {
    return await engineOf(r).start(r, attemptId, appTurnId, cfg.wc());
  } catch (error) {
    return { ok: false, reason: messageOf(error) };
  }
}

/** The message was discarded while its start was pending, and no turn took it. */
function removeUnasked(r: OutboxRecord): void {
  if (dropQuestion(r)) return;
  noteQOrphan(r, true);
  scheduleOrphanFlush(r);
  scheduleOrphanSweep(r);
}

/** Hands a second message to the live turn; false when it must wait. */
function tryInject(r: OutboxRecord, appTurnId: string): boolean {
  // A turn's rules are put together at its start: a message with its own specialists begins the next one.
  if (isHeld(r) || r.extraProfiles.length > 0) return false;
  const attemptId = attemptNew();
  if (!beginAttempt(r, attemptId, appTurnId)) return false;
  const broken = brokenPicture(r);
  if (broken) {
    decideFate(r, 'failed', attachmentRefusal(broken.name));
    return false;
  }
  // Listed first: should a line fail from here on, the turn's close takes the message back.
  turns.join(appTurnId, { attemptId, qid: r.qid });
  // The work already goes on: told once more, the agent would look for something new to do.
  const answer = r.usedUp ? { ok: true as const } : injectFrame(r, attemptId, appTurnId);
  if (!answer.ok) {
    if (transition(r, 'queued', { reason: answer.reason || 'inject' })) turns.leave(appTurnId, attemptId);
    return false;
  }
  if (turns.has(appTurnId)) cfg.noteJoined(r, appTurnId);
  transition(r, 'sent', { attemptId, appTurnId });
  if (r.usedUp) turns.injectAck(r.agent, appTurnId, attemptId);
  return true;
}

function injectFrame(r: OutboxRecord, attemptId: string, appTurnId: string): EngineAnswer {
  const modeNow = cfg.watcherOf(r.agent, r.chatId, r.view.instanceId)?.modeNow;
  try {
    return engineOf(r).inject(appTurnId, {
      ...buildFrame(r),
      attemptId,
      userSource: userSourceOf(r),
      ...(modeNow && { modeNow }),
    });
  } catch (error) {
    return { ok: false, reason: messageOf(error) };
  }
}

function buildFrame(r: OutboxRecord): Pick<InjectFrame, 'text' | 'ownText' | 'imagePaths'> {
  const { agent, chatId } = r;
  const documents = r.atts.flatMap((a) =>
    a.kind === 'text'
      ? documentText(a)
      : (cfg.pictureNote(a.name, filePathOf(a, r) ?? '', agent, chatId) ?? []),
  );
  const ownText = askTextOf(r);
  return {
    text: [...documents, ownText].join('\n\n'),
    ...(documents.length > 0 && { ownText }),
    imagePaths: r.atts.map((a) => filePathOf(a, r)).filter((path) => path !== undefined),
  };
}

function documentText({ name, content, truncated }: Extract<Attachment, { kind: 'text' }>): string {
  const rest = truncated ? '\n…(файл показан частично)' : '';
  return `Прикреплён файл «${name || 'файл'}»:\n${content}${rest}`;
}
