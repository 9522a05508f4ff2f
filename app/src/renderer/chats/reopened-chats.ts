import { sundrel } from '../base/sundrel.ts';
import { hasSomethingToSend } from '../send/send-button.ts';
import { PROVIDER_CHAT_AGENTS } from '../state/agents.ts';
import { chatIdOfWindow, knownInst } from '../state/windows.ts';
import { behindThePerson } from '../windows/behind.ts';
import { allGroups, openWindowsOf, toggleOf } from '../windows/lookups.ts';
import { MAX_WINDOWS_PER_AGENT, openAgentWindow } from '../windows/open-window.ts';
import { frontOf } from '../windows/tabs.ts';
import { chatStoreInit } from './chat-loading.ts';
import { findPoolChat } from './chat-pool.ts';
import { chatsCutByRestart } from './running-turns.ts';
import { openChatInWindow } from './window-chat.ts';

/**
 * Where the last end of the workspace cut work off, the person is asked whether it goes on, and whoever is away can
 * write only to a chat that stands open. So these do after the start.
 */
export async function reopenChats(): Promise<void> {
  const answer = await sundrel()
    ?.outboxReopened?.()
    .catch(() => undefined);
  for (const { agent, chatId } of answer?.ok ? answer.chats.toReversed() : []) await reopen(agent, [chatId]);
  const cut = chatsCutByRestart();
  if (cut.length > 0) for (const agent of PROVIDER_CHAT_AGENTS) await reopen(agent, cut);
}

async function reopen(agent: string, chatIds: readonly string[]): Promise<void> {
  await chatStoreInit(agent).catch(() => undefined);
  for (const chatId of chatIds) {
    const chat = findPoolChat(agent, chatId)?.chat;
    const open = openWindowsOf(agent);
    if (!chat || chat.archived || !toggleOf(agent) || open.some((col) => chatIdOfWindow(col) === chatId))
      continue;
    const front = frontOf(allGroups()[0]);
    const col =
      front?.dataset.agent === agent && isUnused(front)
        ? front
        : open.length < MAX_WINDOWS_PER_AGENT &&
          behindThePerson((screen) => openAgentWindow(agent, screen, open.length > 0));
    if (col) openChatInWindow(agent, col.dataset.instanceId ?? '', chat);
  }
}

const isUnused = (col: HTMLElement): boolean =>
  !knownInst(col.dataset.agent ?? '', col.dataset.instanceId ?? '')?.chat && !hasSomethingToSend(col);
