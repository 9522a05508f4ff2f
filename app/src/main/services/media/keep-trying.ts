// What can't be written now, on a full disk or in a project that is switched off, is written as soon as it can be.
import { settleProjects } from '../files/index.ts';
import { pause } from './media-util.ts';

const AGAIN_MS = 10_000;

export type Nothing = undefined | null | false | '';

/** Gives what `write` gives in the end. Nothing only when `stop` fires first; `onWait` hears of each try in vain. */
export async function keepTrying<Written>(
  write: () => Written | Nothing | Promise<Written | Nothing>,
  stop?: AbortSignal,
  onWait?: () => void,
): Promise<Written | undefined> {
  for (;;) {
    // A project whose disk has ceased to answer counts as switched off.
    await settleProjects();
    const written = await write();
    if (written) return written;
    if (stop?.aborted) return undefined;
    onWait?.();
    await pause(AGAIN_MS, stop);
  }
}
