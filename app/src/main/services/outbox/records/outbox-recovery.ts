import { existsSync } from 'node:fs';
import { basename } from 'node:path';
import { isFromAway, isTyped, STILL_AWAY_MS } from '../../../../shared/channels/outbox.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { parseRecord } from '../../../../shared/values.ts';
import { type ChatFacts, factIn } from '../dispatch/chat-facts.ts';
import { request } from '../dispatch/outbox-pump.ts';
import { factsOf, settleOrphan, storeChatOf, writeQuestion } from '../dispatch/outbox-question.ts';
import { isInFlight } from '../dispatch/save-hold.ts';
import { type AttachmentStore, dropVault, moveAttsToVault, sweepSpool } from '../intake/outbox-atts.ts';
import type { OutboxRecord, OutboxState, PutLine, StLine, TransitionExtra } from '../outbox-types.ts';
import { readRaw, rewriteJournal, saveEvidence } from './outbox-journal.ts';
import {
  allRecs,
  getRec,
  hasRec,
  intendQOrphan,
  noteHold,
  rehydrateLine,
  rehydratePut,
  setAttVault,
  setFlag,
  transition,
} from './outbox-record.ts';
import { TERMINAL } from './outbox-states.ts';

interface RecoveryConfig {
  log(text: string): void;
  runId: string;
  chatStore(): Pick<AttachmentStore, 'attachmentPath'>;
  damaged(): boolean;
  markDamaged(): void;
  /** Raises the queue's counter. */
  seqFloor(seq: number): void;
  fateRetry(r: OutboxRecord, next: OutboxState, extra: TransitionExtra): void;
  /** Somebody may write from Telegram, where only open chats are known. */
  isBotThere(): boolean;
}

/** What a message left in its chat is gone by then. To look each time would cost the reading of all chats there ever were. */
const CLEANED_AFTER_MS = 30 * 24 * 60 * 60 * 1000;

/** Work that was cut off may not have been seen yet, when one restart followed another. */
const UNSEEN_MS = 12 * 60 * 60 * 1000;

const reopened = new Map<string, { readonly r: OutboxRecord; readonly isCutOff: boolean }>();
/** The place in the queue of the newest message that was written at the desk. */
let lastTyped = 0;
/** When somebody was last seen at the desk. */
let lastAtDesk = 0;
let cfg: RecoveryConfig;

export function init(config: RecoveryConfig): void {
  cfg = config;
}

/** Rebuilds the queue from its journal and settles what an earlier run left. Sends nothing. */
export function run(): void {
  readJournal();
  reopened.clear();
  const chats = new Map<string, ChatFacts | undefined>();
  const newest = [...allRecs()].reduce((latest, { stateAt }) => Math.max(latest, stateAt), 0);
  const typed = [...allRecs()].filter(({ crid }) => isTyped(crid));
  lastTyped = typed.at(-1)?.seq ?? 0;
  lastAtDesk = typed.reduce((latest, r) => (asks(r) ? latest : Math.max(latest, r.stateAt)), 0);
  for (const r of allRecs()) reconcile(r, chats, r.stateAt > newest - CLEANED_AFTER_MS);
  if (cfg.isBotThere())
    for (const agent of new Set([...allRecs()].map((r) => r.agent))) openLatest(agent, chats);
  sweepSpool();
  if (cfg.damaged()) {
    cfg.log('карантин: причина recovery не запрашивается, планировщик закрыт');
    return;
  }
  for (const r of allRecs()) if (!TERMINAL.has(r.state)) request(r.agent, r.chatId, 'recovery');
}

function readJournal(): void {
  const { raw, readFailed } = readRaw();
  const lines = raw.split('\n').filter((line) => line.trim());
  const good: string[] = [];
  let skipped = 0;
  let brokenEnd = false;
  lines.forEach((line, index) => {
    const found = fold(line);
    if (found !== 'folded') skipped++;
    if (found === 'folded' || found === 'refused') good.push(line);
    // A move without its message means that a message was lost, wherever the line stands.
    else if (found === 'lost' || index < lines.length - 1) cfg.markDamaged();
    else brokenEnd = true;
  });
  if (skipped > 0) cfg.log(`журнал: пропущено битых/чужих строк: ${skipped}`);
  if (readFailed) return;
  if (cfg.damaged())
    cfg.log('журнал повреждён НЕ в хвосте — карантин: копия-улика сохранена, буфер вложений не чищу');
  // With the next message behind it, a harmless end would be damage in the middle.
  if (cfg.damaged() || brokenEnd) setAside(good);
}

/** Keeps the damaged journal as it is, and leaves a sound one for the next start. */
function setAside(good: readonly string[]): void {
  try {
    saveEvidence(cfg.runId);
    rewriteJournal(good);
  } catch (error) {
    cfg.log(`копия-улика не удалась: ${messageOf(error)}`);
  }
}

function fold(text: string): 'folded' | 'refused' | 'lost' | 'broken' {
  const line = parseRecord(text) as PutLine | StLine | undefined;
  if (line?.t === 'put' && typeof line.rec?.qid === 'string') {
    if (hasRec(line.rec.qid)) return 'refused';
    rehydratePut(line);
    if (typeof line.rec.seq === 'number') cfg.seqFloor(line.rec.seq);
    return 'folded';
  }
  if (line?.t === 'st' && typeof line.qid === 'string') {
    const r = getRec(line.qid);
    if (!r) return 'lost';
    return rehydrateLine(r, line) ? 'folded' : 'refused';
  }
  return 'broken';
}

/** Each chat is read once at most, and only when one of its messages needs it. */
function factsFor(r: OutboxRecord, chats: Map<string, ChatFacts | undefined>): ChatFacts | undefined {
  const key = `${r.agent}|${r.chatId}`;
  if (!chats.has(key)) chats.set(key, factsOf(r.agent, r.chatId));
  return chats.get(key);
}

function reconcile(r: OutboxRecord, chats: Map<string, ChatFacts | undefined>, isRecent: boolean): void {
  // A question and its copies are made only after an attempt has begun.
  if (TERMINAL.has(r.state) && r.attemptId && !cfg.damaged()) cleanUp(r, chats, isRecent);
  if (r.runId === cfg.runId) return;
  const hadAsked = asks(r);
  if (r.state === 'queued') {
    if (r.hold !== 'restart') noteHold(r, 'restart', 'строка холда сверки не легла', false);
  } else if (isInFlight(r)) settleCutOff(r, chats);
  if (!TERMINAL.has(r.state)) storeChatOf(r);
  const chat = `${r.agent}|${r.chatId}`;
  const age = Date.now() - r.stateAt;
  const isStillAway = r.seq > lastTyped && isFromAway(r.crid) && age < STILL_AWAY_MS;
  const isUnseen = age < UNSEEN_MS && r.stateAt > lastAtDesk;
  const isCutOff = asks(r) && (!hadAsked || isUnseen);
  if (!isCutOff && !isStillAway) return;
  // The newest comes last.
  reopened.delete(chat);
  reopened.set(chat, { r, isCutOff });
}

/** Whoever is away reaches each agent that they had before the start. */
function openLatest(agent: string, chats: Map<string, ChatFacts | undefined>): void {
  if ([...reopened.values()].some(({ r }) => r.agent === agent)) return;
  const last = [...allRecs()].findLast((r) => {
    const facts = r.agent === agent ? factsFor(r, chats) : undefined;
    // Of a deleted chat no line is left.
    return facts?.lines.size && !facts.isArchived;
  });
  if (last) reopened.set(`${agent}|${last.chatId}`, { r: last, isCutOff: false });
}

/** The person decides whether it goes on. */
const asks = (r: OutboxRecord) =>
  (r.hold === 'restart' && !TERMINAL.has(r.state)) ||
  (r.state === 'needs_decision' && r.reason === 'restart');

/**
 * The chats in which the last end of the workspace cut work off, and those written to by whoever is away; with a bot the
 * latest one of each agent at least. Told once: a mere reload has its windows.
 */
export function takeReopened() {
  const chats = [...reopened.values()].map(({ r: { agent, chatId, crid, orderedAt = 0 }, isCutOff }) => ({
    ...{ agent, chatId, isCutOff, writtenAt: orderedAt },
    isFromAway: isFromAway(crid),
  }));
  reopened.clear();
  return chats;
}

/** Removes a discarded message's question from its chat, and the pictures of any question that is gone. */
function cleanUp(r: OutboxRecord, chats: Map<string, ChatFacts | undefined>, isRecent: boolean): void {
  const fact = () => {
    const facts = factsFor(r, chats);
    return facts && factIn(facts, r.qid);
  };
  if (r.state === 'canceled') {
    // The line of the debt itself may have been lost.
    if (isRecent && !r.qOrphan && !r.sawSent && fact() === 'present') intendQOrphan(r, true);
    if (r.qOrphan) {
      settleOrphan(r);
      chats.delete(`${r.agent}|${r.chatId}`);
    }
  }
  if (linkVault(r) && isRecent && fact() === 'absent') dropVault(r);
}

/** The links to the chat's copies are never journaled: a copy has the name of its spool file. */
function linkVault(r: OutboxRecord): boolean {
  let found = false;
  for (const image of r.atts) {
    if (image.kind !== 'image' || !image.spool) continue;
    const name = basename(image.spool);
    const { path } = cfg.chatStore().attachmentPath(r.agent, r.chatId, name);
    if (!path || !existsSync(path)) continue;
    setAttVault(image, name);
    found = true;
  }
  return found;
}

/** A message that was on its way when the last run ended: answered, or for the person to decide. */
function settleCutOff(r: OutboxRecord, chats: Map<string, ChatFacts | undefined>): void {
  const facts = factsFor(r, chats);
  const answered = facts?.settled.has(r.qid);
  // A full disk may have refused the question and the hold that tells of it.
  if (r.hold === 'save' || (answered && !facts?.lines.has(r.qid))) rewriteQuestion(r);
  const extra: TransitionExtra = { reason: answered ? null : 'restart', ...(r.hold && { hold: null }) };
  if (!answered) settle(r, 'needs_decision', extra);
  else if (r.state === 'accepted' || settle(r, 'accepted', extra)) settle(r, 'completed', extra);
}

/** The engine had it, but its question never reached the chat: better without a lost picture than not at all. */
function rewriteQuestion(r: OutboxRecord): void {
  try {
    const moved = moveAttsToVault(r);
    if (!writeQuestion(r) && moved.ok) setFlag(r, 'qSaved', true);
  } catch (error) {
    cfg.log(`дозапись вопроса при сверке не удалась (${r.qid}): ${messageOf(error)}`);
  }
}

function settle(r: OutboxRecord, next: OutboxState, extra: TransitionExtra): boolean {
  const written = transition(r, next, extra);
  if (!written) cfg.fateRetry(r, next, extra);
  return written;
}
