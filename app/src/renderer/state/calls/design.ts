/** Makes the page of a design system the content of `box`; false when the text is none. */
export type ShowDesignPage = (
  box: HTMLElement,
  text: string,
  options: { readonly path: string; onChange(text: string): void },
) => boolean;

export interface DesignCalls {
  /** A strip of the colours of a design system, from the text of its file. */
  designSystemPreview(content: string): Promise<HTMLElement | undefined> | HTMLElement | undefined;
  /** Shows the system beside the chat of the window that `trigger` stands in; false when it can't. */
  openDesignSheet(path: string, trigger?: Element | null): Promise<boolean>;
  loadDesignPage(): Promise<ShowDesignPage>;
}
