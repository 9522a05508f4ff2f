// The facts of a report are described by one table, from each name to the test of its value.
// The table gives the type, the order of the names and the check at run time.
import { refuseAdmission } from '../records/control-core-error.ts';
import { exactOwnKeys, isRecord } from '../records/inert-record.ts';

export { isDigest } from '../records/digests.ts';

type Test<Value> = (value: unknown) => value is Value;
type Rules = Readonly<Record<string, Test<unknown>>>;
export type FactsOf<Table extends Rules> = {
  readonly [Name in keyof Table]: Table[Name] extends Test<infer Value> ? Value : never;
};

export const closedList = <const Words extends readonly string[]>(...words: Words): Readonly<Words> =>
  Object.freeze(words);

export const oneOf =
  <const Word extends string>(words: readonly Word[]): Test<Word> =>
  (value): value is Word =>
    words.includes(value as Word);

export const wholeNumber =
  (least: number, most = Number.MAX_SAFE_INTEGER): Test<number> =>
  (value): value is number =>
    typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most;

export const orNull =
  <Value>(test: Test<Value>): Test<Value | null> =>
  (value): value is Value | null =>
    value === null || test(value);

export const orAbsent =
  <Value>(test: Test<Value>): Test<Value | undefined> =>
  (value): value is Value | undefined =>
    value === undefined || test(value);

export const listOf =
  <Value>(test: Test<Value>, most = Number.MAX_SAFE_INTEGER): Test<readonly Value[]> =>
  (value): value is readonly Value[] =>
    Array.isArray(value) && value.length <= most && value.findIndex((entry) => !test(entry)) < 0;

/** A plain record whose named members pass their tests; it may hold others. */
export function recordWith<Table extends Rules>(rules: Table) {
  const rows = Object.entries(rules);
  return (value: unknown): value is FactsOf<Table> & Readonly<Record<string, unknown>> =>
    isRecord(value) && rows.every(([name, test]) => test(value[name]));
}

export const isBoolean = (value: unknown): value is boolean => typeof value === 'boolean';
export const isText = (value: unknown): value is string => typeof value === 'string';
export const isTextList = listOf(isText);
export const isAbsent = (value: unknown): value is null | undefined => value === null || value === undefined;

export const pickFields = (record: Readonly<Record<string, unknown>>, fields: readonly string[]) =>
  Object.fromEntries(fields.map((name) => [name, record[name]]));

export function refuseInput(kind: string, message: string, details?: Record<string, unknown>): never {
  refuseAdmission(`${kind}_INPUT_INVALID`, message, details);
}

type ReaderSpec<Table extends Rules> = {
  readonly kind: string;
  readonly rules: Table;
  /** Whether words that are each in order also agree with each other. */
  readonly agree?: (facts: FactsOf<Table>) => boolean;
  readonly message: string;
  /** Said instead of `message` when a name is missing or one too many. */
  readonly shapeMessage?: string;
};

/** A reader that takes exactly the names of the table and returns them frozen, in the table's order. */
export function createFactsReader<Table extends Rules>(spec: ReaderSpec<Table>) {
  const { kind, rules, agree = () => true, message, shapeMessage = message } = spec;
  const fields = Object.keys(rules);
  const fits = recordWith(rules);
  return (facts: unknown): FactsOf<Table> => {
    if (!isRecord(facts) || !exactOwnKeys(facts, fields)) refuseInput(kind, shapeMessage);
    const words = pickFields(facts, fields);
    if (!fits(words) || !agree(words)) refuseInput(kind, message);
    return Object.freeze(words) as FactsOf<Table>;
  };
}
