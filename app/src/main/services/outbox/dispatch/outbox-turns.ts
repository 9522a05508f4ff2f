import type { ChatMessage, ChatSnapshot } from '../../../../shared/chat-records.ts';
import type { OutboxEvent } from '../../../../shared/outbox-events.ts';
import type { Said } from '../../chats/turn-words.ts';
import { discardRec } from '../intake/outbox-discard.ts';
import type { OutboxAgent, OutboxRecord } from '../outbox-types.ts';
import { allRecs, getRec, noteFailure, setFlag, transition } from '../records/outbox-record.ts';
import { answerLine, type Cut, type NativeIds } from './answer-line.ts';
import { request } from './outbox-pump.ts';
import * as saveHold from './save-hold.ts';
import {
  clearSaveHold,
  giveBack,
  isAnswered,
  isInFlight,
  keepQuestion,
  markSaveHold,
  settleCompleted,
} from './save-hold.ts';

export { answerLine } from './answer-line.ts';

interface Joined {
  readonly attemptId: string;
  readonly qid: string;
}

/** A turn that the queue started, until its engine reports the close. */
interface OutboxTurn {
  readonly agent: OutboxAgent;
  readonly chatId: string;
  readonly originQid: string;
  /** The messages that joined the turn, in the order they were handed over. */
  injects: Joined[];
  meta: NativeIds;
}

/** What an engine reports once, when a turn ends. */
export interface TurnEndReport {
  /** The turn came to its normal end; otherwise it was stopped or failed. */
  readonly clean?: boolean;
  readonly stopped?: boolean;
  /** As the person saw it. */
  readonly answer?: string;
  /** The joined messages that this answer provably covers. */
  readonly answeredAttempts?: readonly string[];
  /** Why it failed, as the person reads it. */
  readonly failure?: string | undefined;
  readonly native?: NativeIds;
}

/** True when the line is confirmed at once; otherwise `onDone` is called exactly once, later. */
export type SaveAnswer = (
  agent: OutboxAgent,
  chatId: string,
  msg: ChatMessage,
  meta: ChatSnapshot,
  onDone: (saved: boolean) => void,
) => boolean;

interface TurnsConfig extends saveHold.SaveHoldConfig {
  sendEvt(event: OutboxEvent): void;
  clearDraft(agent: OutboxAgent, appTurnId: string): void;
  /** Keeps the engine's ids with the turn's draft. */
  draftIds(agent: OutboxAgent, chatId: string, appTurnId: string, native: NativeIds): void;
  /** The turn's earlier messages, where others joined it, and the agent's steps if they are wanted. */
  saidIn(agent: OutboxAgent, appTurnId: string): Said | undefined;
  saveAnswer: SaveAnswer;
  /** No page draws the turn, so none knows its steps. */
  isLost(appTurnId: string): boolean;
  /** The workspace quits: a turn that is cut now did not fail. */
  isClosing(): boolean;
}

const turns = new Map<string, OutboxTurn>();
let cfg: TurnsConfig;

export function init(config: TurnsConfig): void {
  cfg = config;
  saveHold.init(config);
}

export function open(appTurnId: string, turn: OutboxTurn): void {
  turns.set(appTurnId, turn);
}

export function drop(appTurnId: string): void {
  turns.delete(appTurnId);
}

export const has = (appTurnId: string): boolean => turns.has(appTurnId);

export function join(appTurnId: string, message: Joined): void {
  turns.get(appTurnId)?.injects.push(message);
}

export function leave(appTurnId: string, attemptId: string): void {
  const turn = turns.get(appTurnId);
  if (turn) turn.injects = turn.injects.filter((joined) => joined.attemptId !== attemptId);
}

export function liveOf(agent: string, chatId: string): { appTurnId: string; turn: OutboxTurn } | undefined {
  for (const [appTurnId, turn] of turns)
    if (turn.agent === agent && turn.chatId === chatId) return { appTurnId, turn };
  return undefined;
}

function find(agent: string, appTurnId: unknown): OutboxTurn | undefined {
  const turn = turns.get(String(appTurnId));
  return turn?.agent === agent ? turn : undefined;
}

/** The message that started the turn, unless a newer attempt has it. */
function originOf(turn: OutboxTurn, appTurnId: string): OutboxRecord | undefined {
  const r = getRec(turn.originQid);
  return r?.appTurnId === String(appTurnId) ? r : undefined;
}

/** The engine began the turn. */
export function turnConfirmed(agent: OutboxAgent, appTurnId: string, native?: NativeIds): void {
  const turn = find(agent, appTurnId);
  if (!turn) return;
  turn.meta = { ...turn.meta, ...native };
  // Killed before its first word, the work still goes on in the conversation that knows what was done.
  cfg.draftIds(agent, turn.chatId, String(appTurnId), turn.meta);
  const origin = originOf(turn, appTurnId);
  if (origin?.state === 'dispatching' || origin?.state === 'sent') transition(origin, 'accepted');
}

/** A late, repeated or foreign report finds nothing, so it can't touch a newer attempt. */
function joinedRec(agent: OutboxAgent, appTurnId: string, attemptId: string): OutboxRecord | undefined {
  const joined = find(agent, appTurnId)?.injects.find((message) => message.attemptId === attemptId);
  const r = joined && getRec(joined.qid);
  return r?.attemptId === attemptId && isInFlight(r) ? r : undefined;
}

/** The engine proved that it has the message. */
export function injectAck(agent: OutboxAgent, appTurnId: string, attemptId: string): void {
  const r = joinedRec(agent, appTurnId, attemptId);
  if (!r) return;
  if (r.state !== 'accepted') transition(r, 'accepted');
  keepQuestion(r);
}

/** The engine did not take the message. */
export function injectMiss(agent: OutboxAgent, appTurnId: string, attemptId: string, reason?: string): void {
  returnJoined(agent, appTurnId, attemptId, reason || 'missed');
}

/** The engine took the message, but no answer will cover it. */
export function injectRecall(
  agent: OutboxAgent,
  appTurnId: string,
  attemptId: string,
  reason?: string,
): void {
  // As an unsent message the next start would offer what the agent has heard: it goes on with the work that it joined.
  if (cfg.isClosing()) return;
  returnJoined(agent, appTurnId, attemptId, reason || 'turnFailed');
}

function returnJoined(agent: OutboxAgent, appTurnId: string, attemptId: string, reason: string): void {
  const r = joinedRec(agent, appTurnId, attemptId);
  if (!r || !isReturnable(r)) return;
  if (r.hold === 'save') setFlag(r, 'pendRequeue', true);
  // It stays listed when its line fails: the turn's close takes it back.
  else if (!giveBack(r, reason)) return;
  leave(String(appTurnId), attemptId);
}

/** Neither answered nor discarded by the person. */
const isReturnable = (r: OutboxRecord): boolean => isInFlight(r) && !r.cancelPending && !isAnswered(r);

/** False for a turn that is not the queue's: nothing changes. */
export function turnEnded(agent: OutboxAgent, appTurnId: string, report?: TurnEndReport): boolean {
  const turn = find(agent, appTurnId);
  if (!turn) return false;
  const info = { ...report, native: { ...turn.meta, ...report?.native } };
  const answer = typeof info.answer === 'string' ? info.answer : '';
  if (info.clean) endClean(turn, String(appTurnId), answer, info);
  else endCut(turn, String(appTurnId), answer, info);
  return true;
}

function endClean(turn: OutboxTurn, appTurnId: string, answer: string, info: TurnEndReport): void {
  const { agent, chatId } = turn;
  const covered = turn.injects.filter(
    ({ attemptId, qid }) => info.answeredAttempts?.includes(attemptId) || getRec(qid)?.usedUp,
  );
  const sourceQids = [turn.originQid, ...covered.map((inject) => inject.qid)];
  const origin = originOf(turn, appTurnId);
  const answered = covered.map((inject) => getRec(inject.qid)).filter((r) => r !== undefined);
  const settled = origin ? [origin, ...answered] : answered;

  if (!answer.trim()) {
    cfg.sendEvt({ kind: 'turnEmpty', agent, chatId, appTurnId });
    cfg.clearDraft(agent, appTurnId);
    for (const r of settled) settleCompleted(r);
    return;
  }
  const saved = saveAnswer(turn, appTurnId, answer, sourceQids, info, '', (ok) =>
    answerSettled(ok, settled, turn),
  );
  for (const r of settled) {
    if (saved) settleCompleted(r);
    else if (isInFlight(r)) {
      setFlag(r, 'ansPending', true);
      markSaveHold(r);
    }
  }
}

function endCut(turn: OutboxTurn, appTurnId: string, answer: string, info: TurnEndReport): void {
  const cut = info.stopped ? 'stopped' : cfg.isClosing() ? 'died' : 'failed';
  // Where nothing was said, the steps alone tell what was done.
  const hasActed = cfg.saidIn(turn.agent, appTurnId)?.steps?.length;
  const origin = originOf(turn, appTurnId);
  // Else its question would look unanswered. A message that had not left yet is taken out of the chat.
  const isStopOfSent = info.stopped && (origin?.state === 'sent' || origin?.state === 'accepted');
  if (answer.trim() || hasActed || isStopOfSent)
    saveAnswer(turn, appTurnId, answer, [turn.originQid], info, cut);
  else cfg.clearDraft(turn.agent, appTurnId);
  if (cut === 'died') return;

  if (!info.stopped) {
    // It was delivered, so only the person may send it again. The close takes care of a line that fails here.
    const reason = answer.trim() || hasActed ? 'turnFailed' : 'noAnswer';
    if (!origin || !isInFlight(origin)) return;
    noteFailure(origin, info.failure);
    if (transition(origin, 'failed', { reason })) failJoined(turn, reason, info.failure);
    return;
  }
  const joined = turn.injects.map(({ qid }) => getRec(qid));
  for (const r of [origin, ...joined]) if (r) discardRec(r, 'stopped');
}

/** What the agent had heard by then may be done already: it goes on with the message whose turn it joined. */
function failJoined(turn: OutboxTurn, reason: string, failure: string | undefined): void {
  for (const { attemptId, qid } of turn.injects) {
    const r = getRec(qid);
    if (r?.attemptId !== attemptId || r.state !== 'accepted' || r.hold === 'save' || !isReturnable(r))
      continue;
    noteFailure(r, failure);
    transition(r, 'failed', { reason });
  }
}

/** One answer line, confirmed at most once, at the first try or by the store's ladder. */
function saveAnswer(
  turn: OutboxTurn,
  appTurnId: string,
  text: string,
  sourceQids: readonly string[],
  info: TurnEndReport,
  cut: Cut | '',
  later?: (saved: boolean) => void,
): boolean {
  const { agent, chatId } = turn;
  const said = cfg.saidIn(agent, appTurnId);
  const { msg, meta } = answerLine(appTurnId, text, sourceQids, { ...info, said }, cut);
  if (cfg.isLost(appTurnId)) msg.rescued = true;
  const confirmed = () => {
    cfg.clearDraft(agent, appTurnId);
    cfg.sendEvt({ kind: 'answerSaved', agent, chatId, appTurnId, cid: msg.cid, msg });
  };
  const saved = cfg.saveAnswer(agent, chatId, msg, meta, (ok) => {
    if (ok) confirmed();
    later?.(ok);
  });
  if (saved) confirmed();
  return saved;
}

/** The store's ladder has spoken about an answer that was not saved at the first try. */
function answerSettled(saved: boolean, settled: readonly OutboxRecord[], turn: OutboxTurn): void {
  for (const r of settled) {
    if (!isInFlight(r)) continue;
    setFlag(r, 'ansPending', false);
    if (!saved) {
      markSaveHold(r);
      continue;
    }
    setFlag(r, 'pendComplete', true);
    if (r.hold !== 'save') settleCompleted(r);
    // Without its question in the chat it stays held: the question's own ladder ends that.
    else if (r.qSaved) clearSaveHold(r);
  }
  if (!saved)
    cfg.log(
      `финал хода не записан после всех повторов (${turn.agent}/${turn.chatId}) — записи остаются заблокированными до сверки следующего запуска`,
    );
}

/** The turn is over on every path: what it still carries gets its fate, and waiting messages may move. */
export function turnClosed(agent: OutboxAgent, appTurnId: string): void {
  const turn = find(agent, appTurnId);
  if (!turn) return;
  drop(String(appTurnId));
  if (cfg.isClosing()) return;
  for (const { attemptId, qid } of turn.injects) {
    const r = getRec(qid);
    if (r?.attemptId !== attemptId || !isReturnable(r)) continue;
    if (r.hold === 'save') setFlag(r, 'pendRequeue', true);
    else if (!giveBack(r, 'turnFailed')) cfg.fateRetry(r, 'queued', { reason: 'turnFailed' });
  }
  const origin = originOf(turn, appTurnId);
  // The engine closed it without reporting an end, or the line of its end failed.
  if (origin && isReturnable(origin) && origin.hold !== 'save') {
    const extra = { reason: 'turnFailed' };
    if (!transition(origin, 'failed', extra)) cfg.fateRetry(origin, 'failed', extra);
  }
  request(agent, turn.chatId, 'turnClosed');
  // The column is free now: it may have held back the agent's other chats.
  for (const r of allRecs())
    if (r.agent === agent && r.chatId !== turn.chatId && r.state === 'queued')
      request(agent, r.chatId, 'turnClosed');
}
