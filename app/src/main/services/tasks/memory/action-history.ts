/*
 * Adds up action events per task in memory and answers from the totals whether an intended action
 * has been tried and what has happened since. Events enter through `install`, which counts a
 * beginning and settles an outcome, while `signal` feeds in news from the running turn. `facts`
 * reads the same state and compares it with the messages that the task holds now. After `clear`
 * the totals start from nothing, so the events must be installed again, in their order.
 */
import { isDigest } from '../../../../control-core/records/digests.ts';
import { createTurnSteps } from '../../evidence/turn/turn-steps.ts';
import {
  ACTION_KINDS,
  type ActionKind,
  type ActionResult,
  type ActionStart,
  type AttemptFacts,
  type TurnSignal,
} from '../contract/action-types.ts';
import { fail, type TaskAggregate } from '../contract/task-contract.ts';

interface TaskHistory {
  readonly steps: ReturnType<typeof createTurnSteps>;
  /** Actions, and commissioned runs among them, by the hash of the plan they began under. */
  readonly used: Map<string, number>;
  readonly runs: Map<string, number>;
  /**
   * Keyed by `actionRef`. An entry for a command or file change stays until `clear`; one for a
   * read can be removed by a later answer to the same input.
   */
  readonly unknown: Map<string, ActionResult>;
  /**
   * Engines that began anything other than a `TOOL` action, whatever came of it.
   */
  readonly changers: Set<string>;
  changedFiles: number;
  lastSourceId?: string;
  /** The messages that the task held when its latest action began. */
  heardMessages: number;
}

export interface AttemptScope {
  readonly targets?: readonly string[] | undefined;
  /** The message of the turn that asks. */
  readonly sourceId?: string;
}

const countIn = (counts: Map<string, number>, key: string) => counts.set(key, (counts.get(key) ?? 0) + 1);

/** What the accepted action events of every task add up to. */
export function createActionHistory() {
  const histories = new Map<string, TaskHistory>();

  // Creates the entry on first use, for `install`. The reading methods ask `histories` directly,
  // so a mere question leaves no entry behind.
  function historyOf(taskId: string): TaskHistory {
    const history = histories.get(taskId) ?? {
      steps: createTurnSteps(),
      used: new Map(),
      runs: new Map(),
      unknown: new Map(),
      changers: new Set(),
      changedFiles: 0,
      heardMessages: 0,
    };
    histories.set(taskId, history);
    return history;
  }

  /** A new message of the person is news for every failure before it, also one into the running turn. */
  const isNews = (
    { lastSourceId, heardMessages }: TaskHistory,
    { sources }: TaskAggregate,
    sourceId = lastSourceId,
  ) => lastSourceId !== undefined && (lastSourceId !== sourceId || heardMessages < sources.length);

  function count(
    history: TaskHistory,
    task: TaskAggregate,
    { sourceId, contractHash, kind, engineId, runClass }: ActionStart,
  ): void {
    // Must come before the two assignments below, which overwrite what it compares. If the latest
    // action began with 2 messages held, a start with 3 is news, and the next one with 3 under the
    // same message is not.
    if (isNews(history, task, sourceId)) history.steps.noteFact();
    history.lastSourceId = sourceId;
    history.heardMessages = task.sources.length;
    countIn(history.used, contractHash);
    if (kind !== 'TOOL') history.changers.add(engineId);
    // A commissioned run is counted twice on purpose: among the actions above and among the runs
    // here.
    if (runClass) countIn(history.runs, contractHash);
  }

  function settle(history: TaskHistory, result: ActionResult, hadStart: boolean): void {
    const { actionRef, kind, inputHash, outcome, targetHashes } = result;
    if (outcome === 'UNKNOWN') history.unknown.set(actionRef, result);
    // A read changed nothing, so its newer answer replaces an unknown one.
    else if (kind === 'TOOL')
      for (const [ref, earlier] of history.unknown)
        if (earlier.kind === 'TOOL' && earlier.inputHash === inputHash) history.unknown.delete(ref);
    // With a start there is an open step to finish; without one the result has to be noted whole.
    if (hadStart) history.steps.finish(actionRef, outcome);
    else history.steps.note(kind, inputHash, outcome, 0, targetHashes);
    // Counts successful changes, so two changes to one file add 2.
    if (kind === 'FILE_CHANGE' && outcome === 'SUCCEEDED') history.changedFiles += 1;
  }

  return {
    install(
      task: TaskAggregate,
      start: ActionStart | null,
      result: ActionResult | null,
      hadStart = false,
    ): void {
      const history = historyOf(task.taskId);
      // Keeps an action from being counted twice. A start counts when it arrives, and its later
      // result, with `hadStart` true, does not. A result that never had a start stands in for it
      // and is counted itself.
      const origin = start ?? (hadStart ? null : result);
      if (origin) count(history, task, origin);
      if (start) history.steps.begin(start.actionRef, start.kind, start.inputHash, start.targetHashes);
      if (result) settle(history, result, hadStart);
    },

    facts(task: TaskAggregate, kind: ActionKind, inputHash: string, scope: AttemptScope = {}): AttemptFacts {
      if (!ACTION_KINDS.includes(kind) || !isDigest(inputHash)) fail('TASK_ACTION_HASH');
      const history = histories.get(task.taskId);
      // A task without a history is answered from an empty step record that is not kept.
      const facts = (history?.steps ?? createTurnSteps()).factsFor(kind, inputHash, {
        targets: scope.targets,
      });
      // Without a `sourceId` in the scope, the latest action's own is assumed, so just a grown
      // number of messages can be news.
      const isNewMessage = history !== undefined && isNews(history, task, scope.sourceId);
      // A new message turns a `false` into true, and other values pass unchanged. The steps are
      // not told of it here, as asking must not alter the history; `count` does that when an
      // action begins.
      return Object.freeze({
        ...facts,
        newFactSinceLastFailure:
          facts.newFactSinceLastFailure === false ? isNewMessage : facts.newFactSinceLastFailure,
        callEffect: 'ACTION',
        // The plan's ceiling is judged when a start is written.
        budgetState: 'WITHIN',
        historyRevision: task.revision,
      });
    },

    /** Lives in memory only. `published` holds fingerprints here. */
    signal(taskId: string, word: TurnSignal): void {
      // A signal for a task that has no history yet is dropped. The first matching shape below
      // wins, so a word with a text is not searched for faults.
      const steps = histories.get(taskId)?.steps;
      if (typeof word?.text === 'string') steps?.noteText(word.text);
      else if (word?.fact === true) steps?.noteFact();
      else if (word?.faults) steps?.noteFaults(word.faults.actionRef, word.faults.named);
      else if (Array.isArray(word?.published)) steps?.notePublished(word.published);
    },

    // Counted per plan hash, so a plan with a new hash begins at 0.
    used: (taskId: string, contractHash: string) => histories.get(taskId)?.used.get(contractHash) ?? 0,
    runsUsed: (taskId: string, contractHash: string) => histories.get(taskId)?.runs.get(contractHash) ?? 0,
    unknownCount: (taskId: string) => histories.get(taskId)?.unknown.size ?? 0,
    // A fresh array, so callers cannot alter the set behind it.
    changeEngines: (taskId: string) => [...(histories.get(taskId)?.changers ?? [])],
    changedFiles: (taskId: string) => histories.get(taskId)?.changedFiles ?? 0,
    clear: () => histories.clear(),
  };
}
