import canonicalize from 'canonicalize';
import { describe, expect, test, vi } from 'vitest';
import { refusalOf, refusedCode } from '../testing/refusal.ts';
import { canonicalizeJson, type JsonValue, parseAndCanonicalizeJson, parseExactJson } from './exact-json.ts';

const nested = (depth: number) => '['.repeat(depth) + ']'.repeat(depth);

/** The same values at every run. */
function randomValues(count: number): JsonValue[] {
  let seed = 13;
  const below = (bound: number) => {
    seed = (seed * 48271) % 2147483647;
    return seed % bound;
  };
  const letters = [...'ab19"\\/\n\0\u001f\u007f\u2028éЖ€😀\uff61'];
  const text = () => Array.from({ length: below(5) }, () => letters[below(letters.length)]).join('');
  const value = (depth: number): JsonValue => {
    const children = () => Array.from({ length: below(5) }, () => value(depth + 1));
    const makers = [
      () => [null, true, false][below(3)] ?? null,
      () => (below(2e9) - 1e9) * 10 ** (below(80) - 40),
      text,
      children,
      () => Object.fromEntries(children().map((child) => [text(), child])),
    ];
    return makers[below(depth < 4 ? 5 : 3)]?.() ?? null;
  };
  return Array.from({ length: count }, () => value(0));
}

test('random values are read as JSON.parse reads them and written as the reference writes them', () => {
  for (const value of randomValues(2000)) {
    const text = JSON.stringify(value, null, 1);
    const read = parseAndCanonicalizeJson(Buffer.from(text));
    expect(read.value).toEqual(JSON.parse(text));
    expect(read.canonical).toBe(canonicalize(value));
  }
});

describe('reading', () => {
  // The accepted and the refused cases of the public JSON parsing test suite, by their kinds.
  test('takes what the grammar allows', () => {
    const accepted =
      String.raw`[[]   ] | [""] | [null, 1, "1", {}] | [123e65] | [0e+1] | [0e1] | [-0] | [20e1] | [1E22]
      | [1E-2] | [1E+2] | [123.456e78] | [-0.000000000000000000000000000001] | {"":0} | {"foo\u0000bar": 42}
      | { "min": -1.0e+28, "max": 1.0e+28 } | ["\u0060\u012a\u12AB"] | ["\uD801\udc37"] | ["\"\\\/\b\f\n\r\t"]
      | ["\\u0000"] | ["a/*b*/c/*d//e"] | ["\uFDCF\uFDF0\uFEFF"] | ["€𝄞"] | " " | false | 42 | -0.1 | null
      | 1e-400 | 9007199254740993`.split('|');
    for (const text of [...accepted, '"\u007f\u2028"', '\t[\r\n1]\n'])
      expect(parseExactJson(text), text).toEqual(JSON.parse(text));
  });

  test('refuses what it does not', () => {
    const refused =
      String.raw`[1 true] | ["": 1] | [""], | [,1] | [1,,2] | ["x"]] | ["x" | [x | [3[4]] | [,] | [-] | [*]
      | [fals] | [True] | [++1234] | [+Inf] | [-01] | [-1.0.] | [-2.] | [-NaN] | [.2e-3] | [0.e1] | [0E+] | [1 000.0]
      | [1eE2] | [Infinity] | [0x42] | [- 1] | [-.123] | [１] | [1.2a-3] | {"x", null} | {"x"::"b"} | {key: 'value'}
      | {:"b"} | {"a": | {"a" | {1:1} | {'a':0} | {"a":"b"}/**/ | {"a":"b",,"c":"d"} | {"a": true} "x" | ["\x00"]
      | ["\\\"] | ["\🌀"] | ["\u00A"] | ["\UA66D"] | ['single'] | abc | <.> | [][] | ] | {} } | [{ | {[ | 2@`.split(
        '|',
      );
    for (const text of [...refused, '[\f]', '[\u00a01]', '[\u2060]', '123\0', '["a\nb"]'])
      expect(
        refusedCode(() => parseExactJson(text)),
        text,
      ).toBe('EXACT_JSON_SYNTAX');
  });

  test.each([
    [' \n', 2, 'Raw JSON is empty.'],
    ['1 2', 2, 'Unexpected trailing content.'],
    ['[1,]', 3, 'Expected a JSON value.'],
    ['{"a":1,}', 7, 'Expected an object member name.'],
    ['{"a" 1}', 5, 'Expected a colon after the object member name.'],
    ['{"a":1]', 6, 'Expected a comma or closing brace in the object.'],
    ['[1}', 2, 'Expected a comma or closing bracket in the array.'],
    ['"😀\t"', 3, 'Unescaped control character in a JSON string.'],
    ['"a\\', 3, 'Unterminated escape sequence in a JSON string.'],
    ['"\\q"', 2, 'Invalid escape sequence in a JSON string.'],
    ['"\\u12g4"', 2, 'Invalid Unicode escape sequence in a JSON string.'],
    ['["ab', 1, 'Unterminated JSON string.'],
    ['nul', 0, 'Invalid JSON literal.'],
    ['-', 1, 'Invalid JSON number.'],
    ['01', 1, 'Leading zero in a JSON number.'],
    ['1.', 2, 'A JSON fraction requires a digit.'],
    ['[1e400,1e]', 9, 'A JSON exponent requires a digit.'],
    ['{"a":1,"\\u0061":', 7, 'Duplicate object member names are not permitted in exact JSON.'],
    ['"x\\ud800"', 2, 'Lone UTF-16 surrogate is not permitted in exact JSON.'],
    ['"\\ud800a"', 1, 'Lone UTF-16 surrogate is not permitted in exact JSON.'],
    ['"a\udc00"', 2, 'Lone UTF-16 surrogate is not permitted in exact JSON.'],
    ['"\ufdd0"', 1, 'Unicode noncharacters are not permitted in I-JSON.'],
    ['"a\\ud83f\udfff"', 2, 'Unicode noncharacters are not permitted in I-JSON.'],
  ])('names the fault of %j and its place', (text, offset, message) => {
    expect(refusalOf(() => parseExactJson(text))).toMatchObject({ name: 'ExactJsonError', offset, message });
  });

  test.each<[string, unknown, unknown, object]>([
    ['100,000 brackets', '['.repeat(100_000), undefined, { code: 'EXACT_JSON_MAX_DEPTH', offset: 128 }],
    ['a mark', Buffer.from('\ufeff1'), undefined, { code: 'EXACT_JSON_BOM', offset: 0 }],
    ['a size before a mark', '\ufeff1', { maxBytes: 3 }, { code: 'EXACT_JSON_MAX_BYTES', byteLength: 4 }],
    ['an overlong form', Buffer.from('22c08022', 'hex'), undefined, { code: 'EXACT_JSON_INVALID_UTF8' }],
    [
      'an encoded surrogate',
      Buffer.from('22eda08022', 'hex'),
      undefined,
      { code: 'EXACT_JSON_INVALID_UTF8' },
    ],
    ['a cut character', Buffer.from('31e282', 'hex'), undefined, { code: 'EXACT_JSON_INVALID_UTF8' }],
    [
      'a huge number',
      '{"a":[-1e400]}',
      undefined,
      { code: 'EXACT_JSON_NON_FINITE_NUMBER', path: '$["a"][0]' },
    ],
    ['a long number', '9'.repeat(309), undefined, { code: 'EXACT_JSON_NON_FINITE_NUMBER', path: '$' }],
    ['a list of bytes', [49], undefined, { code: 'EXACT_JSON_INVALID_INPUT' }],
    ['null for limits', '1', null, { code: 'EXACT_JSON_INVALID_OPTIONS' }],
    ['an unknown limit', '1', { maxNodes: 1 }, { code: 'EXACT_JSON_INVALID_OPTIONS' }],
    [
      'a depth above the ceiling',
      '1',
      { maxDepth: 513 },
      { code: 'EXACT_JSON_INVALID_LIMIT', limit: 'maxDepth' },
    ],
    ['half a byte', '1', { maxBytes: 1.5 }, { code: 'EXACT_JSON_INVALID_LIMIT', limit: 'maxBytes' }],
  ])('refuses %s', (_name, raw, limits, refusal) => {
    expect(refusalOf(() => parseExactJson(raw as never, limits as never))).toMatchObject(refusal);
  });

  test('takes a value that is exactly at its limits', () => {
    expect(parseAndCanonicalizeJson(nested(512), { maxDepth: 512, maxBytes: 1024 }).canonical).toBe(
      nested(512),
    );
  });
});

describe('writing', () => {
  test.each([
    // The examples of RFC 8785.
    [
      String.raw`{"numbers": [333333333.33333329, 1E30, 4.50, 2e-3, 0.000000000000000000000000001],
        "string": "\u20ac$\u000F\u000aA'\u0042\u0022\u005c\\\"\/", "literals": [null, true, false]}`,
      String.raw`{"literals":[null,true,false],"numbers":[333333333.3333333,1e+30,4.5,0.002,1e-27],"string":"€$\u000f\nA'B\"\\\\\"/"}`,
    ],
    [
      String.raw`{"\u20ac":1,"\r":2,"\ufb33":3,"1":4,"\ud83d\ude00":5,"\u0080":6,"\u00f6":7}`,
      '{"\\r":2,"1":4,"\u0080":6,"\u00f6":7,"\u20ac":1,"\ud83d\ude00":5,"\ufb33":3}',
    ],
    ['[-0,1e20,1e21,0.000001,1e-7,5e-324]', '[0,100000000000000000000,1e+21,0.000001,1e-7,5e-324]'],
    ['{"9":0,"10":0,"__proto__":{"a":1}}', '{"10":0,"9":0,"__proto__":{"a":1}}'],
  ])('gives the one text of %s', (text, canonical) => {
    expect(parseAndCanonicalizeJson(text).canonical).toBe(canonical);
  });

  const loop: unknown[] = [];
  loop.push(loop);
  const unsupported = (path: string) => ({ code: 'EXACT_JSON_UNSUPPORTED_VALUE', path });
  test.each<[string, unknown, object]>([
    ['a missing value', { a: undefined }, unsupported('$["a"]')],
    ['a date', [new Date()], unsupported('$[0]')],
    ['a hole', new Array(1), unsupported('$[0]')],
    ['a named entry of a list', Object.assign([1], { extra: 1 }), unsupported('$')],
    ['a hidden member', Object.defineProperty({}, 'a', { value: 1 }), unsupported('$["a"]')],
    ['a symbol', { [Symbol()]: 1 }, unsupported('$')],
    ['a long name', { ['n'.repeat(200)]: 1n }, unsupported(`$["${'n'.repeat(92)}...]`)],
    ['a cycle', loop, { code: 'EXACT_JSON_CYCLE', path: '$[0]' }],
    ['no number', [Number.NaN], { code: 'EXACT_JSON_NON_FINITE_NUMBER' }],
    [
      'a lone surrogate',
      { a: '😀\ud800' },
      { code: 'EXACT_JSON_INVALID_UNICODE', path: '$["a"]', stringOffset: 2 },
    ],
    [
      'a noncharacter in a name',
      { '\u{10ffff}': 1 },
      { message: 'Unicode noncharacters are not permitted in I-JSON.' },
    ],
    ['129 levels', JSON.parse(nested(129)), { code: 'EXACT_JSON_MAX_DEPTH' }],
  ])('refuses %s', (_name, value, refusal) => {
    expect(refusalOf(() => canonicalizeJson(value))).toMatchObject(refusal);
  });

  test('counts bytes, and writes a shared record twice', () => {
    const shared = { é: 1 };
    expect(canonicalizeJson([shared, shared], { maxBytes: 19 })).toBe('[{"é":1},{"é":1}]');
    expect(refusalOf(() => canonicalizeJson([shared, shared], { maxBytes: 18 })).byteLength).toBe(19);
  });
});

test('no getter and no proxy trap is ever run', () => {
  const foreign = vi.fn();
  const proxy = new Proxy({}, new Proxy({}, { get: foreign }));
  const getter = Object.defineProperty({}, 'maxBytes', { get: foreign, enumerable: true });
  for (const hostile of [proxy, getter]) {
    expect(refusedCode(() => canonicalizeJson([hostile]))).toBe('EXACT_JSON_UNSUPPORTED_VALUE');
    expect(refusedCode(() => parseExactJson('1', hostile))).toBe('EXACT_JSON_INVALID_OPTIONS');
    expect(refusedCode(() => parseExactJson(hostile as never))).toBe('EXACT_JSON_INVALID_INPUT');
  }
  const bytes = Object.defineProperties(Buffer.from('1'), {
    length: { get: foreign },
    byteLength: { get: foreign },
  });
  expect(parseExactJson(bytes)).toBe(1);
  expect(foreign).not.toHaveBeenCalled();
});
