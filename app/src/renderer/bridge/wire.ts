/** How bridge methods reach the main process: each shell has its own way. */
export interface Wire {
  invoke(channel: string, ...args: unknown[]): Promise<unknown>;
  send(channel: string, ...args: unknown[]): void;
  /** The answer that the main process had ready for this page. */
  now(channel: string): unknown;
  /** Where a dropped file lies; empty for one that a script has made. */
  pathOf(file: File): Promise<string>;
  on(channel: string, listener: (payload: unknown) => void): () => void;
}

export type Methods = Readonly<Record<string, (...args: never[]) => unknown>>;
