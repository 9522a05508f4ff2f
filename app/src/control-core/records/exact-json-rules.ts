// What reader and writer share: the limits, the rule for texts, and how a place in a value is named.
import { types } from 'node:util';
import { type ErrorDetails, ExactJsonError } from './control-core-error.ts';
import { isRecord, isStored } from './inert-record.ts';

export type JsonValue = null | boolean | number | string | readonly JsonValue[] | JsonRecord;
export type JsonRecord = { readonly [name: string]: JsonValue };

export interface JsonLimits {
  readonly maxBytes: number;
  readonly maxDepth: number;
}

export const DEFAULT_MAX_BYTES = 8_388_608;
export const DEFAULT_MAX_DEPTH = 128;
const HARD_MAX_BYTES = 67_108_864;
const HARD_MAX_DEPTH = 512;
const CEILINGS: JsonLimits = { maxBytes: HARD_MAX_BYTES, maxDepth: HARD_MAX_DEPTH };
const PATH_NAME_MAX = 96;

export function refuseJson(code: string, message: string, details?: ErrorDetails): never {
  throw new ExactJsonError(code, message, details);
}

const refuseOptions = (message: string): never => refuseJson('EXACT_JSON_INVALID_OPTIONS', message);

export function normalizeOptions(given?: Partial<JsonLimits>): JsonLimits {
  const limits = { maxBytes: DEFAULT_MAX_BYTES, maxDepth: DEFAULT_MAX_DEPTH };
  if (given === undefined) return limits;
  if (typeof given !== 'object' || given === null || types.isProxy(given) || Array.isArray(given))
    refuseOptions('Exact JSON options must be an inert data object.');
  if (!isRecord(given)) refuseOptions('Exact JSON options cannot inherit custom properties.');
  for (const name of Reflect.ownKeys(given)) {
    if (name !== 'maxBytes' && name !== 'maxDepth')
      refuseOptions('Exact JSON options contain an unknown property.');
    if (!isStored(Object.getOwnPropertyDescriptor(given, name)))
      refuseOptions('Exact JSON options must use enumerable data properties.');
  }
  for (const limit of ['maxBytes', 'maxDepth'] as const) {
    const value = Object.hasOwn(given, limit) ? given[limit] : undefined;
    if (value === undefined) continue;
    if (!Number.isSafeInteger(value) || value < 1 || value > CEILINGS[limit]) {
      const message = `${limit} must be a positive safe integer no greater than ${CEILINGS[limit]}.`;
      refuseJson('EXACT_JSON_INVALID_LIMIT', message, { limit });
    }
    limits[limit] = value;
  }
  return limits;
}

export const isHighSurrogate = (unit: number): boolean => unit >= 0xd800 && unit <= 0xdbff;
export const isLowSurrogate = (unit: number): boolean => unit >= 0xdc00 && unit <= 0xdfff;
export const isNoncharacter = (point: number): boolean =>
  (point >= 0xfdd0 && point <= 0xfdef) || (point & 0xfffe) === 0xfffe;

export function refuseUnicode(fault: 'surrogate' | 'noncharacter', place: ErrorDetails): never {
  const message =
    fault === 'surrogate'
      ? 'Lone UTF-16 surrogate is not permitted in exact JSON.'
      : 'Unicode noncharacters are not permitted in I-JSON.';
  refuseJson('EXACT_JSON_INVALID_UNICODE', message, place);
}

// With the `u` flag a whole pair is one character, so only a lone surrogate matches.
const INEXACT_CHARACTER = /[\p{Surrogate}\p{Noncharacter_Code_Point}]/u;

export const isExactText = (text: string): boolean => !INEXACT_CHARACTER.test(text);

export function assertUnicodeString(text: string, path: string): void {
  const found = INEXACT_CHARACTER.exec(text);
  if (!found) return;
  const fault = isNoncharacter(found[0].codePointAt(0) ?? 0) ? 'noncharacter' : 'surrogate';
  refuseUnicode(fault, { path, stringOffset: found.index });
}

function childPath(path: string, name: string): string {
  const written = JSON.stringify(name);
  return `${path}[${written.length > PATH_NAME_MAX ? `${written.slice(0, PATH_NAME_MAX - 3)}...` : written}]`;
}

/** The names and indexes that lead from the root to a value. A path is only written out for a refusal. */
export type Steps = (string | number)[];

export const pathOf = (steps: Steps): string =>
  steps.reduce<string>(
    (path, step) => (typeof step === 'number' ? `${path}[${step}]` : childPath(path, step)),
    '$',
  );
