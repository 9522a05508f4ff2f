import type { PendingClaude } from '../turns.ts';

export interface TurnsCalls {
  startThinking(line: HTMLElement, live: PendingClaude['live'], startedAt: number): number | undefined;
  closeAnswerSegment(turn: PendingClaude, lifted?: boolean, draft?: boolean): void;
  dropThinkingInWindow(instanceId: string): void;
  dropThinking(turn: PendingClaude): void;
  /** Ends a turn that never reached its engine. */
  failTurn(id: string, text: string): void;
}
