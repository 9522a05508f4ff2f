import { sundrel } from '../base/sundrel.ts';
import { hasSomethingToSend } from '../send/send-button.ts';
import { chatIdOfWindow, knownInst } from '../state/windows.ts';
import { behindThePerson } from '../windows/behind.ts';
import { allGroups, openWindowsOf, toggleOf } from '../windows/lookups.ts';
import { MAX_WINDOWS_PER_AGENT, openAgentWindow } from '../windows/open-window.ts';
import { frontOf } from '../windows/tabs.ts';
import { chatStoreInit } from './chat-loading.ts';
import { findPoolChat } from './chat-pool.ts';
import { openChatInWindow } from './window-chat.ts';

/**
 * Where the last end of the workspace cut work off, the person is asked whether it goes on. So these chats stand open
 * after the start, and whoever is away can write to them.
 */
export async function openCutOffChats(): Promise<void> {
  const answer = await sundrel()
    ?.outboxCutOff?.()
    .catch(() => undefined);
  if (!answer?.ok) return;
  for (const { agent, chatId } of answer.chats.toReversed()) {
    await chatStoreInit(agent).catch(() => undefined);
    const found = findPoolChat(agent, chatId);
    const open = openWindowsOf(agent);
    if (!found || !toggleOf(agent) || open.some((col) => chatIdOfWindow(col) === chatId)) continue;
    const front = frontOf(allGroups()[0]);
    const col =
      front?.dataset.agent === agent && isUnused(front)
        ? front
        : open.length < MAX_WINDOWS_PER_AGENT &&
          behindThePerson((screen) => openAgentWindow(agent, screen, open.length > 0));
    if (col) openChatInWindow(agent, col.dataset.instanceId ?? '', found.chat);
  }
}

const isUnused = (col: HTMLElement): boolean =>
  !knownInst(col.dataset.agent ?? '', col.dataset.instanceId ?? '')?.chat && !hasSomethingToSend(col);
