import type { ChildProcess } from 'node:child_process';
import type { DesignDefault } from '../access/conduct.ts';
import type { ShownAnswer } from '../control/control-answer-road.ts';
import type { EngineNeighbours } from '../engines/engine-neighbours.ts';
import type { TurnBinding, TurnTools } from '../tasks/tools/turn-tools.ts';
import type { ActionDoor, PermissionCards, ToolServers } from './approvals/codex-door.ts';
import type { TurnEvidence } from './approvals/codex-evidence.ts';
import type { AppServerWire } from './server/codex-server.ts';
import type { AskContext, CodexAskRequest } from './turn/codex-ask-types.ts';
import type { CompactWaits } from './turn/codex-compact-waits.ts';
import type { CodexRegistry } from './turn/codex-registry.ts';
import type { CodexRole, CodexTurn, HeldAnswer } from './turn/codex-turn.ts';

export interface CodexIds {
  readonly codexThreadId: string;
  readonly codexTurnId: string;
  readonly codexAcct: string;
}

/** Everything the engine asks of its neighbours, handed in where the workspace is wired together. */
export interface CodexPorts extends EngineNeighbours<'codex', CodexIds> {
  readonly outbox: EngineNeighbours<'codex', CodexIds>['outbox'] & {
    injectMiss(agent: 'codex', turnId: string, attemptId: string, reason: string): unknown;
  };
  /** Starts the agent server in its cage, on a freshly prepared home. */
  launch(readAnywhere: boolean): ChildProcess;
  /** What a server reads only when it starts, and what its cage is built from. */
  serverSettings(): string;
  /** Adds the layer that stands first in every agent's prompt; nothing when it failed and the window was told. */
  seal(
    agent: CodexRole,
    event: AskContext,
    request: CodexAskRequest,
    channel: string,
  ): CodexAskRequest | undefined;
  readonly design: DesignDefault;
  readonly evidence: TurnEvidence;
  readonly door: ActionDoor;
  readonly cards: PermissionCards;
  readonly toolServers: ToolServers;
  createTurnTools(binding: TurnBinding): TurnTools;
  /** Judges a shown answer; the word, if any, has gone back to the agent. */
  holdWordForAnswer(answer: ShownAnswer): unknown;
  observeControlShadowCodexRoute(role: CodexRole, outcome: 'ERROR' | 'STOPPED'): void;
}

/** What the modules of the engine share. */
export interface CodexCore extends CodexRegistry {
  readonly ports: CodexPorts;
  readonly wire: AppServerWire;
  readonly compactWaits: CompactWaits;
  // Filled in where the modules are joined.
  /** Ends a turn that gave no sign of life. */
  onTurnIdle(turn: CodexTurn): void;
  /** The server has ended the turn before the agent could hear that its answer is held. */
  goOn(turn: CodexTurn, held: HeldAnswer): void;
  syncPower(): void;
}
