import type { Quote } from '../windows.ts';

export interface PlanCalls {
  planQuoteLabel(text: string): string | undefined;
  planSendQuotes(col: HTMLElement, text: string): readonly Quote[];
}
