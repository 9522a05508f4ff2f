import type { OutboxEvent, TurnStarted } from '../../shared/outbox-events.ts';
import { buildBrainState } from '../base/brain-selections.ts';
import { t } from '../base/i18n.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { type PendingClaude, pendingOf } from '../state/turns.ts';
import { instOf, knownInst } from '../state/windows.ts';
import { addBotBubble } from '../windows/bot-bubble.ts';
import { colOfInstance, feedOf, groupOf } from '../windows/lookups.ts';
import { addSysNote } from '../windows/sys-note.ts';
import { renderTabs } from '../windows/tabs.ts';
import { setClaudeBusy, setCodexBusy } from './busy.ts';
import { clearQueueTag, rowWith, waitingRows, windowsOfChat } from './queue-row.ts';

/** The queue started a turn, or shows a running one again to a reloaded window. */
export function startTurnDisplay(event: TurnStarted): void {
  const { agent, chatId, qid, appTurnId, instanceId, settings } = event;
  const col = colOfInstance(instanceId);
  const feed = feedOf(col);
  // The person went on to another chat: the answer is shown when this one is opened.
  if (!feed || knownInst(agent, instanceId)?.chat?.id !== chatId) return;

  const inst = instOf(agent, instanceId);
  const row = qid ? rowWith(feed, 'qid', qid) : null;
  if (row) clearQueueTag(row);
  // It may have waited inside an earlier answer. One that is continued keeps its place in the chat.
  if (row && row !== feed.lastElementChild && inst.chat?.messages?.at(-1)?.cid === qid) feed.append(row);
  const turn: PendingClaude = {
    ...addBotBubble(feed),
    history: feed,
    steps: new Map(),
    instanceId,
    chat: inst.chat,
    hadTool: false,
    preRaw: '',
    finalRaw: '',
    liveRaw: '',
    usageMeta: { type: 'chat', ...(settings.model && { model: settings.model }) },
    ...(agent === 'claude' ? { engineIid: event.engineIid ?? null } : codexFields(event)),
  };
  const waiting = waitingRows(feed);
  feed.append(...waiting);
  if (waiting.length > 0) scrollDown(feed, true);
  if (event.startedAt) turn.turnStartedAt = event.startedAt;
  if (agent === 'claude') setClaudeBusy(instanceId, true);
  else setCodexBusy(instanceId, true);
  inst.currentId = appTurnId;
  pendingOf(agent).set(appTurnId, turn);
  renderTabs(groupOf(col));
}

const codexFields = ({ text, extraProfiles }: TurnStarted) => ({
  agent: 'codex',
  task: text || '',
  viaCodexEngine: false,
  brainState: buildBrainState('codex', extraProfiles),
});

/** Silence would look like a lost answer. */
export function noteEmptyTurn({ agent, chatId }: Extract<OutboxEvent, { kind: 'turnEmpty' }>): void {
  for (const col of windowsOfChat(agent, chatId)) {
    const feed = feedOf(col);
    const shown = [...(feed?.querySelectorAll('.bubble-row.bot .answer') ?? [])].at(-1)?.textContent;
    // The bubble of the turn itself may say it already.
    if (feed && shown !== t('answer.empty')) addSysNote(feed, t('queue.turnEmpty'));
  }
}
