import type { FileAccess } from '../../actions/controlled-file-actions.ts';
import type { CommandCapability } from '../../commands/controlled-command-access.ts';
import type { TurnWork } from '../../evidence/turn/left-undone.ts';
import type { CardPage } from '../../permissions/permission-types.ts';
import type { UserSource } from '../contract/task-source.ts';

/** Whose turn it is, and where its cards are shown. */
export interface TurnAddress {
  /** The engine or provider that runs the turn. */
  readonly engineId: string;
  /** The turn's route at the doors, when that is not `engineId`. */
  readonly routeProviderId?: string;
  /** Whose card transport is used: "claude", or "codex" for all others. */
  readonly permissionAgent: string;
  readonly projectRef: string;
  /** The person's message that the turn answers, as the queue verified it. */
  readonly userSource: UserSource;
  readonly wc: CardPage | null | undefined;
  readonly instanceId: string;
  /** The turn has taken steps already: its connection broke, and it goes on by itself. */
  readonly hasActed?: boolean;
  /** What was changed for the same message before a restart, an error or a stop, as a report names it. */
  readonly doneBefore?: readonly string[];
  /** The person has written nothing new since that was cut off. */
  readonly goesOn?: boolean;
}

/** What an engine hands over. No right ever comes from a tool's arguments. */
export interface TaskTurnBinding extends TurnAddress {
  isAlive(): boolean;
  readonly fileAccess?: FileAccess | undefined;
  readonly commandAccess?: CommandCapability | undefined;
  /** For another of the person's open projects. */
  commandsIn?(project: string): CommandCapability | undefined;
  readonly readAccess?: { canRead(): boolean };
  /** What a command has printed, once it has ended. */
  noteOutput?(command: unknown, ended: object, rewritten?: ReadonlySet<string>): void;
  /** A command has moved these files into the project. */
  notePublished?(paths: readonly string[]): void;
  /** What the feed knows of the turn, too. */
  readonly work?: TurnWork | undefined;
  /** In the modes edits and auto the message itself may become the task. */
  readonly messageIsTask?: boolean;
}

/** The guard that stands behind a refusal. */
export interface RefusingGuard {
  readonly guardId: string;
  readonly checkReasonCodes: readonly string[];
}
