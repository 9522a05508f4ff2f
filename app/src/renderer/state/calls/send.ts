/*
 * Types what sending needs: attaching a chat to the outbox, and handling route suggestions.
 */
import type { OutboxAgent } from '../../../shared/outbox-events.ts';

export interface SendCalls {
  outboxAttachChat(agent: OutboxAgent, instanceId: string): Promise<{ ok: boolean; reason?: string }>;
  maybeSuggestThenSend(col: HTMLElement): void;
  removeRouteSuggest(col: HTMLElement): void;
}
