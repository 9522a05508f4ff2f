/*
 * Wires the chats into the page once. Their functions are offered first, so that other rooms can
 * call them while chats load; then come the listeners for clicks and for news over the bridge, and
 * the loading last. Nothing is awaited: each agent loads by itself, and only the steps chained
 * with `then` keep an order.
 */
import './chats.css';
import { fmtBytes } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { dropWarnings, flashDismiss, flashStatus } from '../base/toast.ts';
import { PROVIDER_CHAT_AGENTS } from '../state/agents.ts';
import { offer } from '../state/calls/index.ts';
import { projectOfWindow } from '../state/projects.ts';
import { botDisplayText } from './answer-text.ts';
import { branchClaudeChatFrom, branchCodexChatFrom } from './branch-chat.ts';
import { chatSendQuotes } from './chat-links.ts';
import { ensureClaudeChat, initClaudeChats } from './claude-chats.ts';
import { createCodexAccount } from './codex-account.ts';
import { ensureCodexChat, initCodexChats } from './codex-chats.ts';
import { iconColor } from './icon-mark.ts';
import { newChatInFront, openChatInGroup } from './open-chat.ts';
import { persistChatMeta, persistMessagePatch } from './persist-chat.ts';
import { refreshProjectChats, wireChatSearch } from './project-chats.ts';
import { initProviderChats } from './provider-chats.ts';
import { reopenChats, showLatestAgent } from './reopened-chats.ts';
import { noteFate } from './waiting-chats.ts';

export function startChats(): void {
  offer({
    botDisplayText,
    branchClaudeChatFrom,
    branchCodexChatFrom,
    // An empty colour becomes undefined, so the caller has one value to test for when a window has
    // no colour.
    chatColorOf: (col) => iconColor(projectOfWindow(col)?.color) || undefined,
    chatSendQuotes,
    // A function, so the title is translated when it is asked for and follows the language of that
    // moment.
    codexBranchTitle: () => t('chat.codexBranchTitle'),
    ensureClaudeChat,
    ensureCodexChat,
    openChatInGroup,
    persistChatMeta,
    persistMessagePatch,
    refreshProjectChats,
  });
  document.getElementById('new-chat')?.addEventListener('click', newChatInFront);
  wireChatSearch();
  sundrel().onChatsSpaceWarning(({ bytes }) =>
    flashStatus(t('chat.spaceWarning', { size: fmtBytes(bytes) })),
  );
  // The translated text is also what the warning is found by: it is shown with a close button
  // while words are unsaved, and dropped by the same text once they are saved.
  sundrel().onWordsUnsaved((isUnsaved) => {
    const warning = t('chat.wordsUnsaved');
    if (isUnsaved) flashDismiss(warning, undefined, t('common.close'));
    else dropWarnings(warning);
  });
  // Other kinds of events say nothing about whether a message waits for the person.
  sundrel().onOutboxEvent((event) => event.kind === 'state' && noteFate(event.rec));
  const { refreshCodexAccount, resyncAfterChatsLoad } = createCodexAccount();
  sundrel().onConnectionsChanged(() => void refreshCodexAccount());
  void refreshCodexAccount();
  void initClaudeChats();
  // The account is matched with the chats only after they have loaded.
  void initCodexChats().then(resyncAfterChatsLoad);
  for (const agent of PROVIDER_CHAT_AGENTS) void initProviderChats(agent);
  // The latest agent is chosen after the reopening is through, as it depends on which chats are
  // back.
  void reopenChats().then(showLatestAgent);
}
