// The entry through which the control core reaches exact JSON.
import { canonicalizeJson } from './exact-json-canonical.ts';
import { parseExactJson } from './exact-json-parser.ts';
import type { JsonLimits, JsonValue } from './exact-json-rules.ts';

export { ExactJsonError } from './control-core-error.ts';
export type { JsonLimits, JsonRecord, JsonValue } from './exact-json-rules.ts';
export { DEFAULT_MAX_BYTES, DEFAULT_MAX_DEPTH } from './exact-json-rules.ts';
export { canonicalizeJson, parseExactJson };

export function parseAndCanonicalizeJson(
  raw: string | Uint8Array,
  limits?: Partial<JsonLimits>,
): { readonly value: JsonValue; readonly canonical: string } {
  const value = parseExactJson(raw, limits);
  // Both steps get the same limits, but reading counts the raw bytes and writing counts the
  // canonical ones. With maxBytes 10, `1e20` is read as 4 bytes and then refused, because its
  // canonical form has 21 digits.
  return { value, canonical: canonicalizeJson(value, limits) };
}
