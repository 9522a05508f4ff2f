/**
 * Types two functions that take a window's element and return nothing.
 */
export interface BrainCalls {
  maybeSuggestThenSend(col: HTMLElement): void;
  removeRouteSuggest(col: HTMLElement): void;
}
