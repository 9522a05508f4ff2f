import { inlineFollowups } from '../../shared/inline-follow-ups.ts';
import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { t } from '../base/i18n.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { freeBlobUrls } from '../feed/media-block.ts';
import { isHeld, setClaudeBusy, setCodexBusy } from '../send/busy.ts';
import { takeKeptPlace } from '../send/queue-row.ts';
import { bringUnsentBack, putUnsentAway } from '../send/unsent-text.ts';
import { calls } from '../state/calls/index.ts';
import type { Chat } from '../state/chats.ts';
import { ctxRingUpdaters } from '../state/ctx-rings.ts';
import { birthProjects } from '../state/projects.ts';
import { isCompaction, pendingOf } from '../state/turns.ts';
import { chatIdOfWindow, instOf } from '../state/windows.ts';
import type { LiveTurn } from '../turns/live-turn.ts';
import { colOf, colOfInstance, feedOf, groupOf } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { renderTabs } from '../windows/tabs.ts';
import { chatStoreEnsureLoaded, chatStoreUnloaded } from './chat-loading.ts';
import { drawHistory } from './draw-history.ts';
import { drawAnswer, drawQuestion } from './draw-message.ts';
import { noteOrphanTurn } from './orphan-turn.ts';

const colOfWindow = (agent: string, instanceId: string): HTMLElement | null =>
  colOfInstance(instanceId) ?? colOf(agent);

/** Empties the window's feed for a new chat. */
export function showNewChat(agent: string, instanceId: string): void {
  const col = colOfWindow(agent, instanceId);
  instOf(agent, instanceId).isEmptied = true;
  birthProjects.delete(instanceId);
  freeBlobUrls(feedOf(col));
  feedOf(col)?.replaceChildren();
  feedOf(col)?.removeAttribute('aria-busy');
  calls.agentsRefresh();
  ctxRingUpdaters.get(instanceId)?.({ used: 0, window: 0 });
  if (col) calls.buildWelcomeInto(col);
  calls.nameAskingChat(instanceId);
  renderTabs(groupOf(col));
}

/**
 * Shows a saved chat in a window and answers the feed. Messages that aren't loaded yet follow: `showAgain` is called
 * for them if the window still shows the chat then.
 */
export function showChat(
  agent: string,
  instanceId: string,
  chat: Chat,
  showAgain: () => void,
): HTMLElement | null {
  const inst = instOf(agent, instanceId);
  const col = colOfWindow(agent, instanceId);
  const feed = feedOf(col);
  // Without its messages a chat would greet the person as an empty one does.
  feed?.setAttribute('aria-busy', String(chatStoreUnloaded(agent, chat)));
  void chatStoreEnsureLoaded(agent, chat).then((merged) => {
    if (inst.chat !== chat) return;
    feed?.removeAttribute('aria-busy');
    if (merged) showAgain();
    // Else the person would take the chat for an empty one.
    else if (feed && chatStoreUnloaded(agent, chat)) addSysNote(feed, t('chat.readFail'));
  });
  if (col && chatIdOfWindow(col) !== chat.id) putUnsentAway(col);
  inst.chat = chat;
  delete col?.dataset.awaitedChat;
  birthProjects.delete(instanceId);
  if (col) bringUnsentBack(col);
  calls.agentsRefresh();
  if (!feed) return null;
  const turn = liveTurnIn(agent, instanceId, chat);
  freeBlobUrls(feed);
  drawMessages(agent, instanceId, chat, feed, turn);
  if (turn) {
    feed.append(turn.bubble.closest('.bubble-row') ?? turn.bubble);
    for (const row of feed.querySelectorAll<HTMLElement>(':scope > .bubble-row.user'))
      takeKeptPlace(turn.bubble, row);
    scrollDown(feed, true);
  }
  calls.nameAskingChat(instanceId);
  renderTabs(groupOf(col));
  return feed;
}

function drawMessages(
  agent: string,
  instanceId: string,
  chat: Chat,
  feed: HTMLElement,
  turn: LiveTurn | undefined,
): void {
  const inline = inlineFollowups(chat.messages);
  // What the running turn has taken in stands in its bubble.
  const taken = turn?.bubble.querySelectorAll<HTMLElement>('.bubble-row.user') ?? [];
  const drawn = new Set([...inline.keys(), ...[...taken].map(({ dataset }) => dataset.qid)]);
  const own = chat.messages.filter(({ cid }) => !cid || !drawn.has(cid));
  drawHistory(feed, own, (page, msg) => {
    if (msg.role === 'user') drawQuestion(page, agent, chat, msg);
    else drawAnswer(page, agent, instanceId, chat, msg, inline);
  });
}

/** The turn of this chat that runs in this window: it goes on in its own bubble, at the end of the feed. */
function liveTurnIn(agent: string, instanceId: string, chat: Chat): LiveTurn | undefined {
  const inst = instOf(agent, instanceId);
  const [id, turn] = newestTurnOf(agent, instanceId, chat) ?? [];
  if (!id || !turn) return undefined;
  // One that is only typed to its end is over.
  if (turn.unseen && !inst.busy && !turn._afterType) {
    turn.unseen = false;
    inst.currentId = id;
    if (agent === 'claude') setClaudeBusy(instanceId, true);
    else setCodexBusy(instanceId, true);
  }
  return isHeld(inst) && inst.currentId === id ? turn : undefined;
}

const newestTurnOf = (agent: string, instanceId: string, chat: Chat): [string, LiveTurn] | undefined =>
  [...pendingOf(agent)]
    .flatMap(([id, turn]): [string, LiveTurn][] =>
      !isCompaction(turn) && turn.instanceId === instanceId && turn.chat === chat ? [[id, turn]] : [],
    )
    .at(-1);

/** The window hears of the chat's queue and of its running turn. What they add below leaves the end in sight. */
export async function followChat(
  agent: OutboxAgent,
  instanceId: string,
  chat: Chat,
  feed: HTMLElement,
): Promise<void> {
  if (!chatStoreUnloaded(agent, chat)) void calls.retellTurns(agent, instanceId, chat);
  await Promise.all([
    calls.outboxAttachChat(agent, instanceId),
    noteOrphanTurn(agent, instanceId, chat, feed),
  ]);
  scrollDown(feed);
}
