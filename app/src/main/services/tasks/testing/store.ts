import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import {
  type ActionKind,
  type ActionOutcome,
  hash,
  type TaskAggregate,
  type TaskPlan,
  type TaskPresentation,
} from '../contract/task-contract.ts';
import { createTaskAggregateStore, type TaskStoreOptions } from '../memory/task-aggregate-store.ts';
import { FIRST, planOf } from './plans.ts';

/** A task memory in a real folder, whose plan card says yes unless a test says otherwise. */
export function openStore(options: Partial<TaskStoreOptions> = {}, projectRef = tempFolder()) {
  const directory = options.directory ?? join(tempFolder(), 'task-memory');
  const reopen = () =>
    createTaskAggregateStore({ requestConfirmation: () => 'ALLOW', ...options, directory });
  const store = reopen();
  const context = { projectRef, conversationRef: 'chat' };
  const presentation: TaskPresentation = {
    agent: 'claude',
    principal: 'claude',
    instanceId: 'claude-1',
    wc: undefined,
    signal: new AbortController().signal,
    isAlive: () => true,
    context,
  };
  const journal = join(directory, 'tasks.jsonl');
  let started = 0;

  function propose(plan: TaskPlan = planOf()): TaskAggregate {
    const { taskId, revision } = store.create(context, FIRST);
    return store.propose(taskId, revision, plan);
  }

  function startOf(task: TaskAggregate, kind: ActionKind = 'FILE_CHANGE', input: unknown = 'call') {
    started += 1;
    const { sourceId, engineId } = FIRST;
    return {
      actionRef: `a${started}`,
      contractHash: task.proposal?.hash ?? '',
      sourceId,
      engineId,
      kind,
      inputHash: hash(input),
    };
  }

  return {
    ...{ store, reopen, context, presentation, directory, journal, propose, startOf },
    marker: join(directory, 'tasks.pending'),
    events: (): string[] =>
      readFileSync(journal, 'utf8')
        .trim()
        .split('\n')
        .map((line) => JSON.parse(line).event.type),
    confirm: (plan?: TaskPlan) => store.confirm(propose(plan).taskId, presentation),
    /** One whole action; answers its reference. */
    act(
      task: TaskAggregate,
      kind?: ActionKind,
      outcome: ActionOutcome = 'SUCCEEDED',
      input?: unknown,
      result: unknown = null,
    ) {
      const start = startOf(task, kind, input);
      store.recordActionStart(task.taskId, start);
      store.recordAction(task.taskId, { ...start, outcome, resultHash: hash(result) });
      return start.actionRef;
    },
  };
}
