/*
 * Pins how the record helpers treat objects that could run code or hide data when read. Getters,
 * proxies, holes and stray keys must be refused with the caller's own code, while plain data is
 * accepted, and frozen where the helper promises that.
 */
import { expect, test } from 'vitest';
import { refusalOf } from '../testing/refusal.ts';
import {
  deepFreezeExactJson,
  exactOwnKeys,
  isRecord,
  makeFrozenNullRecord,
  readDenseOwnDataArray,
  readOwnDataField,
} from './inert-record.ts';

/**
 * The getter fails the test when it runs, so a helper has to recognise it without reading the
 * value.
 */
const computed = <T extends object>(value: T, key: string) =>
  Object.defineProperty(value, key, { enumerable: true, get: () => expect.unreachable() });

test('only a plain record is a record, and its members are compared as a set', () => {
  const candidates = [{}, Object.create(null), [], null, new Map(), Object.create({}), new Proxy({}, {})];
  expect(candidates.map(isRecord)).toEqual([true, true, false, false, false, false, false]);
  // `['a', 'a']` has the right length but never names `b`, so comparing counts would not be
  // enough.
  expect([['a', 'b'], ['a'], ['a', 'a']].map((fields) => exactOwnKeys({ b: 1, a: 2 }, fields))).toEqual([
    true,
    false,
    false,
  ]);
});

test("a member or a list that isn't plainly stored is refused in the caller's words", () => {
  const words = { name: 'AdmissionError', code: 'CODE', message: 'No.' };
  // The limit is 3 entries: `[1, 2, 3]` passes and `[1, 2, 3, 4]` is one too many.
  const list = (value: unknown) => () => readDenseOwnDataArray(value, 3, 'CODE', 'No.');
  expect(refusalOf(() => readOwnDataField(computed({}, 'a'), 'a', 'CODE', 'No.'))).toMatchObject({
    ...words,
    field: 'a',
  });
  expect(refusalOf(list(computed([1, 2], '1')))).toMatchObject({ ...words, index: 1 });
  // The third list has length 1 and one key, but that key is `x` and index 0 is a hole.
  for (const bad of [
    [1, 2, 3, 4],
    new Array(2),
    Object.assign(new Array(1), { x: 1 }),
    new Proxy([], {}),
    'abc',
  ])
    expect(refusalOf(list(bad))).toMatchObject(words);
  expect(Object.isFrozen(list([1, 2, 3])())).toBe(true);
});

test('sealing reaches the bottom of a very deep tree', () => {
  const bottom: unknown[] = [];
  let tree = bottom;
  // At this depth, one nested call per level could exhaust the stack.
  for (let depth = 0; depth < 10_000; depth++) tree = [tree];
  deepFreezeExactJson(tree);
  expect(Object.isFrozen(bottom)).toBe(true);
});

test('sealing refuses a shared part, a getter or a proxy, and leaves the root open', () => {
  const shared: unknown[] = [];
  for (const root of [{ a: shared, b: shared }, { a: computed({}, 'x') }, { a: new Proxy({}, {}) }]) {
    expect(refusalOf(() => deepFreezeExactJson(root, 'OWN_CODE')).code).toBe('OWN_CODE');
    expect(Object.isFrozen(root)).toBe(false);
  }
});

test('a frozen null record keeps its order, inherits nothing and takes a name once', () => {
  // Assigning `__proto__` on an ordinary object would reach the inherited setter and store no
  // member; here it must become a key like any other.
  const record = makeFrozenNullRecord([
    ['b', 1],
    ['__proto__', 2],
  ]);
  expect([Object.keys(record), Object.getPrototypeOf(record), Object.isFrozen(record)]).toEqual([
    ['b', '__proto__'],
    null,
    true,
  ]);
  expect(
    refusalOf(() =>
      makeFrozenNullRecord([
        ['a', 1],
        ['a', 2],
      ]),
    ).index,
  ).toBe(1);
});
