// An edit that still waits for its pause is written before the page goes, or the workspace quits.
import { sundrel } from './sundrel.ts';

const savers = new Set<() => unknown>();
const saveAll = () => Promise.allSettled([...savers].map(async (save) => save()));

/** `save` writes what waits, and answers when that is on disk. It is kept until `signal` fires. */
export function saveBeforeLeaving(save: () => unknown, signal: AbortSignal): void {
  savers.add(save);
  signal.addEventListener('abort', () => savers.delete(save));
}

export function startLastEdits(): void {
  window.addEventListener('beforeunload', () => void saveAll());
  sundrel().onQuitting(() => void saveAll().then(() => sundrel().lastEditsSaved()));
}
