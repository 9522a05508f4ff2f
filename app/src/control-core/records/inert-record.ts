// Questions to a value that somebody else built. None of them runs that value's code: no getter, no proxy trap.
import { types } from 'node:util';
import { refuseAdmission } from './control-core-error.ts';

const MAX_EXACT_REVISION = 1_000_000;
const MAX_INTERNAL_RECORD_FIELDS = 20_000;

const INVALID_INPUT = 'ADMISSION_INVALID_INPUT';

/** An ordinary record, or one that inherits nothing. */
export function isRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null || types.isProxy(value) || Array.isArray(value))
    return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === null;
}

export const isOrdinaryArray = (value: unknown): value is readonly unknown[] =>
  !types.isProxy(value) && Array.isArray(value) && Object.getPrototypeOf(value) === Array.prototype;

export const isRevision = (value: unknown): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= MAX_EXACT_REVISION;

/** Whether a member is there, visible and stored rather than computed. */
export const isStored = (member: PropertyDescriptor | undefined): member is PropertyDescriptor =>
  member?.enumerable === true && 'value' in member;

/** Whether a plain record has exactly these members, in any order. */
export function exactOwnKeys(value: object, fields: readonly string[]): boolean {
  const names = Reflect.ownKeys(value);
  if (names.length !== fields.length || names.some((name) => typeof name !== 'string')) return false;
  const wanted = fields.toSorted();
  return names.sort().every((name, index) => name === wanted[index]);
}

export function readOwnDataField(
  record: unknown,
  key: string,
  errorCode: string,
  errorMessage: string,
): unknown {
  if (!isRecord(record)) refuseAdmission(errorCode, errorMessage);
  const member = Object.getOwnPropertyDescriptor(record, key);
  return isStored(member) ? member.value : refuseAdmission(errorCode, errorMessage, { field: key });
}

/** A sealed copy of a list that has no holes and nothing beside its elements. */
export function readDenseOwnDataArray(
  value: unknown,
  maximumLength: number,
  errorCode: string,
  errorMessage: string,
): readonly unknown[] {
  if (!isOrdinaryArray(value) || !Number.isSafeInteger(maximumLength) || value.length > maximumLength)
    refuseAdmission(errorCode, errorMessage);
  // A list's own names are its indexes in order, then `length`, then anything else.
  const names = Reflect.ownKeys(value);
  if (names.length !== value.length + 1 || names.at(-1) !== 'length')
    refuseAdmission(errorCode, errorMessage);
  const elements: unknown[] = [];
  for (let index = 0; index < value.length; index++) {
    const element = Object.getOwnPropertyDescriptor(value, index);
    if (!isStored(element)) refuseAdmission(errorCode, errorMessage, { index });
    elements.push(element.value);
  }
  return Object.freeze(elements);
}

/** Seals a tree, children first. A list or record that is met twice is refused, be it a cycle or shared. */
export function deepFreezeExactJson<T>(root: T, errorCode = INVALID_INPUT): T {
  const errorMessage = 'Exact JSON must be an acyclic inert value.';
  const met = new Set<object>();
  const stack: { readonly value: unknown; readonly opened: boolean }[] = [{ value: root, opened: false }];
  for (let entry = stack.pop(); entry; entry = stack.pop()) {
    const { value, opened } = entry;
    if (typeof value !== 'object' || value === null) continue;
    if (opened) {
      try {
        Object.freeze(value);
      } catch {
        refuseAdmission(errorCode, errorMessage);
      }
      continue;
    }
    const isList = isOrdinaryArray(value);
    if (met.has(value) || !(isList || isRecord(value))) refuseAdmission(errorCode, errorMessage);
    met.add(value);
    stack.push({ value, opened: true });
    for (const name of Reflect.ownKeys(value)) {
      if (isList && name === 'length') continue;
      const member = Object.getOwnPropertyDescriptor(value, name);
      if (typeof name !== 'string' || !isStored(member)) refuseAdmission(errorCode, errorMessage);
      if (typeof member.value === 'object') stack.push({ value: member.value, opened: false });
    }
  }
  return root;
}

type Pair = readonly [string, unknown];
type RecordOfPairs<P extends Pair> = { readonly [Entry in P as Entry[0]]: Entry[1] };

/** A sealed record that inherits nothing. The values are stored as given: neither copied nor sealed. */
export function makeFrozenNullRecord<const P extends Pair>(entries: readonly P[]): RecordOfPairs<P> {
  const pairs = readDenseOwnDataArray(
    entries,
    MAX_INTERNAL_RECORD_FIELDS,
    INVALID_INPUT,
    'Frozen record construction requires a dense code-owned field list.',
  );
  const record = Object.create(null);
  pairs.forEach((entry, index) => {
    const pair = readDenseOwnDataArray(
      entry,
      2,
      INVALID_INPUT,
      'Frozen record fields must be exact key-value pairs.',
    );
    const [name, value] = pair;
    if (pair.length !== 2 || typeof name !== 'string' || name in record)
      refuseAdmission(INVALID_INPUT, 'Frozen record field names must be unique strings.', { index });
    record[name] = value;
  });
  return Object.freeze(record);
}

/** The same, written as a record: for receipts and rows whose members the code names. */
export const frozenNullRecordOf = <const T extends object>(members: T): Readonly<T> =>
  Object.freeze(Object.assign(Object.create(null), members));
