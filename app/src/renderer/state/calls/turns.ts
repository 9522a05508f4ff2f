import type { PendingClaude } from '../turns.ts';

export interface TurnsCalls {
  startThinking(line: HTMLElement, live: PendingClaude['live'], startedAt: number): number | undefined;
  closeAnswerSegment(turn: PendingClaude, lifted?: boolean, draft?: boolean): void;
  /** A new chat starts in the window: its helpers leave the drawer. */
  agentsPanelReset(instanceId: string): void;
  dropThinkingInWindow(instanceId: string): void;
  dropThinking(turn: PendingClaude): void;
  /** Ends a turn that never reached its engine. */
  failTurn(id: string, text: string): void;
}
