import type { WireFacts } from '../../../control-core/gate/gate-types.ts';
import type { UndoneChange } from '../../../control-core/truthfulness/undone-change-claims.ts';
import type { MutationFacts } from '../doors/proposal-types.ts';
import type { ActionKind, AttemptFacts, TaskIntentState } from '../tasks/contract/task-contract.ts';

type Input = Readonly<Record<string, unknown>>;

/** What the road of an agent's own tools asks of the task of its turn. */
export interface TurnTask {
  intentState(): TaskIntentState | null;
  mutationFacts(target: string): MutationFacts | null;
  attemptFacts(
    kind: ActionKind,
    input: unknown,
    scope?: { targets?: readonly string[] | undefined },
  ): AttemptFacts | null;
  /** In the modes edits and auto the person's message becomes the task. Never fails. */
  ensureMessageTask(): Promise<void>;
  /** A sub-agent's input with the confirmed assignment joined. */
  childInput(input: Input): Input | null;
  completionState(): WireFacts['taskCompletionFacts'];
  /** How many file changes succeeded under the task, in all its turns. */
  taskChangeCount(): number | null;
  /** The edits of this turn that never came about. */
  undoneChanges(): readonly UndoneChange[];
  /** The agent's own tool can't write in a project, so this change was not made. */
  noteTry(deed: 'created' | 'changed' | 'moved' | 'deleted', path: string): void;
  /** Whether a change that was held in this turn is no open proposal. */
  isChangeSettled(): boolean;
  /** Whether this is one of the turn's task tools, which judge by themselves. */
  isOwnTool?(name: string): boolean;
}

/** The task's readers among a door's fields. `input` is the call as the task's journal holds it. */
export const taskReaders = (task: TurnTask | null | undefined, kind: ActionKind, input: unknown) =>
  task && {
    readTaskIntent: task.intentState,
    noteTry: task.noteTry,
    taskFactsForMutation: task.mutationFacts,
    readAttemptFacts: (scope: { targets: readonly string[] }) => task.attemptFacts(kind, input, scope),
  };
