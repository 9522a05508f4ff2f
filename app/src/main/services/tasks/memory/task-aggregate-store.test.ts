/*
 * Exercises the task store through its public operations and checks phases, refusal codes and the
 * types of the events written. The cases run from repeated writes and the answers on a card to
 * budgets, attempt history, the action recorder and messages that arrive after the plan was
 * confirmed. Each test opens its own store. Several reopen it, to show that the state comes back
 * from what was stored and not from memory.
 */
import { expect, test, vi } from 'vitest';
import { hash, type TaskSource } from '../contract/task-contract.ts';
import { FIRST, planOf, refusalOf, sourceOf } from '../testing/plans.ts';
import { openStore } from '../testing/store.ts';
import { createActionRecorder } from './task-action-record.ts';
import { reviewState } from './task-source-receipt.ts';

test('a repeated message, plan, start or result writes no second line', async () => {
  const { store, context, confirm, propose, startOf, events } = openStore();
  propose();
  const task = await confirm();
  const start = startOf(task);
  for (const _ of [1, 2]) store.recordActionStart(task.taskId, start);
  const result = { ...start, outcome: 'FAILED', resultHash: hash(0) } as const;
  // Tried while the action is still open, so the refusal comes from the input hash that differs
  // from the start, not from an earlier result.
  expect(refusalOf(() => store.recordAction(task.taskId, { ...result, inputHash: hash(1) }))).toBe(
    'TASK_ACTION_CONFLICT',
  );
  for (const _ of [1, 2]) store.recordAction(task.taskId, result);
  expect(events()).toEqual(['CREATE', 'PROPOSE', 'DECIDE', 'ACTION_START', 'ACTION_RESULT']);
  // Same message address as the first source, but other words: a conflict, not a second task.
  expect(refusalOf(() => store.createDraft(context, { ...FIRST, text: 'Other' }))).toBe(
    'TASK_SOURCE_CONFLICT',
  );
  // The acceptance revision of 5 matches the five events above; the refused and repeated calls
  // have not moved it.
  expect(store.read(task.taskId)).toMatchObject({
    actionCount: 1,
    pendingActionCount: 0,
    acceptanceRevision: 5,
  });
});

// The number is the expected source revision. Only the clarification adds a message, so it goes
// from 1 to 2 and the task falls back to a draft.
test.each([
  [{ type: 'DECISION', decision: 'DENY' }, 'DECLINED', 1],
  [{ type: 'CANCELLED' }, 'PROPOSED', 1],
  [{ type: 'CLARIFICATION', text: 'Shorter' }, 'DRAFT', 2],
])(
  'the answer %j leaves the task %s, and one card serves both who ask',
  async (answer, phase, sourceRevision) => {
    const requestConfirmation = vi.fn(() => answer);
    const { confirm } = openStore({ requestConfirmation });
    // Both calls are made before either is awaited, so the second finds the first one's card still
    // open.
    expect(await Promise.all([confirm(), confirm()])).toMatchObject([{ phase, sourceRevision }, { phase }]);
    expect(requestConfirmation).toHaveBeenCalledOnce();
  },
);

test('a yes counts only for the plan that the card showed, and only while its turn runs', async () => {
  const { store, confirm, propose, presentation } = openStore();
  // Deliberately not awaited: the plan is replaced while the card is open, so the yes arrives for
  // a hash that the task no longer has.
  const old = confirm();
  const { taskId } = propose(planOf({ objective: 'Something else' }));
  await expect(old).rejects.toThrow('TASK_CONFIRMATION_STALE');
  // The plan matches this time, but the turn is over, so the answer is dropped quietly and the
  // task stays proposed.
  expect(await store.confirm(taskId, { ...presentation, isAlive: () => false })).toMatchObject({
    phase: 'PROPOSED',
  });
});

test('an action needs a confirmed message and room under the ceiling; its result outlives the plan', async () => {
  const { store, confirm, propose, startOf, act } = openStore();
  const task = await confirm(planOf({ scope: { ...planOf().scope, maxToolCalls: 1 } }));
  const { taskId } = task;
  // Adds the second message without a new confirmation, so an action that names it as its source
  // must be refused although the task is active.
  store.addSource(taskId, task.revision, sourceOf('m2'));
  const start = (budget: boolean | 'READ', more = {}) =>
    refusalOf(() => store.recordActionStart(taskId, { ...startOf(task, 'TOOL'), ...more }, true, budget));
  expect(start(true, { sourceId: 'user:m2' })).toBe('TASK_ACTION_UNCONFIRMED');
  // Uses up the single tool call that the plan allows.
  act(task, 'TOOL');
  const spent = 'TASK_ACTION_BUDGET_EXHAUSTED';
  // With the ceiling of 1 reached, a strict start is refused at once. READ starts get some room
  // beyond it: three pass and the fourth is refused. With the budget not enforced the start passes
  // even then.
  expect(([true, 'READ', 'READ', 'READ', 'READ', false] as const).map((budget) => start(budget))).toEqual([
    spent,
    'passed',
    'passed',
    'passed',
    spent,
    'passed',
  ]);
  // The starts that passed above have no results yet, and the task has no acceptance revision.
  expect(store.read(taskId).acceptanceRevision).toBeUndefined();
  // Started under the old plan and finished after a new one was proposed. The result is accepted
  // and counted as a changed file, while the phase stays that of the new proposal.
  const running = startOf(task);
  store.recordActionStart(taskId, running);
  propose(planOf({ objective: 'Next' }));
  expect(store.recordAction(taskId, { ...running, outcome: 'SUCCEEDED', resultHash: hash(0) }).phase).toBe(
    'PROPOSED',
  );
  expect(store.changedFileCount(taskId)).toBe(1);
});

// The two commands share one input, yet one attempt is expected: the declined one does not count
// as an attempt.
test('the history of attempts is the same after a restart', async () => {
  const { store, reopen, confirm, act } = openStore();
  const task = await confirm();
  act(task, 'COMMAND', 'FAILED', 'test');
  act(task, 'COMMAND', 'DECLINED', 'test');
  act(task, 'FILE_CHANGE');
  act(task, 'FILE_CHANGE', 'UNKNOWN', 'edit');
  act(task, 'TOOL', 'UNKNOWN', 'read');
  act(task, 'TOOL', 'FAILED', 'read');
  // The same expectations run against the live store and a reopened one, so counts kept only in
  // memory would fail in the second round.
  for (const one of [store, reopen()]) {
    const facts = (sourceId: string) => one.attemptFacts(task.taskId, 'COMMAND', hash('test'), { sourceId });
    expect(facts(FIRST.sourceId)).toMatchObject({
      priorAttempts: 1,
      priorFailures: 1,
      changesSinceLastFailure: 1,
      newFactSinceLastFailure: false,
    });
    // Asked on behalf of another message than the one the failure belongs to, the history reports
    // a new fact.
    expect(facts('user:m2').newFactSinceLastFailure).toBe(true);
    // Two actions ended UNKNOWN, but one is counted: the tool call 'read' was followed by another
    // with the same input that ended FAILED.
    expect(one.unknownActionCount(task.taskId)).toBe(1);
  }
});

test('a recorder starts each action once, under the plan that it was prepared under', async () => {
  const { store, context, confirm, events } = openStore();
  let isAlive = true;
  // `readRecorded` is left out, so the recorder knows only the actions it began itself.
  const recorder = createActionRecorder({
    source: FIRST,
    isAlive: () => isAlive,
    readTask: () => store.activeTask(context),
    isSourceConfirmed: () => true,
    recordStart: store.recordActionStart,
    recordAction: store.recordAction,
  });
  // No plan is confirmed yet. Neither call throws: one gives no identity, the other answers false.
  expect([recorder.prepare('a', 'TOOL', 1), recorder.begin('a', 'TOOL', 1)]).toEqual([undefined, false]);
  await confirm();
  // `first` and `twin` carry the same reference but are two identities, which separates a used
  // identity from a started action.
  const [first, twin, late] = ['a', 'a', 'b'].map((ref) => recorder.prepare(ref, 'TOOL', 1));
  const begin = (identity: typeof first, input = 1) =>
    refusalOf(() => identity && recorder.beginPrepared(identity, input));
  // The wrong input does not use the identity up, so the second call passes. The third finds it
  // spent, and the twin, though still issued, finds its action started.
  expect([begin(first, 2), begin(first), begin(first), begin(twin)]).toEqual([
    'TASK_ACTION_CONFLICT',
    'passed',
    'TASK_ACTION_BINDING_UNKNOWN',
    'TASK_ACTION_ALREADY_STARTED',
  ]);
  // A new confirmed plan has another contract hash, so the identity prepared under the old one no
  // longer fits.
  await confirm(planOf({ objective: 'Next' }));
  expect(begin(late)).toBe('TASK_ACTION_BINDING_STALE');
  recorder.begin('c', 'TOOL', 1);
  isAlive = false;
  // The turn has ended, yet the result of 'a' is recorded. Its repeat and the action that was
  // never begun give false and write nothing.
  expect(['a', 'a', 'never'].map((ref) => recorder.finish(ref, 'SUCCEEDED', { impact: null }))).toEqual([
    true,
    false,
    false,
  ]);
  expect(refusalOf(() => recorder.finish('a', 'FAILED', 0))).toBe('TASK_ACTION_CONFLICT');
  recorder.close();
  // Two actions were begun, 'a' and 'c', and only 'a' finished: one pending at the close, which
  // also sets the failure flag.
  expect(recorder.status()).toEqual({ pending: 1, recorded: 1, recordingFailure: true });
  expect(events().filter((type) => type === 'ACTION_RESULT')).toHaveLength(1);
});

// `proof` overrides fields of the delivery receipt. The message was prepared for attempt t1, so a
// receipt for t2 covers it only as a delivery, and one with other words proves nothing.
test.each([
  ['this attempt', { attemptRef: 't1' }, 'ACCEPTED'],
  ['another attempt', { attemptRef: 't2' }, 'COVERED_BY_DELIVERY'],
  ['other words', { attemptRef: 't1', text: 'Other' }, 'PENDING'],
])('a second message that the queue proves for %s', async (_name, proof, state) => {
  const second = sourceOf('m2');
  const delivered = { ...second, agent: 'claude', conversationRef: 'chat', outcome: 'ACCEPTED', ...proof };
  // Answers for the receipt's own attempt, or when no attempt is named. In the t2 row a query for
  // t1 therefore finds nothing, while the open query finds the delivery.
  const { store, reopen, confirm } = openStore({
    readSourceDeliveryReceipt: (_agent, _chat, _message, attemptRef) =>
      attemptRef === null || attemptRef === proof.attemptRef ? delivered : undefined,
  });
  const { taskId, revision, proposal } = await confirm();
  const data = {
    attemptRef: 't1',
    contractHash: proposal?.hash ?? null,
    originSource: FIRST,
    source: second,
  };
  store.prepareSourceReceipt(taskId, revision, data);
  store.reconcileSourceReceipts(taskId);
  const isPending = state === 'PENDING';
  const again = reopen();
  // Revision 0 is long past, but the same receipt is already held, so the call returns its state
  // instead of a conflict.
  expect(again.prepareSourceReceipt(taskId, 0, data)).toMatchObject({
    state,
    bindingStatus: isPending ? null : 'CURRENT',
  });
  // A proven message is no longer pending, but it still awaits review, so the plan is not ready in
  // any of the three rows.
  expect(
    reviewState(again.read(taskId), (id) => again.sourceWasConfirmed(taskId, proposal?.hash, id)),
  ).toEqual({
    pending: Number(isPending),
    unreviewedSourceIds: isPending ? [] : [second.sourceId],
    ready: false,
  });
});

test('a second message that never reached the engine does not hold up the plan for good', async () => {
  // Only attempt t1 is reported as over. Its message stops counting as pending after reconciling,
  // whereas the same message under t2 leaves one.
  const { store, confirm } = openStore({ isAttemptOver: (_message, attemptRef) => attemptRef === 't1' });
  const { taskId, proposal } = await confirm();
  const data = { contractHash: proposal?.hash ?? null, originSource: FIRST, source: sourceOf('m2') };
  const pending = ['t1', 't2'].map((attemptRef) => {
    store.prepareSourceReceipt(taskId, store.read(taskId).revision, { ...data, attemptRef });
    store.reconcileSourceReceipts(taskId);
    return store.read(taskId).pendingSourceCount;
  });
  expect(pending).toEqual([0, 1]);
});

// The flag says whether the plan stands without a new confirmation. Plain thanks and go-aheads
// pass in several languages, whatever their case and punctuation. A further request, a question or
// an unlisted attachment does not.
test.each<[Partial<TaskSource>, boolean]>([
  [{ text: ' Thanks!!' }, true],
  [{ text: 'СПАСИБО…' }, true],
  [{ text: 'Давай, давай…' }, true],
  [{ text: 'Да, записывай.' }, true],
  [{ text: 'Ok, great, go on' }, true],
  [{ text: 'Come on!' }, true],
  [{ text: 'Sorry, try again' }, true],
  [{ text: 'Ой, извини' }, true],
  [{ text: 'Հա, շարունակիր' }, true],
  [{ text: 'Хорошо, я подожду' }, true],
  [{ text: 'Хорошо, удаляй' }, false],
  [{ text: 'Разрешаю отправить' }, false],
  [{ text: 'Да, и подвал тоже' }, false],
  [{ text: 'Давай?' }, false],
  [{ text: 'Ok, wait' }, false],
  [{ text: 'Claude' }, false],
  [{ text: 'Thanks, and the footer too' }, false],
  [{ text: 'thanks', attachmentRefs: ['a'] }, false],
  [{ text: 'thanks', attachmentRefs: ['quote'] }, true],
])('after %j the plan still stands: %s', async (note, ready) => {
  const { store, confirm } = openStore();
  const { taskId, revision } = await confirm();
  const task = store.addSource(taskId, revision, sourceOf('m2', note));
  // Only the first message counts as confirmed, so the second must pass on its own content;
  // 'quote' is the one attachment that is let through.
  expect(reviewState(task, (id) => id === FIRST.sourceId, ['quote']).ready).toBe(ready);
});
