import type { EndedTurn } from '../../shared/channels/outbox.ts';
import { inlineFollowups } from '../../shared/inline-follow-ups.ts';
import type { OutboxAgent, OutboxEvent } from '../../shared/outbox-events.ts';
import { answerCid } from '../../shared/turn-cid.ts';
import type { TurnEvent } from '../../shared/turn-events.ts';
import { el } from '../base/el.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { sundrel } from '../base/sundrel.ts';
import { drawPage } from '../chats/draw-history.ts';
import { drawAnswer } from '../chats/draw-message.ts';
import type { FeedTurn } from '../feed/feed-turn.ts';
import { windowsOfChat } from '../send/queue-row.ts';
import { turnOf } from '../send/turn-display.ts';
import { type Chat, findLoadedChat } from '../state/chats.ts';
import { pendingOf } from '../state/turns.ts';
import { colOfInstance, feedOf } from '../windows/lookups.ts';
import { noteSavedBefore } from './answer-extras.ts';
import { drawTurnEvent } from './receiver.ts';
import { renderSubAgentStatus } from './sub-agent-line.ts';

/**
 * Turns that ended while the page was loaded anew. Only a page knows an answer's steps, plan and time: each turn is
 * drawn once more, out of sight, so that its saved answer gets them.
 */
export async function retellTurns(agent: OutboxAgent, instanceId: string, chat: Chat): Promise<void> {
  const ended = await sundrel()
    .turnsEnded(agent, chat.id, instanceId)
    .catch(() => undefined);
  if (ended?.ok) for (const turn of ended.turns) retell(agent, chat, turn);
}

/** It ended after this page had opened its chat, and before the page could take the turn back. */
export function retellSaved(event: OutboxEvent): void {
  if (event.kind !== 'answerSaved' || pendingOf(event.agent).has(event.appTurnId)) return;
  const [col] = windowsOfChat(event.agent, event.chatId);
  const chat = findLoadedChat(event.agent, event.chatId);
  if (col && chat) void retellTurns(event.agent, col.dataset.instanceId ?? '', chat);
}

function retell(agent: OutboxAgent, chat: Chat, { start, endedAt, events }: EndedTurn): void {
  const { appTurnId, startedAt, instanceId } = start;
  const feed = feedOf(colOfInstance(instanceId));
  const answer = chat.messages.find(({ cid }) => cid === answerCid(appTurnId));
  if (!feed || !answer) return;
  const place = el('div', 'agent-history');
  place.style.display = 'none';
  // The turn's clock stopped when it ended.
  const turn: FeedTurn = turnOf(
    { ...start, startedAt: Date.now() - (endedAt - startedAt) },
    chat,
    place,
    place,
  );
  feed.after(place);
  pendingOf(agent).set(appTurnId, turn);
  noteSavedBefore(appTurnId);
  for (const event of events as readonly TurnEvent[]) {
    if (event.type === 'subagent') renderSubAgentStatus(event);
    else drawTurnEvent(turn, event);
  }
  // Nobody watches it being typed.
  turn._typed = turn.liveRaw.length;
  place.remove();

  const inline = inlineFollowups(chat.messages);
  for (const col of windowsOfChat(agent, chat.id)) {
    const shown = feedOf(col);
    const row = shown
      ?.querySelector(`.bubble[data-cid="${CSS.escape(answer.cid ?? '')}"]`)
      ?.closest('.bubble-row');
    if (!shown || !row) continue;
    const draw = (page: HTMLElement) =>
      drawAnswer(page, agent, col.dataset.instanceId ?? '', chat, answer, inline);
    row.replaceWith(...drawPage(shown, [answer], draw));
    scrollDown(shown);
  }
}
