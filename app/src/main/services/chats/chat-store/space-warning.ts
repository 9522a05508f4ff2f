import { dirSize } from '../../../core/dir-size.ts';
import { chatsRoot } from './places.ts';

const WARN_BYTES = 500 * 1024 * 1024;
const CHECK_EVERY = 50;
const COOLDOWN_MS = 60 * 60 * 1000;

let warnWindow: (bytes: number) => void = () => {};
let limit = WARN_BYTES;
let appends = 0;
let warnedAt = 0;

export function configureSpaceWarning(warn: (bytes: number) => void, warnBytes?: number): void {
  warnWindow = warn;
  limit = warnBytes || WARN_BYTES;
  appends = 0;
  warnedAt = 0;
}

/** After each append, but the folder is measured only now and then. Never makes the append fail. */
export function maybeWarnSpace(): void {
  appends += 1;
  if (appends % CHECK_EVERY === 1) void dirSize(chatsRoot()).then(warnAbove);
}

function warnAbove(bytes: number): void {
  if (bytes < limit || Date.now() - warnedAt < COOLDOWN_MS) return;
  warnedAt = Date.now();
  try {
    warnWindow(bytes);
  } catch {
    // No window while quitting.
  }
}
