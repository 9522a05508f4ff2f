import type { ChatMessage, StoredAttachment } from '../../../shared/chat-records.ts';
import type { Attachment, Quote } from '../windows.ts';

export type SendChoice = { readonly model?: string; readonly effort?: string };

export interface ComposerCalls {
  /** Joins what stands around a new window's field: settings, attachments, the context ring. */
  wireClaudeComposer(col: HTMLElement): void;
  wireCodexComposer(col: HTMLElement): void;
  wireProviderComposer(col: HTMLElement): void;
  renderAttach(instanceId: string): void;
  renderQuote(instanceId: string): void;
  makeAttachTrigger(chip: HTMLElement, attachment: StoredAttachment): void;
  msgHoverBar(
    bubble: HTMLElement,
    getText: () => string,
    msg: ChatMessage | undefined,
    persist: ((changed: ChatMessage) => void) | undefined,
  ): void;
  /** Makes room in the chat of a window; false when it can't. */
  compactChatContext(instanceId: string): boolean | Promise<boolean>;
  claudeSendChoice(
    instanceId: string,
    text: string,
    atts: readonly Attachment[],
    quotes: readonly Quote[],
  ): SendChoice;
  codexSendChoice(
    instanceId: string,
    agent: string,
    text: string,
    atts: readonly Attachment[],
    quotes: readonly Quote[],
  ): SendChoice;
}
