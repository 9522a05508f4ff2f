import type { OutboxEvent, TurnStarted } from '../../shared/outbox-events.ts';
import { answerCid } from '../../shared/turn-cid.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { buildBrainState } from '../brain/brain-selections.ts';
import { type Chat, findLoadedChat } from '../state/chats.ts';
import { type PendingClaude, pendingOf } from '../state/turns.ts';
import { type ClaudeInst, type CodexInst, knownInst } from '../state/windows.ts';
import { colOfInstance, feedOf, groupOf } from '../windows/lookups.ts';
import { newTurn } from '../windows/new-turn.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { renderTabs } from '../windows/tabs.ts';
import { setClaudeBusy, setCodexBusy } from './busy.ts';
import { clearQueueTag, removeFailureOf, rowWith, waitingRows, windowsOfChat } from './queue-row.ts';

/** The queue started a turn, or shows a running one again to a reloaded window. */
export function startTurnDisplay(event: TurnStarted): void {
  const { agent, chatId, qid, appTurnId, instanceId } = event;
  const col = colOfInstance(instanceId);
  const feed = feedOf(col);
  const inst = knownInst(agent, instanceId);
  const isShown = inst?.chat?.id === chatId;
  const chat = isShown ? inst.chat : findLoadedChat(agent, chatId);
  if (!feed || !inst || !chat) return;
  // The person went on to another chat: the turn is drawn out of sight, for when this one is opened again.
  if (!isShown) {
    const turn = turnOf(event, chat, feed, el('div', 'agent-history'));
    // The window was busy with this turn before it was loaded anew.
    const isBack = event.resumed && !inst.busy;
    pendingOf(agent).set(appTurnId, { ...turn, unseen: !isBack });
    if (isBack) beginWork(event, inst);
    return;
  }
  const row = qid ? rowWith(feed, 'qid', qid) : null;
  if (row) clearQueueTag(row);
  // It may have waited inside an earlier answer. One that is continued keeps its place in the chat.
  if (row && row !== feed.lastElementChild && chat.messages?.at(-1)?.cid === qid) {
    removeFailureOf(row);
    feed.append(row);
  }
  pendingOf(agent).set(appTurnId, turnOf(event, chat, feed));
  const waiting = waitingRows(feed);
  feed.append(...waiting);
  if (waiting.length > 0) scrollDown(feed, true);
  beginWork(event, inst);
  renderTabs(groupOf(col));
}

function beginWork({ agent, instanceId, appTurnId }: TurnStarted, inst: ClaudeInst | CodexInst): void {
  if (agent === 'claude') setClaudeBusy(instanceId, true);
  else setCodexBusy(instanceId, true);
  inst.currentId = appTurnId;
}

/** The turn as the window keeps it; `place` draws it elsewhere. */
export function turnOf(
  event: TurnStarted,
  chat: Chat,
  feed: HTMLElement,
  place?: HTMLElement,
): PendingClaude {
  const { agent, appTurnId, instanceId, settings, startedAt, engineIid } = event;
  const begun = startedAt === undefined ? undefined : performance.now() - (Date.now() - startedAt);
  const turn = newTurn(feed, instanceId, chat, place, begun);
  // The saved line of this answer finds its bubble by it.
  turn.bubble.dataset.cid = answerCid(appTurnId);
  return {
    ...turn,
    usageMeta: { type: 'chat', ...(settings.model && { model: settings.model }) },
    task: event.text || '',
    brainState: buildBrainState(agent, event.extraProfiles),
    ...(engineIid && { engineIid }),
    ...(agent !== 'claude' && { agent, viaCodexEngine: false }),
  };
}

/** Silence would look like a lost answer. */
export function noteEmptyTurn({ agent, chatId }: Extract<OutboxEvent, { kind: 'turnEmpty' }>): void {
  for (const col of windowsOfChat(agent, chatId)) {
    const feed = feedOf(col);
    const last = [...(feed?.querySelectorAll('.bubble-row.bot .answer') ?? [])].at(-1);
    // The bubble of the turn itself may say it already.
    if (feed && !last?.matches('[data-empty]')) addSysNote(feed, t('queue.turnEmpty'));
  }
}
