import { messageOf } from '../../../../shared/errors.ts';
import { warn } from '../../../core/log.ts';
import {
  type Hold,
  type ImageAttachment,
  type JournaledRecord,
  type OutboxRecord,
  type OutboxState,
  type PutLine,
  type ResendPrep,
  RUNTIME_FLAGS,
  type RuntimeFlag,
  type StLine,
  type TransitionExtra,
} from '../outbox-types.ts';
import { applyLine, applySeal } from './outbox-apply.ts';
import { writeLine } from './outbox-journal.ts';
import { forgetReceipts, noteReceipt } from './outbox-receipts.ts';
import { buildStLine, canTransition, RETRY_SPINS_MAX, TERMINAL } from './outbox-states.ts';

export { userSourceOf } from '../intake/message-source.ts';
export { type DeliveryReceipt, deliveryReceipt } from './outbox-receipts.ts';

interface RecordConfig {
  now(): number;
  log(text: string): void;
  onEvent(r: OutboxRecord): void;
  onTerminal(r: OutboxRecord): void;
}

const CRID_CAP = 512;

const byQid = new Map<string, OutboxRecord>();
const byCrid = new Map<string, string>();
/** The unsettled messages of each chat, so that a pass costs what waits, not what ever was sent. */
const unsettled = new Map<string, Set<OutboxRecord>>();

let cfg: RecordConfig = {
  now: Date.now,
  log: (text) => warn(`[outbox] ${text}`),
  onEvent: () => {},
  onTerminal: () => {},
};

export function init(config: RecordConfig): void {
  cfg = config;
}

export function reset(): void {
  byQid.clear();
  byCrid.clear();
  unsettled.clear();
  forgetReceipts();
}

export function put(rec: JournaledRecord, crid: string | null): boolean {
  if (tryWrite({ t: 'put', at: rec.stateAt, rec })) return false;
  store(rec, rec.stateAt);
  if (crid) rebindCrid(crid, rec.qid);
  return true;
}

/** The only change of state: the line first, then memory, the event and the terminal hook. */
export function transition(r: OutboxRecord, next: OutboxState, extra?: TransitionExtra): boolean {
  if (!canTransition(r.state, next)) return false;
  const line = buildStLine(r, next, extra, cfg.now());
  // The engine has the message, whatever the disk takes.
  noteReceipt(r, line);
  const failure = tryWrite(line);
  if (failure) {
    cfg.log(`диск отказал на переходе ${r.qid}→${next}: ${failure}`);
    return false;
  }
  applyLine(r, line);
  if (TERMINAL.has(next)) settle(r);
  cfg.onEvent(r);
  if (TERMINAL.has(next)) cfg.onTerminal(r);
  return true;
}

export function notePrep(r: OutboxRecord, prep: ResendPrep): boolean {
  if (!writeNote(r, { resendPrep: prep }, 'подготовка решения не легла на диск')) return false;
  r.pendPrep = prep;
  return true;
}

/** For a record that stands in `queued`; any other is sealed by its transition. */
export function noteSeal(r: OutboxRecord, id: string): boolean {
  if (!writeNote(r, { s: 'queued', resendSeal: id }, 'печать решения не легла на диск')) return false;
  applySeal(r, id, cfg.now());
  cfg.onEvent(r);
  return true;
}

/** Memory first: a hold is worked out afresh from the facts, its line is a chronicle. */
export function noteHold(r: OutboxRecord, hold: Hold | null, failText: string, announce: boolean): void {
  r.hold = hold;
  writeNote(r, { hold }, failText);
  if (announce) cfg.onEvent(r);
}

/** Memory alone: the disk takes no line, and the next one that it takes clears this. */
export function noteUnwritten(r: OutboxRecord): void {
  if (r.reason === 'disk') return;
  r.reason = 'disk';
  cfg.onEvent(r);
}

export function noteQOrphan(r: OutboxRecord, value: boolean): void {
  const onDisk = Boolean(r.qOrphanDisk);
  if (onDisk !== value && writeNote(r, { qOrphan: value }, 'строка долга уборки не легла'))
    r.qOrphanDisk = value;
  r.qOrphan = value;
}

export function intendQOrphan(r: OutboxRecord, value: boolean): void {
  r.qOrphan = value;
}

export function setFlag(r: OutboxRecord, key: RuntimeFlag, value: boolean): void {
  if (!RUNTIME_FLAGS.includes(key)) throw new Error(`outbox-record: незнакомый runtime-флаг ${key}`);
  r[key] = value;
}

/** In memory alone: a message that is sent again is told anew. */
export function noteNews(r: OutboxRecord, news: readonly string[]): void {
  r.news = news;
}

/** Why its turn failed: for whoever is away. The desk has it in the chat. */
export function noteFailure(r: OutboxRecord, failure: string | undefined): void {
  r.failure = failure;
}

export function spinExceeded(r: OutboxRecord): boolean {
  r.retrySpins = (r.retrySpins ?? 0) + 1;
  return r.retrySpins > RETRY_SPINS_MAX;
}

/** Maps a request id to its message; the oldest of more than `CRID_CAP` goes. */
export function rebindCrid(crid: string, qid: string): void {
  byCrid.set(crid, qid);
  if (byCrid.size <= CRID_CAP) return;
  const [oldest] = byCrid.keys();
  if (oldest !== undefined) byCrid.delete(oldest);
}

export function setAttVault(a: ImageAttachment, name: string): void {
  a.vault = name;
}

export function clearAttSpool(a: ImageAttachment): void {
  a.spool = null;
}

export function setViewInstance(r: OutboxRecord, instanceId: string): void {
  if (r.view) r.view.instanceId = String(instanceId);
}

/** Load only: no line is written and no event sent. */
export function rehydratePut({ rec, at }: Pick<PutLine, 'rec' | 'at'>): void {
  rec.state = 'queued';
  store(rec, at);
  if (rec.crid && typeof rec.crid === 'string') rebindCrid(rec.crid, rec.qid);
}

/** Load only: false when the line's move is refused and nothing changed. */
export function rehydrateLine(r: OutboxRecord, line: StLine): boolean {
  if (canTransition(r.state, line.s)) noteReceipt(r, line);
  const applied = applyLine(r, line);
  if (TERMINAL.has(r.state)) settle(r);
  return applied;
}

/** The chat's messages that are still to be settled, in queue order. */
export function listChat(agent: string, chatId: string): OutboxRecord[] {
  return [...(unsettled.get(laneOf({ agent, chatId })) ?? [])].sort((a, b) => a.seq - b.seq);
}

export const getRec = (qid: string): OutboxRecord | undefined => byQid.get(qid);
export const hasRec = (qid: string): boolean => byQid.has(qid);
export const recCount = (): number => byQid.size;
export const allRecs = (): IterableIterator<OutboxRecord> => byQid.values();
export const hasCrid = (crid: string): boolean => byCrid.has(crid);
export const getCrid = (crid: string): string | undefined => byCrid.get(crid);

const laneOf = (r: { agent: string; chatId: string }): string => `${r.agent}|${r.chatId}`;

function store(r: OutboxRecord, at: number): void {
  r.orderedAt = at;
  byQid.set(r.qid, r);
  const lane = unsettled.get(laneOf(r));
  if (lane) lane.add(r);
  else unsettled.set(laneOf(r), new Set([r]));
}

function settle(r: OutboxRecord): void {
  const lane = unsettled.get(laneOf(r));
  lane?.delete(r);
  if (lane?.size === 0) unsettled.delete(laneOf(r));
}

/** Writes a line that keeps the record's state. */
function writeNote(r: OutboxRecord, fields: Partial<StLine>, failText: string): boolean {
  const failure = tryWrite({ t: 'st', at: cfg.now(), qid: r.qid, s: r.state, ...fields });
  if (failure) cfg.log(`${failText} (${r.qid}): ${failure}`);
  return !failure;
}

/** The reason why the line is not on disk, or null. */
function tryWrite(line: PutLine | StLine): string | null {
  try {
    writeLine(line);
    return null;
  } catch (error) {
    return messageOf(error) || 'unknown';
  }
}
