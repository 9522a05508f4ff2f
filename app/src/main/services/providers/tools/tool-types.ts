import type { PageHandle } from '../../../core/shell-types.ts';
import type { StepFields } from '../../doors/step-door.ts';
import type { ToolResultFacts } from '../../evidence/turn/trace-recorder.ts';
import type { Send } from '../turn/provider-turn.ts';

export type ToolInput = Readonly<Record<string, unknown>>;

export interface FunctionTool {
  readonly type: 'function';
  readonly function: {
    readonly name: string;
    readonly description: string;
    readonly parameters: object | undefined;
  };
}

/** `server`: the person's tool server that it belongs to. */
export type OfferedTool = FunctionTool & { readonly server?: string };

/** How much of one file a turn has received. */
export interface ReadProgress {
  /** The real path: a key, never shown. */
  readonly path: string;
  readonly name?: string;
  readonly current?: number;
  readonly total?: number;
  readonly fullFile: boolean;
  /** Secrets in it were hidden. */
  readonly masked?: boolean;
  readonly readFailed?: boolean;
}

/** The answer of any call. The model gets `text`, of a failure too; the rest is for the trace. */
export interface ToolResult extends ToolResultFacts {
  readonly ok: boolean;
  readonly text: string;
  readonly progress?: ReadProgress;
  /** Base64; only for a model that sees. */
  readonly image?: { readonly data: string; readonly mime: string } | null | undefined;
}

/** The tools of a turn that are not the workspace's own. The turn masks their results and cuts them to its budget. */
export interface TurnHands {
  readonly specs: readonly OfferedTool[];
  handles(name: string): boolean;
  label(name: string, input: ToolInput): string;
  run(name: string, input: ToolInput): Promise<ToolResult> | ToolResult;
  /** Whether the call drives the workspace's window. */
  screen?(name: string): boolean;
}

/** What an outside tool needs of the turn's task to have its call judged. */
interface OutsideStepSource {
  /** The turn's part of the step door's fields. */
  outsideStep(name: string, input: ToolInput): Omit<StepFields, 'command'>;
  /** Awaited before a step that is no read: in the modes edits and auto the message becomes the task. */
  ensureMessageTask(): Promise<void>;
  /** Journals the start of an allowed call, and gives the function for its end. Throws when the call must not run. */
  beginOutside(requestId: string, name: string, input: ToolInput): (ok: boolean) => void;
}

export interface OutsideContext {
  readonly io: {
    readonly taskTools: OutsideStepSource;
    readonly readAnywhere: ((path: string) => boolean) | undefined;
  };
  readonly providerId: string;
  readonly instanceId: string;
  readonly chatId: string;
  readonly wc: PageHandle;
  readonly signal: AbortSignal;
  readonly userText: string | undefined;
  readonly vision: boolean;
  /** An event of this turn to its window, such as a screenshot. */
  readonly send: Send;
  suspendIdle(): void;
  resumeIdle(): void;
}

/** Asked only for a turn that may write. */
export type OutsideTools = (
  context: OutsideContext,
  wanted: { readonly computer: boolean; readonly mcp: boolean },
) => Promise<TurnHands | null>;
