// What happened in this run, for phones that catch up by a cursor. A push only tells them to come and read.
import { attempt } from '../../core/attempt.ts';
import {
  type EventType,
  jsonBytes,
  LIMITS,
  type RemoteEvent,
  validateEvent,
} from './ovrel-remote-protocol.ts';

export function createEventJournal(
  bootId: string,
  now: () => number,
  onEvent?: (event: RemoteEvent) => void,
) {
  const events: RemoteEvent[] = [];
  const cursor = (): number => events.at(-1)?.seq ?? 0;

  return {
    cursor,

    append(type: EventType, payload: object): RemoteEvent {
      const seq = cursor() + 1;
      const event = { seq, eventId: `ev-${bootId}-${seq}`, ts: now(), type, payload };
      const verdict = validateEvent(event);
      if (!verdict.ok) throw new Error(`ovrel-remote: broken event contract: ${verdict.error}`);
      events.push(event);
      if (events.length > LIMITS.MAX_JOURNAL_EVENTS) events.shift();
      attempt('[ovrel-remote] onEvent listener failed', () => onEvent?.(event));
      return event;
    },

    /** Nothing when the phone must start anew: its events are dropped, of another run, or too much for one reply. */
    after(seen: number): RemoteEvent[] | undefined {
      const missed = cursor() - seen;
      if (missed < 0 || missed > events.length) return undefined;
      const news = events.slice(events.length - missed);
      return jsonBytes(news) > LIMITS.CATCH_UP_MAX_BYTES ? undefined : news;
    },
  };
}
