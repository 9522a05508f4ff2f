// A scheduled task goes the way of a typed message, in its own chat and in a tab behind the person's.
import { t } from '../base/i18n.ts';
import { chatStoreEnsureLoaded, chatStoreInit } from '../chats/chat-loading.ts';
import { findPoolChat } from '../chats/chat-pool.ts';
import { openChatInWindow, startNewChatInWindow } from '../chats/window-chat.ts';
import { performSend } from '../send/perform-send.ts';
import type { Chat } from '../state/chats.ts';
import { birthProjects } from '../state/projects.ts';
import { knownInst } from '../state/windows.ts';
import { allGroups, feedOf, openWindowsOf, toggleOf } from '../windows/lookups.ts';
import { openAgentWindow } from '../windows/open-window.ts';
import { frontOf, setActiveTab } from '../windows/tabs.ts';
import { changeEntry, type ScheduleEntry, schedulePhoneSay } from './entries.ts';

const NOTICE_MAX = 200;

const chatIn = ({ dataset: { agent = '', instanceId = '' } }: HTMLElement) =>
  knownInst(agent, instanceId)?.chat;

/** Nothing when there is no window for it now: the next check tries again. */
export async function scheduleRun(entry: ScheduleEntry): Promise<'sent' | 'refused' | undefined> {
  const { agent, text } = entry;
  if (!toggleOf(agent)) return undefined;
  const chat = await ownChat(entry);
  const col =
    (chat && openWindowsOf(agent).find((each) => chatIn(each)?.id === chat.id)) ?? openBehind(entry, chat);
  if (!col) return undefined;

  let outcome: 'sent' | 'refused' = 'sent';
  const onEnd = (isAnswered: boolean) => {
    if (entry.phone)
      schedulePhoneSay(
        t(isAnswered ? 'sched.phoneDone' : 'sched.phoneFailed', { text: text.slice(0, NOTICE_MAX) }),
      );
  };
  const onRefused = () => {
    outcome = 'refused';
    onEnd(false);
  };
  const sending = performSend(col, { text, atts: [], quotes: [], onEnd }, { onRefused });
  // Read in the same step as the send: a moment later the window may show another chat.
  const chatId = chatIn(col)?.id;
  await sending;
  if (chatId && chatId !== entry.chatId)
    changeEntry(entry.id, (stored) => {
      if (stored.agent === agent) stored.chatId = chatId;
    });
  return outcome;
}

async function ownChat({ agent, chatId }: ScheduleEntry): Promise<Chat | undefined> {
  if (!chatId) return undefined;
  await chatStoreInit(agent);
  const chat = findPoolChat(agent, chatId)?.chat;
  await chatStoreEnsureLoaded(agent, chat).catch(() => undefined);
  return chat;
}

/** The person keeps their tab, their place in its feed and the keyboard. */
function openBehind({ agent, project }: ScheduleEntry, chat: Chat | undefined): HTMLElement | null {
  const [screen] = allGroups();
  const front = frontOf(screen);
  const feed = feedOf(front);
  const focused = document.activeElement;
  const scrollTop = feed?.scrollTop ?? 0;
  const col = openAgentWindow(agent, screen, openWindowsOf(agent).length > 0);
  if (!col) return null;
  const { instanceId = '' } = col.dataset;
  if (chat) openChatInWindow(agent, instanceId, chat);
  else {
    startNewChatInWindow(agent, instanceId);
    if (project) birthProjects.set(instanceId, project);
  }
  if (screen && front?.isConnected) setActiveTab(screen, front.dataset.instanceId ?? '');
  if (feed) feed.scrollTop = scrollTop;
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  return col;
}
