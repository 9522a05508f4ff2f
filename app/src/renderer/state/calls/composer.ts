import type { ChatMessage, StoredAttachment } from '../../../shared/chat-records.ts';
import type { Attachment, Quote } from '../windows.ts';

export type SendChoice = { readonly model?: string; readonly effort?: string };

export type PersistMessage = ((changed: ChatMessage) => void) | null | undefined;

export interface BarOf {
  /** The foot of an answer, which holds its bar. */
  readonly host?: HTMLElement;
  /** What went with a message of the person. */
  readonly atts?: readonly StoredAttachment[];
  readonly quotes?: readonly Quote[];
}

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
    msg: ChatMessage | null | undefined,
    persist: PersistMessage,
    more?: BarOf,
  ): void;
  answerReactBtn(bubble: HTMLElement, msg: ChatMessage, persist?: PersistMessage): HTMLElement;
  /** Lets the windows shown in a separate window's document take drops. */
  setupDropAttach(page: Document): void;
  /** The window closes: its timers and what floats above its bar end with it. */
  endComposer(col: HTMLElement): void;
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
