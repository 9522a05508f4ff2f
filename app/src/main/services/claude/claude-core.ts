import type { ChildProcess } from 'node:child_process';
import type { LevelId } from '../../../shared/channels/access.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import type { ShownAnswer } from '../control/control-answer-road.ts';
import type { EngineNeighbours } from '../engines/engine-neighbours.ts';
import type { TurnTask } from '../engines/turn-task.ts';
import type { ReadMap } from '../evidence/reads/agent-read-map.ts';
import type { TurnSteps } from '../evidence/turn/turn-steps.ts';
import type { TaskMcpHost } from '../tasks/tools/task-mcp-host.ts';
import type { ClaudeEvent, ClaudeIds, ClaudeTurnPayload, Frame } from './claude-types.ts';
import type { ClaudeWindows } from './claude-windows.ts';
import type { UserContent } from './launch/claude-user-frame.ts';

/** The person's words and rights that a turn was opened with. */
export interface TurnPrompt {
  readonly content: UserContent;
  readonly level: LevelId;
  readonly web: boolean;
  readonly policy: { readonly perm: string };
}

/** A turn's task tools, and how the program reaches them. */
export interface TaskBridge {
  readonly host: TaskMcpHost;
  readonly configPath: string;
  readonly toolNames: readonly string[];
}

export interface LaunchedClaude {
  readonly child: ChildProcess;
  /** The folder that the program starts in. */
  readonly cwd?: string;
  readonly usedResume: boolean;
  readonly usedReplayFlag: boolean;
  /** The login that the program was given. */
  readonly login?: RunLogin;
  readonly ownServers?: OwnServers | undefined;
}

/** The person's tool servers, as far as the program has to do without them. */
export interface OwnServers {
  /** It was started without these: they hang. */
  readonly leftOut: readonly string[];
  failed(servers: readonly string[]): unknown;
}

/** What a turn tells of the login that it runs with. */
export interface RunLogin {
  /** The service refused it. True when the turn may go on with a renewed one. */
  refused(): boolean;
  /** It was refused, and a renewal did not help. False when the renewal got no answer. */
  isOver(): boolean;
  worked(): void;
}

/** A start that was refused before any process existed; `reason` is a closed word for the queue. */
export class LaunchRefused extends Error {
  readonly reason: string;

  constructor(reason: string, message: string) {
    super(message);
    this.reason = reason;
  }
}

/** One tool call that the program asks about before it runs. */
export interface ToolQuestion {
  readonly requestId: string;
  readonly toolUseId: string;
  readonly tool: string;
  readonly input: Frame;
  /** Where the agent's shell stands. */
  readonly cwd?: string | undefined;
  /** The input as the turn's memory holds it; the program may word it differently in its question. */
  readonly callArgs: string;
  readonly steps: TurnSteps;
  readonly readMap: ReadMap;
  readonly task?: TurnTask | null | undefined;
  /** The person's message of this turn. */
  readonly userText: string;
  readonly chatId: string;
  readonly level: string;
  readonly instanceId: string;
  readonly wc: PageHandle;
  isLive(): boolean;
  /** A word into the running turn; false when it is over. */
  handToAgent(word: string): boolean;
  /** The program took the question back: a card for it may close. */
  readonly withdrawn: AbortSignal;
}

/** A yes, maybe to another input, or a no with the word that the agent reads. */
export type ToolVerdict =
  | { readonly behavior: 'allow'; readonly updatedInput?: Frame }
  | { readonly behavior: 'deny'; readonly message: string; readonly byPerson?: boolean };

/** Everything the engine asks of its neighbours, handed in where the workspace is wired together. */
export interface ClaudePorts extends EngineNeighbours<'claude', ClaudeIds> {
  /** The guards and the person's card. The engine answers the program in any case. */
  judgeTool(question: ToolQuestion): ToolVerdict | Promise<ToolVerdict>;
  /** The permission mode of now. */
  getPolicy(agent: 'claude'): string;
  /** Only pictures that the workspace keeps itself may be read. */
  isAttachment(path: string): boolean;
  /** Starts the program in its cage; throws `LaunchRefused`. */
  launch(
    payload: ClaudeTurnPayload,
    prompt: TurnPrompt,
    forceNoResume: boolean,
    taskBridge?: TaskBridge,
  ): LaunchedClaude;
  /** `missed`: so many of the chat's last messages are not in the conversation that it resumes. */
  buildPrompt(payload: ClaudeTurnPayload, resumed: boolean, missed: number): TurnPrompt;
  /** Judges a shown answer; a word means that the agent got it back and writes on. */
  holdWordForAnswer(answer: ShownAnswer): string | null;
  /** A command or an outside tool ran although the step door never saw it. */
  rememberStepPastDoor(fields: { readonly providerId: 'claude'; readonly requestId: string }): unknown;
  observeControlShadowRoute(route: string, outcome: 'ERROR' | 'STOPPED'): void;
}

/** What the modules of the engine share. */
export interface ClaudeCore {
  readonly ports: ClaudePorts;
  readonly windows: ClaudeWindows;
  runClaudeAsk(
    event: ClaudeEvent,
    payload: ClaudeTurnPayload,
    forceNoResume?: boolean,
    attempt?: number,
  ): void;
  syncPower(): void;
}

/** A page that is gone, or that is being torn down, hears nothing; the turn goes on. */
export function sendTo(
  wc: PageHandle | undefined,
  data: { id: string; type: string } & Record<string, unknown>,
): void {
  try {
    if (wc && !wc.isDestroyed()) wc.send('claude:stream', data);
  } catch {}
}
