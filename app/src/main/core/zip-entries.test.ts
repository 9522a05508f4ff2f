import { expect, test } from 'vitest';
import { zipEntries } from './zip-entries.ts';

/** As by `zip -fz`, and by Java programs that export long lists. */
const LONG =
  'UEsDBC0AAAAIAHxLIl4eHXc3//////////8FABQAYS54bWwBABAAJwAAAAAAAAATAAAAAAAAAHNJTSxScExJ1FHISM3JycdFAgBQSwECHgMtAAAACAB8SyJeHh13NxMAAAD/////BQAMAAAAAAABAAAApIEAAAAAYS54bWwBAAgAJwAAAAAAAABQSwYGLAAAAAAAAAAeAy0AAAAAAAAAAAABAAAAAAAAAAEAAAAAAAAAPwAAAAAAAABKAAAAAAAAAFBLBgcAAAAAiQAAAAAAAAABAAAAUEsFBgAAAAABAAEAPwAAAP////8AAA==';

test('an archive whose numbers have twice as many bytes is read like any other', () => {
  const [entry, ...more] = zipEntries(Buffer.from(LONG, 'base64'));
  expect([entry?.name, entry?.size, more.length]).toEqual(['a.xml', 39, 0]);
  expect(String(entry?.read(100))).toBe('Dear Ada, hello hello hello hello hello');
  expect(entry?.read(10)).toBeUndefined();
});
