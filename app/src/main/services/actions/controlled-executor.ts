// The order of every action of the workspace's own tools: bind, check, ask, check again, journal, act, journal.
import { recordOf, textOf } from '../../../shared/values.ts';
import { copy, fail, frozen, isTaskCode, record, taskCodeOf, text } from '../../core/task-values.ts';
import type { ActionIdentity } from '../edits/provider-edit-batch.ts';
import {
  ACTION_KINDS,
  ACTION_OUTCOMES,
  type ActionKind,
  type ActionOutcome,
} from '../tasks/contract/action-types.ts';

export type { ActionIdentity };

// A declined action never starts, so no dispatch may end with that word.
const OUTCOMES: readonly ActionOutcome[] = ACTION_OUTCOMES.filter((outcome) => outcome !== 'DECLINED');
const ACTION_REF_MAX = 256;
const ACTIONS_MAX = 512;

export type CheckPhase = 'PREFLIGHT' | 'DISPATCH';

export interface Dispatched {
  readonly outcome: ActionOutcome;
  readonly value: unknown;
  /** The adapter's own bounded facts, never raw output: the journal keeps their hash. */
  readonly summary: unknown;
}

export interface ExecutorAdapter<Input> {
  readonly kind: ActionKind;
  readonly readOnly?: boolean;
  normalize(args: unknown): Input;
  /** Synchronous, and only exactly true passes. */
  check(input: Input, identity: ActionIdentity, phase: CheckPhase): boolean;
  dispatch(
    input: Input,
    action: { identity: ActionIdentity; signal: AbortSignal },
  ): Dispatched | Promise<Dispatched>;
}

interface Call {
  readonly operation: string;
  readonly input: unknown;
}

/** The task's recorder of actions. */
export interface ActionPort {
  /** Nothing without a confirmed task. */
  prepare(actionRef: string, kind: ActionKind, call: Call): ActionIdentity | null | undefined;
  beginPrepared(identity: ActionIdentity, call: Call, ceiling: true | 'READ'): boolean;
  finish(actionRef: string, outcome: ActionOutcome, summary: unknown): boolean;
  markIncomplete(): void;
}

export interface ConsentRequest<Input> {
  readonly operation: string;
  readonly input: Input;
  readonly identity: ActionIdentity;
  readonly signal: AbortSignal;
  /** Takes the words that came with a No, or the word that nobody answered. */
  onRefusal?(word: string | null): void;
}

export interface ControlledActionResult {
  /** Started, succeeded and recorded. */
  readonly ok: boolean;
  readonly started: boolean;
  readonly outcome: ActionOutcome;
  readonly recorded: boolean;
  /** Consent was given, whatever came after. */
  readonly taskAuthorization?: 'CONFIRMED_ACTION';
  readonly code: string | null;
  readonly value: unknown;
  /** Why it did not happen, in words for the agent. */
  readonly text?: string;
}

interface ExecutorDeps<Input> {
  readonly actions: ActionPort;
  readonly operations: Readonly<Record<string, ExecutorAdapter<Input>>>;
  authorize(request: ConsentRequest<Input>): Promise<boolean> | boolean;
  isAlive(): boolean;
  readonly signal: AbortSignal;
}

const isCallable = (...values: unknown[]) => values.every((value) => typeof value === 'function');

export function createControlledExecutor<Input>(deps: ExecutorDeps<Input>) {
  const { actions, operations, authorize, isAlive, signal } = deps;
  const isSound = Object.values(operations).every(
    (each) => ACTION_KINDS.includes(each?.kind) && isCallable(each.normalize, each.check, each.dispatch),
  );
  if (!actions || !isCallable(authorize, isAlive) || !(signal instanceof AbortSignal) || !isSound)
    fail('TASK_EXECUTOR_CONFIGURATION');
  const taken = new Set<string>();

  function assertAlive(): void {
    if (signal.aborted || isAlive() !== true) fail('TASK_TURN_CLOSED');
  }

  /** Before any wait, so that a replay during the card never becomes a second card. */
  function take(actionRef: string, operation: string): ExecutorAdapter<Input> {
    assertAlive();
    text(actionRef, ACTION_REF_MAX);
    const adapter =
      (Object.hasOwn(operations, operation) && operations[operation]) || fail('TASK_EXECUTION_UNSUPPORTED');
    if (taken.has(actionRef)) fail('TASK_ACTION_ALREADY_STARTED');
    if (taken.size >= ACTIONS_MAX) fail('TASK_ACTION_LIMIT');
    taken.add(actionRef);
    return adapter;
  }

  function recordResult(actionRef: string, { outcome, summary }: Dispatched): boolean {
    try {
      if (actions.finish(actionRef, outcome, summary) === true) return true;
    } catch {
      // The same as a result that was not taken.
    }
    actions.markIncomplete();
    return false;
  }

  /** Never rejects: every failure becomes the result's code. */
  async function execute(
    actionRef: string,
    operation: string,
    args: unknown,
  ): Promise<ControlledActionResult> {
    let isConsented = false;
    let started = false;
    let done: Dispatched;
    let refusal = '';
    const onRefusal = (word: string | null) => {
      refusal = word ?? '';
    };
    try {
      const adapter = take(actionRef, operation);
      const input = frozen(adapter.normalize(copy(args)));
      const call = { operation, input };
      const identity = actions.prepare(actionRef, adapter.kind, call) || fail('TASK_CONFIRMATION_REQUIRED');
      const check = (phase: CheckPhase) => {
        assertAlive();
        if (adapter.check(input, identity, phase) !== true) fail('TASK_EXECUTION_HELD');
      };
      check('PREFLIGHT');
      const consent = await authorize({ operation, input, identity, signal, onRefusal });
      assertAlive();
      if (consent !== true) fail('TASK_EXECUTION_DECLINED');
      isConsented = true;

      // No wait from here to the dispatch: the last check, the journal and the action see one state.
      check('DISPATCH');
      if (actions.beginPrepared(identity, call, adapter.readOnly === true ? 'READ' : true) !== true)
        fail('TASK_EXECUTION_NOT_STARTED');
      started = true;
      done = wellFormed(await adapter.dispatch(input, { identity, signal }));
    } catch (error) {
      // A refusal may bring its guard's word, or the rule that it rests on.
      const { word, rule } = recordOf(recordOf(error).fields);
      if (taskCodeOf(error)) refusal ||= textOf(word ?? rule);
      // A dispatch that threw may have changed something, so it is never called failed.
      done = {
        outcome: 'UNKNOWN',
        value: null,
        summary: { code: taskCodeOf(error) ?? 'TASK_EXECUTION_UNAVAILABLE' },
      };
    }
    const recorded = started && recordResult(actionRef, done);
    // Why it was not done says more than that the journal could not take it down: a full disk stops both.
    const unrecorded = started && !recorded ? 'TASK_EXECUTION_RECORDING_INCOMPLETE' : null;
    const code = recordOf(done.summary).code ?? unrecorded;
    return Object.freeze({
      ok: recorded && done.outcome === 'SUCCEEDED',
      started,
      outcome: done.outcome,
      recorded,
      ...(isConsented && { taskAuthorization: 'CONFIRMED_ACTION' as const }),
      code: isTaskCode(code) ? code : null,
      value: done.value,
      ...(refusal && { text: refusal }),
    });
  }

  return Object.freeze({ execute });
}

function wellFormed(result: Dispatched): Dispatched {
  const done = frozen(result);
  record(done, ['outcome', 'value', 'summary']);
  return OUTCOMES.includes(done.outcome) ? done : fail('TASK_EXECUTION_RESULT');
}
