// The one text of a value (RFC 8785). What can't be written here is not exact JSON.
import { types } from 'node:util';
import type { ErrorDetails } from './control-core-error.ts';
import {
  assertUnicodeString,
  isExactText,
  type JsonLimits,
  normalizeOptions,
  pathOf,
  refuseJson,
  type Steps,
} from './exact-json-rules.ts';
import { isOrdinaryArray, isRecord, isStored } from './inert-record.ts';

const UNSUPPORTED = 'EXACT_JSON_UNSUPPORTED_VALUE';
/** Printable ASCII that needs no escape: most texts of control records. */
const PLAIN_TEXT = /^[ !#-[\]-~]*$/;

/** Lives for one value. */
export class CanonicalJsonWriter {
  readonly #maxBytes: number;
  readonly #maxDepth: number;
  readonly #steps: Steps = [];
  /** The lists and records from the root down to the value being written. */
  readonly #open: object[] = [];
  #omitted: readonly string[] = [];
  #written = '';
  #byteLength = 0;

  constructor(maxBytes: number, maxDepth: number) {
    this.#maxBytes = maxBytes;
    this.#maxDepth = maxDepth;
  }

  /** The omitted members of the outermost record are tested and counted like the others, but left out of the text. */
  render(value: unknown, omitted: readonly string[] = []): string {
    this.#omitted = omitted;
    this.#value(value);
    return this.#written;
  }

  #refuse(code: string, message: string, details?: ErrorDetails): never {
    refuseJson(code, message, { path: pathOf(this.#steps), ...details });
  }

  #append(piece: string, bytes = piece.length): void {
    this.#byteLength += bytes;
    if (this.#byteLength > this.#maxBytes) {
      const details = { byteLength: this.#byteLength, maxBytes: this.#maxBytes };
      refuseJson('EXACT_JSON_MAX_BYTES', 'Canonical JSON exceeds the configured byte limit.', details);
    }
    this.#written += piece;
  }

  #value(value: unknown): void {
    if (typeof value === 'string') this.#text(value);
    else if (typeof value === 'number' && !Number.isFinite(value))
      this.#refuse('EXACT_JSON_NON_FINITE_NUMBER', 'Only finite IEEE-754 numbers can be canonicalized.');
    // The language's own form of a number is the one that RFC 8785 asks for.
    else if (typeof value === 'number' || typeof value === 'boolean' || value === null)
      this.#append(String(value));
    else if (typeof value === 'object') this.#container(value);
    else this.#refuse(UNSUPPORTED, 'Value is not representable as JSON.');
  }

  #text(text: string): void {
    if (PLAIN_TEXT.test(text)) {
      this.#append(`"${text}"`);
      return;
    }
    if (!isExactText(text)) assertUnicodeString(text, pathOf(this.#steps));
    const written = JSON.stringify(text);
    this.#append(written, Buffer.byteLength(written));
  }

  #container(value: object): void {
    if (types.isProxy(value)) this.#refuse(UNSUPPORTED, 'Proxy objects cannot be canonicalized safely.');
    if (this.#open.includes(value))
      this.#refuse('EXACT_JSON_CYCLE', 'Cyclic object graph is not representable as JSON.');
    if (this.#open.push(value) > this.#maxDepth) {
      const message = 'JSON value exceeds the configured nesting-depth limit.';
      this.#refuse('EXACT_JSON_MAX_DEPTH', message, { maxDepth: this.#maxDepth });
    }
    if (Array.isArray(value)) this.#list(value);
    else this.#record(value);
    this.#open.pop();
  }

  #list(list: unknown): void {
    if (!isOrdinaryArray(list)) this.#refuse(UNSUPPORTED, 'Only ordinary JSON arrays can be canonicalized.');
    if (list.length > this.#maxBytes) {
      const message = 'JSON array cannot fit within the configured byte limit.';
      this.#refuse('EXACT_JSON_MAX_BYTES', message, { maxBytes: this.#maxBytes });
    }
    // A list's own names are its indexes, then `length`, then anything else.
    if (Reflect.ownKeys(list).at(-1) !== 'length')
      this.#refuse(UNSUPPORTED, 'JSON arrays cannot have extra own properties.');
    this.#append('[');
    for (let index = 0; index < list.length; index++) {
      if (index > 0) this.#append(',');
      this.#steps.push(index);
      this.#value(this.#stored(list, index));
      this.#steps.pop();
    }
    this.#append(']');
  }

  #record(record: object): void {
    if (!isRecord(record)) this.#refuse(UNSUPPORTED, 'Only ordinary JSON objects can be canonicalized.');
    if (Object.getOwnPropertySymbols(record).length > 0)
      this.#refuse(UNSUPPORTED, 'Symbol properties are not representable in JSON.');
    this.#append('{');
    let separator = '';
    for (const [index, name] of Object.getOwnPropertyNames(record).sort().entries()) {
      const before = this.#written;
      if (index > 0) this.#append(separator, 1);
      this.#steps.push(name);
      this.#text(name);
      const member = this.#stored(record, name);
      this.#append(':');
      this.#value(member);
      this.#steps.pop();
      if (this.#steps.length === 0 && this.#omitted.includes(name)) this.#written = before;
      else separator = ',';
    }
    this.#append('}');
  }

  #stored(container: object, key: string | number): unknown {
    const member = Object.getOwnPropertyDescriptor(container, key);
    if (!member) this.#refuse(UNSUPPORTED, 'Sparse arrays are not representable in exact JSON.');
    if (!isStored(member))
      this.#refuse(UNSUPPORTED, 'Only enumerable data properties are representable in exact JSON.');
    return member.value;
  }
}

export function canonicalizeJson(value: unknown, limits?: Partial<JsonLimits>): string {
  const { maxBytes, maxDepth } = normalizeOptions(limits);
  return new CanonicalJsonWriter(maxBytes, maxDepth).render(value);
}
