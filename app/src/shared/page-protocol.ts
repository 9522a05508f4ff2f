// What crosses between a window's page, the world beside it that holds the bridge, and the desktop shell.

import type { UiLang } from './ui-lang.ts';

/** Longer lines take a road beside the browser's pipe, which is slow for them and breaks at a hundred megabytes. */
export const LONG_LINE = 256 * 1024;

/** Stands before each script that the shell puts into a page; the script takes it away at once. */
export interface PageSetup {
  /** The event by which the page hands over its port: unguessable, new at each start. */
  readonly handover: string;
  readonly origin: string;
  /** The immediate answers by channel, as JSON texts: each call gets a copy of its own. */
  readonly now: Readonly<Record<string, string>>;
  /** Where long lines go, and the key that stands before each. */
  readonly road: { readonly address: string; readonly key: string };
  /** False in a page that may not call the main process. */
  readonly bridge: boolean;
}

interface MenuSpot {
  readonly x: number;
  readonly y: number;
  readonly isEditable: boolean;
  readonly canPaste: boolean;
  readonly selectionText: string;
}

/** A line of a menu, or null for a line between groups. */
export type MenuLine = { readonly label: string; readonly enabled: boolean } | null;

export type ToShell =
  | { readonly kind: 'invoke'; readonly id: number; readonly channel: string; readonly args: unknown }
  | { readonly kind: 'send'; readonly channel: string; readonly args: unknown }
  /** The page will speak this language. */
  | { readonly kind: 'language'; readonly lang: UiLang }
  /** The page has loaded, and hears from now on what it has subscribed to. */
  | { readonly kind: 'loaded' }
  | { readonly kind: 'focus' | 'blur' | 'visibility' | 'held-press' }
  | { readonly kind: 'path'; readonly id: number }
  | { readonly kind: 'open'; readonly url: string }
  | ({ readonly kind: 'menu' } & MenuSpot)
  | { readonly kind: 'menu-choice' | 'box-answer'; readonly index: number };

export type ToPage =
  | { readonly kind: 'answer'; readonly id: number; readonly value?: unknown; readonly error?: unknown }
  | { readonly kind: 'event'; readonly channel: string; readonly payload: unknown }
  | { readonly kind: 'menu'; readonly lines: readonly MenuLine[]; readonly x: number; readonly y: number }
  | { readonly kind: 'ask'; readonly box: MessageBox }
  /** While a dialog above it is open, a page takes no input. */
  | { readonly kind: 'hold'; readonly held: boolean };

/** A question in a small window of its own, which no page script can reach. */
export interface MessageBox {
  readonly title: string;
  readonly message: string;
  readonly detail: string;
  readonly buttons: readonly string[];
  readonly defaultId: number;
  readonly cancelId: number;
  /** The owner's marks of theme and density, and its place on the screen. */
  readonly look: Readonly<Record<string, string>>;
  readonly above?: {
    readonly x: number;
    readonly y: number;
    readonly width: number;
    readonly height: number;
  };
}
