// The person's further words during a turn: answers to the agent's questions, and second messages.
import { recordOf } from '../../../../shared/values.ts';
import { createQuestionSession } from '../../permissions/agent-questions.ts';
import { overtakeFor } from '../../permissions/permissions.ts';
import { exactText } from '../contract/exact-text.ts';
import { hash, LONG_TEXT, MAX_SOURCE_TEXT, text, type UserSource } from '../contract/task-contract.ts';
import type { SessionCore } from './session-core.ts';

/** Stands in the journal for the answer to a secret question. The agent reads the real one in the question's snapshot. */
const SECRET_ANSWER = '[hidden]';

export function sourceOperations(core: SessionCore) {
  const { store, source, state, context } = core;
  const secretIds = new Set<unknown>();
  const questions = createQuestionSession(core.presentation(), recordAnswer);

  /** The answer is a note: the plan stays, but it must be confirmed again with the answer in it. */
  function recordAnswer(id: string, question: string, answer: string): void {
    state.unsavedAnswers.add(id);
    core.assertLive();
    text(question, LONG_TEXT);
    text(answer, MAX_SOURCE_TEXT);
    const said = {
      question: { id, text: question },
      answer: secretIds.has(id) ? SECRET_ANSWER : exactText(answer),
    };
    const messageRef = `question:${hash([source.sourceId, id, id])}`;
    const note = core.sourceFor(
      { messageRef, conversationRef: context.conversationRef, text: JSON.stringify(said) },
      'NOTE',
    );
    const task = core.ownTaskOrDraft();
    store.addSource(task.taskId, task.revision, note);
    state.unsavedAnswers.delete(id);
    overtakeFor(core.binding.instanceId);
  }

  return {
    readQuestions: questions.read,

    askQuestion(input: unknown) {
      core.assertLive();
      const snapshot = questions.ask(input);
      if (recordOf(input).isSecret === true) secretIds.add(snapshot.id);
      return snapshot;
    },

    /** Before a second message goes to the engine. A refusal keeps it in the queue. */
    prepareSource(attemptRef: string, message: UserSource) {
      core.assertLive();
      if (core.state.result === 'ACCEPTED') core.state.result = 'LEFT';
      text(attemptRef, 256);
      const note = core.sourceFor(message, 'NOTE');
      const { taskId, revision, proposal } = core.noteParts(core.ownTaskOrDraft(), note.sourceId, message);
      const data = { attemptRef, contractHash: proposal?.hash ?? null, originSource: source, source: note };
      const receipt = store.prepareSourceReceipt(taskId, revision, data);
      overtakeFor(core.binding.instanceId);
      // They may count on what they have seen by now.
      const { made, madeBefore } = core.binding.fileAccess ?? {};
      for (const [path, left] of made ?? []) madeBefore?.set(path, left);
      made?.clear();
      return receipt;
    },

    reconcileSources(): void {
      core.assertLive();
      for (const taskId of new Set([core.selected()?.taskId, core.ownTask()?.taskId]))
        if (taskId) store.reconcileSourceReceipts(taskId);
    },
  };
}
