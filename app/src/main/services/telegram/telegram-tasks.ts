// A task from Telegram becomes one queued message, and its one result is kept until the bot has stored it.
import { TELEGRAM_LABEL } from '../../../shared/channels/outbox.ts';
import type { ChatMessage } from '../../../shared/chat-records.ts';
import { messageOf } from '../../../shared/errors.ts';
import type { OutboxEvent, QueuedMessage } from '../../../shared/outbox-events.ts';
import { shownText } from '../../../shared/shown-text.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import type * as chatStore from '../chats/chat-store/index.ts';
import type * as outbox from '../outbox/outbox.ts';
import { reasonIn } from '../phone/ovrel-link.ts';
import type { Body } from '../phone/ovrel-remote-protocol.ts';
import type { ColumnRow } from '../phone/ovrel-wire.ts';
import { type BotLine, type HoldNotices, problemIn } from './hold-notices.ts';
import { keyIn, namedAgentOf, type PendingOutcome, type TaskLinks, workingAgent } from './task-links.ts';
import { type Outcome, taskResult } from './task-result.ts';
import { addressOrSay } from './telegram-routes.ts';

export interface TaskPorts {
  readonly outbox: Pick<
    typeof outbox,
    'submit' | 'remotePayload' | 'clientRequestIdMax' | 'clientRequestIdOf' | 'listLabelled'
  >;
  readonly chatStore: Pick<typeof chatStore, 'getChatMeta' | 'readJournalSync'>;
}

interface TasksDeps extends BotLine {
  ports(): TaskPorts;
  readonly links: TaskLinks;
  readonly holds: HoldNotices;
  /** The column of the published route that the task names. */
  resolveRoute(task: Body): ColumnRow | undefined;
  yesElsewhere(chat: ColumnRow, words: string): string | undefined;
  /** Whether a question of the chat's agent waits for a message. */
  hasAsked(chat: ColumnRow): boolean;
}

export function createTelegramTasks({ ports, links, holds, write, log, ...deps }: TasksDeps) {
  function link(
    key: string,
    qid: string,
    { agent, chatId }: { agent: string; chatId: string },
    requestId = '',
  ): PendingOutcome {
    const sessionId = addressOrSay(chatId, log);
    return links.remember({
      key,
      requestId,
      qid,
      namedAgent: namedAgentOf(agent),
      sessionId,
      at: Date.now(),
      holdRound: 0,
    });
  }

  /** The task that `submit` is taking in: the queue announces its record before it answers. */
  let entering: { key: string; requestId: string } | undefined;

  function pendingFor(
    qid: string,
    hint: { agent: string; chatId: string; crid?: string | null },
  ): PendingOutcome | undefined {
    const known = links.ofQid(qid);
    if (known) return known;
    const label = hint.crid || ports().outbox.clientRequestIdOf(qid) || '';
    const key = label.startsWith(TELEGRAM_LABEL) ? label.slice(TELEGRAM_LABEL.length) : '';
    if (!key || links.wasLed(key)) return undefined;
    if (key === entering?.key) return link(key, qid, hint, entering.requestId);
    log(`связь работы восстановлена из записи очереди: ${key}`);
    return link(key, qid, hint);
  }

  /** The first outcome stays; a later one only writes it again. */
  function finish(pending: PendingOutcome, outcome: () => Outcome): void {
    if (pending.outcome) return void write(pending.outcome);
    const { key } = pending;
    pending.outcome = taskResult(pending, outcome());
    holds.dropHoldNotice(pending);
    const isSaved = links.savePending();
    if (!isSaved)
      log(
        `ВНИМАНИЕ: ответ держу только в памяти, на диск он не записан — перезапуск приложения его потеряет: ${key}`,
      );
    if (!write(pending.outcome))
      log(
        `связь с мостом потеряна, ${isSaved ? 'ответ ждёт восстановления' : 'а ответ не записан на диск'}: ${key}`,
      );
  }

  function answerFromChat(pending: PendingOutcome, chatId: string): ChatMessage | undefined {
    try {
      const journal = ports().chatStore.readJournalSync(workingAgent(pending), chatId);
      return journal?.messages.findLast(
        ({ role, sourceQids }) => role === 'bot' && sourceQids?.includes(pending.qid),
      );
    } catch (error) {
      log(`переписка чата не прочитана: ${messageOf(error)}`);
      return undefined;
    }
  }

  function onState(rec: QueuedMessage): void {
    const pending = pendingFor(rec.qid, rec);
    if (!pending) return;
    if (rec.state === 'failed' || rec.state === 'canceled')
      finish(pending, () => ({
        error: `app turn ${rec.state}: ${rec.reason || 'unknown'}`,
        text: problemIn(rec) ?? t(rec.reason === 'stopped' ? 'chat.stopMark' : 'queue.canceledUnsent'),
      }));
    else if (rec.state === 'completed')
      finish(pending, () => {
        const answer = answerFromChat(pending, rec.chatId);
        return answer && (textOf(answer.text) || answer.cut)
          ? { answer: { ...answer, text: shownText(answer, pending.qid) } }
          : { error: 'app turn completed without text answer', text: t('queue.turnEmpty') };
      });
    else if (rec.hold) holds.tellHold(pending, rec.hold, rec);
    else holds.dropHoldNotice(pending);
  }

  /** The queue sets this hold without an event, and a task that was cut off has no hold at all. */
  function tellRestartHold(rec: QueuedMessage, notBefore: number): void {
    const waits = rec.state === 'needs_decision' || (rec.state === 'queued' && rec.hold === 'restart');
    const pending = waits && pendingFor(rec.qid, rec);
    if (pending) holds.tellHold(pending, 'restart', rec, notBefore);
  }

  return {
    /** Throws the reason when the task can't be queued. */
    takeTask(task: Body): void {
      const { outbox } = ports();
      const key = keyIn(task);
      if (!key) throw new Error('у задания нет ключа');
      if (links.ofKey(key) || links.wasLed(key)) return;
      const column = deps.resolveRoute(task);
      if (!column) throw new Error('этот чат не открыт в окне приложения');
      const text = deps.yesElsewhere(column, textOf(task.text));
      if (text) {
        const { agent, chatId } = column;
        const address = { key, requestId: textOf(task.requestId), namedAgent: namedAgentOf(agent) };
        const sessionId = addressOrSay(chatId, log);
        write(taskResult({ ...address, sessionId }, { error: 'a card waits for this yes', text }));
        return;
      }
      const label = TELEGRAM_LABEL + key;
      if (label.length > outbox.clientRequestIdMax()) throw new Error('ключ задания слишком длинный');
      entering = { key, requestId: textOf(task.requestId) };
      const isReply = deps.hasAsked(column);
      try {
        const answer = outbox.submit(label, outbox.remotePayload(column, textOf(task.text)));
        if (!answer.ok) throw new Error(answer.error);
        const pending = links.ofKey(key) ?? link(key, answer.qid, column, entering.requestId);
        pending.isReply = isReply;
        links.savePending();
        // The link was lost, and the message may have ended long ago: no event would come any more.
        if (answer.dup)
          for (const rec of outbox.listLabelled(label)) if (rec.qid === answer.qid) onState(rec);
      } finally {
        entering = undefined;
      }
    },

    onOutboxEvent(event: OutboxEvent): void {
      if (event.kind === 'state') onState(event.rec);
      if (event.kind !== 'answerSaved') return;
      const { msg } = event;
      // The workspace ended in mid-answer: the person is asked whether it goes on, and its end is the result.
      if (msg.cut === 'died') return;
      // Without a word it is no answer: the state that follows tells why. What was done before a Stop is told here.
      const hasWorked = listOf(msg.work?.items).some((item) => recordOf(item).k !== 'user');
      if (!textOf(msg.text).trim() && (msg.cut === 'failed' || !hasWorked)) return;
      // What the agent said before its question answers nothing, and the reply to that belongs to the same work.
      const [, ...joined] = msg.sourceQids ?? [];
      const reply = joined.every((qid) => links.ofQid(qid)?.isReply) ? joined[0] : undefined;
      const answered = (msg.sourceQids ?? []).flatMap((qid) => pendingFor(qid, event) ?? []);
      for (const [at, pending] of answered.entries()) {
        // One that joined later may have only a part of the answer.
        const text = shownText(msg, reply ?? pending.qid);
        const isAbove = at > 0 && (reply !== undefined || text === shownText(msg));
        const answer = isAbove
          ? { role: msg.role, text: t('main.telegram.answeredAbove') }
          : { ...msg, text };
        finish(pending, () => ({ answer }));
      }
    },

    tellRestartHold,

    acceptAck(ack: Body): void {
      const pending = links.ofKey(keyIn(ack));
      // An open task has nothing to acknowledge: this answers the refusal of an earlier try under the same key.
      if (!pending?.outcome) return;
      if (ack.accepted === true) {
        links.acknowledge(pending);
        if (!links.savePending())
          log(`запись о принятом ответе осталась на диске, снимется при следующей записи: ${pending.key}`);
      } else log(`мост не принял ответ, держу у себя: ${reasonIn(ack)} · ${pending.key}`);
    },

    resendPendingOutcomes(): void {
      for (const { key, outcome } of links.all()) {
        if (!outcome) continue;
        if (!write(outcome)) return;
        log(`ответ дослан после восстановления связи: ${key}`);
      }
    },
  };
}
