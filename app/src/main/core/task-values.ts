// The one rule by which every record of a task is checked, copied and hashed, and the error of every refusal.
import { sha256Hex } from '../../control-core/records/digests.ts';
import { canonicalizeJson } from '../../control-core/records/exact-json.ts';
import { deepFreezeExactJson, isRecord } from '../../control-core/records/inert-record.ts';
import { codeOf, isNoSpace } from '../../shared/errors.ts';

export const JSON_LIMITS = Object.freeze({ maxBytes: 1_048_576, maxDepth: 16 });

const TEXT_MAX = 4_096;
const LIST_MAX = 256;
const NAMED_KEYS_MAX = 16;
/** Only such a key is said back in a refusal: any other may be the agent's arbitrary text. */
const FIELD_NAME = /^[A-Za-z][A-Za-z0-9_]{0,63}$/;

export interface TaskError extends Error {
  readonly code: string;
  /** The place and the rule of the refusal. */
  readonly fields?: Readonly<Record<string, unknown>>;
  /** The delivery journal already has its line. */
  readonly journaled?: true;
}

export function fail(
  code: string,
  fields?: Readonly<Record<string, unknown>> | null,
  journaled?: boolean,
): never {
  throw Object.assign(new Error(code), { code }, fields && { fields }, journaled === true && { journaled });
}

export const isTaskCode = (code: unknown): code is string =>
  typeof code === 'string' && /^TASK_[A-Z_]+$/.test(code);

/** The code of a task's refusal, or of a full disk; nothing for any other error. */
export function taskCodeOf(error: unknown): string | undefined {
  if (isNoSpace(error)) return 'TASK_DISK_FULL';
  return isTaskCode(codeOf(error)) ? codeOf(error) : undefined;
}

/** Through the canonical text, so what exact JSON can't carry is refused. */
export const copy = <T>(value: T): T => JSON.parse(canonicalizeJson(value, JSON_LIMITS));

export const frozen = <T>(value: T): T => deepFreezeExactJson(copy(value));

export const hash = (value: unknown): string => sha256Hex(canonicalizeJson(value, JSON_LIMITS));

export function record(
  value: unknown,
  keys: readonly string[],
  at: string | null = null,
): asserts value is Record<string, unknown> {
  const own = isRecord(value) ? Object.keys(value) : [];
  const missing = keys.filter((key) => !own.includes(key));
  const extra = own.filter((key) => !keys.includes(key));
  if (isRecord(value) && missing.length + extra.length === 0) return;
  const unexpected = extra.filter((key) => FIELD_NAME.test(key)).slice(0, NAMED_KEYS_MAX);
  fail('TASK_CONTRACT_FIELDS', { at, expected: [...keys], missing, unexpected });
}

export function text(value: unknown, limit = TEXT_MAX, mayBeBlank = false): asserts value is string {
  if (typeof value !== 'string' || value.length > limit || !(mayBeBlank || value.trim()))
    fail('TASK_CONTRACT_TEXT');
}

export function strings(value: unknown, limit = LIST_MAX): asserts value is string[] {
  if (!Array.isArray(value) || value.length > limit) fail('TASK_CONTRACT_LIST');
  for (const entry of value) text(entry);
  if (new Set(value).size !== value.length) fail('TASK_CONTRACT_DUPLICATE');
}

interface Compared {
  readonly sourceId: string;
  readonly engineId: string;
  readonly messageRef: string;
  readonly text: string;
  readonly attachmentRefs?: readonly string[];
}

/** The same message, whatever its relation to the task. */
export function sameSource(one: Compared | null | undefined, other: Compared | null | undefined): boolean {
  if (!one || !other) return false;
  const [ones, others] = [one.attachmentRefs ?? [], other.attachmentRefs ?? []];
  return (
    one.sourceId === other.sourceId &&
    one.engineId === other.engineId &&
    one.messageRef === other.messageRef &&
    one.text === other.text &&
    ones.length === others.length &&
    ones.every((ref, index) => ref === others[index])
  );
}
