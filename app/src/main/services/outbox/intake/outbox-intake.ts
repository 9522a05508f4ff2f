/*
 * Turns an untrusted payload from a window, the phone or Telegram into a journaled record and sets
 * the queue going. `submit` checks the fields, answers a repeated request with the first message's
 * id, takes in the attachments, and writes the record with `put`. Only after that write do the
 * chat store, the watcher, the listeners and the pump learn of the message, so nobody acts on one
 * that a restart would lose. `init` must have run before, as the configuration is module state
 * that `submit` and its helpers share.
 */
import { createHash, randomBytes } from 'node:crypto';
import {
  PHONE_LABEL,
  type PlaceInTurn,
  QUOTES_MAX,
  type SubmitAnswer,
  TELEGRAM_LABEL,
  TEXT_MAX,
} from '../../../../shared/channels/outbox.ts';
import { isRecord, listOf, recordOf, textOf } from '../../../../shared/values.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import { pictureName } from '../../files/safe-name.ts';
import { request } from '../dispatch/outbox-pump.ts';
import type { Watcher } from '../dispatch/outbox-view.ts';
import type { JournaledRecord, ModeNow, ModeSnap, OutboxRecord, TurnSettings } from '../outbox-types.ts';
import { getCrid, hasCrid, hasRec, put, rebindCrid } from '../records/outbox-record.ts';
import { quoteText } from '../turn-text/compose-ask.ts';
import { cleanSpool, intakeAtts } from './outbox-atts.ts';
import { continueCutOff } from './outbox-decide.ts';

interface SubmitConfig {
  load(): void;
  now(): number;
  runId: string;
  agents: ReadonlySet<string>;
  safeId: RegExp;
  nextSeq(): number;
  policySnap(agent: string): { perm: string };
  currentAcct(): string;
  giveToChat(path: string, agent: string, chatId: string, name?: string): string;
  subscribe(window: PageHandle): void;
  watch(instanceId: string, data: Watcher): void;
  announce(rec: OutboxRecord): void;
  storeChat(rec: JournaledRecord): void;
  damaged(): boolean;
}

/**
 * Longer ids are refused, while the two limits below cut silently: a shortened id could match
 * another request, a shortened list or setting cannot.
 */
const CLIENT_REQUEST_ID_MAX = 80;
const PROFILES_MAX = 32;
const SETTING_MAX = 64;

let cfg: SubmitConfig | null = null;
/**
 * Keeps generated ids apart when several messages without a request id arrive in the same
 * millisecond.
 */
let counter = 0;

export function init(config: SubmitConfig): void {
  cfg = config;
}

export const clientRequestIdMax = (): number => CLIENT_REQUEST_ID_MAX;

/** The one door into the queue: answers ok only when the message is on disk. */
export function submit(clientRequestId: unknown, payload: unknown, window?: PageHandle | null): SubmitAnswer {
  if (!cfg) throw new Error('outbox is not configured');
  cfg.load();
  if (window) cfg.subscribe(window);

  // The payload may be anything, even null. It then reads as a record without fields and is
  // refused for its agent.
  const sent = recordOf(payload);
  const { agent, chatId, instanceId } = sent;
  if (typeof agent !== 'string' || !cfg.agents.has(agent)) return refuse('agent');
  if (!isId(chatId)) return refuse('chatId');
  if (!isId(instanceId)) return refuse('instanceId');

  // Never cut: two requests with the same beginning would become one, and the second message vanish.
  const crid = textOf(clientRequestId);
  if (crid.length > CLIENT_REQUEST_ID_MAX) return refuse('clientRequestId');
  // The quick way for ids still remembered. Nothing of the repeated payload is read, so changed
  // words do not alter the queued message.
  if (crid && hasCrid(crid)) return { ok: true, qid: getCrid(crid) as string, dup: true };

  const text = textOf(sent.text);
  const quotes = listOf(sent.quotes).map(quoteText).filter(Boolean);
  if (text.length > TEXT_MAX || quotes.length > QUOTES_MAX) return refuse('textTooLong');

  // The second check for a repeat: the memory of request ids can lose one while its record
  // remains. The id derived from it is the same as before and leads to that record, and the
  // binding is renewed.
  const qid = qidOf(crid);
  if (crid && hasRec(qid)) {
    rebindCrid(crid, qid);
    return { ok: true, qid, dup: true };
  }
  const { giveToChat } = cfg;
  // `map` keeps an entry for each given item, even a malformed one, because the loop over the
  // pictures looks up the original path by position.
  const given = listOf(sent.atts).map((item) =>
    isRecord(item) && item.kind === 'file' && isText(item.path)
      ? { ...item, path: giveToChat(item.path, agent, chatId) }
      : item,
  );
  const taken = intakeAtts(qid, given);
  // Nothing has been journaled or numbered yet, so a refusal here needs no record taken back.
  if ('error' in taken) return refuse(taken.error);
  for (const [at, attachment] of taken.atts.entries()) {
    if (attachment.kind !== 'image' || !attachment.spool) continue;
    const shown = pictureName(attachment.name, attachment.spool);
    giveToChat(textOf(recordOf(given[at]).path), agent, chatId, shown);
  }
  // Can only be decided once the attachments are known, since a file or a picture without words is
  // a message, too.
  if (!text && quotes.length === 0 && taken.atts.length === 0) return refuse('empty');

  const modeNow = recordOf(sent.modeNow) as ModeNow;
  const rec: JournaledRecord = {
    v: 2,
    qid,
    crid: crid || null,
    runId: cfg.runId,
    agent: agent as JournaledRecord['agent'],
    chatId,
    ...(isText(sent.project) && { project: sent.project }),
    acct: agent === 'codex' ? cfg.currentAcct() || '' : '',
    seq: cfg.nextSeq(),
    state: 'queued',
    stateAt: cfg.now(),
    hold: null,
    reason: null,
    text,
    quotes,
    atts: taken.atts,
    extraProfiles: listOf(sent.extraProfiles).filter(isText).slice(0, PROFILES_MAX),
    settings: sanitizeSettings(sent.settings),
    brainSel: isRecord(sent.brainSel) ? sent.brainSel : null,
    modeSnap: { ...modeNow, perm: cfg.policySnap(agent).perm } satisfies ModeSnap,
    view: { instanceId, ...placeOf(sent.place) },
    attemptId: null,
    appTurnId: null,
  };
  // The pictures were spooled before the record was written. When the write fails no record will
  // own those files, so they are removed; the sender may use the same request id again.
  if (!put(rec, crid)) {
    cleanSpool(rec);
    return refuse('disk');
  }
  cfg.storeChat(rec);
  // The first message of a fresh window must not wait until the window opens the chat.
  cfg.watch(instanceId, { agent, chatId, modeNow });
  // The watcher is registered first, then the record is announced, and the pump is asked last, so
  // a turn that starts at once already has a window to report to.
  cfg.announce(rec);
  // The prefix of the request id tells that the message came from the phone or from Telegram.
  if (crid.startsWith(PHONE_LABEL) || crid.startsWith(TELEGRAM_LABEL)) continueCutOff(rec);
  request(agent, chatId, 'submit');
  return { ok: true, qid, ...(cfg.damaged() && { damaged: true }) };
}

/** The same request id gives the same question id, so that a retry folds with a line that did reach the disk. */
function qidOf(crid: string): string {
  if (crid) return `q${createHash('sha256').update(crid, 'utf8').digest('hex').slice(0, 16)}`;
  counter++;
  // Without a request id each call gives a new id. At time 1000 the first one is `qrs`, four
  // random hex digits and `1`, as 1000 is `rs` in base 36.
  return `q${(cfg?.now() ?? 0).toString(36)}${randomBytes(2).toString('hex')}${counter % 1000}`;
}

/**
 * A place that is incomplete or malformed is left out, not refused: the message matters more than
 * where it stands in the answer.
 */
function placeOf(value: unknown): { place?: PlaceInTurn } {
  const { turnId, at } = recordOf(value);
  return isId(turnId) && Number.isSafeInteger(at) ? { place: { turnId, at: Number(at) } } : {};
}

/**
 * Builds a new object from known keys, so unknown ones never reach the journal. `web` and `fork`
 * always become booleans; the text settings are absent unless text was given.
 */
function sanitizeSettings(value: unknown): TurnSettings {
  const given = recordOf(value);
  const settings: TurnSettings = { web: Boolean(given.web), fork: Boolean(given.fork) };
  for (const key of ['model', 'effort', 'mode', 'sandbox'] as const) {
    const setting = given[key];
    if (isText(setting)) settings[key] = setting.slice(0, SETTING_MAX);
  }
  return settings;
}

const refuse = (error: string): SubmitAnswer => ({ ok: false, error });
const isText = (value: unknown): value is string => typeof value === 'string';
/**
 * Also false while nothing is configured, because `cfg?.safeId` then yields undefined.
 */
const isId = (value: unknown): value is string => isText(value) && cfg?.safeId.test(value) === true;
