import type { PageHandle } from '../../../core/shell-types.ts';
import type { AgentChange, MovePair } from '../../evidence/changes/agent-change-facts.ts';
import type { ReadMap } from '../../evidence/reads/agent-read-map.ts';
import type { TurnSteps } from '../../evidence/turn/turn-steps.ts';
import type { TextChange } from '../../permissions/permissions.ts';
import type { PermissionContinuation, StepAnswer } from '../../permissions/step-card-answer.ts';

export type DoorCheck = PermissionContinuation;
export type CardAnswer = StepAnswer;

export interface StepFields {
  readonly providerId: string;
  readonly requestId: string;
}

/** English words for the agent; nothing when it may go on. */
export type Word = string | null | undefined;

interface DoorFields extends StepFields {
  readonly steps: TurnSteps;
  /** The call as the turn's memory holds it. */
  readonly callName?: string;
  readonly callArgs?: string;
  readonly readMap: ReadMap;
  readonly userText: string | undefined;
}

/** One command or tool call as the step door judges it. */
export interface StepDoorFields extends DoorFields {
  readonly stepId: string;
  readonly command: string;
  /** What will really run, without the login shell around it. */
  readonly effectCommand?: string;
  readonly executionContext?: { readonly cwd: string };
  readonly stepTargets: readonly string[];
  readonly readAnywhere: ((path: string) => boolean) | undefined;
}

/** A patch as it was announced: its changes of text, or else its moves and deletions. */
export interface PatchDoorFields extends DoorFields {
  readonly changes: readonly AgentChange[] | null;
  readonly documentMoves: readonly MovePair[] | null;
  readonly moveTargets: readonly string[] | null;
  readonly turnWindow: string;
}

/** Judges what an agent wants to do before it happens. Its word goes to the agent, never to the person. */
export interface ActionDoor {
  prepareStepPermission(fields: StepDoorFields): DoorCheck;
  holdWordForStep(fields: StepDoorFields): Word;
  prepareChangePermission(fields: PatchDoorFields): DoorCheck;
  holdWordForPatch(fields: PatchDoorFields): Word;
  /** Refuses a patch that the cage would not let land. Outside the projects, `mayAsk` tells where it could. */
  holdWordForOwnTool(fields: PatchDoorFields, mayAsk: (path: string) => boolean): Word;
  stepOnlyReads(fields: StepDoorFields): boolean;
  isProtectedTarget(path: string): boolean;
}

export interface CardInfo {
  readonly kind: 'command' | 'edit' | 'tool';
  readonly label: string;
  readonly detail: string;
  /** The command's words as the server sent them: a path with a space stays one word. */
  readonly argv?: readonly string[];
  readonly cwd?: string | undefined;
  /** May be allowed together with all of its kind. */
  readonly bulkSafe?: boolean;
  /** A copy or move would replace an existing file. */
  readonly dstTaken?: boolean;
  readonly closedFiles?: string;
  readonly changes?: readonly TextChange[];
  readonly input?: unknown;
  readonly readOnly?: boolean;
}

/** The person's side: cards, and what their answers mean. */
export interface PermissionCards {
  request(
    card: CardInfo & {
      readonly agent: 'codex';
      readonly principal: string;
      readonly signal: AbortSignal;
      readonly instanceId: string;
      readonly wc: PageHandle;
    },
  ): Promise<CardAnswer>;
  stepCardFields(check: DoorCheck, bulkSafe: boolean): object | undefined;
  isApproved(check: DoorCheck, answer: CardAnswer, isLive: boolean): boolean;
  /** With the step's fields a yes given to a whole class of actions is judged as well. */
  approvedWord(check: DoorCheck, answer: CardAnswer, fields?: StepDoorFields): Word;
  refusalWord(check: DoorCheck, answer: CardAnswer): Word;
  /** What the person said beside a yes. */
  takeBeside(instanceId: string): Word;
}

/** The person's tool connections and the workspace's own tool servers. */
export interface ToolServers {
  toolLabel(server: string, tool: string): string | null | undefined;
  isReadOnlyTool(server: string, tool: string): boolean;
  /** The server through which an agent uses the screen. */
  isOwnServer(server: string): boolean;
  /** The thread setting that names that server; empty while the person's switch is off. */
  codexConfig(): Record<string, unknown>;
  connectionsNote(): string;
  /** Servers that Codex is started without: they hang. */
  leftOut(agent: 'codex'): readonly string[];
  /** Codex waited for these in vain. */
  noteHanging(servers: readonly string[]): void;
}
