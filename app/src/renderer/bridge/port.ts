/** A call from the page's own world. An empty method ends the call or subscription `call`. */
export type PageCall = [call: number, method: string, args: unknown[]];

/** Its answer. A subscription is answered once for each event. */
export type PageAnswer = [call: number, value: unknown, error?: unknown];

/** The number of a call that wants no answer. */
export const NO_ANSWER = 0;

/** In place of a method: the page wants to open an address in a window. */
export const OPEN = '#open';

/** In place of a method: the page has loaded. */
export const LOADED = '#loaded';
