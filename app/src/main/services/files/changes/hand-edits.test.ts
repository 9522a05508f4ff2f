/*
 * Checks what `handWork` tells about three states of a file: `base` as a program had written it,
 * `mine` as it stands after somebody has worked in it, and `next` as the program would write it
 * now. Letters, drafts, notebooks and lists go through `typedText` and `workIn` as mere strings;
 * docx, odt and xlsx are built in memory, written to a temporary folder and read by
 * `documentWork`. Both ways end in `inShort`, which boils the result down to one string:
 * untouched, kept, or the words that `next` would lose. Two tests also hand the `edits` of one
 * comparison to a later one, as over several runs.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  CommentReference,
  Document,
  Packer,
  PageBreak,
  Paragraph,
  Table,
  TableCell,
  TableRow,
  TextRun,
} from 'docx';
import { Workbook, type Worksheet } from 'exceljs';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { configureDocReaders, documentWork } from '../documents/doc-extract.ts';
import { documentReaders } from '../testing/document-readers.ts';
import { docxWith, odfWith } from '../testing/documents.ts';
import { typedText } from '../typed-text.ts';
import { type HandWork, handWork } from './hand-edits.ts';

// Has to run before the first `documentWork`, which comes from the same module; at the top level
// it is done before a test body starts.
configureDocReaders(documentReaders);

const UNTOUCHED = 'untouched';
const KEPT = 'kept';
/**
 * `isThere` is asked first, so a test that expects missing words also proves that the work was
 * noticed at all. `missing` is shown only where there is work that has not been kept.
 */
const inShort = ({ isThere, isKept, missing }: HandWork) => (isThere ? (isKept ? KEPT : missing) : UNTOUCHED);

type Read = ReturnType<typeof readOf>;
/**
 * `looks` stays empty, so these tests speak of words and their order alone. The path is a mere
 * name whose ending tells the kind of text; nothing is written there.
 */
const readOf = (path: string, text: string) => ({ text: typedText(path, text), looks: {} });
const workIn = (path: string, ...states: [string, string, string]) => {
  // The order is that of the arguments: base, mine, next. Swapping two of them would turn typed
  // words into ones taken out.
  const [base, mine, next] = states.map((text) => readOf(path, text)) as [Read, Read, Read];
  return inShort(handWork({ base, mine, next }));
};

/**
 * The second line holds two sentences, and each of them is told by itself: where 80 becomes 95,
 * the cake beside it is not mentioned.
 */
const LETTER = 'Dear Ada,\nplease pay 80 euros by 5 May. Bring a cake.\nBring a chair.\nKind regards';
/**
 * Just the day differs, as at a program's next run. So the sentence in `PAY` does not stand in
 * `NEXT` to the letter, and yet a person who has taken it out is told so: with another date it
 * still counts as having come back.
 */
const NEXT = LETTER.replace('5 May', '6 May');
const PAY = 'please pay 80 euros by 5 May.';

// The base is `LETTER` in all cases; the columns are the name, `mine`, `next` and what is told.
// Typed sentences come first, parted by a dot, and those taken out follow after a semicolon. A
// sentence that is typed over therefore shows up twice, once in each form.
test.each<[string, string, string, string]>([
  ['nothing is done', LETTER, NEXT, UNTOUCHED],
  [
    'the same words are only laid out anew',
    LETTER.replaceAll('. ', '.\n').replace('by 5', 'by\n5'),
    NEXT,
    UNTOUCHED,
  ],
  ['a sentence is typed', `${LETTER}\nPS: Call Nora`, NEXT, 'PS: Call Nora'],
  [
    'a sentence is typed, and the next one has it',
    `${LETTER}\nPS: Call Nora`,
    `${NEXT}\nPS: Call Nora`,
    KEPT,
  ],
  [
    'a sentence is typed, and then only laid out anew',
    `${LETTER}\nPS: Call Nora`,
    `${LETTER}\nPS:\nCall Nora`,
    KEPT,
  ],
  ['a sentence is taken out', LETTER.replace('\nBring a chair.', ''), NEXT, 'taken out: Bring a chair.'],
  ['one with a date is taken out', LETTER.replace(`${PAY} `, ''), NEXT, `taken out: ${PAY}`],
  [
    'other sentences take the place of one with a date',
    LETTER.replace(PAY, 'No hurry with the money. See you soon.'),
    NEXT,
    `No hurry with the money. · See you soon.; taken out: ${PAY}`,
  ],
  [
    'a figure is typed over',
    LETTER.replace('80', '95'),
    LETTER,
    `${PAY.replace('80', '95')}; taken out: ${PAY}`,
  ],
  [
    'a mere sign is typed',
    LETTER.replace('cake.', 'cake!'),
    LETTER,
    'Bring a cake!; taken out: Bring a cake.',
  ],
  ['a line moves', LETTER.split('\n').reverse().join('\n'), LETTER, '(Order:)'],
  [
    'a line moves, and stays there',
    LETTER.split('\n').reverse().join('\n'),
    NEXT.split('\n').reverse().join('\n'),
    KEPT,
  ],
])('in a letter: %s', (_, mine, next, told) => {
  // Compares the whole string, so the order of the parts and the signs between them are fixed
  // here, too.
  expect(workIn('ada.txt', LETTER, mine, next)).toBe(told);
});

test('of a draft that a mail program has saved only the words count, and none of its tags', () => {
  const draft = (kind: string, body: string) => `Subject: Share\nContent-Type: ${kind}\n\n${body}`;
  const script = draft('text/plain', 'Dear Ada\nKind regards');
  const page = (...lines: string[]) => draft('text/html', `<body>${lines.join('<br>')}</body>`);
  // The script writes plain text and the mail program saves HTML. With the same two lines in both,
  // neither the tags nor the other content type may count as work.
  expect(workIn('ada.eml', script, page('Dear Ada', 'Kind regards'), script)).toBe(UNTOUCHED);
  const mine = page('Dear Ada', 'The key is under the pot.', 'Kind regards');
  expect(workIn('ada.eml', script, mine, script)).toBe('The key is under the pot.');
});

test('a logo in a mail draft is no text, also without a name', () => {
  // The image part has neither a file name nor a disposition, so its content type is all that
  // marks it as no text.
  const mail = (words: string, logo: string) =>
    `Subject: Bill\nContent-Type: multipart/related; boundary="part"\n\n--part\nContent-Type: text/plain\n\n${words}\n--part\nContent-Type: image/png\nContent-Transfer-Encoding: base64\n\n${Buffer.from(logo).toString('base64')}\n--part--\n`;
  // The logo differs between `mine` and the others as well, but the typed line is all that is
  // told.
  expect(workIn('bill.eml', mail('Hi', 'one'), mail('Hi\nCall me', 'two'), mail('Hi', 'one'))).toBe(
    'Call me',
  );
});

test('of a notebook only what stands in its cells is work, and not what they print', () => {
  // `source` is a list of lines in the first cell and a single string in the second, as both forms
  // occur in notebooks.
  const notebook = (words: string, printed: string) =>
    JSON.stringify({ cells: [{ source: [`${words}\n`, 'Sum'] }, { source: 'sum()', outputs: [printed] }] });
  const made = notebook('Members', '3');
  expect(workIn('club.ipynb', made, notebook('Members', '4'), made)).toBe(UNTOUCHED);
  // The printed 4 differs from the 3 in `made` here, too, and still goes unmentioned beside the
  // typed words.
  expect(workIn('club.ipynb', made, notebook('Our members', '4'), made)).toBe(
    'Our members; taken out: Members',
  );
});

/**
 * The comma at the end leaves an empty note in each row. `PAID` fills the one of Ben, so that a
 * single cell differs.
 */
const LIST = 'name,amount,note\nAda,80,\nBen,70,\nCy,60,\nDora,50,\n';
const PAID = LIST.replace('Ben,70,', 'Ben,70,paid');

// Both days stand there twice, so the first cell alone cannot name a row. `nameReader` then joins
// the second one to it, as in 3.5. with Ada, if words stand there in at least nine tenths of the
// base's rows. With such names the order can be told.
test('that somebody has sorted a list is missed also where several of its rows begin with the same day', () => {
  const rows = ['3.5.,Ada,80', '3.5.,Ben,70', '4.5.,Cy,60', '4.5.,Dora,50'];
  const mine = rows.toReversed().join('\n');
  expect(workIn('list.csv', rows.join('\n'), mine, rows.join('\n'))).toBe('(Order:)');
});

// A cell is told by the first cell of its row. Eve's new row gives "Eve" for the name and "Eve:
// 15" for the sum, while its empty note gives nothing. Where Cy is taken out and comes back with
// 65 instead of 60, the name is told but no figure, as the 60 has not come back.
test.each<[string, string, string, string]>([
  ['a note and a row are typed', `${PAID}Eve,15,\n`, LIST, 'Ben: paid · Eve · Eve: 15'],
  ['the next one keeps the note beside another figure', PAID, PAID.replace('70', '75'), KEPT],
  ['the next one has it beside another name', PAID, LIST.replace('Cy,60,', 'Cy,60,paid'), 'Ben: paid'],
  ['a row is taken out', LIST.replace('Cy,60,\n', ''), LIST.replace('60', '65'), 'taken out: Cy'],
  ['a figure is typed over', LIST.replace('80', '90'), LIST, 'Ada: 90; taken out: Ada: 80'],
  ['the rows are sorted', 'name,amount,note\nDora,50,\nCy,60,\nBen,70,\nAda,80,\n', LIST, '(Order:)'],
])('in a list: %s', (_, mine, next, told) => {
  expect(workIn('list.csv', LIST, mine, next)).toBe(told);
});

/**
 * Two rows share a day and two share the word Bread, so only day and word together name a row.
 */
const CASH = 'day,what,sum,note\n2027-01-02,Rent,40,\n2027-01-02,Bread,5,\n2027-01-03,Bread,7,\n';
/**
 * `NOTED` has a note beside the rent, and `WITHOUT` lacks the bread of 2 January but keeps that of
 * the 3rd.
 */
const [NOTED, WITHOUT] = [CASH.replace('40,', '40,paid'), CASH.replace(/.*Bread,5.*\n/, '')];
// Fuel also costs 5 on that day, but under another name it is not the bread come back. Nor does a
// note beside the bread make up for the one beside the rent.
test.each<[string, string, string, string]>([
  [
    'a row is taken out, and the next one has another one of that day',
    WITHOUT,
    `${WITHOUT}2027-01-02,Fuel,5,\n`,
    KEPT,
  ],
  ['a row is taken out, and is back', WITHOUT, CASH, 'taken out: 2027-01-02 Bread · 2027-01-02 Bread: 5'],
  [
    'the next one has the note beside another row of that day',
    NOTED,
    CASH.replace('5,', '5,paid'),
    '2027-01-02 Rent: paid',
  ],
])('in a list by date: %s', (_, mine, next, told) => {
  expect(workIn('cash.csv', CASH, mine, next)).toBe(told);
});

// In the first list words name the second column. In the others figures stand there, 12 of which
// becomes 15 in `next`; if they were part of the name, that row would seem to be another one and
// its note lost.
test.each([
  ['with other names', 'North,Ott,40,\nNorth,May,35,\nSouth,Bo,20,\n'],
  ['with other figures', 'North,12,40,\nNorth,9,35,\nSouth,7,20,\n'],
  ['with a note that stays beside a new figure', 'North,12,40,paid\nNorth,9,35,\nSouth,7,20,\n'],
])('in a list by shop %s a row may go and another one come', (_, rows) => {
  const list = `shop,of,sum,note\n${rows}`;
  // Takes out the row with 35. `next` brings a new row of the same shop with other values, which
  // must not pass for the old one.
  const mine = list.replace(/.*35.*\n/, '');
  const next = `${mine.replace('12', '15')}North,1,5,\n`;
  expect(workIn('shops.csv', list.replace('paid', ''), mine, next)).toBe(KEPT);
});

test('of a list that Excel has saved only the typed word counts, and none of the forms that it has changed', () => {
  const list = (day: number) =>
    `name;phone;amount;day;share;isIn\nAda;0512440;12,50;2027-01-0${day};0.428571428571428;TRUE\nBen;0512441;25,00;2027-02-0${day};0.5;FALSE\n`;
  // The same values as Excel writes them: the phone number without its zero, 12,5 for 12,50, the
  // day in another order, a truth as a formula. Both forms of the share become 0.428571429 when
  // cut to nine digits.
  const saved =
    'name;phone;amount;day;share;isIn\r\nAda;512440;12,5;04.01.2027;0.428571428571429;=TRUE()\r\nBen;512441;25;04.02.2027;0.5;=FALSE()';
  expect(workIn('list.csv', list(4), `${saved}\r\n`, list(5))).toBe(UNTOUCHED);
  // The word lands in a seventh column, for which the heading has no name, and is told by its row.
  expect(workIn('list.csv', list(4), `${saved};called\r\n`, list(5))).toBe('Ben: called');
});

test('where nobody knows how a program had left the file, all that stands there has to be in the next one', () => {
  // No `base` is given, so it cannot be known who wrote Ada. A `next` that adds Ben is fine, but
  // one without Ada loses something.
  const inNext = (next: string) =>
    inShort(handWork({ mine: readOf('a.txt', 'Ada\n'), next: readOf('a.txt', next) }));
  expect(['Ada\nBen\n', 'Ben\n'].map(inNext)).toEqual([KEPT, 'Ada']);
});

test('what one run has kept beside a new figure is missed when the next one drops it, until they take it out themselves', () => {
  const [base, mine, kept, next] = ['Ada,80,', 'Ada,80,paid', 'Ada,85,paid', 'Ada,90,'].map((text) =>
    readOf('list.csv', text),
  ) as [Read, Read, Read, Read];
  // `edits` is what the next comparison needs to know of this one; the rest goes to `inShort`.
  const { edits, ...first } = handWork({ base, mine, next: kept });
  expect(inShort({ edits, ...first })).toBe(KEPT);
  // `base` and `mine` are the same here, so comparing them shows no work. Only the `edits` handed
  // over tell that "paid" was typed by hand and is missed in `next`.
  expect(inShort(handWork({ base: kept, mine: kept, next }, edits))).toBe('Ada: paid');
  const withoutNote = readOf('list.csv', 'Ada,85,');
  // They have taken the note out themselves, so a `next` without it keeps their work instead of
  // losing it.
  expect(inShort(handWork({ base: kept, mine: withoutNote, next }, edits))).toBe(KEPT);
  // An agent had put it back after the last run, which had dropped it.
  const sent = readOf('list.csv', 'Ada,85,sent');
  // "paid" is still among the earlier `edits`, but no longer stands in `mine`, so only "sent" is
  // asked for.
  expect(inShort(handWork({ base: withoutNote, mine: sent, next }, edits))).toBe('Ada: sent');
});

// Ada goes from 80 to 90 by hand, then to 85 and back to 80 by the program. The first comparison
// misses the 90. At the second one the 90 is no longer in `mine`, and the 80 once typed over may
// return without being told.
test('a number that they have typed over may stand there again some months later', () => {
  const [may, mine, june, july] = ['Ada,80', 'Ada,90', 'Ada,85', 'Ada,80'].map((text) =>
    readOf('list.csv', text),
  ) as [Read, Read, Read, Read];
  const { edits, ...first } = handWork({ base: may, mine, next: june });
  expect(inShort({ edits, ...first })).toBe('Ada: 90');
  expect(inShort(handWork({ base: june, mine: june, next: july }, edits))).toBe(UNTOUCHED);
});

/**
 * Writes the states as 0, 1 and 2 with the ending of their kind, since `documentWork` reads from
 * paths. Where it returns nothing, that is passed on, and a test that expects a string fails.
 */
async function workInDocument(kind: string, ...states: (Uint8Array | Promise<Uint8Array>)[]) {
  const folder = tempFolder();
  const paths = [...states.keys()].map((at) => join(folder, `${at}.${kind}`));
  for (const [at, path] of paths.entries()) writeFileSync(path, (await states[at]) ?? '');
  const [base, mine, next] = paths as [string, string, string];
  const work = await documentWork(`a.${kind}`, { base, mine, next }, [], true);
  return work && inShort(work);
}

// Berg is shaded in both forms, so that Tal alone can count as newly coloured. The comment is
// listed in both, too, but just the marked form refers to it from its text.
test('of a letter also what is only bold, shaded or commented on, and how its page is laid out', async () => {
  const letter = (date: string, isMarked = false) => {
    const row = (text: string, fill?: string) => {
      const look = fill ? { shading: { fill } } : {};
      return new TableRow({ children: [new TableCell({ ...look, children: [new Paragraph(text)] })] });
    };
    const comment = isMarked ? [new CommentReference(0)] : [];
    const children = [
      new Paragraph({ children: [new TextRun({ text: `Pay by ${date}`, bold: isMarked }), ...comment] }),
      new Table({ rows: [row('Berg', 'DDDDDD'), row('Tal', isMarked ? 'DDDDDD' : undefined)] }),
      new Paragraph({ children: [new TextRun('Bye')], pageBreakBefore: isMarked }),
    ];
    const comments = { children: [{ id: 0, author: 'Otto', children: [new Paragraph('Ask her')] }] };
    // 850 twentieths of a point are about 1.5 cm, which is what the expected layout says for left
    // and right.
    const margin = isMarked ? { left: 850, right: 850 } : {};
    const sections = [{ properties: { page: { margin } }, children }];
    return Packer.toBuffer(new Document({ comments, sections }));
  };
  expect(await workInDocument('docx', letter('5 May'), letter('5 May', true), letter('6 May'))).toBe(
    'Comment: Ask her; (Bold:) Pay · by · 5 · May; (Colour:) Tal; (Layout:) Bye · 1.5 | 1.5 cm',
  );
  expect(await workInDocument('docx', letter('5 May'), letter('5 May', true), letter('5 May', true))).toBe(
    KEPT,
  );
});

test('a new page is the same in all forms that programs have for it', async () => {
  // A new page may be a property of the paragraph, a break at its start, or one at the end of the
  // paragraph before.
  const last = (children: (TextRun | PageBreak)[], pageBreakBefore = false) =>
    docxWith('See you', new Paragraph({ pageBreakBefore, children }));
  const forms = [
    await last([new TextRun('Bye')], true),
    await last([new PageBreak(), new TextRun('Bye')]),
    await docxWith(new Paragraph({ children: [new TextRun('See you'), new PageBreak()] }), 'Bye'),
  ];
  // All nine pairs are tried, each against a base without a new page. One form that was read
  // differently would show up as lost or as work that nobody has done.
  for (const mine of forms)
    for (const next of forms)
      expect(await workInDocument('docx', docxWith('See you', 'Bye'), mine, next)).toBe(KEPT);
});

test('so it is with a letter that LibreOffice saves in its own form', async () => {
  const saved = (styles: string, body: string) =>
    odfWith({
      'content.xml': `<office:document-content><office:automatic-styles>${styles}</office:automatic-styles><office:body>${body}</office:body></office:document-content>`,
      'Pictures/1.png': 'x'.repeat(1024),
    });
  const letter = (day: string) =>
    saved('', `<text:h text:outline-level="1">Bill</text:h><text:p>Please pay by ${day} May.</text:p>`);
  // The comment stands in the middle of a sentence and has brackets of its own. Once it is taken
  // out, the sentence has to be the same as before, or it would be told as typed.
  const mine = saved(
    '<style:style style:name="T1"><style:text-properties fo:background-color="#ffff00"/></style:style>',
    // Its own style for the heading LibreOffice has added.
    `<text:h text:style-name="Heading_20_1" text:outline-level="1">Bill</text:h><text:p>Please <office:annotation><dc:creator>Ott</dc:creator><text:p>Ask her (soon)</text:p></office:annotation>pay by
    <text:span text:style-name="T1">5 May</text:span>.</text:p><draw:image xlink:href="Pictures/1.png"/>`,
  );
  expect(await workInDocument('odt', letter('5'), mine, letter('5'))).toBe(
    '(Picture, 1.0 KB) · Comment: Ask her (soon); (Colour:) 5 · May',
  );
});

test('of a list also a mark, a note, a wider column, and how it is made ready for printing', async () => {
  // `work` is done on the sheet just before it is saved, and does nothing unless given.
  const list = (date: string, work = (_: Worksheet) => {}) => {
    const book = new Workbook();
    const sheet = book.addWorksheet('Towns');
    sheet.addRows([
      ['Town', 'Made'],
      ['Berg', date],
      ['Tal', date],
      ['Sum', { formula: 'COUNTA(A2:A3)' }],
    ]);
    // The yellow heading and the wide first column are in all states, so neither may be told as
    // somebody's work.
    sheet.getCell('A1').fill = { type: 'pattern', pattern: 'solid', fgColor: { argb: 'FFFFFF00' } };
    sheet.getColumn(1).width = 20;
    work(sheet);
    return book.xlsx.writeBuffer() as unknown as Promise<Uint8Array>;
  };
  // One change of each kind: a mark copied from the heading, a note, a width, the page's direction
  // and a filter.
  const byHand = (sheet: Worksheet) => {
    sheet.getCell('A3').fill = sheet.getCell('A1').fill;
    sheet.getCell('A2').note = 'Ask Otto';
    sheet.getColumn(2).width = 40;
    sheet.pageSetup = { orientation: 'landscape' };
    sheet.autoFilter = 'A1:B4';
  };
  // The mark is told by the word in its cell, the width by sheet and column, and print and filter
  // by the sheet. The other date in `next` changes none of this.
  expect(await workInDocument('xlsx', list('5 May'), list('5 May', byHand), list('6 May'))).toBe(
    'Comment on A2: Ask Otto; (Colour:) Tal; (Layout:) Towns, B; (Print:) Towns; (Filter:) Towns',
  );
  expect(await workInDocument('xlsx', list('5 May'), list('5 May', byHand), list('6 May', byHand))).toBe(
    KEPT,
  );
});
