/*
 * Types the functions of the message feed that other rooms reach through `calls`.
 */
import type { ChatMessage } from '../../../shared/chat-records.ts';

export interface FeedCalls {
  buildWelcomeInto(col: HTMLElement): void;
  refreshWelcome(): void;
  setupScrollDownBtn(col: HTMLElement): void;
  startLivePhase(dock: HTMLElement): void;
  /**
   * `onSave` is required, while branching and inline messages can be left out.
   */
  addBotText(
    history: HTMLElement,
    text: string,
    msg: ChatMessage,
    onSave: (changed: ChatMessage) => void,
    onBranch?: () => void,
    branchTitle?: string,
    inline?: ReadonlyMap<string, ChatMessage>,
  ): void;
}
