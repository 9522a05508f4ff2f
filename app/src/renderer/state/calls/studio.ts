export interface StudioCalls {
  /** Adds its number to the card of a document of the chat's studio. */
  studioCardTag(card: HTMLElement, realPath: string): void;
  /** A strip of the colours of a design system, from the text of its file. */
  designSystemPreview(
    content: string,
  ): Promise<HTMLElement | null | undefined> | HTMLElement | null | undefined;
  studioCommand(text: string): string | undefined;
  openStudio(col: HTMLElement, file: string | null, view: string): void;
  studioQuoteLabel(text: string): string | undefined;
}
