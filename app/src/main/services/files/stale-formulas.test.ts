import { expect, test } from 'vitest';
import { extractXlsx } from './sheet-text.ts';
import { staleFormulas } from './stale-formulas.ts';
import { xlsxWith } from './testing/documents.ts';

/** `[row][cell]`, as a person reads them, and beside it a sheet that shows the total. */
async function bookOf(rows: string, total = "=List!B5+'List'!B2") {
  const xmlOf = (text: string) =>
    text.split('\n').map((row, at) => {
      const cells = row.split(' ').map((cell, column) => {
        const content = cell.startsWith('=') ? `<f>${cell.slice(1)}</f><v/>` : `<v>${cell}</v>`;
        const kind = /^[=\d]/.test(cell) ? '' : ' t="str"';
        return cell ? `<c r="${'ABCD'[column]}${at + 1}"${kind}>${content}</c>` : '';
      });
      return `<row r="${at + 1}">${cells.join('')}</row>`;
    });
  const sheet = (text: string) => `<worksheet><sheetData>${xmlOf(text).join('')}</sheetData></worksheet>`;
  const bytes = await xlsxWith({
    'workbook.xml':
      '<workbook><sheets><sheet name="List" r:id="r1"/><sheet name="Front" r:id="r2"/></sheets></workbook>',
    '_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="r1" Target="a.xml"/><Relationship Id="r2" Target="b.xml"/></Relationships>',
    'a.xml': sheet(rows),
    'b.xml': sheet(total),
  });
  return extractXlsx(Buffer.from(bytes));
}

const LIST = 'Name Hours Pay\nAda 4 =B2*20\nBo 5 =B3*20\nCy 7 =B4*20\nTotal =SUM(B2:B4) =SUM(C2:C4)';

test.each([
  [
    'a row in its middle',
    'Name Hours Pay\nAda 4 =B2*20\nAl 6 =B3*20\nBo 5 =B3*20\nCy 7 =B4*20\nTotal =SUM(B2:B4) =SUM(C2:C4)',
    ['List!C4', 'List!C5', 'List!B6', 'List!C6', 'Front!A1'],
  ],
  [
    'a row above the total',
    'Name Hours Pay\nAda 4 =B2*20\nBo 5 =B3*20\nCy 7 =B4*20\nDi 6 =B5*20\nTotal =SUM(B2:B4) =SUM(C2:C4)',
    ['List!B6', 'List!C6', 'Front!A1'],
  ],
  [
    'one row less',
    'Name Hours Pay\nBo 5 =B2*20\nCy 7 =B3*20\nTotal =SUM(B2:B4) =SUM(C2:C3)',
    ['List!B4', 'Front!A1'],
  ],
  [
    'its last row less',
    'Name Hours Pay\nAda 4 =B2*20\nBo 5 =B3*20\nTotal =SUM(B2:B4) =SUM(C2:C3)',
    ['List!B4', 'Front!A1'],
  ],
  ['an empty row above the total', LIST.replace('\nTotal', '\n\nTotal'), ['Front!A1']],
  ['other hours', LIST.replace('Bo 5', 'Bo 6'), []],
  ['its rows sorted', LIST.replace('Ada 4', 'Cy 7').replace(/Cy 7 =B4/, 'Ada 4 =B4'), []],
])('of a list with %s the formulas are named that count other cells than before', async (_, now, stale) => {
  expect(staleFormulas(await bookOf(LIST), await bookOf(now))).toEqual(stale);
});

test.each([
  ['its last rows gone below the sum', 'Sum =SUM(B2:B4)\nAda 4\nBo 5\nCy 7', 'Sum =SUM(B2:B4)\nAda 4\nBo 5'],
  [
    'one row more, each with its own sum and the balance so far',
    'Ada 4 =SUM(A1:B1) =SUM(B$1:B1)\nBo 5 =SUM(A2:B2) =SUM(B$1:B2)',
    'Ada 4 =SUM(A1:B1) =SUM(B$1:B1)\nBo 5 =SUM(A2:B2) =SUM(B$1:B2)\nCy 7 =SUM(A3:B3) =SUM(B$1:B3)',
  ],
  [
    'a new row in place of the empty one that its sum counts',
    'Ada 4\nBo 5\n\nTotal =SUM(B1:B3)',
    'Ada 4\nBo 5\nCy 7\n\nTotal =SUM(B1:B3)',
  ],
  [
    'more rows that are all worked out',
    '1 9\n=A1+1 =B1-1\n=A2+1 =B2-1',
    '1 9\n=A1+1 =B1-1\n=A2+1 =B2-1\n=A3+1 =B3-1',
  ],
])('no formula is named of a list with %s', async (_, old, now) => {
  expect(staleFormulas(await bookOf(old, '=List!B2'), await bookOf(now, '=List!B2'))).toEqual([]);
});

test('none is named where the formulas went along with the rows', async () => {
  const now =
    'Name Hours Pay\nAda 4 =B2*20\nAl 6 =B3*20\nBo 5 =B4*20\nCy 7 =B5*20\nTotal =SUM(B2:B5) =SUM(C2:C5)';
  expect(staleFormulas(await bookOf(LIST), await bookOf(now, "=List!B6+'List'!B2"))).toEqual([]);
});
