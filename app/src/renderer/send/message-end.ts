import type { QueuedMessage } from '../../shared/outbox-events.ts';
import type { OnEnd } from '../state/windows.ts';

/** Who waits for the end of a queued message, by its request id. */
export const messageEnds = new Map<string, OnEnd>();

export function tellMessageEnd({ crid, state, failure }: QueuedMessage): void {
  if (!crid || (state !== 'completed' && state !== 'failed' && state !== 'canceled')) return;
  const onEnd = messageEnds.get(crid);
  messageEnds.delete(crid);
  onEnd?.(state === 'completed', failure);
}
