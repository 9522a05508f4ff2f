// The forms of the names that evidence and the gate's records carry.
import { refuseAdmission } from '../records/control-core-error.ts';
import { HASH_PROFILE_IDS, hashWithProfile } from '../records/hash-profiles.ts';
import { exactOwnKeys, isRecord, readOwnDataField } from '../records/inert-record.ts';

const REFERENCE = /^[A-Z][A-Z0-9]*(?:-[A-Z0-9]+)*$/;
const ACTION_PREFIX = 'ACTION-';

/** Groups of capitals and digits joined by single hyphens, such as `CLAIM-ENGINE-0001`. */
export const isReference = (value: unknown, prefix = ''): value is string =>
  typeof value === 'string' && value.startsWith(prefix) && REFERENCE.test(value);

export const isActionRef = (value: unknown): value is string => isReference(value, ACTION_PREFIX);

/** Every record of an action is named by a prefix of its own and this. */
export const actionSuffix = (actionRef: string): string => actionRef.slice(ACTION_PREFIX.length);

export const isPositiveInteger = (value: unknown): value is number =>
  Number.isSafeInteger(value) && Number(value) >= 1;

export const isFrozenRecord = (value: unknown): boolean => isRecord(value) && Object.isFrozen(value);

/** The same bytes have the same name, be they an answer, a held text or evidence. */
export function contentIdentityOf(text: string): {
  readonly contentHash: string;
  readonly contentRef: string;
} {
  const contentHash = hashWithProfile(HASH_PROFILE_IDS.RESPONSE_CONTENT, [], text);
  return { contentHash, contentRef: `CONTENT-SHA256-${contentHash}` };
}

/** A copy of a plain record that has exactly these members, each of them stored. */
export function readExactFields<const Field extends string>(
  value: unknown,
  fields: readonly Field[],
  code: string,
  message: string,
): Readonly<Record<Field, unknown>> {
  if (!isRecord(value) || !exactOwnKeys(value, fields))
    refuseAdmission(code, message, { expectedFields: fields.toSorted() });
  const copy = Object.fromEntries(
    fields.map((field) => [field, readOwnDataField(value, field, code, message)]),
  );
  return copy as Record<Field, unknown>;
}

/** The entries of a record, ascending by name. */
export const sortedEntries = <T>(record: Readonly<Record<string, T>>): [string, T][] =>
  Object.entries(record).sort(byName);

export const byName = ([one]: readonly [string, unknown], [other]: readonly [string, unknown]): number =>
  one < other ? -1 : Number(one > other);
