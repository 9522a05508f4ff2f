import type { ChatMessage } from '../../../shared/chat-records.ts';
import type { PlanItem } from '../../../shared/turn-events.ts';
import type { PendingClaude } from '../turns.ts';
import type { Quote } from '../windows.ts';

/** `onRefused`: the message did not leave, so the person's edits are still to be told. */
export type PlanQuote = Quote & { readonly onRefused?: () => void };

export interface PlanCalls {
  closePlanWindowOf(col: HTMLElement): void;
  /** Windows of other chats that fill the work area, or hide its open card, go down into plates; its own comes to the front. */
  planUncover(col: HTMLElement): void;
  /** The agent window whose plan window holds the element. */
  planWindowCol(element: Element): HTMLElement | null;
  /** A plan, by its id, was dropped on the window. */
  planHandOff(col: HTMLElement, planId: string): void;
  planQuoteLabel(text: string): string | undefined;
  planSendQuotes(col: HTMLElement, text: string): readonly PlanQuote[];
  renderPlan(turn: PendingClaude, turnId: string, items: readonly PlanItem[]): void;
  /** Draws the plan of a saved answer, if it has one. */
  restorePlan(bubble: HTMLElement, msg: ChatMessage): void;
}
