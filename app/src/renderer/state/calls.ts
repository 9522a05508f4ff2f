import type { ChatMessage, StoredAttachment } from '../../shared/chat-records.ts';
import type { OutboxAgent } from '../../shared/outbox-events.ts';
import type { PendingClaude } from './turns.ts';
import type { Attachment, Chat, Quote } from './windows.ts';

type SaveMessage = (changed: ChatMessage) => void;
export type SendChoice = { readonly model?: string; readonly effort?: string };

interface FeedCalls {
  buildWelcomeInto(col: HTMLElement): void;
  setupScrollDownBtn(col: HTMLElement): void;
  startThinking(line: HTMLElement, live: PendingClaude['live'], startedAt: number): number | undefined;
  startLivePhase(dock: HTMLElement): void;
  closeFeedFold(turn: PendingClaude): void;
  closeAnswerSegment(turn: PendingClaude, lifted?: boolean, draft?: boolean): void;
  dropThinkingInWindow(instanceId: string): void;
  dropThinking(turn: PendingClaude): void;
  /** Ends a turn that never reached its engine. */
  failTurn(id: string, text: string): void;
  addBotText(
    history: HTMLElement,
    text: string,
    msg: ChatMessage,
    onSave: SaveMessage,
    onBranch?: () => void,
    branchTitle?: string,
    inline?: ReadonlyMap<string, ChatMessage>,
  ): void;
  planQuoteLabel(text: string): string | undefined;
  planSendQuotes(col: HTMLElement, text: string): readonly Quote[];
}

interface ComposerCalls {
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
    persist: SaveMessage | undefined,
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

interface ChatsCalls {
  ensureClaudeChat(instanceId: string): Chat;
  ensureCodexChat(instanceId: string): Chat;
  botDisplayText(msg: ChatMessage): string;
  branchClaudeChatFrom(instanceId: string, chat: Chat, msg: ChatMessage): void;
  branchCodexChatFrom(instanceId: string, chat: Chat, msg: ChatMessage): void;
  codexBranchTitle(): string;
  persistChatMeta(agent: string, chat: Chat): void;
  persistMessagePatch(agent: string, chat: Chat, msg: ChatMessage): void;
  refreshProjectChats(): void;
  chatQuoteLabel(text: string): string | undefined;
  chatSendQuotes(text: string): Promise<readonly Quote[]>;
  openChatInGroup(agent: string, chatId: string, screen: HTMLElement): void;
  /** The colour of the project that the window's chat belongs to. */
  chatColorOf(col: HTMLElement): string | undefined;
}

interface BrainCalls {
  maybeSuggestThenSend(col: HTMLElement): void;
  removeRouteSuggest(col: HTMLElement): void;
}

interface OtherCalls {
  outboxAttachChat(agent: OutboxAgent, instanceId: string): Promise<{ ok: boolean; reason?: string }>;
  /** Takes the text as the answer to the window's open question; false when there is none. */
  answerOpenQuestion(col: HTMLElement, text: string, input: HTMLTextAreaElement): boolean;
  /** Dictation that still runs takes the send over. */
  micSendWhenDone(col: HTMLElement): boolean;
  studioCommand(text: string): string | undefined;
  /** Shows the settings, at the page of this agent. */
  openAppSettings(tab: string, agent: string): void;
  openStudio(col: HTMLElement, file: string | null, view: string): void;
  studioQuoteLabel(text: string): string | undefined;
}

type Calls = FeedCalls & ComposerCalls & ChatsCalls & BrainCalls & OtherCalls;

const table: Partial<Calls> = {};

/** What one room needs of another that stands above it or beside it. A room that isn't built yet has no entry. */
export const calls: Readonly<Partial<Calls>> = table;

/** Each module fills in its own entries, in its `start...()`. */
export function offer(entries: Partial<Calls>): void {
  Object.assign(table, entries);
}
