import type { Attachment, Quote } from '../windows.ts';

/** `onRefused`: the message did not leave, so the studio's rules are still to be told. */
export type StudioQuotes = { readonly quotes: Promise<readonly Quote[]>; onRefused(): void };

export interface StudioCalls {
  /** Adds its number to the card of a document of the chat's studio. */
  studioCardTag(card: HTMLElement, realPath: string): void;
  /** These steps have changed files: the first document of a chat may have begun its studio. */
  studioTakesMade(steps: HTMLElement): void;
  studioCommand(text: string): string | undefined;
  openStudio(col: HTMLElement, file: string | null, view: string): void;
  /** The window shows a new chat: the studio that is open beside it gives way to that chat's own. */
  studioOfNewChat(col: HTMLElement): void;
  /** Shows a file in its chat's studio; nothing when it is no document of an open chat's studio. */
  openInStudio(path: string, trigger?: Element | null): Promise<void> | undefined;
  studioQuoteLabel(text: string): string | undefined;
  /** What goes along with a message of a chat that has a studio. */
  studioSendQuotes(col: HTMLElement, text: string, atts: readonly Attachment[]): StudioQuotes | undefined;
  mediaHeadButton(col: HTMLElement): HTMLElement;
}
