import type { OutboxAgent } from '../../../shared/outbox-events.ts';
import type { Chat } from '../chats.ts';
import type { PendingClaude } from '../turns.ts';

export interface TurnsCalls {
  startThinking(line: HTMLElement, live: PendingClaude['live'], startedAt: number): number | undefined;
  /** Makes place in the live answer for a message of the person. */
  openAnswer(turn: PendingClaude): void;
  /** A window shows another chat, and with it other helpers. */
  agentsRefresh(): void;
  dropThinkingInWindow(instanceId: string): void;
  /** Gives the chat's answers what a reload took from them. */
  retellTurns(agent: OutboxAgent, instanceId: string, chat: Chat): Promise<void>;
  dropThinking(turn: PendingClaude): void;
}
