import { t } from '../base/i18n.ts';
import { flashStatus } from '../base/toast.ts';

const AGAIN_AFTER_MS = 300_000;

const toldAt = new Map<string, number>();

/** For the developer tools. */
export function warn(text: string, reason: unknown): void {
  // biome-ignore lint/suspicious/noConsole: the one place of this room that writes to the console
  console.warn(text, reason instanceof Error ? reason.message : reason);
}

/** Tells the person, too, but of the same fault only once in a while: it may come with every write. */
export function warnPerson(text: string, reason: unknown, toast: string): void {
  warn(text, reason);
  const now = performance.now();
  if (now - (toldAt.get(toast) ?? Number.NEGATIVE_INFINITY) < AGAIN_AFTER_MS) return;
  toldAt.set(toast, now);
  flashStatus(t(toast));
}
