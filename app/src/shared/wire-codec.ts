// Values on their way through a text channel: JSON, with a tag {$: kind, v: value} for what JSON can't say.

interface Base64 {
  encode(bytes: Uint8Array): string;
  decode(text: string): Uint8Array;
}

interface Codec {
  pack(value: unknown): unknown;
  unpack(packed: unknown): unknown;
}

/**
 * `t` is written for views only and names the class to rebuild.
 */
interface Tagged {
  readonly $: string;
  readonly v?: unknown;
  readonly t?: string;
}

type View = new (buffer: ArrayBufferLike) => ArrayBufferView;
const VIEWS: Readonly<Record<string, View>> = {
  Uint8Array,
  Uint8ClampedArray,
  Int8Array,
  Uint16Array,
  Int16Array,
  Uint32Array,
  Int32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
  DataView,
};

const kindOf = (value: object) => Object.prototype.toString.call(value).slice(8, -1);

/** Copies own fields; a field named `__proto__` stays a field. */
function mapFields(source: object, change: (value: unknown) => unknown): object {
  const copy = {};
  for (const [key, value] of Object.entries(source)) {
    // Plain assignment to this key would call the prototype setter, and the field would be lost.
    if (key === '__proto__')
      Object.defineProperty(copy, key, {
        value: change(value),
        enumerable: true,
        configurable: true,
        writable: true,
      });
    else (copy as Record<string, unknown>)[key] = change(value);
  }
  return copy;
}

export function createCodec(base64: Base64): Codec {
  const pack = (value: unknown): unknown => {
    if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
    if (value === undefined) return { $: 'undefined' };
    // JSON turns NaN and the infinities into null and -0 into 0. String(-0) is "0" too, so the
    // minus is written by hand; Number("-0") restores it.
    if (typeof value === 'number')
      return Number.isFinite(value) && !Object.is(value, -0)
        ? value
        : { $: 'number', v: Object.is(value, -0) ? '-0' : String(value) };
    if (typeof value === 'bigint') return { $: 'bigint', v: String(value) };
    if (typeof value !== 'object') throw new TypeError(`A ${typeof value} can't be sent`);
    // Array.from visits holes as undefined, which then get a tag; map would skip them.
    if (Array.isArray(value)) return Array.from(value, pack);
    if (value instanceof String || value instanceof Number || value instanceof Boolean)
      return pack(value.valueOf());
    // An invalid date gives NaN here, which JSON makes null; `unpack` turns that null back into
    // NaN, since new Date(null) would be 1970.
    if (value instanceof Date) return { $: 'date', v: value.getTime() };
    if (value instanceof Map) return { $: 'map', v: [...value].map((entry) => entry.map(pack)) };
    if (value instanceof Set) return { $: 'set', v: [...value].map(pack) };
    // Only the name and message travel: a TypeError comes back as a plain Error named "TypeError",
    // without its old stack or other fields.
    if (value instanceof Error) return { $: 'error', v: [value.name, value.message] };
    if (value instanceof ArrayBuffer) return { $: 'bytes', v: base64.encode(new Uint8Array(value)) };
    if (ArrayBuffer.isView(value)) {
      // A view may cover just part of its buffer; without the offset and length its neighbours'
      // bytes would be sent too.
      const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
      // A Buffer says that it is a Uint8Array, which is what the window can use.
      return { $: 'bytes', t: kindOf(value), v: base64.encode(bytes) };
    }
    const fields = mapFields(value, pack);
    // An object with its own `$` would be taken for a tag: {$: 'date'} travels as {$: 'object', v:
    // {$: 'date'}}.
    return Object.hasOwn(value, '$') ? { $: 'object', v: fields } : fields;
  };

  const unpack = (packed: unknown): unknown => {
    if (packed === null || typeof packed !== 'object') return packed;
    if (Array.isArray(packed)) return packed.map(unpack);
    if (!Object.hasOwn(packed, '$')) return mapFields(packed, unpack);
    const { $, v, t } = packed as Tagged;
    switch ($) {
      case 'undefined':
        return undefined;
      case 'number':
        return Number(v);
      case 'bigint':
        return BigInt(v as string);
      case 'date':
        return new Date((v as number | null) ?? Number.NaN);
      case 'map':
        return new Map((v as unknown[][]).map((entry) => entry.map(unpack) as [unknown, unknown]));
      case 'set':
        return new Set((v as unknown[]).map(unpack));
      case 'error': {
        const [name, message] = v as [string, string];
        return Object.assign(new Error(message), { name });
      }
      case 'bytes': {
        // The copy's buffer starts at zero and has the exact length, even if `decode` returned a
        // slice of a larger one.
        const { buffer } = new Uint8Array(base64.decode(v as string));
        // Without `t` the value was a bare ArrayBuffer, so the buffer itself is returned.
        const Kind = t === undefined ? undefined : VIEWS[t];
        return Kind ? new Kind(buffer) : buffer;
      }
      case 'object':
        return mapFields(v as object, unpack);
      default:
        throw new TypeError(`Unknown kind of value: ${$}`);
    }
  };

  return { pack, unpack };
}
