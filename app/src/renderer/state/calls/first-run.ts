export interface FirstRunCalls {
  /** `trigger` gets the focus back when the window closes. */
  openFirstSetup(options: { readonly trigger?: HTMLElement | null }): void;
  openOnboarding(options: { readonly trigger?: HTMLElement | null }): void;
}
