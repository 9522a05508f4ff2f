// What the optional parts of a plan share. A part's schema is both shown to the agents and validated against.
import { createRequire } from 'node:module';
import type { Ajv, ValidateFunction } from 'ajv';
import { canonicalizeJson } from '../../../control-core/records/exact-json.ts';
import { deepFreezeExactJson } from '../../../control-core/records/inert-record.ts';

export type Schema = Readonly<Record<string, unknown>>;

export const SMALL_PART = { maxBytes: 262_144, maxDepth: 8 };

/** A refusal whose message is its code; `fields` tell the agent what to correct. */
export function refusePart(code: string, fields?: Readonly<Record<string, string>>): never {
  throw Object.assign(new Error(code), { code }, fields && { fields });
}

/** A fresh copy; what is not plain JSON data within the limits is refused by the canonical writer. */
export const exactCopy = (input: unknown, limits: { maxBytes: number; maxDepth: number }): unknown =>
  JSON.parse(canonicalizeJson(input, limits));

export const hasRepeats = (values: readonly unknown[]): boolean => new Set(values).size < values.length;

/** The schema's test, compiled when a plan first carries that part. */
export function lazyValidator<Value>(schema: Schema): () => ValidateFunction<Value> {
  let validate: ValidateFunction<Value> | undefined;
  return () => {
    if (validate) return validate;
    const library = createRequire(import.meta.url)('ajv') as { Ajv: typeof Ajv };
    validate = new library.Ajv({ meta: false, validateSchema: false }).compile<Value>(schema);
    return validate;
  };
}

// The copy parts the pieces that the builders below share; a frozen value may hold none twice.
export const schemaDocument = (id: string, description: string, shape: Schema): Schema =>
  deepFreezeExactJson(JSON.parse(JSON.stringify({ $id: id, description, ...shape })));

export const described = (shape: Schema, description: string): Schema => ({ ...shape, description });

export const textShape = (maxLength: number): Schema => ({ type: 'string', minLength: 1, maxLength });

/** A text that holds more than blank space. */
export const wordsShape = (maxLength: number): Schema => ({ ...textShape(maxLength), pattern: '\\S' });

export const listShape = (items: Schema, minItems: number, maxItems: number): Schema => ({
  type: 'array',
  minItems,
  maxItems,
  items,
});

export const setShape = (items: Schema, minItems: number, maxItems: number): Schema => ({
  ...listShape(items, minItems, maxItems),
  uniqueItems: true,
});

export const recordShape = (
  required: Record<string, Schema>,
  optional: Record<string, Schema> = {},
): Schema => ({
  type: 'object',
  additionalProperties: false,
  required: Object.keys(required),
  properties: { ...required, ...optional },
});
