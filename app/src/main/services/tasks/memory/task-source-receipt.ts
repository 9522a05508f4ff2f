// A message sent into a running turn: its receipt is written first, and only the queue's proof of delivery settles it.
import { saysGoOn } from '../../../../shared/says-go-on.ts';
import { saysOnly } from '../../../../shared/says-only.ts';
import { exactText } from '../contract/exact-text.ts';
import {
  confirmedProposal,
  eventOf,
  fail,
  hash,
  MAX_SOURCES,
  record,
  sameAddress,
  sameSource,
  source,
  type TaskAggregate,
  type TaskDraft,
  type TaskEvent,
  type TaskPort,
  type TaskSource,
  text,
} from '../contract/task-contract.ts';

interface SourcePreparation {
  readonly attemptRef: string;
  readonly contractHash: string | null;
  /** The message that the running turn answers. */
  readonly originSource: TaskSource;
  readonly source: TaskSource;
}

/** The other attempt under which the same message reached the engine. */
interface Delivery {
  readonly source: TaskSource;
  readonly conversationRef: string;
  readonly actualAttemptRef: string;
}

export interface SourceReceipt extends SourcePreparation {
  readonly receiptRef: string;
  readonly taskId: string;
  readonly state: 'PENDING' | 'ACCEPTED' | 'REJECTED' | 'COVERED_BY_DELIVERY';
  /** "CURRENT": settled under the very plan that it was prepared under. */
  readonly bindingStatus: 'CURRENT' | 'HISTORICAL' | null;
  readonly delivery?: Delivery;
}

export interface ReceiptView {
  pending(taskId: string): readonly SourceReceipt[];
  readReceipt(receiptRef: string): SourceReceipt | undefined;
  isConfirmed(task: TaskAggregate, sourceId: string): boolean;
}

/** Said while the agent works, these ask for nothing: "Go on" takes no plan back. */
const ENCOURAGEMENT = [
  ['yes', 'good', 'go', 'allow', 'cheer', 'sorry'],
  ['yes', 'good', 'thanks', 'cheer', 'sorry'],
] as const;
/** In characters. The doors ask at every step, and a message may be long. */
const LONGEST_ENCOURAGEMENT = 100;
const conflict = (): never => fail('TASK_SOURCE_RECEIPT_CONFLICT');

export const isKnownAs = (known: TaskSource, other: TaskSource): boolean =>
  known.sourceId === other.sourceId || sameAddress(known, other);

/** Whether the message is not among `sources` yet. Another message under its name is refused. */
function isNew(sources: readonly TaskSource[], incoming: TaskSource): boolean {
  const known = sources.find((held) => isKnownAs(held, incoming));
  if (known && !sameSource(known, incoming)) fail('TASK_SOURCE_CONFLICT');
  return !known;
}

/** Pending receipts keep room for their messages. */
export function assertCapacity(
  task: TaskAggregate,
  pending: readonly SourceReceipt[],
  incoming: TaskSource,
): void {
  const sources = [...task.sources];
  for (const next of [...pending.map((receipt) => receipt.source), incoming])
    if (isNew(sources, next)) sources.push(next);
  if (sources.length > MAX_SOURCES) fail('TASK_SOURCE_CAPACITY_RESERVED');
}

/** Ready once the person has confirmed a plan over every message of the task, a mere yes or thanks aside. */
export function reviewState(
  task: TaskAggregate | null | undefined,
  isConfirmed: (sourceId: string) => boolean,
  quoteRefs: readonly string[] = [],
  receipts: readonly SourceReceipt[] = [],
) {
  // A message from a studio always quotes the studio's own note.
  const asksNothing = ({ relation, attachmentRefs, text }: TaskSource) =>
    relation === 'NOTE' &&
    attachmentRefs.every((ref) => quoteRefs.includes(ref)) &&
    text.length <= LONGEST_ENCOURAGEMENT &&
    (saysGoOn(text) || ENCOURAGEMENT.some((kinds) => saysOnly(text, ...kinds)));
  const unreviewed = (task?.sources ?? []).filter(
    (held) => !isConfirmed(held.sourceId) && !asksNothing(held),
  );
  // After a broken line a message is on its way anew, and the person has confirmed a plan for it.
  const changesNothing = ({ source }: SourceReceipt) => isConfirmed(source.sourceId) || asksNothing(source);
  const pending = (task?.pendingSourceCount ?? 0) - receipts.filter(changesNothing).length;
  return Object.freeze({
    pending,
    unreviewedSourceIds: Object.freeze(unreviewed.map(({ sourceId }) => sourceId)),
    ready: Boolean(task) && pending === 0 && unreviewed.length === 0,
  });
}

export function reduce(task: TaskDraft, { type, data }: TaskEvent, view: ReceiptView): SourceReceipt {
  if (type === 'SOURCE_RESOLVE') return resolve(task, data, view);
  if (type !== 'SOURCE_PREPARE') fail('TASK_EVENT_UNKNOWN');
  const receipt = prepare(task, data as SourcePreparation, view);
  const pending = view.pending(task.taskId);
  if (view.readReceipt(receipt.receiptRef) || pending.length >= MAX_SOURCES) conflict();
  assertCapacity(task, pending, receipt.source);
  task.pendingSourceCount = (task.pendingSourceCount ?? 0) + 1;
  return receipt;
}

function prepare(task: TaskAggregate, data: SourcePreparation, view: ReceiptView): SourceReceipt {
  record(data, ['attemptRef', 'contractHash', 'originSource', 'source']);
  const { attemptRef, contractHash } = data;
  text(attemptRef, 256);
  const [originSource, followUp] = [source(data.originSource), source(data.source)];
  const isOriginSound =
    task.phase !== 'DECLINED' &&
    contractHash === (task.proposal?.hash ?? null) &&
    task.sources.some((held) => sameSource(held, originSource)) &&
    (task.phase !== 'ACTIVE' || (confirmedProposal(task) && view.isConfirmed(task, originSource.sourceId)));
  if (!isOriginSound) fail('TASK_SOURCE_ORIGIN_UNCONFIRMED');
  if (followUp.engineId !== originSource.engineId || followUp.relation !== 'NOTE')
    fail('TASK_SOURCE_RELATION');
  const { taskId } = task;
  const receiptRef = `source-receipt:${hash({ taskId, engineId: originSource.engineId, attemptRef })}`;
  const prepared = { attemptRef, contractHash, originSource, source: followUp };
  return Object.freeze({ receiptRef, taskId, ...prepared, state: 'PENDING', bindingStatus: null });
}

function resolve(task: TaskDraft, data: unknown, view: ReceiptView): SourceReceipt {
  const given = data as { receiptRef: string; outcome: SourceReceipt['state']; delivery: Delivery };
  const isCovered = given?.outcome === 'COVERED_BY_DELIVERY';
  record(given, ['receiptRef', 'outcome', ...(isCovered ? ['delivery'] : [])]);
  const { outcome, delivery } = given;
  const receipt = view.readReceipt(given.receiptRef) ?? conflict();
  const isOutcome = isCovered || outcome === 'ACCEPTED' || outcome === 'REJECTED';
  if (receipt.taskId !== task.taskId || receipt.state !== 'PENDING' || !isOutcome) conflict();
  if (isCovered) validateCoverage(task, receipt, delivery);
  task.pendingSourceCount = (task.pendingSourceCount || conflict()) - 1;
  if (outcome === 'REJECTED') return Object.freeze({ ...receipt, state: outcome });
  const isCurrent =
    confirmedProposal(task)?.hash === receipt.contractHash &&
    task.sources.some((held) => sameSource(held, receipt.originSource));
  if (isNew(task.sources, receipt.source)) {
    if (task.sources.length >= MAX_SOURCES) fail('TASK_SOURCE_CONFLICT');
    task.sources = Object.freeze([...task.sources, receipt.source]);
  }
  const bindingStatus = isCurrent ? 'CURRENT' : 'HISTORICAL';
  return Object.freeze({ ...receipt, state: outcome, bindingStatus, ...(isCovered && { delivery }) });
}

function validateCoverage(task: TaskAggregate, receipt: SourceReceipt, delivery: Delivery): void {
  record(delivery, ['source', 'conversationRef', 'actualAttemptRef']);
  const delivered = source(delivery.source);
  text(delivery.actualAttemptRef, 256);
  const fits =
    delivery.actualAttemptRef !== receipt.attemptRef &&
    delivery.conversationRef === task.context.conversationRef &&
    sameSource(delivered, receipt.source);
  if (!fits) fail('TASK_SOURCE_DELIVERY_CONFLICT');
}

/** The queue's word that an engine took a message: under that attempt, or with null under the latest. */
export type DeliveryReader = (
  agent: string,
  conversationRef: string,
  messageRef: string,
  attemptRef: string | null,
) =>
  | (Pick<TaskSource, 'messageRef' | 'text'> & {
      readonly agent: string;
      readonly conversationRef: string;
      readonly attachmentRefs?: readonly string[];
      readonly attemptRef: string;
      readonly outcome: string;
    })
  | null
  | undefined;

interface ReceiptPort extends TaskPort, ReceiptView {
  load(): void;
  readonly readSourceDeliveryReceipt: DeliveryReader | undefined;
  readonly isAttemptOver: ((messageRef: string, attemptRef: string) => boolean) | undefined;
}

export function createMethods(port: ReceiptPort) {
  function held(receiptRef: string): SourceReceipt {
    port.load();
    return port.readReceipt(receiptRef) ?? conflict();
  }

  /** The attempt under which the queue proves this very message delivered. */
  function provenAttempt({ taskId, source }: SourceReceipt, attemptRef: string | null): string | undefined {
    const { conversationRef } = port.read(taskId).context;
    const seen = port.readSourceDeliveryReceipt?.(
      source.engineId,
      conversationRef,
      source.messageRef,
      attemptRef,
    );
    if (seen?.outcome !== 'ACCEPTED' || seen.conversationRef !== conversationRef) return undefined;
    const delivered = {
      ...seen,
      sourceId: source.sourceId,
      engineId: seen.agent,
      text: exactText(seen.text),
    };
    return sameSource(delivered, source) ? seen.attemptRef : undefined;
  }

  function resolveSourceReceipt(receiptRef: string, outcome: 'ACCEPTED' | 'REJECTED'): SourceReceipt {
    const { state, taskId } = held(receiptRef);
    if (outcome !== 'ACCEPTED' && outcome !== 'REJECTED') conflict();
    if (state !== outcome) port.append(eventOf(port.read(taskId), 'SOURCE_RESOLVE', { receiptRef, outcome }));
    return held(receiptRef);
  }

  function coverSourceReceipt(receiptRef: string, delivery: Delivery): SourceReceipt {
    const receipt = held(receiptRef);
    const task = port.read(receipt.taskId);
    validateCoverage(task, receipt, delivery);
    if (receipt.delivery && hash(receipt.delivery) === hash(delivery)) return receipt;
    if (provenAttempt(receipt, delivery.actualAttemptRef) !== delivery.actualAttemptRef)
      fail('TASK_SOURCE_DELIVERY_UNCONFIRMED');
    port.append(eventOf(task, 'SOURCE_RESOLVE', { receiptRef, outcome: 'COVERED_BY_DELIVERY', delivery }));
    return held(receiptRef);
  }

  return {
    pendingSourceReceipts: (taskId: string) => Object.freeze(port.pending(port.read(taskId).taskId)),

    prepareSourceReceipt(taskId: string, expectedRevision: number, data: SourcePreparation): SourceReceipt {
      const { receiptRef } = prepare(port.read(taskId), data, port);
      const known = port.readReceipt(receiptRef);
      if (known) {
        const { attemptRef, contractHash, originSource, source } = known;
        return hash({ attemptRef, contractHash, originSource, source }) === hash(data) ? known : conflict();
      }
      port.append({ type: 'SOURCE_PREPARE', taskId, expectedRevision, data });
      return held(receiptRef);
    },

    reconcileSourceReceipts(taskId: string): void {
      const { conversationRef } = port.read(taskId).context;
      for (const receipt of port.pending(taskId)) {
        const { receiptRef, attemptRef, source } = receipt;
        const actualAttemptRef = provenAttempt(receipt, attemptRef) ?? provenAttempt(receipt, null);
        if (actualAttemptRef === attemptRef) resolveSourceReceipt(receiptRef, 'ACCEPTED');
        else if (actualAttemptRef)
          coverSourceReceipt(receiptRef, { source, conversationRef, actualAttemptRef });
        // A crash came between, or the message went back to the queue: it must not hold up the plan for good.
        else if (port.isAttemptOver?.(source.messageRef, attemptRef))
          resolveSourceReceipt(receiptRef, 'REJECTED');
      }
    },
  };
}
