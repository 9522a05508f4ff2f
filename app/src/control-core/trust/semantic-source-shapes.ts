// The shape of the guard semantic block, and the tests of its records and sets.
import { type ErrorDetails, refuseAdmission } from '../records/control-core-error.ts';
import { exactOwnKeys, isRecord } from '../records/inert-record.ts';
import type { CheckId, GuardId } from './guard-tables.ts';

/**
 * Inclusive: a set of 64 members passes, one of 65 is refused.
 */
const SET_MAX = 64;

/**
 * Shared by checks and guards, so one function can copy the three lists for both.
 */
export interface Conditions {
  readonly greenConditionRefs: readonly string[];
  readonly yellowConditionRefs: readonly string[];
  readonly redConditionRefs: readonly string[];
}

interface InputSlot {
  readonly schemaRootId: string;
  readonly contentKind: string;
  readonly maxBytes: number;
}

/**
 * Declares what the projection reads, not everything the admission tests. `assertCheck` also
 * demands a `resultPolicy`, which has no field here because the projection writes those values
 * itself.
 */
export interface CheckRow extends Conditions {
  readonly checkVersion: number;
  readonly semanticVersion: string;
  readonly predicateRef: string;
  readonly inputSlots: Readonly<Record<string, InputSlot>>;
  readonly evidenceRefs: readonly string[];
  /**
   * An admitted policy holds an `authorityPolicy` too, which `assertCheck` demands. The projection
   * spreads this object, so that undeclared field is carried into the semantic contract and its
   * hash.
   */
  readonly executionPolicy: { readonly phase: string; readonly enforcement: string };
  readonly determinismClass: string;
  readonly sideEffectPolicy: string;
  readonly ambientInputPolicy: string;
}

interface GuardRow extends Conditions {
  readonly inputKinds: readonly string[];
  readonly actionTypes: readonly string[];
  readonly requiredCheckIds: readonly CheckId[];
  readonly evidenceRefs: readonly string[];
  readonly waiverPolicy: string;
}

/**
 * References are plain ids here; the projection replaces them with versioned ones.
 */
interface CoreRoute {
  readonly primaryGuardId: GuardId;
  readonly secondaryGuardIds: readonly GuardId[];
  readonly requiredCheckIds: readonly CheckId[];
}

/**
 * The guard's version is kept here and not in `GuardRow`, so the projection reads both maps for
 * one guard.
 */
interface BaselineRow {
  readonly guardVersion: number;
  readonly requirementRefs: readonly string[];
}

/** What is read of an admitted block. */
export interface SemanticSource {
  readonly sourceId: string;
  readonly sourceVersion: string;
  readonly blockRef: string;
  readonly evidenceRef: string;
  readonly m2_2Baseline: { readonly guards: Readonly<Record<GuardId, BaselineRow>> };
  readonly checkSemantics: Readonly<Record<CheckId, CheckRow>>;
  readonly guardSemantics: Readonly<Record<GuardId, GuardRow>>;
  readonly coreRouting: Readonly<Record<string, CoreRoute>>;
}

/**
 * Compares with `===` and looks just at the fields of `fixed`. Extra fields go unnoticed, so
 * callers pair it with `exactFields`, and a list would be compared by identity, so lists need
 * `isSameList`.
 */
export const holdsValues = (record: Record<string, unknown>, fixed: object): boolean =>
  Object.entries(fixed).every(([field, value]) => record[field] === value);

/** The tests of one stage of the admission: each refuses under that stage's code. */
export function stage(code: string) {
  // Returns void, so it doesn't narrow types. Where the code after a test needs the narrower type,
  // the functions below call `refuseAdmission` directly inside an `if`.
  function demand(holds: boolean, message: string, details?: ErrorDetails): void {
    if (!holds) refuseAdmission(code, message, details);
  }

  // Gives back the same object with a narrower type, not a copy.
  function exactFields(value: unknown, fields: readonly string[]): Record<string, unknown> {
    if (!isRecord(value)) refuseAdmission(code, 'Semantic source objects must be ordinary exact records.');
    demand(exactOwnKeys(value, fields), 'Semantic source object has missing or extra fields.');
    return value;
  }

  // An empty list passes only with a `minimum` of 0, and an empty prefix admits any string.
  function sortedSet(value: unknown, prefix: string, minimum: 0 | 1 = 1): readonly string[] {
    if (!Array.isArray(value) || value.length < minimum || value.length > SET_MAX)
      refuseAdmission(code, 'Semantic source set has invalid cardinality.');
    for (const [index, member] of value.entries()) {
      // One strict comparison with the previous member proves both order and uniqueness: `['A',
      // 'A']` fails at index 1. Comparison is by UTF-16 unit, so `['B', 'a']` is in order. The
      // previous member has already been shown to be a string.
      const fits =
        typeof member === 'string' && member.startsWith(prefix) && (index === 0 || member > value[index - 1]);
      demand(fits, 'Semantic source sets must be prefixed, unique, and UTF-16 sorted.', { index });
    }
    return value;
  }

  // Tests for a subset: known ids may be absent, but an unknown one is refused.
  function knownIdSet(value: unknown, known: readonly string[], minimum: 0 | 1): readonly string[] {
    const ids = sortedSet(value, '', minimum);
    demand(
      ids.every((id) => known.includes(id)),
      'Semantic source references an unknown identity.',
    );
    return ids;
  }

  /** Tests a row's three colour lists and its evidence; answers whether no condition has two colours. */
  function coloursAreApart(row: Record<string, unknown>, guardPrefix: string): boolean {
    // With a `guardPrefix` of `ABC-`, each condition must start with `CONDITION-ABC-`, which keeps
    // a row from using the conditions of another guard.
    const prefix = `CONDITION-${guardPrefix}`;
    // Green and red need at least one condition each; yellow may be empty.
    const conditions = [
      ...sortedSet(row.greenConditionRefs, prefix),
      ...sortedSet(row.yellowConditionRefs, prefix, 0),
      ...sortedSet(row.redConditionRefs, prefix),
    ];
    sortedSet(row.evidenceRefs, `EVIDENCE-${guardPrefix}`);
    // Each list is already free of duplicates, so a smaller set means that two lists share a
    // member: green `[A]` and red `[A]` give 1 against 2. The answer is returned, not enforced, so
    // the caller must demand it.
    return new Set(conditions).size === conditions.length;
  }

  return { demand, exactFields, sortedSet, knownIdSet, coloursAreApart };
}
