// Tells the person in Telegram that a task waits for a decision at the computer. A hold and a card are announced only
// once, so a notice is kept until the bot acknowledges it.
import { sha256Hex } from '../../../control-core/records/digests.ts';
import type { QueuedMessage } from '../../../shared/outbox-events.ts';
import { problemOf } from '../../../shared/outbox-problem.ts';
import { t, uiLang } from '../../core/i18n.ts';
import { maskedCut } from '../phone/masked.ts';
import { reasonIn } from '../phone/ovrel-link.ts';
import type { Body } from '../phone/ovrel-remote-protocol.ts';
import { type HoldNotice, type PendingOutcome, type TaskLinks, workingAgent } from './task-links.ts';

export interface BotLine {
  write(message: object): boolean;
  log(line: string): void;
}

/** The empty text calls nobody: the queue lifts that hold by itself. */
const HOLD_WORDS = new Map([
  ['restart', 'сообщение пережило перезапуск приложения — подтверди отправку'],
  ['acct', 'сменился аккаунт Codex — верни прежний или подтверди заново'],
  ['mode', 'права или режим чата разошлись со снимком отправки'],
  ['save', ''],
]);
const HOLD_ACK_TIMEOUT_MS = 60_000;

interface Waiting {
  /** For the log. */
  readonly key: string;
  readonly notice: Pick<HoldNotice, 'message' | 'tries'>;
  readonly notBefore?: number;
  accepted(): void;
}

/** A card or a message that the person has to settle, of a task from outside. */
interface CardNotice {
  readonly permId: string;
  readonly agent: string;
  readonly sessionId: string;
  readonly text: string;
  /** What tells it from an earlier notice of the same card or message, where that isn't the text. */
  readonly about?: string;
  /** All notices with the same one are told once. */
  readonly once?: string;
}

export type HoldNotices = ReturnType<typeof createHoldNotices>;

export function createHoldNotices(links: TaskLinks, { write, log }: BotLine) {
  /** An acknowledgement names no notice, so only one is ever on its way. */
  let awaiting: (Waiting & { readonly at: number }) | undefined;
  const cards = new Map<string, Waiting>();

  function waitingOf(link: PendingOutcome): Waiting[] {
    const notice = link.holdNotice;
    if (!notice) return [];
    const accepted = () => {
      if (notice.round !== link.holdRound) return;
      link.holdTold = notice.hold;
      if (link.holdNotice === notice) link.holdNotice = undefined;
    };
    return [{ key: link.key, notice, notBefore: notice.notBefore, accepted }];
  }

  function resendHoldNotices(): void {
    if (awaiting) {
      if (Date.now() - awaiting.at < HOLD_ACK_TIMEOUT_MS) return;
      log(`расписки за весть об удержании нет дольше срока, место освобождаю: ${awaiting.key}`);
      awaiting = undefined;
    }
    // A notice that the bot keeps refusing yields to the others.
    const [next] = [...[...links.all()].flatMap(waitingOf), ...cards.values()]
      .filter(({ notBefore = 0 }) => Date.now() >= notBefore)
      .sort((a, b) => a.notice.tries - b.notice.tries);
    if (!next || !write(next.notice.message)) return;
    next.notice.tries += 1;
    awaiting = { ...next, at: Date.now() };
  }

  /** Ends the round. Its number is part of the delivery id, which the bot remembers across our restarts. */
  function dropHoldNotice(link: PendingOutcome): void {
    if (!link.holdNotice && !link.holdTold) return;
    link.holdNotice = undefined;
    link.holdTold = '';
    link.holdRound += 1;
    links.savePending();
  }

  return {
    resendHoldNotices,
    dropHoldNotice,

    tellHold(link: PendingOutcome, hold: string, rec: QueuedMessage, notBefore = 0): void {
      if (link.outcome || link.holdTold === hold || link.holdNotice?.hold === hold) return;
      if (link.holdTold) dropHoldNotice(link);
      const words = HOLD_WORDS.get(hold) ?? hold;
      if (words) {
        link.holdNotice = {
          hold,
          round: link.holdRound,
          tries: 0,
          message: noticeOf(link, hold, words, rec),
          notBefore,
        };
        resendHoldNotices();
      } else log(`удержание снимет сама очередь, владельца не зову: ${hold} · ${link.key}`);
    },

    /** Of each message that meets it, the same card is told once. */
    tellCard(notice: CardNotice, notBefore = 0, qid = ''): void {
      const { permId, agent, sessionId, text, about = text } = notice;
      const { once = [permId, about, qid].join('\n') } = notice;
      const deliveryId = `card-${sha256Hex(once).slice(0, 32)}`;
      const message = messageOf(agent, sessionId, text, deliveryId);
      cards.set(permId, {
        key: permId,
        notice: { tries: 0, message },
        notBefore,
        accepted: () => cards.delete(permId),
      });
      resendHoldNotices();
    },

    /** The card is closed: nobody has to come for it any more. */
    dropCard: (permId: string): void => void cards.delete(permId),

    acceptHoldAck(ack: Body): void {
      if (!awaiting) return;
      const { key, accepted } = awaiting;
      awaiting = undefined;
      // It goes again at the next tick: a retry at once would loop with a refusing bot.
      if (ack.accepted !== true)
        log(`мост не принял весть об удержании, держу её у себя: ${reasonIn(ack)} · ${key}`);
      else {
        accepted();
        resendHoldNotices();
      }
    },

    /** The connection is gone, and with it the acknowledgement. */
    release(): void {
      awaiting = undefined;
    },
  };
}

function noticeOf(link: PendingOutcome, hold: string, words: string, rec: QueuedMessage) {
  const what = (uiLang() !== 'ru' || goesOnByWriting(rec)) && problemLabel(rec);
  return messageOf(
    workingAgent(link),
    link.sessionId,
    what
      ? waitsText(rec, what)
      : `Задание с телефона ждёт твоего решения в окне приложения: ${words}\nРабота не отменена — ответ придёт сюда, когда решишь.`,
    `hold-${sha256Hex(`${hold}\n${link.key}\n${link.holdRound}`).slice(0, 32)}`,
  );
}

/** Enough of a task to tell which one is meant. */
const TASK_SHOWN_MAX = 80;
const FAILURE_MAX = 1000;

/** What the desk says of a message that it can't bring on by itself. */
export const problemIn = (rec: QueuedMessage): string | undefined =>
  rec.failure ? maskedCut(rec.failure, FAILURE_MAX) : problemOf(rec, t)?.text;

/** The task and what it waits for. */
export const problemLabel = (rec: QueuedMessage, problem = problemIn(rec)): string | undefined =>
  problem && `${maskedCut(rec.text.trim(), TASK_SHOWN_MAX)}\n${problem}`;

/**
 * Of what was sent from away: work that was cut off or failed goes on with the next message, and so does what no agent
 * had yet at a restart. What was refused, as for its picture, never reached the agent.
 */
function goesOnByWriting({ state, reason, hold }: QueuedMessage): boolean {
  const hasFailed = state === 'failed' && (reason === 'turnFailed' || reason === 'noAnswer');
  return hasFailed || state === 'needs_decision' || (state === 'queued' && hold === 'restart');
}

export const waitsText = (rec: QueuedMessage, what: string): string =>
  t(goesOnByWriting(rec) ? 'main.telegram.goesOnByWriting' : 'main.telegram.waitsAtDesk', { what });

const messageOf = (engine: string, sessionId: string, text: string, deliveryId: string) => ({
  type: 'enqueue-notification',
  payload: {
    engine,
    kind: 'attention',
    text,
    ...(sessionId && { sessionId }),
    context: 'задание с телефона',
    deliveryId,
  },
});
