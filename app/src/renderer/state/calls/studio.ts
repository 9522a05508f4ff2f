export interface StudioCalls {
  studioCommand(text: string): string | undefined;
  openStudio(col: HTMLElement, file: string | null, view: string): void;
  studioQuoteLabel(text: string): string | undefined;
}
