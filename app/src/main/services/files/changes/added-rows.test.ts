/*
 * Appends raw bytes to a small table and checks what is said of the new rows: unfitRows judges
 * their line end and encoding, unfitCellsAtEnd the form of their numbers and days. The second
 * table of cases also asks changedTable, which must give the same messages.
 */
import { expect, test } from 'vitest';
import { unfitCellsAtEnd, unfitRows } from './added-rows.ts';
import { changedTable } from './changed-tables.ts';

const SHOPS = 'Код;Магазин\r\n10;Виола\r\n11;Флора';
/**
 * А to я, 0x410 to 0x44F, become the bytes 0xC0 to 0xFF, and plain signs stay as they are.
 */
const windows1251 = (text: string) =>
  Buffer.from([...text].map((sign) => (sign >= 'А' ? sign.charCodeAt(0) - 0x350 : sign.charCodeAt(0))));
const utf16 = (text: string) => Buffer.from(text, 'utf16le');

test.each<[string, Buffer, Buffer, string[]]>([
  ['a row as the others', windows1251(`${SHOPS}\r\n`), windows1251('12;Сад\r\n'), []],
  ['an end for the last one, too', Buffer.from(SHOPS), Buffer.from('\r\n12;Сад'), []],
  [
    'none',
    windows1251(SHOPS),
    windows1251('12;Сад\r\n'),
    ['the last line has no end: "11;Флора" → "11;Флора12;Сад"'],
  ],
  ['UTF-8', windows1251(`${SHOPS}\r\n`), Buffer.from('12;Сад\n'), ['ANSI → UTF-8 in the new rows']],
  ['Windows-1251', Buffer.from(`${SHOPS}\r\n`), windows1251('12;Сад\n'), ['UTF-8 → ANSI in the new rows']],
  ['only plain letters', windows1251(`${SHOPS}\r\n`), Buffer.from('12;Sad\n'), []],
  ['its own encoding', utf16(`\ufeff${SHOPS}\r\n`), utf16('12;Сад\r\n'), []],
  ['another', utf16(`\ufeff${SHOPS}\r\n`), Buffer.from('12;Sad\r\n'), ['UTF-16 → UTF-8 in the new rows']],
])('a command adds a row with %s', (_, old, row, faults) => {
  expect(unfitRows(old, Buffer.concat([old, row]))).toEqual(faults);
});

/**
 * Three rows are just enough: the head is dropped as a first line that may be cut, and a form
 * needs three filled cells.
 */
const MEMBERS = `No;Name;Fee;Since;Age
001698;Ann;20,50;05.01.2027;9
001699;Bo;9,00;16.01.2027;41
010700;Cy;1.100,25;07.02.2027;8`;

// The ages differ in length, so none counts as padded and 112 fits.
test.each([
  ['1701;Di;12,00;08.02.2027;7', ['No: 1701 in a new row, and 010700 above']],
  [
    '010701;Di;12.0;2027-02-08;7',
    ['Fee: 12.0 in a new row, and 1.100,25 above', 'Since: 2027-02-08 in a new row, and 07.02.2027 above'],
  ],
  ['010701;Di;12,5;8.2.2027;112', []],
  [';Di;;soon;', []],
])('a new row "%s" is told by what is written otherwise there', (row, told) => {
  const [old, now] = [Buffer.from(`${MEMBERS}\n`), Buffer.from(`${MEMBERS}\n${row}\n`)];
  expect([unfitCellsAtEnd(old, now), changedTable(old, now).cells]).toEqual([told, told]);
});
