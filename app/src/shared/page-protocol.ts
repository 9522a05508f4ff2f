// What crosses between the window's page, the world beside it that holds the bridge, and the desktop shell.

/** Stands before each script that the shell puts into a page; the script takes it away at once. */
export interface PageSetup {
  /** The event by which the page hands over its port: unguessable, new at each start. */
  readonly handover: string;
  readonly origin: string;
  /** The immediate answers by channel, as JSON texts: each call gets a copy of its own. */
  readonly now: Readonly<Record<string, string>>;
  /** False in a page that may not call the main process. */
  readonly bridge: boolean;
}

export type ToShell =
  | { readonly kind: 'invoke'; readonly id: number; readonly channel: string; readonly args: unknown }
  | { readonly kind: 'send'; readonly channel: string; readonly args: unknown }
  | { readonly kind: 'focus' | 'blur' | 'visibility' };

export type ToPage =
  | { readonly kind: 'answer'; readonly id: number; readonly value?: unknown; readonly error?: unknown }
  | { readonly kind: 'event'; readonly channel: string; readonly payload: unknown };
