// The workspace's side of the bot's socket. One connection carries both the tasks from Telegram and the phone remote.
import { randomUUID } from 'node:crypto';
import { type Stats, unwatchFile, watchFile } from 'node:fs';
import { AGENT_NAMES } from '../../../shared/agent-names.ts';
import { isFromAway, PHONE_LABEL, SCHEDULED_LABEL, STILL_AWAY_MS } from '../../../shared/channels/outbox.ts';
import { CALL_AFTER_MS } from '../../../shared/channels/phone.ts';
import type { OutboxEvent, QueuedMessage } from '../../../shared/outbox-events.ts';
import { saysGoOn } from '../../../shared/says-go-on.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { orElse } from '../../core/attempt.ts';
import { botSocketPath } from '../../core/bot-socket.ts';
import { crashHold } from '../../core/crash-hold.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { promisesAnswer } from '../engines/promised-answer.ts';
import { isInFlight } from '../outbox/dispatch/save-hold.ts';
import { maskedCut, maskedMessage, maskedTitle } from '../phone/masked.ts';
import { createOvrelLink, type PhonePort } from '../phone/ovrel-link.ts';
import type { Body } from '../phone/ovrel-remote-protocol.ts';
import type { ColumnRow, OutboxListener } from '../phone/ovrel-wire.ts';
import { createBotWire } from './bot-wire.ts';
import { createHoldNotices, problemLabel, waitsText } from './hold-notices.ts';
import { ownedConnection } from './owned-socket.ts';
import { createTaskLinks, keyIn, namedAgentOf } from './task-links.ts';
import { taskResult } from './task-result.ts';
import { addressOrSay, buildRoutes } from './telegram-routes.ts';
import { createTelegramTasks, type TaskPorts } from './telegram-tasks.ts';

interface BridgeDeps extends TaskPorts {
  getEnabledRoots(): readonly string[];
  getUserDataDir(): string;
  /** Whether this agent needs no plan. */
  editsByItself(agent: string): boolean;
  readonly ovrelCall?: PhonePort;
  readonly ovrelBeat?: () => void;
  log?(line: string): void;
  readonly socketPath?: string;
}

/** Whoever set these tasks may be away, and sees nothing that waits at the desk. */
const AWAY_LABELS = [PHONE_LABEL, SCHEDULED_LABEL];
const LOOK_FOR_BOT_MS = 2000;
const REPLY_MAX = 4000;
const TITLE_MAX = 80;
const ADDRESS = ['agent', 'sessionId', 'chatId', 'instanceId'] as const;

interface OfChat {
  readonly agent: string;
  readonly chatId: string;
}

interface OpenCard extends OfChat {
  readonly permId: string;
  readonly label: string;
  readonly isOnPhone: boolean;
  readonly hearsMessages?: boolean | undefined;
  readonly isPlan?: boolean;
  isYes?(words: string): boolean;
}

export function createTelegramBridge() {
  let bag: BridgeDeps | undefined;
  let watchers: readonly ColumnRow[] = [];
  const openCards = new Map<string, OpenCard>();
  /** The messages that were answered while their turn went on. */
  const replied = new Set<string>();

  function deps(): BridgeDeps {
    if (!bag) throw new Error('telegram bridge is not configured');
    return bag;
  }

  const socketPath = (): string => deps().socketPath ?? botSocketPath();
  /** A bot that comes up late would wait for up to a minute, with a phone that is being paired. */
  const onSocketChanged = ({ ino }: Stats): void => {
    if (ino) wire.retryNow();
  };

  const log = (line: string): void => (bag?.log ?? warn)(`[telegram-bridge] ${line}`);
  const wire = createBotWire({
    log,
    connect: () => ownedConnection(socketPath()),
    onConnect() {
      refreshRoutes();
      write(remote.registration());
      resend();
      remote.startBeat();
    },
    onTick() {
      resend();
      refreshRoutes();
    },
    onMessage,
    onClose() {
      holds.release();
      remote.stopBeat();
    },
  });
  const write: (message: object) => boolean = wire.write;
  const remote = createOvrelLink({
    write,
    log,
    getPort: () => bag?.ovrelCall,
    getBeat: () => bag?.ovrelBeat,
  });
  const links = createTaskLinks(() => deps().getUserDataDir(), log);
  const holds = createHoldNotices(links, { write, log });
  const hasAsked = (chat: OfChat) =>
    [...openCards.values()].some((card) => card.hearsMessages && isOf(chat)(card));
  const tasks = createTelegramTasks({
    ...{ ports: deps, links, holds, resolveRoute, yesElsewhere, hasAsked, write, log },
  });

  const currentRoutes = () => buildRoutes(watchers, deps().chatStore, deps().getEnabledRoots()[0] ?? '', log);

  function refreshRoutes(): void {
    if (wire.isUp()) write({ type: 'register-routes', routes: currentRoutes() });
  }

  function resolveRoute(task: Body): ColumnRow | undefined {
    const route = currentRoutes().find((each) => ADDRESS.every((field) => each[field] === task[field]));
    return route && watchers.find(({ instanceId }) => instanceId === route.instanceId);
  }

  function resend(): void {
    tasks.resendPendingOutcomes();
    holds.resendHoldNotices();
  }

  function onMessage(line: unknown): void {
    const message = recordOf(line);
    try {
      if (remote.onMessage(message)) return;
      if (message.type === 'pong') wire.onPong();
      else if (message.type === 'task-result-ack') tasks.acceptAck(message);
      else if (message.type === 'notification-ack') holds.acceptHoldAck(message);
      else if (message.type === 'task') tasks.takeTask(message);
    } catch (error) {
      refuse(message, maskedMessage(error) || 'неизвестный сбой');
    }
  }

  /** Written once and kept nowhere. */
  function refuse(task: Body, reason: string): void {
    log(`задание не принято: ${reason}`);
    if (task.type !== 'task' || !keyIn(task)) return;
    const address = {
      key: textOf(task.issuanceKey),
      requestId: textOf(task.requestId),
      namedAgent: namedAgentOf(task.agent),
      sessionId: textOf(task.sessionId),
    };
    write(taskResult(address, { error: `приложение не приняло задание: ${reason}` }));
  }

  function tellPhoneProblem(rec: QueuedMessage, notBefore = 0): void {
    const { qid, crid, state, cutTurn } = rec;
    if (!AWAY_LABELS.some((label) => crid?.startsWith(label))) return;
    // The window itself tells how a scheduled task has ended.
    const isTold = state === 'failed' && crid?.startsWith(SCHEDULED_LABEL);
    const label = isTold ? undefined : problemLabel(rec);
    // Why it failed is no longer known after a restart, and would make the same failure another one.
    const about = [state, rec.hold, rec.reason].join();
    // What had joined the work has failed with it.
    const once = state === 'failed' && cutTurn ? { once: `failed-${cutTurn}` } : {};
    if (label) holds.tellCard({ ...callOf(qid, rec, waitsText(rec, label)), about, ...once }, notBefore);
    else holds.dropCard(qid);
  }

  const callOf = (permId: string, { agent, chatId }: OfChat, text: string) => ({
    permId,
    agent,
    sessionId: addressOrSay(chatId, log),
    text,
  });

  function tellCard(card: OpenCard, { qid }: QueuedMessage, isBehind = false): void {
    const { permId, label: what, isOnPhone, hearsMessages } = card;
    const atDesk = hearsMessages ? 'main.telegram.agentAsks' : 'main.telegram.cardAtDesk';
    const text = t(isOnPhone ? 'main.telegram.cardOnPhone' : atDesk, { what }) + wayWithoutPlan(card);
    // Whoever was called to the phone sees the task's further cards there.
    const once = isOnPhone ? { once: `phone-${qid}` } : {};
    holds.tellCard(
      { ...callOf(permId, card, text), ...once },
      Date.now() + CALL_AFTER_MS,
      isBehind ? qid : '',
    );
  }

  /** Another agent may do the same task from away. */
  function wayWithoutPlan({ agent, isPlan }: OpenCard): string {
    const other = isPlan && watchers.find((row) => row.agent !== agent && deps().editsByItself(row.agent));
    return other ? `\n${t('main.telegram.needsNoPlan', { agent: AGENT_NAMES[other.agent] ?? '' })}` : '';
  }

  /**
   * What to answer a message that only says yes to a card. The card alone can take it: the agent would read new words of
   * the person, which void the plan, and ask for the same once more.
   */
  function yesElsewhere(chat: OfChat, words: string): string | undefined {
    const card = [...openCards.values()].filter(isOf(chat)).findLast((each) => each.isYes?.(words));
    // It may answer the agent's own question, which hears messages.
    if (!card || hasAsked(chat)) return undefined;
    // Its own notice would say the same once more.
    holds.dropCard(card.permId);
    const text = card.isOnPhone ? 'main.telegram.yesOnPhone' : 'main.telegram.yesAtDesk';
    return t(text, { what: card.label }) + wayWithoutPlan(card);
  }

  const isOf = (chat: OfChat) => (each: OfChat) => each.agent === chat.agent && each.chatId === chat.chatId;
  const messagesOf = (chat: OfChat) => deps().outbox.listLabelled('').filter(isOf(chat));

  /** "Go on" names no work, but the chat's title does. */
  function withName(rec: QueuedMessage): QueuedMessage {
    if (!saysGoOn(rec.text)) return rec;
    const meta = orElse(() => deps().chatStore.getChatMeta(rec.agent, rec.chatId), undefined);
    return { ...rec, text: maskedTitle(meta, TITLE_MAX) || rec.text };
  }

  /**
   * Where the agent or an earlier message waits at the desk, a new message waits too, be it the answer. After an error of
   * the workspace itself all do.
   */
  function tellWhatItMeets(rec: QueuedMessage): void {
    const behind = (qid: string) => `behind-${qid}`;
    if (!problemLabel(rec)) holds.dropCard(behind(rec.qid));
    if (rec.state !== 'queued' || !isFromAway(rec.crid)) return;
    const messages = messagesOf(rec);
    const card = [...openCards.values()].findLast((each) => !each.hearsMessages && isOf(rec)(each));
    if (card && messages.some(isInFlight)) tellCard(card, rec, true);
    const first = messages.find(({ state }) => state === 'queued') ?? rec;
    const what = crashHold()
      ? problemLabel(rec, t('main.errnet.hold'))
      : first.qid !== rec.qid && problemLabel(first);
    if (what)
      holds.tellCard(
        callOf(behind(first.qid), rec, t('main.telegram.waitsAtDesk', { what })),
        Date.now() + CALL_AFTER_MS,
        rec.qid,
      );
  }

  /** The result of a message that joined other work comes with the end of that, which may be an hour away. */
  function tellReply({ qids, text, ...chat }: Extract<OutboxEvent, { kind: 'replied' }>): void {
    if (promisesAnswer(text)) return;
    const isAsked = ({ qid, crid }: QueuedMessage) =>
      qids.includes(qid) && !replied.has(qid) && isFromAway(crid);
    const asked = messagesOf(chat).findLast(isAsked);
    for (const qid of qids) replied.add(qid);
    if (asked) holds.tellCard(callOf(`reply-${asked.qid}`, chat, maskedCut(text, REPLY_MAX)));
  }

  const outboxPorts = {
    onEvent(given) {
      const event = given.kind === 'state' ? { ...given, rec: withName(given.rec) } : given;
      if (event.kind === 'state') {
        tellPhoneProblem(event.rec);
        tellWhatItMeets(event.rec);
      }
      // The first answer gives a chat its engine's session.
      if (event.kind === 'answerSaved') refreshRoutes();
      if (event.kind === 'replied') tellReply(event);
      tasks.onOutboxEvent(event);
    },
    onWatchersChanged(rows) {
      watchers = rows;
      refreshRoutes();
    },
  } satisfies Omit<OutboxListener, 'name'>;

  return {
    configure(given: BridgeDeps): void {
      bag = given;
    },

    /** Before the queue is loaded: an answer that its reconciliation finds must meet its link. */
    start(): void {
      deps();
      links.loadPending();
      wire.start();
      watchFile(socketPath(), { interval: LOOK_FOR_BOT_MS, persistent: false }, onSocketChanged);
    },

    /** The file of the links stays. */
    stop(): void {
      if (bag) unwatchFile(socketPath(), onSocketChanged);
      wire.stop();
      watchers = [];
      links.clear();
    },

    /** For a card that waits: whoever set the chat's running task from outside is told. */
    callPerson(card: OpenCard): void {
      openCards.set(card.permId, card);
      const task = messagesOf(card).find((rec) => isFromAway(rec.crid) && isInFlight(rec));
      if (task) tellCard(card, task);
    },
    endCall(permId: string): void {
      openCards.delete(permId);
      holds.dropCard(permId);
    },
    /** Whether a message from the phone only says yes to a card. The person is told why it doesn't count. */
    refuseYes(chat: OfChat, words: string): boolean {
      const text = yesElsewhere(chat, words);
      if (text) holds.tellCard(callOf(`yes-${randomUUID()}`, chat, text));
      return text !== undefined;
    },

    outboxPorts,
    /** Once the queue is loaded. An agent that works by itself goes on as soon as the window opens its chat. */
    tellRestartHolds(): void {
      const [since, notBefore] = [Date.now() - STILL_AWAY_MS, Date.now() + CALL_AFTER_MS];
      const away = deps()
        .outbox.listLabelled('', since)
        .filter(({ crid, leftBehind }) => isFromAway(crid) && !leftBehind);
      const cutOff = away.filter(({ state }) => state === 'needs_decision');
      for (const rec of away) {
        // All messages of the work that was cut off last go on together: one notice is enough, and "Go on" names no work.
        const together = cutOff.filter(isOf(rec));
        const named = together.findLast(({ text }) => !saysGoOn(text)) ?? together.at(-1);
        if (cutOff.includes(rec) && rec !== named) {
          // The queue has announced each of them while it was loaded.
          holds.dropCard(rec.qid);
          continue;
        }
        const told = withName(rec);
        tasks.tellRestartHold(told, notBefore);
        tellPhoneProblem(told, notBefore);
      }
    },
    sendOvrelEvent: remote.sendEvent,
  };
}
