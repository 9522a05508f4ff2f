import { TextDecoder, types } from 'node:util';
import {
  type JsonLimits,
  type JsonValue,
  normalizeOptions,
  pathOf,
  refuseJson,
  type Steps,
} from './exact-json-rules.ts';
import { RawJsonScanner } from './raw-json-scanner.ts';

const NOT_RAW_JSON = 'Raw JSON must be a string or a Uint8Array.';

/** The length of a byte sequence, asked of the engine: the sequence itself could carry a getter of that name. */
export const byteLengthOf = (bytes: Uint8Array): number =>
  Reflect.get(Object.getPrototypeOf(Uint8Array.prototype), 'byteLength', bytes);

function decodeUtf8(bytes: Uint8Array): string {
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch (cause) {
    refuseJson('EXACT_JSON_INVALID_UTF8', 'Raw JSON is not valid UTF-8.', { cause });
  }
}

const startsWithMark = (raw: string | Uint8Array): boolean =>
  typeof raw === 'string' ? raw.startsWith('\ufeff') : raw[0] === 0xef && raw[1] === 0xbb && raw[2] === 0xbf;

function decode(raw: string | Uint8Array, maxBytes: number): string {
  if (typeof raw !== 'string' && !types.isUint8Array(raw))
    refuseJson('EXACT_JSON_INVALID_INPUT', NOT_RAW_JSON);
  const byteLength = typeof raw === 'string' ? Buffer.byteLength(raw) : byteLengthOf(raw);
  if (byteLength > maxBytes)
    refuseJson('EXACT_JSON_MAX_BYTES', 'Raw JSON exceeds the configured byte limit.', {
      byteLength,
      maxBytes,
    });
  if (startsWithMark(raw))
    refuseJson('EXACT_JSON_BOM', 'A UTF-8 BOM is not permitted in exact JSON.', { offset: 0 });
  return typeof raw === 'string' ? raw : decodeUtf8(raw);
}

function assertFiniteNumbers(value: JsonValue, steps: Steps): void {
  if (typeof value === 'number' && !Number.isFinite(value)) {
    const message = 'JSON number is outside the finite IEEE-754 range.';
    refuseJson('EXACT_JSON_NON_FINITE_NUMBER', message, { path: pathOf(steps) });
  }
  if (typeof value !== 'object' || value === null) return;
  for (const [step, child] of Array.isArray(value) ? value.entries() : Object.entries(value)) {
    steps.push(step);
    assertFiniteNumbers(child, steps);
    steps.pop();
  }
}

/** Reads strict UTF-8 JSON without repeated names, lone surrogates, noncharacters or infinite numbers. */
export function parseExactJson(raw: string | Uint8Array, limits?: Partial<JsonLimits>): JsonValue {
  const { maxBytes, maxDepth } = normalizeOptions(limits);
  const text = decode(raw, maxBytes);
  const scanner = new RawJsonScanner(text, maxDepth);
  scanner.scan();
  // What passed the scan has one meaning, so the engine's own reader may build it.
  const value: JsonValue = JSON.parse(text);
  if (scanner.sawLargeNumber) assertFiniteNumbers(value, []);
  return value;
}
