/*
 * Builds pairs of small workbooks, an old state and a new one, and checks which formulas are told
 * as stale once rows, columns or sheets have changed. Most pairs are written as real XLSX or ODF
 * bytes and go through the readers first, so these tests also depend on how the readers write down
 * formulas, names and charts. The expected texts are compared whole and in order. Cases in which
 * nothing may be told matter as much as the others, since a sum that still counts what it should
 * must not be named.
 */
import { expect, test } from 'vitest';
import { byDistance } from '../documents/cell-names.ts';
import { NAMES } from '../documents/named-cells.ts';
import { extractOdf } from '../documents/read-odf.ts';
import { extractXlsx } from '../documents/read-xlsx.ts';
import { odfWith, xlsxWith } from '../testing/documents.ts';
import { staleFormulas } from './stale-formulas.ts';

/** `[row][cell]`, as a person reads them, and beside it a sheet that shows the total. */
async function bookOf(rows: string, total = "=List!B5+'List'!B2", named = '', chart = '') {
  // A line break parts the rows and a single space the cells, so two spaces in a row leave a cell
  // empty while the letters after it still count on. There are letters for four columns only.
  const xmlOf = (text: string) =>
    text.split('\n').map((row, at) => {
      const cells = row.split(' ').map((cell, column) => {
        const content = cell.startsWith('=') ? `<f>${cell.slice(1)}</f><v/>` : `<v>${cell}</v>`;
        // What starts with neither "=" nor a digit is stored as text. That is how ":5,50" becomes
        // a number written as text in a test below.
        const kind = /^[=\d]/.test(cell) ? '' : ' t="str"';
        return cell ? `<c r="${'ABCD'[column]}${at + 1}"${kind}>${content}</c>` : '';
      });
      return `<row r="${at + 1}">${cells.join('')}</row>`;
    });
  const sheet = (text: string) => `<worksheet><sheetData>${xmlOf(text).join('')}</sheetData></worksheet>`;
  // The relationship to cache.xml stands in each of these books, but the part itself comes only
  // with a chart, as spreading an empty string adds nothing.
  const bytes = await xlsxWith({
    'workbook.xml':
      '<workbook><sheets><sheet name="List" r:id="r1"/><sheet name="Front" r:id="r2"/></sheets>' +
      `${named && `<definedNames><definedName name="Hours">${named}</definedName></definedNames>`}</workbook>`,
    '_rels/workbook.xml.rels':
      '<Relationships><Relationship Id="r1" Target="a.xml"/><Relationship Id="r2" Target="b.xml"/><Relationship Type="/pivotCacheDefinition" Target="cache.xml"/></Relationships>',
    'a.xml': sheet(rows),
    'b.xml': sheet(total),
    ...(chart && {
      '_rels/b.xml.rels': '<Relationship Type="/drawing" Target="drawing.xml"/>',
      '_rels/drawing.xml.rels': '<Relationship Type="/chart" Target="chart.xml"/>',
      'chart.xml': `<c:chart><c:f>${chart}</c:f></c:chart>`,
      'cache.xml': '<cacheSource><worksheetSource ref="A1:B2" sheet="List"/></cacheSource>',
    }),
  });
  return extractXlsx(Buffer.from(bytes));
}

/**
 * Rows 2 to 4 are counted and row 5 holds the totals. The sheet Front reads B5 and B2, so it goes
 * stale as soon as either of these rows moves.
 */
const LIST = 'Name Hours Pay\nAda 4 =B2*20\nBo 5 =B3*20\nCy 7 =B4*20\nTotal =SUM(B2:B4) =SUM(C2:C4)';

// In the first case the new row 3 pushes the old rows 3, 4 and 5 down by one. SUM(B2:B4) has
// stayed, but its last row now stands in 5, so row 5 is left out; =B3*20 has moved to row 4 and
// still reads row 3. With one row less, the total itself moves up to row 4 and its own range
// counts it. A note below the total is not told, because it fills no cell in the columns that the
// sums count.
test.each([
  [
    'a row in its middle',
    'Name Hours Pay\nAda 4 =B2*20\nAl 6 =B3*20\nBo 5 =B3*20\nCy 7 =B4*20\nTotal =SUM(B2:B4) =SUM(C2:C4)',
    [
      'List!C4 =B3*20 leaves out row 4',
      'List!C5 =B4*20 leaves out row 5',
      'List!B6 =SUM(B2:B4) leaves out row 5',
      'List!C6 =SUM(C2:C4) leaves out row 5',
      "Front!A1 =List!B5+'List'!B2 leaves out row 6",
    ],
  ],
  [
    'a row above the total',
    'Name Hours Pay\nAda 4 =B2*20\nBo 5 =B3*20\nCy 7 =B4*20\nDi 6 =B5*20\nTotal =SUM(B2:B4) =SUM(C2:C5)',
    ['List!B6 =SUM(B2:B4) leaves out row 5', "Front!A1 =List!B5+'List'!B2 leaves out row 6"],
  ],
  [
    'one row less',
    'Name Hours Pay\nBo 5 =B2*20\nCy 7 =B3*20\nTotal =SUM(B2:B4) =SUM(C2:C3)',
    ['List!B4 =SUM(B2:B4) counts row 4', "Front!A1 =List!B5+'List'!B2 leaves out row 4"],
  ],
  [
    'its rows sorted with their formulas',
    'Name Hours Pay\nCy 7 =B4*20\nAda 4 =B2*20\nBo 5 =B3*20\nTotal =SUM(B2:B4) =SUM(C2:C4)',
    [
      'List!C3 =B2*20 leaves out row 3',
      'List!C4 =B3*20 leaves out row 4',
      'List!C2 =B4*20 leaves out row 2',
      "Front!A1 =List!B5+'List'!B2 leaves out row 3",
    ],
  ],
  [
    'a row below the total',
    `${LIST}\nDi 6 =B6*20`,
    ['List!B5 =SUM(B2:B4) leaves out row 6', 'List!C5 =SUM(C2:C4) leaves out row 6'],
  ],
  [
    'a row that is a copy of the one above',
    LIST.replace(/Total.*/, 'Di 6 =B4*20\nTotal =SUM(B2:B5) =SUM(C2:C5)'),
    ["Front!A1 =List!B5+'List'!B2 leaves out row 6", 'List!C5 =B4*20 leaves out row 5'],
  ],
  ['a note below the total', `${LIST}\nThanks`, []],
  ['other hours', LIST.replace('Bo 5', 'Bo 6'), []],
  [
    'a column in its middle',
    'Name Town Hours Pay\nAda Ulm 4 =B2*20\nBo Ulm 5 =B3*20\nCy Ulm 7 =B4*20\nTotal  =SUM(B2:B4) =SUM(C2:C4)',
    [
      'List!D2 =B2*20 leaves out column C',
      'List!D3 =B3*20 leaves out column C',
      'List!D4 =B4*20 leaves out column C',
      'List!C5 =SUM(B2:B4) leaves out column C',
      'List!D5 =SUM(C2:C4) leaves out column D',
      "Front!A1 =List!B5+'List'!B2 leaves out column C",
    ],
  ],
])('of a list with %s the formulas are named that count other rows than before', async (_, now, stale) => {
  // Formulas that stayed come first, in the order of the old rows, which is why C2 is last among
  // the sorted ones. Formulas copied from the row above follow after all sheets, so Front stands
  // before C5 there.
  expect(staleFormulas(await bookOf(LIST), await bookOf(now))).toEqual(stale);
});

// A formula is passed over if it has changed in its new place, as in the sorted list, or if its
// range still holds the rows it held. A range that ends in the formula's own row, such as
// =SUM(B$1:B2) in row 2, isn't expected to grow when row 3 comes.
test.each([
  [
    'a row less at its end, below the sum',
    'Sum =SUM(B2:B4)\nAda 4\nBo 5\nCy 7',
    'Sum =SUM(B2:B4)\nAda 4\nBo 5',
  ],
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
    'a new row and formulas that went along',
    LIST,
    'Name Hours Pay\nAda 4 =B2*20\nAl 6 =B3*20\nBo 5 =B4*20\nCy 7 =B5*20\nTotal =SUM(B2:B5) =SUM(C2:C5)',
  ],
  ['a new column at its end', LIST, LIST.replace(/(?<=Pay)|(?<=\*20)/g, ' x')],
  [
    'a new column that each sum counts',
    'Ada 4 5 =SUM(B1:C1)\nBo 6 7 =SUM(B2:C2)',
    'Ada 4 =SUM(B1:B1)\nBo 6 =SUM(B2:B2)',
  ],
  [
    'its rows sorted, and each worked out in its place',
    LIST,
    LIST.replace('Ada 4', 'Cy 7').replace('Cy 7 =B4', 'Ada 4 =B4'),
  ],
])('no formula is named of a list with %s', async (_, old, now) => {
  // The sum in Front reaches to row 99 in both books and so holds any row that comes or moves
  // here; only the formulas in List are put to the test.
  expect(
    staleFormulas(await bookOf(old, '=SUM(List!B1:B99)'), await bookOf(now, '=SUM(List!B1:B99)')),
  ).toEqual([]);
});

test('a copied sheet is told that has not the drop-down list and the colours of its model, and no other new one', () => {
  const march = [['Members March'], ['Name', 'Paid'], ['Ann', 'yes'], ['Bo', 'no']];
  // Cells are kept by their distance from the cell that holds them, here column 1 of the row in
  // question, and are turned back into names with the same row and column.
  const besides = [
    ['A rule for colours', "='March'!B3:B9"],
    ['A drop-down list', "='March'!B3:B9"],
  ].map(([name = '', cells = ''], row) => [name, byDistance(cells, row, 1)]);
  const book = (...sheets: [string, string[][]][]) => ({ text: '', looks: {}, cells: new Map(sheets) });
  const old = book(['March', march], [NAMES, besides]);
  const withSheet = (name: string, rows: string[][], names = besides) =>
    staleFormulas(old, book(['March', march], [name, rows], [NAMES, names]));
  // Four of its five words stand where they stand in the model, only the title differs, and both
  // have two columns: that makes it a copy, though the second column has been emptied.
  const april = [['Members April'], ['Name', 'Paid'], ['Ann'], ['Bo']];
  expect(withSheet('April', april)).toEqual([
    "A rule for colours ='March'!B3:B9 leaves out the sheet April",
    "A drop-down list ='March'!B3:B9 leaves out the sheet April",
  ]);
  const own = besides.map(([name = '', cells = '']) => [name, cells.replace('March', 'April')]);
  expect(withSheet('April', april, [...besides, ...own])).toEqual([]);
  // Three of four words agree, but with one column instead of two it is no copy.
  expect(withSheet('Names', [['Members'], ['Name'], ['Ann'], ['Bo']])).toEqual([]);
});

test('a name, a chart and a pivot table, too, are told that leave out the new row', async () => {
  // One range serves the name and the chart. The formula in Front says only "Hours" and names no
  // cells, so the name is told and not the sum.
  const cells = 'List!$B$1:$B$2';
  const states = ['Ada 4\nBo 5', 'Ada 4\nBo 5\nCy 7'].map((rows) =>
    bookOf(rows, '=SUM(Hours)', cells, cells),
  );
  const [old, now] = await Promise.all(states);
  expect(old && now && staleFormulas(old, now)).toEqual([
    'Hours =List!$B$1:$B$2 leaves out row 3',
    'A chart in Front =List!$B$1:$B$2 leaves out row 3',
    "A pivot table ='List'!A1:B2 leaves out row 3",
  ]);
});

test('a number is told that is written as text, and no code that always was', async () => {
  const old = await bookOf('Ada 4 :007\nBo 5 :008\nSum =SUM(B1:B2)');
  // B2 held the figure 5 before, so its text is told. C2 held a text already, and another code
  // there is none of a sum's business.
  const now = await bookOf('Ada 4 :007\nBo :5,50 :009\nSum =SUM(B1:B2)');
  expect(staleFormulas(old, now)).toEqual(['List!B2 is text: :5,50']);
  // A column of phone numbers in front of one of figures.
  const calls = await bookOf('Name Phone Hours\nAda :0512 4\nBo :0513 5');
  // Column B had figures before, but its heading was "Hours" and is now "Phone". Without the
  // comparison of headings, both phone numbers would be told.
  expect(staleFormulas(await bookOf('Name Hours x\nAda 4\nBo 5'), calls)).toEqual([]);
});

test('the formulas of a LibreOffice list are told by the names that a person reads', async () => {
  const cell = (text: string) =>
    text.startsWith('=')
      ? `<table:table-cell table:formula="of:${text}"/>`
      : `<table:table-cell><text:p>${text}</text:p></table:table-cell>`;
  const sheet = (name: string, rows: string) =>
    `<table:table table:name="${name}">${rows
      .split('\n')
      .map((row) => `<table:table-row>${row.split(' ').map(cell).join('')}</table:table-row>`)
      .join('')}</table:table>`;
  const bookWith = async (hours: string) => {
    // The hyphen makes the quotes necessary, and a space in the name would break the row apart,
    // since cells are split at spaces.
    const sheets = sheet('Our-list', hours) + sheet('Front', "=SUM([$'Our-list'.B1:.B2]) =[.A1]");
    const xml = `<office:body><office:spreadsheet>${sheets}</office:spreadsheet></office:body>`;
    return extractOdf(await odfWith({ 'content.xml': xml }), {});
  };
  const [old, now] = await Promise.all(['Ada 4\nBo 5', 'Ada 4\nBo 5\nCy 7'].map(bookWith));
  expect(old && now && staleFormulas(old, now)).toEqual(["Front!A1 =SUM('Our-list'!B1:B2) leaves out row 3"]);
});

test('a formula is told that counts a sheet with another name now', async () => {
  const [old, now] = [await bookOf('Ada 4'), await bookOf('Ada 4')];
  // Only the key changes, while the formula in Front still says List. It names that sheet twice
  // but is told once, as the search ends at the first finding.
  const cells = new Map(
    [...(now.cells ?? [])].map(([name, rows]) => [name === 'List' ? 'Hours' : name, rows]),
  );
  expect(staleFormulas(old, { ...now, cells })).toEqual([
    "Front!A1 =List!B5+'List'!B2 counts the sheet List, which is gone",
  ]);
});

test('what is printed, coloured or chosen from a list of names leaves out a new one', async () => {
  // Takes the place of the outer function within this test: one column of names without any
  // formula in the cells.
  const bookOf = async (...names: string[]) => {
    const rows = names.map(
      (name, at) => `<row r="${at + 1}"><c r="A${at + 1}" t="str"><v>${name}</v></c></row>`,
    );
    const rules =
      '<conditionalFormatting sqref="A2:A3 C1"/><dataValidations><dataValidation sqref="A2:A3"/></dataValidations>';
    const bytes = await xlsxWith({
      'workbook.xml':
        '<workbook><sheets><sheet name="Gate" r:id="r1"/></sheets><definedNames><definedName name="_xlnm.Print_Area">Gate!$A$1:$A$3</definedName></definedNames></workbook>',
      '_rels/workbook.xml.rels': '<Relationships><Relationship Id="r1" Target="a.xml"/></Relationships>',
      'a.xml': `<worksheet><sheetData>${rows.join('')}</sheetData>${rules}</worksheet>`,
    });
    return extractXlsx(Buffer.from(bytes));
  };
  const old = await bookOf('Name', 'Sipho', 'Bheki');
  const told = [
    'What is printed =Gate!$A$1:$A$3 leaves out row 4',
    "A rule for colours ='Gate'!A2:A3 leaves out row 4",
    "A drop-down list ='Gate'!A2:A3 leaves out row 4",
  ];
  expect(staleFormulas(old, await bookOf('Name', 'Sipho', 'Bheki', 'Zama'))).toEqual(told);
  // The new name stands in row 2 and pushes the last one to row 4, so the same row is left out as
  // when a name is added at the end.
  expect(staleFormulas(old, await bookOf('Name', 'Riaan', 'Sipho', 'Bheki'))).toEqual(told);
  // A name that takes the place of another in row 3 is still within each range.
  expect(staleFormulas(old, await bookOf('Name', 'Sipho', 'Themba'))).toEqual([]);
});
