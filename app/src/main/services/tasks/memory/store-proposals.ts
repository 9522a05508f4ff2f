// From a message to the person's decision on its plan.
import { randomUUID } from 'node:crypto';
import { exactOwnKeys, isRecord } from '../../../../control-core/records/inert-record.ts';
import { createSharedRequests, isLive } from '../cards/ask-human.ts';
import type { LedgerView } from '../cards/task-card-text.ts';
import type { ConfirmationReply } from '../cards/task-confirmation.ts';
import { exactText } from '../contract/exact-text.ts';
import {
  CARD_RECEIPT,
  contextKey,
  eventOf,
  fail,
  hash,
  record,
  type SourceAddress,
  sameAddress,
  source,
  type TaskAggregate,
  type TaskContext,
  type TaskPort,
  type TaskPresentation,
  type TaskSource,
  text,
} from '../contract/task-contract.ts';
import { plan } from '../contract/task-plan.ts';
import { proposalHash } from './task-reducer.ts';
import type { TaskRegisters } from './task-registers.ts';

/**
 * The answer is typed unknown on purpose: it may be a promise, which `confirm` awaits, and
 * `replyOf` checks its shape before anything is decided.
 */
export type ConfirmationPort = (
  task: TaskAggregate,
  presentation: TaskPresentation,
  facts: LedgerView,
) => unknown;

/**
 * With a null `requestConfirmation` everything but `confirm` works; `confirm` then fails once it
 * needs a card.
 */
export function proposalOperations(
  { read, append, load }: TaskPort & { load(): void },
  held: TaskRegisters,
  requestConfirmation: ConfirmationPort | null,
) {
  // Open cards by proposal hash, so that callers who ask about the same plan share one card and
  // one answer.
  const cards = createSharedRequests<TaskAggregate>();

  // Loads first, since the chats are looked up straight in the registers and not through `read`.
  function chatOf(context: TaskContext) {
    load();
    return held.chats.get(contextKey(context));
  }

  // Finds the task in this chat that holds a message with the given engine and message reference.
  // The address is validated even if the chat is unknown, and no match gives null.
  function readForSource(context: TaskContext, address: SourceAddress): TaskAggregate | null {
    const chat = chatOf(context);
    record(address, ['engineId', 'messageRef']);
    text(address.engineId, 256);
    text(address.messageRef, 256);
    return (
      chat?.entries.find(({ task }) => task.sources.some((one) => sameAddress(one, address)))?.task ?? null
    );
  }

  /** A repeat of what the task holds changes nothing. */
  const repeated = (task: TaskAggregate, known: TaskSource | undefined, given: TaskSource) =>
    hash(known ?? null) === hash(given) ? task : fail('TASK_SOURCE_CONFLICT');

  // Looks for the message before creating, so sending it twice gives one task. The same address
  // with other content is refused by `repeated`, and a new task starts from expected revision 0.
  const creating = (type: 'CREATE' | 'CREATE_DRAFT') => (context: TaskContext, input: TaskSource) => {
    const first = source(input);
    const task = readForSource(context, { engineId: first.engineId, messageRef: first.messageRef });
    if (!task)
      return append({ type, taskId: randomUUID(), expectedRevision: 0, data: { context, source: first } });
    return repeated(
      task,
      task.sources.find((one) => sameAddress(one, first)),
      first,
    );
  };

  // A source already held is answered before `expectedRevision` plays a part, so a caller may
  // retry with an old revision. Only a new source carries the revision into the append.
  function addSource(taskId: string, expectedRevision: number, input: TaskSource): TaskAggregate {
    const data = source(input);
    const task = read(taskId);
    const known = task.sources.find(({ sourceId }) => sourceId === data.sourceId);
    return known ? repeated(task, known, data) : append({ type: 'SOURCE', taskId, expectedRevision, data });
  }

  // Turns the answer to a card into an event. `shown` is the task as the card displayed it; the
  // current one is read afresh, because the person may have taken long enough for the plan or its
  // messages to change.
  function decide(
    shown: TaskAggregate,
    shownHash: string,
    answer: unknown,
    presentation: TaskPresentation,
  ): TaskAggregate {
    const task = read(shown.taskId);
    const reply = replyOf(answer);
    if (reply.type === 'CANCELLED') return task;
    // The person's words are kept even when the card was an old one, or the turn has ended.
    if (reply.type === 'CLARIFICATION') {
      // The reference comes from the plan's hash, so the same words given twice on one card are a
      // repeat, while different words under that hash end in TASK_SOURCE_CONFLICT.
      const ref = `confirmation:${shownHash}`;
      const names = { sourceId: ref, messageRef: ref, engineId: 'main-confirmation' };
      const words = { text: exactText(reply.text), attachmentRefs: [], relation: 'CLARIFICATION' } as const;
      return addSource(task.taskId, task.revision, { ...names, ...words });
    }
    // A decision that arrives after the turn has ended is dropped without an error, and the task
    // keeps its phase.
    if (!isLive(presentation)) return task;
    // The sources are compared by reference, not by content. This works as long as a task whose
    // messages did not change keeps the same array, so code that copies it needlessly would make
    // every decision stale.
    if (task.proposal?.hash !== shownHash || task.sources !== shown.sources) fail('TASK_CONFIRMATION_STALE');
    const isByMode = reply.type === 'ALLOWED_BY_MODE';
    // Only an answer given on the card gets the CARD_RECEIPT prefix. A yes that came from the mode
    // is stored as a bare random id, which keeps the two apart in the journal.
    return append(
      eventOf(task, 'DECIDE', {
        proposalHash: shownHash,
        decision: isByMode ? 'ALLOW' : reply.decision,
        receiptRef: `${isByMode ? '' : CARD_RECEIPT}${randomUUID()}`,
      }),
    );
  }

  return {
    readForSource,
    addSource,
    /** Whether a plan that was written for this revision of the task fits it still. */
    fitsPlan: (task: TaskAggregate, revision: unknown): boolean =>
      typeof revision === 'number' &&
      revision <= task.revision &&
      revision >= (held.entries.get(task.taskId)?.planRevision ?? task.revision),
    activeTask: (context: TaskContext): TaskAggregate | null => chatOf(context)?.selected?.task ?? null,
    /** Selects the new task at once; a draft is selected only after the person's yes. */
    create: creating('CREATE'),
    createDraft: creating('CREATE_DRAFT'),
    select: (taskId: string, context: TaskContext, expectedRevision: number) =>
      append({ type: 'SELECT', taskId, expectedRevision, data: { context } }),

    // The plan is checked against the task's sources before the revision is compared, so a
    // malformed plan is reported as such even when the revision is old.
    propose(taskId: string, expectedRevision: number, input: unknown): TaskAggregate {
      const task = read(taskId);
      const checked = plan(input, task.sources);
      if (task.revision !== expectedRevision) fail('TASK_REVISION_CONFLICT');
      const { proposal } = task;
      // Hashes the new plan under the version of the present proposal. With another version the
      // hash could differ for the same plan, and a repeat would be written again.
      const isRepeat = proposal && proposal.hash === proposalHash(task, proposal.version, checked);
      return isRepeat ? task : append(eventOf(task, 'PROPOSE', checked));
    },

    // A task that is already decided returns at once, without a card. Otherwise the plan's hash is
    // taken before asking, and `decide` later compares it with the plan that stands then.
    async confirm(taskId: string, presentation: TaskPresentation): Promise<TaskAggregate> {
      const shown = read(taskId);
      if (shown.phase === 'ACTIVE' || shown.phase === 'DECLINED') return shown;
      const { hash: shownHash } = shown.proposal ?? fail('TASK_PLAN_REQUIRED');
      const ask = requestConfirmation ?? fail('TASK_CONFIRMATION_UNAVAILABLE');
      const raise = async () =>
        decide(shown, shownHash, await ask(shown, presentation, held.ledger.view(shown)), presentation);
      // A second caller joins the card that is open for this hash and gets the same result;
      // `raise` runs only for the first.
      return cards.get(shownHash) ?? cards.start(shownHash, raise);
    },
  };
}

/**
 * Anything that is not a record, such as undefined, counts as cancelled. A record must match one
 * known shape exactly: `{ type: 'DECISION', decision: 'MAYBE' }` fails instead of passing for a
 * no.
 */
function replyOf(answer: unknown): ConfirmationReply {
  if (answer === 'ALLOW' || answer === 'DENY') return { type: 'DECISION', decision: answer };
  if (!isRecord(answer)) return { type: 'CANCELLED' };
  // Extra members make the match fail, so a reply cannot carry fields that nobody reads.
  const is = (type: string, ...members: string[]) =>
    answer.type === type && exactOwnKeys(answer, ['type', ...members]);
  const isKnown =
    is('CANCELLED') ||
    is('ALLOWED_BY_MODE') ||
    (is('CLARIFICATION', 'text') && typeof answer.text === 'string') ||
    (is('DECISION', 'decision') && (answer.decision === 'ALLOW' || answer.decision === 'DENY'));
  return isKnown ? (answer as ConfirmationReply) : fail('TASK_CONFIRMATION_REPLY');
}
