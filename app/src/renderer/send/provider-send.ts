import { buildBrainState } from '../brain/brain-selections.ts';
import { shareLine } from '../chats/chat-lines.ts';
import { chatStoreEnsureLoaded } from '../chats/chat-loading.ts';
import { messageSent } from '../chats/chat-sending.ts';
import { pictureSizes, providerHistoryForSend } from '../chats/provider-history.ts';
import {
  ensureProviderChat,
  recordProviderAnswer,
  recordProviderQuestion,
} from '../chats/provider-records.ts';
import { markRunning } from '../chats/running-turns.ts';
import { buildSendUsageMeta } from '../limits/usage-rows.ts';
import { runsOnCodex } from '../state/agents.ts';
import { calls } from '../state/calls/index.ts';
import { codexPending, nextReqId, type PendingClaude } from '../state/turns.ts';
import { xInst } from '../state/windows.ts';
import { feedOf, groupOf } from '../windows/lookups.ts';
import { newTurn } from '../windows/new-turn.ts';
import { renderTabs } from '../windows/tabs.ts';
import { addQuoteLines, addUserBubble } from '../windows/user-bubble.ts';
import { isSendBusy, setCodexBusy } from './busy.ts';
import { dropWaiting } from './follow-up-store.ts';
import { queueFollowup } from './follow-ups.ts';
import { nameChat } from './name-chat.ts';
import { askModel } from './provider-request.ts';
import { waitingRows, whenUnsent } from './queue-row.ts';
import { cancelSendIfStale } from './stale-send.ts';
import { type Message, refuseSend, type SendOptions } from './submit.ts';
import { writeUnsent } from './unsent-text.ts';

/** True when the window works: the message then waits for the end of its turn. */
export function waitsForTurn(col: HTMLElement, message: Message, options?: SendOptions): boolean {
  const { agent = '', instanceId = '' } = col.dataset;
  const feed = feedOf(col);
  if (!feed || !isSendBusy(col)) return false;
  // Unlike a queue's message it never joins the running turn: it stands below it.
  const { text, atts, quotes } = message;
  const row = options?.skipBubble ? null : addUserBubble(feed, text, atts, quotes, { queued: true });
  whenUnsent(row, options?.onRefused);
  // Also a new chat is there from now on: the person may open another one before the message goes.
  const chat = ensureProviderChat(agent, instanceId);
  queueFollowup(instanceId, { payload: message, row, chat });
  nameChat(agent, chat, { text, attachments: atts });
  return true;
}

/** Starts a turn of a window that runs its turns itself. */
export async function startProviderTurn(
  col: HTMLElement,
  message: Message,
  options?: SendOptions,
): Promise<void> {
  const { agent = '', instanceId = '' } = col.dataset;
  const feed = feedOf(col);
  if (!feed) return refuseSend(options);
  // The offer to go on with an unanswered question is over: this message takes the question along.
  feed.querySelector('.cut-work')?.remove();
  const { text, atts, quotes } = message;
  const row = options?.skipBubble ? null : addUserBubble(feed, text, atts, quotes);
  const inst = xInst(instanceId);
  const chat = ensureProviderChat(agent, instanceId);
  const id = nextReqId('p');
  const turn: PendingClaude = {
    ...newTurn(feed, instanceId, chat),
    agent,
    task: text,
    onEnd: message.onEnd,
    viaCodexEngine: runsOnCodex(agent),
    brainState: buildBrainState(agent, message.extraProfiles),
  };
  // The subscription's thread won't hear this answer: it will go on in a new one, which gets the chat so far.
  if (!turn.viaCodexEngine) chat.threadId = inst.threadId = null;
  feed.append(...waitingRows(feed));
  codexPending.set(id, turn);
  inst.currentId = id;
  setCodexBusy(instanceId, true);

  // The model has to know the chat, whose messages may still be on their way from the store.
  await chatStoreEnsureLoaded(agent, chat);
  if (row && !row.isConnected) turn.bubble.closest('.bubble-row')?.before(row);
  const sizes = await pictureSizes(inst, atts);
  const earlier = inst.chat === chat ? providerHistoryForSend(inst, agent, atts, sizes) : [];
  const late = (await message.lateQuotes?.catch(() => [])) ?? [];
  if (row) addQuoteLines(row, late);
  const index = recordProviderQuestion(agent, instanceId, turn, text, [...quotes, ...late], atts, message);
  // A new chat has got its name.
  renderTabs(groupOf(col));
  // By this the bubble finds its message, to keep a reaction with it.
  if (row) row.dataset.qid = chat.messages[index]?.cid ?? '';
  shareLine(agent, instanceId, chat);
  const model = modelOf(agent, instanceId, message);
  turn.usageMeta = await buildSendUsageMeta(agent, {}, text, model);
  // The main process believes the person's words only when it finds them in the chat.
  await messageSent(chat.messages[index]);
  writeUnsent();
  if (message.cid) dropWaiting(({ cid }) => cid === message.cid);
  if (cancelSendIfStale(col, agent, instanceId, id)) {
    recordProviderAnswer(agent, turn, '', { cut: 'stopped' });
    shareLine(agent, instanceId, chat);
    return;
  }
  markRunning(chat.id, id);
  askModel({ id, agent, turn, chat, index, earlier, model });
}

function modelOf(agent: string, instanceId: string, { text, atts, quotes }: Message): string {
  if (!runsOnCodex(agent)) return xInst(instanceId).cfg?.model ?? '';
  return calls.codexSendChoice(instanceId, agent, text, atts, quotes).model ?? '';
}
