// What the doors decided, and what became of it. Only the members named here enter a record: never a path or a text.
import { countOf, listOf } from '../../../shared/values.ts';
import { appendDeliveryRecord } from './control-delivery-log.ts';
import {
  HANDOFFS,
  type Handoff,
  JOURNAL_REASONS,
  type JournalReason,
  RUN_CHECK_COUNTS,
  RUN_CHECK_NOTES,
  RUN_CHECK_STATES,
  type RunCheckCounts,
  type RunCheckNote,
  type RunCheckState,
} from './delivery/journal-words.ts';

export * from './delivery/journal-words.ts';

const RECORD_LIMIT = 500;
const WORDS = [
  ...([
    'providerId',
    'phase',
    'routeBindingId',
    'actionRef',
    'traceSealReason',
    'commitDisposition',
  ] as const),
  ...([
    'gateFailureCode',
    'gateFailureDisposition',
    'contentRef',
    'traceDecision',
    'deliveryPolicy',
  ] as const),
  ...(['wireErrorCode', 'refusalCode', 'guardId'] as const),
];
const LISTS = [
  ...([
    'disabledGuardIds',
    'heldReasonCodes',
    'checkDecisions',
    'checkReasonCodes',
    'redReasonCodes',
  ] as const),
  ...(['traceReasonCodes', 'styleReasonCodes', 'pendingSinkRefs', 'acknowledgedSinkRefs'] as const),
];
const FLAGS = ['actionRefFallback', 'traceHanded', 'doorWord'] as const;

export type DeliveryRecord = Readonly<
  Record<(typeof WORDS)[number], string | null> &
    Record<(typeof LISTS)[number], readonly string[]> &
    Record<(typeof FLAGS)[number], boolean> & {
      requestId: string | number | null;
      journalReason: JournalReason;
      handoff: Handoff;
      runCheckState: RunCheckState | null;
      runCheckNotes: readonly RunCheckNote[];
      runCheckCounts: RunCheckCounts;
      recordedAt: string;
    }
>;

export type DeliveryFields = {
  readonly [Name in Exclude<keyof DeliveryRecord, 'recordedAt' | 'runCheckCounts'>]?:
    | DeliveryRecord[Name]
    | null
    | undefined;
} & { readonly runCheckCounts?: Partial<RunCheckCounts> | undefined };

const membersOf = <Name extends string, Value>(names: readonly Name[], make: (name: Name) => Value) =>
  Object.fromEntries(names.map((name) => [name, make(name)])) as Record<Name, Value>;

function recordOfFields(fields: DeliveryFields): DeliveryRecord {
  const { requestId } = fields;
  const journalReason = JOURNAL_REASONS.find((reason) => reason === fields.journalReason);
  if (!journalReason) throw new Error('A delivery record needs one of the known reasons');
  return Object.freeze({
    recordedAt: new Date().toISOString(),
    journalReason,
    handoff: HANDOFFS.find((handoff) => handoff === fields.handoff) ?? 'NOT_HANDED',
    requestId: typeof requestId === 'string' || typeof requestId === 'number' ? requestId : null,
    ...membersOf(WORDS, (name) => (typeof fields[name] === 'string' ? fields[name] : null)),
    ...membersOf(LISTS, (name) =>
      Object.freeze(listOf(fields[name]).filter((item) => typeof item === 'string')),
    ),
    ...membersOf(FLAGS, (name) => fields[name] === true),
    runCheckState: RUN_CHECK_STATES.find((state) => state === fields.runCheckState) ?? null,
    runCheckNotes: Object.freeze(RUN_CHECK_NOTES.filter((note) => fields.runCheckNotes?.includes(note))),
    runCheckCounts: Object.freeze(
      membersOf(RUN_CHECK_COUNTS, (name) => countOf(fields.runCheckCounts?.[name])),
    ),
  });
}

export function createDeliveryJournal() {
  const ring: DeliveryRecord[] = [];
  const reasonCounts: Partial<Record<JournalReason, number>> = {};
  const handoffCounts: Partial<Record<Handoff, number>> = {};
  let droppedRecords = 0;
  return {
    /** Throws on a reason that nobody defined. */
    rememberDelivery(fields: DeliveryFields): DeliveryRecord {
      const record = recordOfFields(fields);
      if (ring.push(record) > RECORD_LIMIT && ring.shift()) droppedRecords += 1;
      reasonCounts[record.journalReason] = (reasonCounts[record.journalReason] ?? 0) + 1;
      handoffCounts[record.handoff] = (handoffCounts[record.handoff] ?? 0) + 1;
      appendDeliveryRecord(record);
      return record;
    },
    readDeliveryJournal: <Door>(door: Door) =>
      Object.freeze({
        kind: 'CONTROL_DELIVERY_JOURNAL_SUMMARY',
        door,
        recordLimit: RECORD_LIMIT,
        recordCount: ring.length,
        droppedRecords,
        reasonCounts: Object.freeze({ ...reasonCounts }),
        handoffCounts: Object.freeze({ ...handoffCounts }),
        records: Object.freeze([...ring]),
      }),
  };
}

export const { rememberDelivery, readDeliveryJournal } = createDeliveryJournal();

/** Never throws: a row that could not be written changes nothing, and lets no held action through. */
export function remember(fields: DeliveryFields): DeliveryRecord | null {
  try {
    return rememberDelivery(fields);
  } catch {
    return null;
  }
}

/** The refusal's code goes back to the agent as the tool's result; the person sees nothing of it. */
export const rememberToolRefusal = (fields: DeliveryFields): DeliveryRecord =>
  rememberDelivery({
    ...fields,
    journalReason: 'TASK_TOOL_REFUSED',
    handoff: 'HANDED_TO_MODEL',
    doorWord: false,
  });

/** An alarm: the engine reported a step that the step door never saw. */
export const rememberStepPastDoor = ({ providerId, requestId }: DeliveryFields): DeliveryRecord | null =>
  remember({ providerId, requestId, phase: 'STEP_REQUEST', journalReason: 'STEP_PAST_DOOR' });
