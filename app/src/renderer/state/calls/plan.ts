import type { Quote } from '../windows.ts';

export interface PlanCalls {
  closePlanWindowOf(col: HTMLElement): void;
  planQuoteLabel(text: string): string | undefined;
  planSendQuotes(col: HTMLElement, text: string): readonly Quote[];
}
