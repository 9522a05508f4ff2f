import { randomBytes } from 'node:crypto';
import { isFromAway, type ModelChoice, QUOTES_MAX, TEXT_MAX } from '../../../../shared/channels/outbox.ts';
import { saysGoOn } from '../../../../shared/says-go-on.ts';
import { listOf, recordOf, textOf } from '../../../../shared/values.ts';
import { request } from '../dispatch/outbox-pump.ts';
import type { WatcherRow } from '../dispatch/outbox-view.ts';
import { isAnswered } from '../dispatch/save-hold.ts';
import type { ModeSnap, OutboxRecord } from '../outbox-types.ts';
import { isLeftBehind } from '../records/left-behind.ts';
import { cutTurnOf, isCutOff } from '../records/outbox-apply.ts';
import { allRecs, getRec, notePrep, noteSeal, setFlag, transition } from '../records/outbox-record.ts';
import { discardRec } from './outbox-discard.ts';

interface DecideConfig {
  load(): void;
  runId: string;
  damaged(): boolean;
  policySnap(agent: string): { perm: string };
  watcherOf(agent: string, chatId: string, prefer?: string): WatcherRow | null;
  chatRecs(agent: string, chatId: string): OutboxRecord[];
  hasTurn(appTurnId: string): boolean;
}

type DecideAnswer =
  | { readonly ok: true }
  | { readonly ok: false; readonly error: 'unknown' | 'action' | 'state' | 'damaged' | 'disk' };

type Refusal = (DecideAnswer & { ok: false })['error'];

const DONE: DecideAnswer = { ok: true };
const refuse = (error: Refusal): DecideAnswer => ({ ok: false, error });

const NAME_MAX = 64;

let cfg: DecideConfig;

export function init(config: DecideConfig): void {
  cfg = config;
}

/** The person's word on one message. It goes to the model that they have chosen by now. */
export function decide(agent: string, qid: string, action: string, how?: unknown): DecideAnswer {
  cfg.load();
  const r = getRec(String(qid));
  if (r?.agent !== agent) return refuse('unknown');
  if (action === 'discard') {
    const discarded = discardRec(r, 'user');
    // It may have held up the messages behind it.
    request(r.agent, r.chatId, 'kick');
    return discarded ? DONE : refuse('disk');
  }
  if (action !== 'resend') return refuse('action');
  if (r.cancelPending) return refuse('state');
  if (cfg.damaged()) return refuse('damaged');
  if (!['queued', 'failed', 'needs_decision'].includes(r.state)) return refuse('state');
  const others = cutOffWith(r);
  const chosen = choiceOf(how);
  if (!approve(r, chosen, newsOf(how))) return refuse('disk');
  const sent = [r, ...others.filter((other) => approve(other, chosen))];
  // An earlier "Go on" of the same work is no new wish.
  if (sent.length > 1) sent.forEach(useUp);
  // The first begins a turn, and the others join it when the queue is looked at again.
  for (const { agent: to, chatId } of sent) request(to, chatId, 'resend');
  return DONE;
}

/** A message that says no more than "Go on" is used up once the work does: the agent needn't hear it. */
const useUp = (r: OutboxRecord): void =>
  setFlag(r, 'usedUp', saysGoOn(r.text) && r.atts.length + r.quotes.length === 0);

/**
 * Whoever is away has no button to press: their next message in the chat says that the work goes on, unless something else
 * was done there since.
 */
export function continueCutOff(message: OutboxRecord): void {
  const { agent, chatId } = message;
  const waiting = cfg.chatRecs(agent, chatId);
  const cutOff = waiting.findLast(goesOn);
  // What they sent before the restart and no agent had yet would keep this message waiting behind it.
  const unsent = waiting.filter(
    ({ state, hold, crid }) => state === 'queued' && hold === 'restart' && isFromAway(crid),
  );
  const isLeft = cutOff && (isOvertaken(cutOff) || isLeftBehind(cutOff));
  if (cutOff && !isLeft && decide(agent, cutOff.qid, 'resend').ok) useUp(message);
  for (const r of unsent) decide(agent, r.qid, 'resend');
}

/** A later message of the chat was answered: it may have finished or changed what this one asked for. */
const isOvertaken = ({ agent, chatId, seq }: OutboxRecord): boolean =>
  [...allRecs()].some(
    (r) => r.agent === agent && r.chatId === chatId && r.state === 'completed' && r.seq > seq,
  );

/** The other messages of a turn that was cut off. */
const cutOffWith = (r: OutboxRecord): OutboxRecord[] => {
  const turn = cutTurnOf(r);
  const isOfIt = (other: OutboxRecord) => other !== r && !other.cancelPending && cutTurnOf(other) === turn;
  return turn ? cfg.chatRecs(r.agent, r.chatId).filter(isOfIt) : [];
};

const goesOn = (r: OutboxRecord): boolean => isCutOff(r) && !r.cancelPending;

function choiceOf(choice: unknown): ModelChoice {
  const [model, effort] = [recordOf(choice).model, recordOf(choice).effort].map((name) =>
    textOf(name).slice(0, NAME_MAX),
  );
  return { ...(model && { model }), ...(effort && { effort }) };
}

const newsOf = (how: unknown): string[] =>
  listOf(recordOf(how).news)
    .map((text) => textOf(text).slice(0, TEXT_MAX))
    .filter(Boolean)
    .slice(0, QUOTES_MAX);

/** Two lines of one decision: the preparation alone allows nothing, now or after a restart. */
function approve(r: OutboxRecord, choice: ModelChoice, news: readonly string[] = []): boolean {
  const id = `d${randomBytes(6).toString('hex')}`;
  if (!notePrep(r, { id, runId: cfg.runId, modeSnap: modeNow(r), choice, ...(news.length > 0 && { news }) }))
    return false;
  setFlag(r, 'overtaken', isOvertaken(r));
  if (r.state === 'queued') return noteSeal(r, id);
  if (r.wakeRetried) setFlag(r, 'restartResume', true);
  return transition(r, 'queued', { reason: null, resendSeal: id });
}

/** The person approves the message under what holds now, not under what held when it was queued. */
function modeNow(r: OutboxRecord): ModeSnap {
  const column = cfg.watcherOf(r.agent, r.chatId, r.view?.instanceId);
  return { ...column?.modeNow, perm: cfg.policySnap(r.agent).perm };
}

/** Stops a chat's queue: discards what no engine has taken yet. */
export function cancelChat(agent: string, chatId: string, reason?: string): DecideAnswer {
  cfg.load();
  const waiting = cfg.chatRecs(agent, chatId).filter((r) => {
    // Its start never took it, and its return to the queue was not written.
    const stranded =
      r.state === 'dispatching' && !isAnswered(r) && !(r.appTurnId && cfg.hasTurn(r.appTurnId));
    return r.state === 'queued' || r.cancelPending || stranded;
  });
  const discarded = waiting.map((r) => discardRec(r, reason || 'stopped'));
  return discarded.every(Boolean) ? DONE : refuse('disk');
}

/** The chat is gone: what waits in it must neither be sent nor bring it back. */
export function discardChat(agent: string, chatId: string): void {
  cfg.load();
  for (const r of cfg.chatRecs(agent, chatId))
    if (!r.appTurnId || !cfg.hasTurn(r.appTurnId)) discardRec(r, 'user');
}
