/*
 * Gives tests a task memory on a real disk, either filled beforehand with a long journal or opened
 * empty. `openStore` binds one store to one chat context, and its helpers lead a task through
 * creation, proposal, confirmation and recorded actions. They share the context, the presentation
 * and a counter for action references. The journal is read from the disk, so `events` shows what
 * was written and not what the store remembers.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { ZERO_DIGEST } from '../../../../control-core/records/digests.ts';
import {
  type ActionKind,
  type ActionOutcome,
  hash,
  MAX_SOURCE_TEXT,
  type TaskAggregate,
  type TaskPlan,
  type TaskPresentation,
} from '../contract/task-contract.ts';
import { nextLine } from '../memory/journal-line.ts';
import type { JournalEnd } from '../memory/journal-marker.ts';
import { createTaskAggregateStore, type TaskStoreOptions } from '../memory/task-aggregate-store.ts';
import { FIRST, planOf } from './plans.ts';

/** Writes the memory of many chats, which ends just below so many bytes. */
export function writeLongJournal(directory: string, bytes: number): void {
  const text = 'x'.repeat(MAX_SOURCE_TEXT);
  const lines: string[] = [];
  let end: JournalEnd = { sequence: 0, previousHash: ZERO_DIGEST, hash: ZERO_DIGEST, bytes: 0 };
  // The 1000 bytes are kept back for what a line holds besides its text. With 10,000 bytes left
  // the next text gets at most 9,000 characters; with 900 left `room` is -100 and the loop ends.
  for (let room = bytes; room > 0; room = bytes - end.bytes - 1000) {
    const source = { ...FIRST, text: text.slice(0, room) };
    const context = { projectRef: directory, conversationRef: `old chat ${lines.length}` };
    const taskId = `old-${lines.length}`;
    // Each line is built on the end of the one before, which carries the sequence, the hash and
    // the byte count, so the lines must stay in this order.
    const next = nextLine(end, { type: 'CREATE', taskId, expectedRevision: 0, data: { context, source } });
    lines.push(next.text);
    end = next.end;
  }
  mkdirSync(directory, { recursive: true, mode: 0o700 });
  writeFileSync(join(directory, 'tasks.jsonl'), lines.join(''), { mode: 0o600 });
}

/** A task memory in a real folder, whose plan card says yes unless a test says otherwise. */
export function openStore(options: Partial<TaskStoreOptions> = {}, projectRef = tempFolder()) {
  const directory = options.directory ?? join(tempFolder(), 'task-memory');
  // `options` may replace the confirmation, but `directory` comes last, so each reopened store
  // reads the same folder as the first.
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

  // Each call creates a task of its own and proposes at the revision that `create` has just
  // returned.
  function propose(plan: TaskPlan = planOf()): TaskAggregate {
    const { taskId, revision } = store.create(context, FIRST);
    return store.propose(taskId, revision, plan);
  }

  function startOf(task: TaskAggregate, kind: ActionKind = 'FILE_CHANGE', input: unknown = 'call') {
    // Makes each reference new within this store: a1, then a2. Two starts with equal input still
    // differ by it.
    started += 1;
    const { sourceId, engineId } = FIRST;
    // The contract hash comes from the `task` passed in, so hand over the state that holds the
    // proposal in question; without a proposal it is empty.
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
    // The trim takes off the last line break, which would otherwise leave an empty piece that
    // `JSON.parse` refuses.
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
      // The end repeats every field of the start, so both records carry the same reference,
      // contract and input hash.
      const start = startOf(task, kind, input);
      store.recordActionStart(task.taskId, start);
      store.recordAction(task.taskId, { ...start, outcome, resultHash: hash(result) });
      return start.actionRef;
    },
  };
}
