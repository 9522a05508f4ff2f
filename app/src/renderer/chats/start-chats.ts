/*
 * Starts the chats of the page: it first offers their functions to the other rooms, then adds the
 * button for a new chat and listens for the warning about space. Loading comes last and isn't
 * awaited, so the agents load side by side.
 */
import { fmtBytes } from '../../shared/utils-text.ts';
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';
import { PROVIDER_CHAT_AGENTS } from '../state/agents.ts';
import { offer } from '../state/calls/index.ts';
import { botDisplayText } from './answer-text.ts';
import { addNewChatButton, refreshProjectChats } from './chat-list.ts';
import { ensureClaudeChat, initClaudeChats } from './claude-chats.ts';
import { ensureCodexChat, initCodexChats } from './codex-chats.ts';
import { openChatInGroup } from './open-chat.ts';
import { persistChatMeta, persistMessagePatch } from './persist-chat.ts';
import { initProviderChats } from './provider-chats.ts';

export function startChats(): void {
  offer({
    botDisplayText,
    ensureClaudeChat,
    ensureCodexChat,
    openChatInGroup,
    persistChatMeta,
    persistMessagePatch,
    refreshProjectChats,
  });
  addNewChatButton(document.querySelector('#left-drawer .drawer-head'));
  // The bridge may be absent here. Then there is no warning to listen for, and the rest of the
  // start goes on.
  sundrel()?.onChatsSpaceWarning(({ bytes }) =>
    flashStatus(t('chat.spaceWarning', { size: fmtBytes(bytes) })),
  );
  void initClaudeChats();
  void initCodexChats();
  for (const agent of PROVIDER_CHAT_AGENTS) void initProviderChats(agent);
}
