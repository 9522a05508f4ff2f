/*
 * Joins old bytes with added ones and compares the faults that `unfitRows` names with the expected
 * list. The cases vary two things: whether the old text ends its last line, and whether both parts
 * share an encoding.
 */
import { expect, test } from 'vitest';
import { unfitRows } from './added-rows.ts';

/**
 * Has no line end after the last row; cases that need one add it.
 */
const SHOPS = 'Код;Магазин\r\n10;Виола\r\n11;Флора';
/**
 * Fits ASCII and the letters from А to я: А is 0x410, less 0x350 gives 0xC0.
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
