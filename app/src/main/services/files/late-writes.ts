// What the workspace remembers, and a full disk doesn't take, is written once there is room, at the latest when it ends.
import { messageOf } from '../../../shared/errors.ts';
import { warn } from '../../core/log.ts';
import { redactSecrets } from '../../core/safe/index.ts';

const AGAIN_MS = 10_000;

/** By what the log calls it: the latest of each holds all that the ones before did. */
const waiting = new Map<string, () => unknown>();
let again: NodeJS.Timeout | undefined;

/** Whether it is on the disk already. */
export function writeInTheEnd(what: string, write: () => unknown): boolean {
  try {
    write();
    waiting.delete(what);
    return true;
  } catch (error) {
    if (!waiting.has(what)) warn(`${what}:`, redactSecrets(messageOf(error)));
    waiting.set(what, write);
    again ??= setTimeout(writeWaiting, AGAIN_MS).unref();
    return false;
  }
}

/** Tries once more: there may be room by now. */
export function isWaiting(what: string): boolean {
  writeWaiting();
  return waiting.has(what);
}

export function writeWaiting(): void {
  clearTimeout(again);
  again = undefined;
  for (const [what, write] of [...waiting]) writeInTheEnd(what, write);
}
