// How the policies hear of a turn's task: through a reader that the road hands in, afresh at every call.
import { remember } from '../control/control-delivery-runtime.ts';
import type { TaskIntentState } from '../tasks/contract/task-records.ts';

/** The part of the task memory's word about a turn that the policies read. */
export interface TaskIntent
  extends Pick<
    TaskIntentState,
    | 'taskId'
    | 'ready'
    | 'phase'
    | 'commandRoute'
    | 'commandNetwork'
    | 'scope'
    | 'cardScope'
    | 'admittedRuns'
    | 'budgetState'
    | 'runBudgetState'
    | 'paidPolicy'
    | 'planDeclined'
    | 'readOnly'
  > {
  readonly approval: 'NONE' | 'CURRENT' | 'STALE' | 'REVOKED';
}

export type IntentReader = (() => TaskIntent | null | undefined) | null | undefined;

/** What a road says about one step or change. */
export interface StepFields {
  readonly providerId?: string | undefined;
  readonly requestId?: string | number | null | undefined;
  /** Absent on a road without a task memory. It may throw. */
  readonly readTaskIntent?: IntentReader;
  readonly stepTargets?: readonly unknown[] | null | undefined;
  /** Without it, the enabled projects are the boundary. */
  readonly inBoundary?: ((path: string) => boolean) | null | undefined;
  /** "Bash", "command" or absent for a shell line; "mcp__…" for an outside tool. */
  readonly callName?: string | null | undefined;
  readonly callArgs?: string | null | undefined;
  readonly readOnlyTool?: boolean | undefined;
  /** For a patch of moves and deletions; `to` is null for a deletion. */
  readonly documentMoves?:
    | readonly { readonly from: string; readonly to: string | null }[]
    | null
    | undefined;
  readonly command?: string | undefined;
  /** The body of the engine's shell wrapper. */
  readonly effectCommand?: string | null | undefined;
}

export const UNREADABLE = Symbol('the reader of the task failed');

/** Tells a reader that fails from a turn without a task. */
export function askIntent(reader: IntentReader): TaskIntent | null | typeof UNREADABLE {
  try {
    return reader?.() ?? null;
  } catch {
    return UNREADABLE;
  }
}

export function readIntent(reader: IntentReader): TaskIntent | null {
  const intent = askIntent(reader);
  return intent === UNREADABLE ? null : intent;
}

export const isCurrent = (intent: TaskIntent | null): boolean =>
  intent?.ready === true && intent.approval === 'CURRENT' && intent.phase === 'ACTIVE';

/** The intent only while the person's confirmation stands for this very message. */
export function currentIntent(reader: IntentReader): TaskIntent | null {
  const intent = readIntent(reader);
  return isCurrent(intent) ? intent : null;
}

export const isShellStep = ({ callName, readOnlyTool }: StepFields): boolean =>
  readOnlyTool !== true && ['Bash', 'command'].includes(callName ?? 'command');

/** The journal's row for a hold that is made outside the door: codes and words, never a path. */
export function rememberHold(
  { providerId, requestId }: StepFields,
  row: Partial<Parameters<typeof remember>[0]>,
): void {
  remember({
    providerId,
    requestId,
    journalReason: 'HELD_DOOR_WORD',
    handoff: 'HANDED_TO_MODEL',
    doorWord: true,
    ...row,
  });
}
