/*
 * Gives pairs of tables, an old and a new one, to `changedTable` and looks at the forms that come
 * back, written as "old → now". That nothing is told counts as much here as what is told: a change
 * that stands alone passes for the order itself. So several tables get a second change, such as a
 * raised price, without which the form in question would stay untold. Some pairs are also run the
 * other way round, where the list is mostly empty.
 */
import { expect, test } from 'vitest';
import { changedTable } from './changed-tables.ts';
import { hasColumns } from './table-text.ts';

const newForms = (old: Buffer, now: Buffer) => changedTable(old, now).forms;

const LIST =
  'name,phone,price,since\nOtt,08742550,8.40,\nMay,0825399,12.00,2027-01-02\n"Lee, Jo",555,12.34,NA\n';
/**
 * The edits run one after the other, each on the text that the former has left, and each changes
 * all places it finds. A pattern needs its `g`, or `replaceAll` throws.
 */
const edited = (...edits: [string | RegExp, string][]) =>
  edits.reduce((text, [from, to]) => text.replaceAll(from, to), LIST);

// Lost zeros alone make one changed column, a count of 1, and stay untold. With "mobile" for
// "phone" one name goes and one comes, the count is 3, and the same zeros are told. Of the rounded
// prices only 8.40 → 8.4 keeps its value, one of three cells and so less than half: no example is
// taken from that column.
test.each([
  ['a price by hand', edited(['8.40', '9.10']), []],
  [
    'the same by a program that reads numbers',
    edited(['8.40', '9.1'], [/,0/g, ','], ['12.00', '12.0'], ['NA', '']),
    ['08742550 → 8742550', '12.00 → 12.0', 'NA → ""'],
  ],
  [
    'a new row, and a row number before each',
    `,${edited([/,0/g, ','], [/\n(?=.)/g, '\n0,'])}3,Ott,1,2,\n`,
    ['name → "", name', '08742550 → 8742550'],
  ],
  [
    'rows that are sorted, and lose their zeros',
    'name,phone,price,since\nMay,825399,12.00,2027-01-02\n"Lee, Jo",555,12.34,NA\nOtt,8742550,8.40,\n',
    ['08742550 → 8742550'],
  ],
  ['semicolons and a row more, by order', `${LIST.replaceAll(',', ';')}Ott;1;2;\n`, []],
  ['another price and another day', edited(['8.40', '9.10'], ['2027-01-02', '2027-02-01']), []],
  ['a column less', 'name,price,since\nOtt,8.40,\nMay,12.00,2027-01-02\n"Lee, Jo",12.34,NA\n', []],
  ['a column with a new name', edited([/,0/g, ','], ['phone', 'mobile']), ['08742550 → 8742550']],
  [
    'whole prices, by order, beside a new phone',
    edited(['8.40', '8'], ['12.00', '12'], ['12.34', '12'], ['555', '556']),
    [],
  ],
  ['more rows without a day', `${edited(['555', '556'])}Ott,1,2,\nMay,3,4,NA\n`, []],
  ['numbers without their zeros, by order', edited([/,0/g, ',']), []],
  ['days in another form, by order', edited(['2027-01-02', '02.01.2027']), []],
  ['the same beside a new row', `${edited(['2027-01-02', '02.01.2027'])}Ott,1,2,\n`, []],
  [
    'rounded prices, of which one only loses a zero',
    edited(['8.40', '8.4'], ['12.00', '12.1'], ['12.34', '12.3'], ['Ott', 'Orr']),
    [],
  ],
])('%s', (_name, after, forms) => {
  expect(newForms(Buffer.from(LIST), Buffer.from(after))).toEqual(forms);
});

test.each([
  ['Child\tName\r\n0023\tÁine\r\n0028\tSaoirse\r\n', true],
  ['Nr;Name\n1;Ott\n\n2;May\n', true],
  ['Dear Ms Ott,\n\nwe thank you, also for the cake.\nIt was good, sweet, and soon gone.\n', false],
  ['milk\neggs\n', false],
])('a text has columns, or none: %j', (text, isTable) => {
  // In UTF-16 each of these signs takes two bytes, so columns are found only if the text is
  // decoded by its mark first.
  expect(hasColumns(Buffer.from(`\ufeff${text}`, 'utf16le'))).toBe(isTable);
});

test('a bank names no columns in its first row, and other tables several alike', () => {
  const list = 'Account;12\n\nDay;Sum;Code;Code\n2027-01-02;8.40;0911;911\n2027-01-03;9.10;0825;\n';
  const raised = list.replace('9.10', '9.20');
  // `map` hands over the index as a second argument, too. `Buffer.from` takes only a string for an
  // encoding there, so the text becomes UTF-8 all the same.
  const formsIn = (...tables: string[]) => newForms(...(tables.map(Buffer.from) as [Buffer, Buffer]));
  expect(formsIn(list, raised)).toEqual([]);
  // 9.10 → 9.20 has another meaning and counts as 2, the column without its zeros as 1. Without
  // the raised sum the count would be 1, and nothing told.
  expect(formsIn(list, raised.replaceAll(';0', ';'))).toEqual(['0911 → 911']);
  const named = list.slice(list.indexOf('Day'));
  expect(formsIn(named, named.replace('9.10', '9.20'))).toEqual([]);
});

test('what a program has written in its own forms may get its old ones again', () => {
  const list = 'Größe;Code;Seit\n1,50;00417;02.01.2027\n2,10;00980;13.01.2027\n';
  const made = 'Größe,Code,Seit\n1.5,417,2027-01-02\n2.1,980,2027-01-13\n';
  const tables = [Buffer.from(list, 'latin1'), Buffer.from(made)] as const;
  const forms = ['";" → ","', 'ANSI → UTF-8', '1,50 → 1.5', '00417 → 417', '02.01.2027 → 2027-01-02'];
  expect(newForms(...tables)).toEqual(forms);
  // On the way back the file's own forms are silent as well: neither ";" nor ANSI is among those
  // that count as unasked.
  expect(newForms(tables[1], tables[0])).toEqual([]);
});

test('numbers that lose the signs behind their thousands are told, and none that gets them', () => {
  const [list, made] = [
    'Name;Menge;Preis\nOtt;1 240;1.240,50\nMay;980;12,00\n',
    'Name;Menge;Preis\nOtt;1240;1240,5\nMay;980;13,00\n',
  ].map((text) => Buffer.from(text)) as [Buffer, Buffer];
  // The dot of 1.240,50 has to go before anything is compared. Otherwise it would pass for a
  // decimal point, and the comma in 1240,5 would not be read as one.
  expect(newForms(list, made)).toEqual(['1 240 → 1240', '1.240,50 → 1240,5']);
  expect(newForms(made, list)).toEqual([]);
});

test('a tax number beside an empty cell becomes no fraction, in a table with decimal commas either', () => {
  const list = 'Name;Code;Price\nOtt;7602123456;12,55\nMay;;8,35\n';
  const made = list.replace('3456', '3456,0').replace('8,35', '9,35');
  // The other price is needed here: the code alone would be the only change.
  expect(newForms(Buffer.from(list), Buffer.from(made))).toEqual(['7602123456 → 7602123456,0']);
});

test('a table from Windows loses its line ends beside the numbers that are entered, or another one gets them', () => {
  const tables = [LIST.replaceAll('\n', '\r\n'), edited(['555', '556'], ['8.40', '9.10'])].map((text) =>
    Buffer.from(text),
  );
  expect(newForms(...(tables as [Buffer, Buffer]))).toEqual(['CRLF → LF']);
  // `reverse` turns the array itself round, so this has to come after the check above.
  expect(newForms(...(tables.reverse() as [Buffer, Buffer]))).toEqual(['LF → CRLF']);
});

test('one long row among many short ones takes no room in these', () => {
  // Filled up to the longest row, 100,000 short rows of 100,001 cells each would make some ten
  // thousand million cells.
  const table = `a,b\n${'1,'.repeat(100_000)}\n${'5,6\n'.repeat(100_000)}`;
  expect(newForms(Buffer.from(table), Buffer.from(`${table}7,8\n`))).toEqual([]);
});

test.each([
  ['utf8', 'latin1', 'Zoë → ZoÃ«'],
  ['latin1', 'utf8', 'Zoë → Zo�'],
] as const)(
  'names in %s that a program has read in %s are told, and not once they are mended',
  (own, other, told) => {
    const table = Buffer.from('name,hours\nAda,3\nZoë,4\n', own);
    const made = Buffer.from(table.toString(other).replace('hours', 'rowed'));
    // Other forms may stand beside the name, as ANSI → UTF-8 does in the second case, so the list
    // isn't compared as a whole.
    expect(newForms(table, made)).toContain(told);
    expect(newForms(made, table).join()).not.toContain('Zoë');
  },
);

test('a table that Excel could read loses its mark, or gets another encoding', () => {
  const [row, more] = ['name\nPöttmes\n', 'name\nPöttmes\nUffing\n'];
  // "Uffing" is the second change, beside the encoding.
  expect(newForms(Buffer.from(`\ufeff${row}`), Buffer.from(more))).toEqual(['UTF-8 with BOM → UTF-8']);
  expect(newForms(Buffer.from(row, 'latin1'), Buffer.from(more))).toEqual(['ANSI → UTF-8']);
  expect(newForms(Buffer.from(row, 'latin1'), Buffer.from('name\n'))).toEqual([]);
});
