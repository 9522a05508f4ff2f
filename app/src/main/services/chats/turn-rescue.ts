import type { ChatMessage, ChatSnapshot } from '../../../shared/chat-records.ts';
import { messageOf } from '../../../shared/errors.ts';
import { type Log, warn } from '../../core/log.ts';

export {
  begin,
  chatOfLiveInstance,
  discard,
  hasLive,
  listOrphans,
  liveAddress,
  orphanAll,
} from './live-turns.ts';

/** Pauses before the retries of one answer. A full disk may be noticed only the next morning. */
const RETRY_DELAYS_MS = [1_000, 3_000, 10_000, 30_000, ...Array<number>(24 * 60).fill(60_000)];

export type SaveDone = (saved: boolean) => void;

export interface RescuePorts {
  append(
    agent: string,
    chatId: string,
    message: ChatMessage,
    snapshot: ChatSnapshot,
  ): { readonly ok: boolean; readonly error?: string };
  /** Whether the chat's journal already holds a message with this id. */
  hasSaved(agent: string, chatId: string, cid: string | undefined): Promise<boolean>;
  readonly now?: () => number;
  readonly setTimer?: (work: () => void, ms: number) => unknown;
  readonly log?: Log;
}

interface SaveJob {
  readonly agent: string;
  readonly chatId: string;
  readonly message: ChatMessage;
  readonly snapshot: ChatSnapshot;
  readonly done: SaveDone | undefined;
  /** Retries scheduled so far. */
  attempt: number;
}

let ports: RescuePorts | undefined;
const waiting = new Set<SaveJob>();
const log: Log = (...line) => (ports?.log ?? warn)(...line);

export function configure(given: RescuePorts): void {
  ports = given;
}

/**
 * Writes an answer line. True: it is in the journal, and `done` is never called. False: it is tried again after
 * rising pauses, and `done` hears once how that ended. A line without an address, or one that tells nothing, is refused
 * for good.
 */
export function saveWithRetry(
  agent: string,
  chatId: string,
  message: ChatMessage | undefined,
  metaUpdate?: ChatSnapshot | null,
  done?: SaveDone,
): boolean {
  if (!ports || !agent || !chatId || !(message?.text?.trim() || message?.work || message?.cut)) return false;
  const snapshot = { ...metaUpdate, updatedAt: (ports.now ?? Date.now)() };
  const job: SaveJob = { agent, chatId, message, snapshot, done, attempt: 0 };
  if (tryOnce(job)) return true;
  scheduleRetry(job);
  return false;
}

function tryOnce({ agent, chatId, message, snapshot }: SaveJob): boolean {
  try {
    const result = ports?.append(agent, chatId, message, snapshot);
    if (result?.ok === true) return true;
    log(`[turn-rescue] хранилище отказало (${agent}/${chatId}): ${result?.error || 'отказ хранилища'}`);
  } catch (error) {
    log(`[turn-rescue] сбой записи спасённого ответа (${agent}/${chatId}):`, messageOf(error));
  }
  return false;
}

function scheduleRetry(job: SaveJob): void {
  const pause = RETRY_DELAYS_MS[job.attempt];
  if (pause === undefined) {
    const tries = RETRY_DELAYS_MS.length + 1;
    log(`[turn-rescue] ответ не сохранён после ${tries} попыток: ${job.agent}/${job.chatId}`);
    job.done?.(false);
    return;
  }
  job.attempt += 1;
  waiting.add(job);
  (ports?.setTimer ?? detachedTimer)(() => void retry(job), pause);
}

async function retry(job: SaveJob): Promise<void> {
  const { agent, chatId, attempt, done } = job;
  const isSaved = await alreadySaved(job);
  if (!waiting.delete(job)) return;
  if (isSaved) {
    log(`[turn-rescue] ответ уже был в журнале — повтор не нужен: ${agent}/${chatId}`);
    done?.(true);
  } else if (tryOnce(job)) {
    log(`[turn-rescue] ответ спасён в журнал с повтора №${attempt}: ${agent}/${chatId}`);
    done?.(true);
  } else scheduleRetry(job);
}

/** The chat's next message is about to be written: the answers that it follows go first, if the disk takes them again. */
export function saveWaiting(agent: string, chatId: string): void {
  for (const job of waiting) {
    if (job.agent !== agent || job.chatId !== chatId || !tryOnce(job)) continue;
    waiting.delete(job);
    queueMicrotask(() => job.done?.(true));
  }
}

/** The person deleted the chat: an answer that still waits would bring it back. Nobody has to care for it any more. */
export function dropChat(agent: string, chatId: string): void {
  for (const job of waiting) {
    if (job.agent !== agent || job.chatId !== chatId) continue;
    waiting.delete(job);
    job.done?.(true);
  }
}

/** A look-up that fails means a normal try: the store itself refuses a second line. */
async function alreadySaved({ agent, chatId, message }: SaveJob): Promise<boolean> {
  try {
    return (await ports?.hasSaved(agent, chatId, message.cid)) === true;
  } catch {
    return false;
  }
}

/** A waiting retry never keeps the process alive: the draft brings the answer back at the next start. */
const detachedTimer = (work: () => void, ms: number) => setTimeout(work, ms).unref();
