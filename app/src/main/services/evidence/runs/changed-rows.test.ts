/*
 * Checks on small tables, lists and logs in memory that an addition counts as keeping everything
 * while a replaced row does not, and that a differing encoding or line end is not shown as a
 * change.
 */
import { expect, test } from 'vitest';
import { changedRows, keepsAll } from './changed-rows.ts';

const list = (...entries: unknown[]) => `${JSON.stringify(entries, null, 1)}\n`;
const [ada, jon, may] = [{ name: 'Ada' }, { name: 'Jon' }, { name: 'May' }];

// Only the table with rows between needs the search row by row: the three additions above it are
// already settled by the common beginning and end.
test.each([
  ['a log that goes on', 'Monday\n', 'Monday\nTuesday\n', true],
  ['a JSON list with one more entry', list(ada), list(ada, jon), true],
  ['the same in one line', JSON.stringify([ada]), JSON.stringify([ada, jon]), true],
  ['a table with rows between', '1\n3\n5\n', '1\n2\n3\n4\n5\n6\n', true],
  ['an entry that was replaced by longer ones', list(ada, jon), list(ada, may, may), false],
  ['a row that was changed', '1,a\n2,b\n', '1,a\n2,c\n3,d\n', false],
])('%s keeps all that stood there: %s → %s: %s', (_name, old, now, isKept) => {
  expect(keepsAll(Buffer.from(old), Buffer.from(now))).toBe(isKept);
});

test.each([
  ['latin1', ''],
  ['utf16le', '\ufeff'],
] as const)('of a table that Excel has saved in %s the new row is shown, too', (encoding, mark) => {
  const [old, row] = [`${mark}Name;Unit\r\nUrea;µg/l\r\n`, 'Iodine;µmol/l\r\n'];
  const [before, after] = [old, old + row].map((text) => Buffer.from(text, encoding)) as [Buffer, Buffer];
  // ASCII letters in UTF-16 bring zero bytes, for which changedRows gives undefined, so this holds
  // only once withPlainSigns has removed them.
  expect(changedRows(before, after)).toEqual({ go: '', come: 'Iodine;µmol/l\n' });
  expect([keepsAll(before, after), keepsAll(after, before)]).toEqual([true, false]);
});

test('of a long table in a new encoding only the rows are shown whose words differ', () => {
  const rows = Array.from({ length: 900 }, (_, row) => `${row};Müller Straße\r\n`);
  const old = Buffer.from(rows.join(''), 'latin1');
  // Every row gets other bytes: ü and ß take one byte each in latin1 but two in UTF-8, and the CR
  // goes.
  const now = (text: string) => Buffer.from(text.replaceAll('\r', ''));
  expect(changedRows(old, now(rows.join('')))).toEqual({ go: '', come: '' });
  const [go, come] = ['7;Müller Straße\n', '7;Müller Straße 5\n'];
  expect(changedRows(old, now(rows.join('').replace('\n7;Müller Straße', `\n${come.trim()}`)))).toEqual({
    go,
    come,
  });
});
