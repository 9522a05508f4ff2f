import type { UserSource } from '../../tasks/contract/task-source.ts';
import { userSourceOf } from '../intake/message-source.ts';
import type { OutboxAgent, OutboxRecord, StLine } from '../outbox-types.ts';

/** The proof that an engine took one attempt of a message. */
export interface DeliveryReceipt extends UserSource {
  readonly agent: OutboxAgent;
  readonly attemptRef: string;
  readonly outcome: 'ACCEPTED';
}

interface Attempt {
  readonly r: OutboxRecord;
  readonly attemptRef: string;
}

const accepted = new Map<string, Attempt>();

const keyOf = (qid: string, attemptId: string): string => JSON.stringify([qid, attemptId]);

/** An acknowledgement stays: no later recall, retry or stop takes it back. */
export function noteReceipt(r: OutboxRecord, line: StLine): void {
  const attemptRef = line.attemptId || r.attemptId;
  if (!attemptRef || line.s !== 'accepted') return;
  const key = keyOf(r.qid, attemptRef);
  if (!accepted.has(key)) accepted.set(key, { r, attemptRef });
}

/** With `attemptRef` null: the latest receipt of the message. */
export function deliveryReceipt(
  agent: string,
  conversationRef: string,
  messageRef: string,
  attemptRef: string | null,
): DeliveryReceipt | null {
  const fits = ({ r }: Attempt): boolean =>
    r.agent === agent && r.chatId === conversationRef && r.qid === messageRef;
  const found =
    attemptRef === null ? [...accepted.values()].findLast(fits) : accepted.get(keyOf(messageRef, attemptRef));
  if (!found || !fits(found)) return null;
  // Made when asked for: what it is made of never changes, and a load of thousands shall not hash attachments.
  const { r, attemptRef: attempt } = found;
  return Object.freeze({ agent: r.agent, ...userSourceOf(r), attemptRef: attempt, outcome: 'ACCEPTED' });
}

export function forgetReceipts(): void {
  accepted.clear();
}
