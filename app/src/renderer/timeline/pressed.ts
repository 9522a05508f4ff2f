// In which of the open studios the person pressed something last: its film gets the keys, and agents read its playhead.
import type { StudioState } from '../studio/studio-state.ts';

let order: readonly StudioState[] = [];

export function notePress(studio: StudioState): void {
  order = [...order.filter((other) => other !== studio && !other.signal.aborted), studio];
}

/** The last one among those that count. */
export const pressedLast = (counts: (studio: StudioState) => boolean): StudioState | undefined =>
  order.findLast(counts);
