import type { QueuedMessage } from '../../shared/outbox-events.ts';

/** Who waits for the end of a queued message, by its request id. */
export const messageEnds = new Map<string, (isAnswered: boolean) => void>();

export function tellMessageEnd({ crid, state }: QueuedMessage): void {
  if (!crid || (state !== 'completed' && state !== 'failed' && state !== 'canceled')) return;
  const onEnd = messageEnds.get(crid);
  messageEnds.delete(crid);
  onEnd?.(state === 'completed');
}
