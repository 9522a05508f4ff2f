/*
 * Types the chat functions that rooms reach through the shared `calls` table: getting a window's
 * chat, branching it and saving its changes. The Claude and Codex variants take the same
 * arguments, so a caller picks one by agent.
 */
import type { ChatMessage } from '../../../shared/chat-records.ts';
import type { Chat, Quote } from '../windows.ts';

export interface ChatsCalls {
  ensureClaudeChat(instanceId: string): Chat;
  ensureCodexChat(instanceId: string): Chat;
  botDisplayText(msg: ChatMessage): string;
  branchClaudeChatFrom(instanceId: string, chat: Chat, msg: ChatMessage): void;
  branchCodexChatFrom(instanceId: string, chat: Chat, msg: ChatMessage): void;
  codexBranchTitle(): string;
  persistChatMeta(agent: string, chat: Chat): void;
  persistMessagePatch(agent: string, chat: Chat, msg: ChatMessage): void;
  refreshProjectChats(): void;
  /**
   * The quotes arrive by promise, so a sender has to await them before it builds the message.
   */
  chatSendQuotes(text: string): Promise<readonly Quote[]>;
  openChatInGroup(agent: string, chatId: string, screen: HTMLElement): void;
  /** The colour of the project that the window's chat belongs to. */
  chatColorOf(col: HTMLElement): string | undefined;
}
