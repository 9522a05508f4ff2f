/** A call from the page's own world. An empty method ends the subscription `call`. */
export type PageCall = [call: number, method: string, args: unknown[]];

/** Its answer. A subscription is answered once for each event. */
export type PageAnswer = [call: number, value: unknown, error?: unknown];
