// A scheduled task goes the way of a typed message, in its own chat and in a tab behind the person's.
import { SCHEDULED_LABEL, TIMED_LABEL } from '../../shared/channels/outbox.ts';
import { sundrel } from '../base/sundrel.ts';
import { chatStoreEnsureLoaded, chatStoreInit } from '../chats/chat-loading.ts';
import { findPoolChat } from '../chats/chat-pool.ts';
import { isAtWork } from '../chats/open-chat.ts';
import { openChatInWindow, startNewChatInWindow } from '../chats/window-chat.ts';
import { planStageOf } from '../plan/plan-stage.ts';
import { instFollowups } from '../send/follow-ups.ts';
import { messageEnds } from '../send/message-end.ts';
import { performSend } from '../send/perform-send.ts';
import { hasSomethingToSend } from '../send/send-button.ts';
import type { UnsentBy } from '../send/way-back.ts';
import { hasQueue } from '../state/agents.ts';
import { type Chat, openedForAway } from '../state/chats.ts';
import { birthProjects, chatProjectPath, enabledPaths } from '../state/projects.ts';
import { nextReqId } from '../state/turns.ts';
import { knownInst, type OnEnd } from '../state/windows.ts';
import { behindThePerson } from '../windows/behind.ts';
import { openWindowsOf, toggleOf } from '../windows/lookups.ts';
import { MAX_WINDOWS_PER_AGENT, openAgentWindow } from '../windows/open-window.ts';
import { changeEntry, type ScheduleEntry, scheduleLoad } from './entries.ts';
import { awaitEnd, tellEnd } from './phone-notices.ts';

const chatIn = ({ dataset: { agent = '', instanceId = '' } }: HTMLElement) =>
  knownInst(agent, instanceId)?.chat;

export type Outcome = 'sent' | 'refused' | 'noProject' | 'noWindow';

/** Chats in which a task's turn has not ended yet: a window may not know it at once. */
const running = new Set<string>();

/** Without a project or a window the next check tries again. */
export async function scheduleRun(entry: ScheduleEntry): Promise<Outcome> {
  const { agent, text } = entry;
  if (!toggleOf(agent)) return 'noWindow';
  let chat = await ownChat(entry);
  // Without its project the task would be done on the others.
  if (entry.project && !(await isThere(chatProjectPath(chat) || entry.project))) {
    if (!chat || !(await isThere(entry.project))) return 'noProject';
    chat = undefined;
  }
  const col =
    (chat && openWindowsOf(agent).find((each) => chatIn(each)?.id === chat.id)) ?? openBehind(entry, chat);
  if (!col) return 'noWindow';

  const { instanceId = '' } = col.dataset;
  const requestId = nextReqId(entry.phone ? SCHEDULED_LABEL : TIMED_LABEL);
  let outcome: Outcome = 'sent';
  let chatId: string | undefined;
  const onEnd: OnEnd = (isAnswered, failure) => {
    running.delete(chatId ?? '');
    tellEnd(entry, isAnswered, instanceId, failure);
  };
  const onRefused = (press?: UnsentBy) => {
    // Where the person took the message back, the event of its end tells.
    if (press) return;
    outcome = 'refused';
    onEnd(false);
  };
  awaitEnd(entry, instanceId, requestId);
  const sending = performSend(col, { requestId, text, atts: [], quotes: [], onEnd }, { onRefused });
  // Read in the same step as the send: a moment later the window may show another chat.
  chatId = chatIn(col)?.id;
  if (chatId && outcome === 'sent') running.add(chatId);
  await sending;
  if (chatId && chatId !== entry.chatId)
    changeEntry(entry.id, (stored) => {
      if (stored.agent === agent) stored.chatId = chatId;
    });
  return outcome;
}

/** The phone may await the end of a run that began before this page was loaded. */
export async function takeUpRuns(): Promise<void> {
  for (const entry of scheduleLoad()) {
    if (!entry.awaits) continue;
    const { requestId, since } = entry.awaits;
    const last = (await ownChat(entry))?.messages.at(-1);
    const isAnswered = last?.role === 'bot' && !last.cut && (last.ts ?? 0) > since;
    // The queue still has the message. If that waits for the person, it tells the phone itself.
    if (!isAnswered && hasQueue(entry.agent))
      messageEnds.set(requestId, (isDone, failure) => tellEnd(entry, isDone, '', failure));
    else tellEnd(entry, isAnswered);
  }
}

async function isThere(path: string): Promise<boolean> {
  if (!enabledPaths().includes(path)) return false;
  const answer = await sundrel()
    ?.pathExists?.(path)
    .catch(() => undefined);
  return !answer?.ok || answer.exists;
}

async function ownChat({ agent, chatId }: ScheduleEntry): Promise<Chat | undefined> {
  if (!chatId) return undefined;
  await chatStoreInit(agent);
  const chat = findPoolChat(agent, chatId)?.chat;
  await chatStoreEnsureLoaded(agent, chat).catch(() => undefined);
  return chat;
}

function openBehind({ agent, project }: ScheduleEntry, chat: Chat | undefined): HTMLElement | null {
  const open = openWindowsOf(agent);
  return behindThePerson((screen) => {
    const col =
      open.length < MAX_WINDOWS_PER_AGENT
        ? openAgentWindow(agent, screen, open.length > 0)
        : open.filter(isFree).sort((a, b) => lastUsed(a) - lastUsed(b))[0];
    if (!col) return null;
    const { instanceId = '' } = col.dataset;
    if (chat) openChatInWindow(agent, instanceId, chat);
    else {
      startNewChatInWindow(agent, instanceId);
      if (project) birthProjects.set(instanceId, project);
    }
    return col;
  });
}

const lastUsed = (col: HTMLElement) => chatIn(col)?.updatedAt ?? 0;

/** An earlier task's, or one that was opened for whoever is away: nobody may be there to close its window. */
const givesWay = ({ id }: Chat) =>
  !running.has(id) && (openedForAway.has(id) || scheduleLoad().some(({ chatId }) => chatId === id));

/** Behind another, at rest, and without a chat that the person opened at the desk. */
function isFree(col: HTMLElement): boolean {
  const { instanceId = '' } = col.dataset;
  const chat = chatIn(col);
  return (
    col.matches('.is-bg:not(.awaits-words)') &&
    (!chat || givesWay(chat)) &&
    !isAtWork(col) &&
    !hasSomethingToSend(col) &&
    !birthProjects.has(instanceId) &&
    instFollowups(instanceId).length === 0 &&
    !col.querySelector('.perm-card, [data-queued], .queue-btns') &&
    !planStageOf(col)
  );
}
