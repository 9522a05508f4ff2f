/*
 * Pins down the short messages that tell what has become of the old cells of a table, a workbook
 * or a letter. New states are made from the old text by replacements, so that nothing else
 * differs. A message gives one example for a column, then whose row it is and how many more
 * changed, as in "(Zoë, +2)" for three rows. One changed row alone is mostly passed over, which is
 * why many cases change two.
 */
import { expect, test } from 'vitest';
import { changedCells, changedInSheets, changedInTables } from './changed-tables.ts';
import { changeOf } from './document-change.ts';

/**
 * No value stands twice in a column, so any column can tell the rows apart. The line end after the
 * last row is needed, since tests append further rows to this text.
 */
const LIST =
  'Nr;Name;Preis;Seit\n001;Zoë;10,00;11.01.2027\n002;Siân;47,50;13.01.2027\n003;Ada;9,95;08.02.2027\n';

// Taking out each "00" also cuts the price 10,00 to "10,", hence the second message of that case.
// The numbers after "gone" and "others" count old cells and old rows.
test.each<[string, string, string[]]>([
  ['one price', LIST.replace('47,50', '49,00'), []],
  ['a row more, and one less', `${LIST.replace(/002.*\n/, '')}004;Bo;1,00;\n`, []],
  [
    'its columns and rows in another order',
    'Name;Nr;Seit;Preis\nSiân;002;13.01.2027;47,50\nAda;003;08.02.2027;9,95\nZoë;001;11.01.2027;10,00\n',
    [],
  ],
  [
    'all prices raised',
    LIST.replace('10,00', '10,7').replace('47,50', '50,83').replace('9,95', '10,65'),
    ['Preis: 10,00 → 10,7 (Zoë, +2)'],
  ],
  [
    'codes without zeros, and a day that is a month',
    LIST.replaceAll('00', '').replace('11.01', '01.11'),
    ['Nr: 001 → 1 (Zoë, +2)', 'Preis: 10,00 → 10, (Zoë)', 'Seit: 11.01.2027 → 01.11.2027 (Zoë)'],
  ],
  [
    'a column less, beside one that is ordered',
    LIST.replace(/;[\d,]+(?=;)/g, '').replace('Preis;', ''),
    ['Preis: gone (3)'],
  ],
  [
    'all rows of another list',
    LIST.replace(/(?<=\n).*/gs, '7;Bo;1;\n8;Cy;2;\n9;Di;3;\n'),
    ['rows: others (3)'],
  ],
  ['another name for a column', LIST.replace('Preis', 'Price'), []],
  ['an empty column', LIST.replace(/\d\d\.\d\d\.2027/g, ''), ['Seit: 11.01.2027 → "" (Zoë, +2)']],
])('of a table with %s it is told which cells of its old rows are others', (_, now, cells) => {
  expect(changedCells(Buffer.from(LIST), Buffer.from(now))).toEqual(cells);
});

// Without a head the columns go by their letters, so the fourth is D, and the first row counts
// among the three.
test('the first row of a list without headings is a row, and names no column', () => {
  const boats = 'Möwe;Ruderboot;4;4200\nKormoran;Segelboot;5;9200\nHaubentaucher;Tretboot;4;3200\n';
  const told = (now: string) => changedCells(Buffer.from(boats), Buffer.from(now));
  expect(told(boats.replace(/4;\d+/g, '4;3500'))).toEqual(['D: 4200 → 3500 (Möwe, +1)']);
  expect(told(boats.replace(/\n.*/gs, ''))).toEqual(['rows: 3 → 1']);
  // Years, running numbers and a head with fewer cells than its rows must all still pass for a
  // head.
  for (const head of ['Name;2026;2027', 'Name;1;2;3', 'Name;Week 1;Week 2']) {
    const table = `${head}\nOtt;12;14;9\nMay;7;8;8\n`;
    const now = table.replace('12', '13').replace('7;', '9;');
    const [, column] = head.split(';');
    expect(changedCells(Buffer.from(table), Buffer.from(now))).toEqual([`${column}: 12 → 13 (Ott, +1)`]);
  }
  // "Left" is the example although "Together" changes first: £118.00 → £78.00 also changes in
  // length, while £218.00 → £178.00 doesn't.
  const bill = '4 days;£192.00\n4 lunches;£26.00\nTogether;£218.00\nLeft;£118.00\n';
  const changed = bill.replace('£218', '£178').replace('£118', '£78');
  expect(changedCells(Buffer.from(bill), Buffer.from(changed))).toEqual(['B: £118.00 → £78.00 (Left, +1)']);
});

// Changes in opposite directions are told apart within one column, in the order in which the rows
// show them. Two rows that change alike need only their count.
test('a payment that was taken back is no example of those that came in, and a note names nobody', () => {
  const rows = [
    '151;Petra;Breuer;ja;05.01.2027;',
    '152;Jonas;Lang;nein;;',
    '153;Jupp;Engels;ja;20.01.2027;ruft an',
    '154;Jupp;Engels;nein;;',
    '155;Jupp;Lang;ja;22.01.2027;',
  ];
  const list = ['Nr;Vorname;Name;Bezahlt;Am;Notiz', ...rows, ''].join('\n');
  const told = (now: string) => changedCells(Buffer.from(list), Buffer.from(now));
  const paid = list.replaceAll('nein;;', 'ja;21.01.2027;bar');
  expect(told(paid.replace('ja;05.01.2027;', 'nein;;von der Bank zurück'))).toEqual([
    'Bezahlt: ja → nein (Petra), nein → ja (2)',
    'Am: 05.01.2027 → "" (Petra), "" → 21.01.2027 (2)',
    'Notiz: "" → von der Bank zurück (Petra), "" → bar (2)',
  ]);
  // Jupp and Engels each stand in several rows, and "ruft an" is a note though no other row has
  // it. So the head and the number of the row stand in for a name.
  expect(told(paid.replace('ja;20.01.2027;', 'nein;;'))[0]).toBe(
    'Bezahlt: nein → ja (2), ja → nein (Nr 153)',
  );
});

// The way back empties three cells of a single row, and that is told, one message for each column.
test('whoever fills a prepared row changes nothing old', () => {
  const [form, filled] = ['004;;;', '004;Bo;1,00;09.02.2027'].map((row) => Buffer.from(`${LIST}${row}\n`));
  expect(form && filled && changedCells(form, filled)).toEqual([]);
  expect(form && filled && changedCells(filled, form)).toHaveLength(3);
});

// The head counts as a row here: four with it, and two once Zoë and Ada are gone.
test('a table that loses rows says how many it had, unless it is a single one', () => {
  const rowsGone = (rows: RegExp) => changedCells(Buffer.from(LIST), Buffer.from(LIST.replace(rows, '')));
  expect([rowsGone(/00[13].*\n/g), rowsGone(/001.*\n/)]).toEqual([['rows: 4 → 2'], []]);
});

// Sheets are written as text here, with a line for each row and a blank between cells. The title
// and the empty line above the head don't count, so the sheet has four rows. Messages carry the
// sheet's name while the old workbook has two sheets, and go without it where there is one.
test('of a workbook the same is told for each sheet, and which one is gone', () => {
  const bookOf = (articles: string, more: Record<string, string> = {}) =>
    new Map(
      Object.entries({ Articles: articles, ...more }).map(([name, rows]) => [
        name,
        rows.split('\n').map((row) => row.split(' ')),
      ]),
    );
  const old = 'Prices\n\nNo Price Twice\n00417 7.9 =B4*2\n00980 12 =B5*2\n01200 3 =B6*2';
  const notes = { Notes: 'Call Ott' };
  const told = (...now: Parameters<typeof bookOf>) => changedInSheets(bookOf(old, notes), bookOf(...now));
  expect(told(old.replace(/\b0+/g, ''))).toEqual(['Articles!No: 00417 → 417 (3)', 'Notes: gone']);
  expect(told(old.replace(/=\S+/g, '9'), notes)).toEqual(['Articles!Twice: =… → 9 (3)']);
  expect(told(old.replace(/\n00980[\s\S]*/, ''), notes)).toEqual(['Articles!rows: 4 → 2']);
  // Another price, and a new row above with which the formulas went.
  const more = old
    .replace('7.9', '8')
    .replace('\n00980', '\n00500 4 =B5*2\n00980')
    .replace('=B5*2\n01', '=B6*2\n01');
  // Only the price of 00417 counts as changed, and one row is passed over. The formula that moved
  // from B5 to B6 is no change, nor is the new row.
  expect(told(more, notes)).toEqual([]);
  // The sign in front of the time marks it as text and must not show up in the message.
  const rota = (until: string) => bookOf(`Who Until\nAda '${until}\nBo '${until}`);
  expect(changedInSheets(rota('13:00'), rota('13:30'))).toEqual(['Until: 13:00 → 13:30 (2)']);
});

test('a table is known again that a program has sorted and written with other signs, however long', () => {
  for (const length of [9, 30_000]) {
    // Sorting goes by all that follows the six digits and their semicolon, so rows leave their
    // places while each number loses its zeros. The sums have a point, so the commas put in later
    // split no cell. Each quarter step occurs once and can still tell the rows apart.
    const rows = Array.from({ length }, (_, n) => `${String(n).padStart(6, '0')};Zoë ${n % 7};${n / 4};x`);
    const sorted = rows
      .toSorted((one, other) => (one.slice(7) < other.slice(7) ? -1 : 1))
      .map((row) => row.replaceAll(';', ',').replace(/^0+(?=\d)/, ''));
    const [old, now] = [rows, sorted].map((each) => Buffer.from(`Nr;Name;Sum;x\n${each.join('\n')}\n`));
    const told =
      old && now && changedCells(old, Buffer.from(String(now).replace('Nr;Name;Sum;x', 'Nr,Name,Sum,x')));
    expect(told).toEqual([`Nr: 000000 → 0 (Zoë 0, +${length - 1})`]);
  }
});

// The title has two cells and an empty line below it. Taking it for the head would name the wrong
// columns.
test('the rows of a bank are told by their own heads, and not by the title above', () => {
  const list = 'Account;12\n\nDay;Who;Sum;Code\n2027-01-02;Ott;8.40;0911\n2027-01-03;May;9.10;0825\n';
  expect(changedCells(Buffer.from(list), Buffer.from(list.replaceAll(';0', ';')))).toEqual([
    'Code: 0911 → 911 (Ott, +1)',
  ]);
});

// The old state is Latin-1 with CRLF, the new one UTF-8 with LF, and neither may make Müller look
// changed. Of 9,000 rows 3,000 have no species, which leaves 6,000 for GUM.
test('of a long table all cells are counted, whatever rows are gone and new', async () => {
  const rows = Array.from({ length: 9_000 }, (_, n) => `${n};Müller;${n % 3 ? 'SALIGNA' : ''};${n / 8};x`);
  const [head, list] = ['Nr;Name;Species;Volume;Note', rows.join('\r\n')];
  const told = (text: string) =>
    changedCells(Buffer.from(`${head}\r\n${list}`, 'latin1'), Buffer.from(`${head}\n${text}`));
  const now = list.replaceAll('\r', '');
  expect(await told(now.replaceAll('SALIGNA', 'GUM'))).toEqual(['Species: SALIGNA → GUM (6000)']);
  // Rows 10 to 89 go and one comes: 9,001 with the head, less 80, plus 1, is 8,922. Of the 3,000
  // empty species 26 were in the gap, so 2,974 become PINE.
  const cut = `${now.replace(/\n10;.*?(?=\n90;)/s, '').replaceAll(';;', ';PINE;')}\n9000;Ott;;1;x`;
  expect(await told(cut)).toEqual(['rows: 9001 → 8922', 'Species: "" → PINE (2974)']);
});

test('of a letter the cells of its tables are told by their heads', () => {
  const letter = 'Dear all,\nWash\tPrice\nsmall\t£6.50\nlarge\t£7.00\nYours, Ada\nName\tShop\nBo\t1';
  // The 7 is raised before the 6. The other way round, the new £7.50 would be raised again.
  const now = letter.replace('7.', '8.').replace('6.', '7.');
  const headless = [letter, now].map((text) => text.replace('Wash', '')) as [string, string];
  expect(changedInTables(...headless)).toEqual(changedInTables(letter, now));
  expect(changedInTables(letter, now)).toEqual(['Price: £6.50 → £7.50 (small, +1)']);
});

// The blank within 32 884,66 must not split the amount, and the table's change must not come a
// second time among those of the prose.
test('an amount with a blank that changes in a letter’s table is told once, and whole', () => {
  const letter = 'Le 12 mai\nEspèce\tMontant\nSole\t32 884,66\nMerlu\t9 890,50';
  const now = letter.replace('12', '13').replace('884,66', '885').replace('890,50', '891');
  const change = changeOf({ text: letter, looks: {} }, { text: now, looks: {} });
  expect(change?.cells).toEqual(['12 mai → 13 mai', 'Montant: 32 884,66 → 32 885 (Sole, +1)']);
});

// In the second case the two Otts swap their pay. Matching rows by pay would pair the wrong ones,
// while the rent stays and tells all three apart.
test('two rows with one name are told apart by what else stands in them', () => {
  const list = 'Name;Shop;Rent;Pay\nOtt;02;5;56\nMay;04;3;34\nOtt;08;4;42\n';
  const told = (now: string) => changedCells(Buffer.from(list), Buffer.from(now));
  expect(told(list.replace('56', '57').replace('42', '43'))).toEqual(['Pay: 56 → 57 (Ott, +1)']);
  expect(told(list.replace('04', '04 (Bo)').replace('5;56', '5;42').replace('4;42', '4;56'))).toEqual([
    'Shop: 04 → 04 (Bo) (May)',
    'Pay: 56 → 42 (Ott, +1)',
  ]);
});

// What stands in brackets behind a head or a name is left out of the message, for the column as
// for the row.
test('a row and a column are named by their words alone, without what lies on these cells', () => {
  const list = (pay: number) =>
    new Map([
      [
        'Pay',
        [
          ['Name', 'Pay [2 × 1 cells]'],
          ['Ott [mailto:ott@post.example]', `${pay}`],
          ['May', `${pay + 1}`],
        ],
      ],
    ]);
  expect(changedInSheets(list(56), list(58))).toEqual(['Pay: 56 → 58 (Ott, +1)']);
});

// Areas and kinds repeat, and each code changes, so no column can pair the rows. Their unchanged
// order does.
test('codes that alone tell the rows apart are told once all have lost their zeros', () => {
  const list = 'Layer;Area;Kind\n0001;A;Wall\n0002;A;Pit\n0003;B;Pit\n0004;A;Pit\n0005;B;Wall\n0006;B;Pit\n';
  const told = (now: string) => changedCells(Buffer.from(list), Buffer.from(now));
  expect(told(list.replace(/^000/gm, ''))).toEqual(['Layer: 0001 → 1 (Wall, +5)']);
  // Others have taken the place of these.
  expect(told(list.replace(/0005.*\n.*\n/, '0007;C;Grave\n0008;C;Grave\n'))).toEqual([]);
});

test.each([
  ['Run', '07', 'Run 07'],
  ['Day', '2027-01-04', 'Day 2027-01-04'],
  // As pandas numbers them.
  ['', '1', '1'],
])('without a name in it a row is told by its first cell: %s %s', (head, cell, told) => {
  // "14 times" holds a word but names nobody. The first cell steps in, with its head before it
  // where there is one.
  const list = `${head},Minutes late,Over 10\n06,3.4,2 times\n${cell},2.1,14 times\n08,4.0,1 times\n`;
  const now = list.replace('2.1,14', '12.8,9').replace('4.0,1', '5.5,0');
  expect(changedCells(Buffer.from(list), Buffer.from(now))).toEqual([
    `Minutes late: 2.1 → 12.8 (${told}, +1)`,
    `Over 10: 14 times → 9 times (${told}, +1)`,
  ]);
});

// North stands in two rows and comes first, yet Ott is the better name, as it occurs once.
test('of several words in a row the one that no other row has tells whose it is', () => {
  const list = 'Shop;Name;Pay\nNorth;Ott;56\nNorth;May;34\nSouth;Bo;42\n';
  const now = list.replace('56', '57').replace('34', '36');
  expect(changedCells(Buffer.from(list), Buffer.from(now))).toEqual(['Pay: 56 → 57 (Ott, +1)']);
});
