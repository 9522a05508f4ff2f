import type { StepFields, StepMemory } from './codex-evidence.ts';
import type { AppWindow } from './codex-turn.ts';

/** One command or tool call as the step door judges it. */
export interface StepDoorFields extends StepFields {
  readonly command: string;
  readonly callName: string;
  readonly callArgs: string;
  readonly executionContext?: string;
  /** What will really run, without the login shell around it. */
  readonly effectCommand?: string;
  readonly stepTargets: readonly string[];
  readonly readAnywhere: ((path: string) => boolean) | undefined;
  readonly readOnlyTool?: boolean;
  readonly steps: StepMemory | undefined;
  readonly userText: string | undefined;
}

/** A patch, as it was announced. */
export interface PatchDoorFields extends StepFields {
  readonly patch: unknown;
  readonly steps: StepMemory | undefined;
  readonly userText: string | undefined;
}

/** An action that was looked at. Called after the person's yes it judges once more: the door's word, or nothing. */
export interface DoorCheck {
  (): string | undefined;
  /** The action needs the person in itself, in every mode. */
  readonly requiresPermission: boolean;
  /** Proven to change nothing. */
  readonly readOnly?: boolean;
  readonly reviewText?: string;
  holdBeforeCard?(): string | undefined;
  refusal?(answer: CardAnswer): string | undefined;
}

/** Judges what an agent wants to do before it happens. Its word goes to the agent, never to the person. */
export interface ActionDoor {
  prepareStepPermission(fields: StepDoorFields): DoorCheck;
  holdWordForStep(fields: StepDoorFields): string | undefined;
  prepareChangePermission(fields: PatchDoorFields): DoorCheck;
  holdWordForPatch(fields: PatchDoorFields): string | undefined;
  isProtectedTarget(path: string): boolean;
  /** Looks at the project's files before and after a command that may run. */
  watchRun(fields: StepDoorFields, stepId: string): void;
}

export interface CardAnswer {
  readonly allow: boolean;
  readonly message?: string;
  readonly closedReason?: string;
  readonly byClass?: boolean;
}

export interface CardInfo {
  readonly kind: 'command' | 'edit' | 'tool';
  readonly label: string;
  readonly detail: string;
  /** The command's words as the server sent them: a path with a space stays one word. */
  readonly argv?: readonly string[];
  /** May be allowed together with all of its kind. */
  readonly bulkSafe?: boolean;
  /** A copy or move would replace an existing file. */
  readonly dstTaken?: boolean;
  readonly input?: unknown;
  readonly readOnly?: boolean;
}

/** The person's side: cards, and what their answers mean. */
export interface PermissionCards {
  request(
    card: CardInfo & { readonly agent: 'codex'; readonly instanceId: string; readonly wc: AppWindow },
  ): Promise<CardAnswer>;
  stepCardFields(check: DoorCheck, bulkSafe: boolean): object | undefined;
  isApproved(check: DoorCheck, answer: CardAnswer, isLive: boolean): boolean;
  approvedWord(check: DoorCheck, answer: CardAnswer): string | undefined;
  refusalWord(check: DoorCheck, answer: CardAnswer): string | undefined;
}

/** The person's tool connections and the workspace's own tool servers. */
export interface ToolServers {
  toolLabel(server: string, tool: string): string | null | undefined;
  isReadOnlyTool(server: string, tool: string): boolean;
  /** The server through which an agent uses the screen. */
  isOwnServer(server: string): boolean;
}
