// The operations whose receipts may stand as evidence. No field of a receipt carries free text.
import { deepFreezeExactJson } from '../records/inert-record.ts';
import type { EvidenceKind } from './material-types.ts';

/**
 * Holds the table of operations that can have receipts, and the check of one value against the
 * domain of its field. The contradictions are built from the same value lists that bound the enum
 * fields, so a state added to a list is allowed and gains its contradictions in one step.
 */
export type FieldDomain = Readonly<
  | { domain: 'ENUM'; values: readonly string[] }
  | { domain: 'INTEGER'; minimum: number; maximum: number }
  | { domain: 'DATE' }
>;

export type OperationClass = Readonly<{
  evidenceKind: EvidenceKind;
  fields: Readonly<Record<string, FieldDomain>>;
  /** What a receipt speaks of. One about another subject neither supports nor contradicts. */
  subjectFields: readonly string[];
  /** By outcome field and claimed value: the receipt's values that contradict it. */
  contradictions: Readonly<Record<string, Readonly<Record<string, readonly string[]>>>>;
}>;
export type OperationClasses = Readonly<Record<string, OperationClass>>;

/**
 * Tests the form, not the calendar: `2024-13-01` fails, while `2024-02-31` matches.
 */
const DATE = /^\d{4}-(?:0[1-9]|1[0-2])-(?:0[1-9]|[12]\d|3[01])$/;

export function isInDomain(domain: FieldDomain | undefined, value: unknown): value is string | number {
  // Comes before the string test below, which would turn away every number. Nothing is converted:
  // the string `'3'` is no safe integer and fails. Both bounds are inclusive.
  if (domain?.domain === 'INTEGER')
    return Number.isSafeInteger(value) && Number(value) >= domain.minimum && Number(value) <= domain.maximum;
  // A field without a domain arrives as undefined and is refused.
  if (!domain || typeof value !== 'string') return false;
  return domain.domain === 'ENUM' ? domain.values.includes(value) : DATE.test(value);
}

const upTo = (maximum: number): FieldDomain => ({ domain: 'INTEGER', minimum: 0, maximum });
/**
 * Maps a value to the rest of its list. For `AVAILABILITIES` this gives UNAVAILABLE: [AVAILABLE]
 * and AVAILABLE: [UNAVAILABLE]; a claimed OPEN task state is contradicted by EVIDENCED, NO_PLAN
 * and UNKNOWN.
 */
const eachAgainstTheOthers = (values: readonly string[]) =>
  Object.fromEntries(values.map((value) => [value, values.filter((other) => other !== value)]));

const REQUIREMENTS_MAX = 256;
const TASK_STATES = ['EVIDENCED', 'OPEN', 'NO_PLAN', 'UNKNOWN'];
const AVAILABILITIES = ['UNAVAILABLE', 'AVAILABLE'];

export const OPERATION_CLASSES = deepFreezeExactJson<OperationClasses>({
  'OPERATION-REPORT-TASK-EVIDENCE-V1': {
    evidenceKind: 'APPLICATION_STATE',
    fields: {
      requirementCount: upTo(REQUIREMENTS_MAX),
      evidencedCount: upTo(REQUIREMENTS_MAX),
      blockedCount: upTo(REQUIREMENTS_MAX),
      state: { domain: 'ENUM', values: TASK_STATES },
    },
    subjectFields: [],
    contradictions: { state: eachAgainstTheOthers(TASK_STATES) },
  },
  'OPERATION-REPORT-FEATURE-UNAVAILABLE-V1': {
    evidenceKind: 'APPLICATION_STATE',
    fields: {
      featureRef: { domain: 'ENUM', values: ['FEATURE-IMAGE-GENERATION', 'FEATURE-VIDEO-GENERATION'] },
      availability: { domain: 'ENUM', values: AVAILABILITIES },
    },
    subjectFields: ['featureRef'],
    contradictions: { availability: eachAgainstTheOthers(AVAILABILITIES) },
  },
});
