/*
 * Tests how work that a person did by hand in a generated document is found again when a program
 * writes the document anew. Three states are compared: the one the program left, the person's, and
 * the program's next. `lost` lists what the person added and the next one lacks, `back` what they
 * took out and the next one has again. The first tests give texts and marks straight to `handWork`
 * or `likelyWork`; the later ones build real documents, which `lostOf` writes to a folder and
 * passes to `documentWork`.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  CommentReference,
  Document,
  type FileChild,
  type IParagraphOptions,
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
import { tempFolder } from '../../../../test/temp-folder.ts';
import { configureDocReaders, documentWork } from './doc-extract.ts';
import { handWork, likelyWork } from './hand-edits.ts';
import { documentReaders } from './testing/document-readers.ts';
import { docxWith, odfWith } from './testing/documents.ts';
import { typedText } from './typed-text.ts';

// Has to run before the first `documentWork`, which reads its files through these readers.
configureDocReaders(documentReaders);

/**
 * The path is never opened; its ending tells `typedText` how to read the strings. `looks` stays
 * empty, so that words alone decide. What has come back gets a "Back:" before it, so that one list
 * can show both directions.
 */
const workIn = (path: string, ...states: [string, string, string]) => {
  const [base, mine, next] = states.map((text) => ({ text: typedText(path, text), looks: {} }));
  const { lost, back } = handWork([base, mine, next] as never);
  return [...lost, ...back.map((each) => `Back: ${each}`)];
};

const LETTER = 'Dear Ada,\nplease pay 80 euros by 5 May. Bring a cake.\nBring a chair.\nKind regards';
/**
 * Differs from `LETTER` in the date alone, as a new run of the program would.
 */
const NEXT = LETTER.replace('5 May', '6 May');

// Each case holds a title, the person's state, the next state and what must be told; the base is
// `LETTER` throughout. An empty list means that the person need not be told of anything: the
// change was taken over, is the program's own, or is one of order or line breaks.
test.each<[string, string, string, string[]]>([
  ['a sentence is typed', `${LETTER}\nPS: Call Nora`, NEXT, ['(Words:) PS: Call Nora']],
  ['a sentence is taken out', LETTER.replace('\nBring a chair.', ''), NEXT, ['Back: (Words:) Bring a chair']],
  [
    'one with the date is taken out',
    LETTER.replace(/please.*?May\. /, ''),
    NEXT,
    ['Back: (Words:) please pay 80 euros by 5 May'],
  ],
  ['a figure is typed over', LETTER.replace('80', '95'), NEXT, ['(Words:) please pay 95 euros by 5 May']],
  [
    'a word is taken out of a sentence',
    LETTER.replace('please ', ''),
    NEXT,
    ['Back: (Words:) please pay 80 euros by 5 May'],
  ],
  ['the new one has the typed words, too', `${LETTER}\nPS: Call Nora`, `${NEXT}\nPS: Call Nora`, []],
  [
    'the new one has another date in the sentence into which they typed',
    LETTER.replace('May', 'May in cash'),
    NEXT.replace('May', 'May in cash'),
    [],
  ],
  [
    'they have run the program themselves, which works out each figure and day anew',
    LETTER.replace('80', '85').replace('5 May', '2 June'),
    LETTER.replace('80', '90').replace('5 May', '7 July'),
    [],
  ],
  ['the program has a new wording', LETTER, LETTER.replace('Bring a cake', 'We need many cakes'), []],
  ['the lines are only in another order', LETTER.split('\n').reverse().join('\n'), NEXT, []],
  ['the words are only laid out anew', LETTER.replaceAll('. ', '.\n').replace('by 5', 'by\n5'), NEXT, []],
])('in a letter: %s', (_, mine, next, told) => {
  // In the case of the typed figure, 95 has replaced 80 and the next letter says 80 again: the
  // whole sentence is told, with its old date, so that the person recognises it.
  expect(workIn('ada.txt', LETTER, mine, next)).toEqual(told);
});

test('of a draft that a mail program has saved with a page of the same words, each counts once, and none of its tags', () => {
  const draft = (kind: string, body: string) => `Subject: Share\nContent-Type: ${kind}\n\n${body}`;
  const script = draft('text/plain', 'Dear Ada\nKind regards');
  const plain = draft('text/plain', 'Dear Ada\nThe key is under the pot.\nKind regards');
  const page = draft('text/html', '<body>Dear Ada<br>The key is under the pot.<br>Kind regards</body>');
  // The same sentence stands in the plain part and in the page. It must be told once, and the
  // headers and tags around it not at all.
  const both = draft('multipart/alternative; boundary="x"', `--x\n${plain}\n--x\n${page}\n--x--`);
  for (const mine of [page, both])
    expect(workIn('ada.eml', script, mine, script)).toEqual(['(Words:) The key is under the pot']);
});

/**
 * The last column is an empty note, which gives the cases a cell to type into without changing the
 * number of columns.
 */
const LIST = 'name,amount,note\nAda,80,\nBen,70,\nCy,60,\nDora,50,\n';

// The base is `LIST` in all of these. A note is told with the name that begins its row, "Ben ·
// paid", and without the unchanged 70; a row that was typed or taken out is told with all its
// filled cells. Notes that the next list keeps count as taken over, even beside a new figure or
// with a further column.
test.each<[string, string, string, string[]]>([
  [
    'a note and a row are typed',
    `${LIST.replace('Ben,70,', 'Ben,70,paid')}Eve,15,\n`,
    LIST,
    ['(Words:) Ben · paid · Eve · 15'],
  ],
  ['a row is taken out', LIST.replace('Cy,60,\n', ''), LIST.replace('60', '65'), ['Back: (Words:) Cy · 60']],
  ['a figure is typed over', LIST.replace('80', '90'), LIST, ['(Words:) Ada · 90']],
  [
    'the new one keeps the note beside another figure',
    LIST.replace('Ben,70,', 'Ben,70,paid'),
    LIST.replace('Ben,70,', 'Ben,75,paid'),
    [],
  ],
  [
    'the new one keeps a remark that is longer than its row',
    LIST.replace('Ben,70,', 'Ben,70,ring him again on Monday'),
    LIST.replace('Ben,70,', 'Ben,75,ring him again on Monday'),
    [],
  ],
  [
    'the new one lacks the row, too, and has a like figure elsewhere',
    LIST.replace('Cy,60,\n', ''),
    LIST.replace('Cy,60,\n', '').replace('Dora,50,', 'Dora,60,'),
    [],
  ],
  [
    'the new one has a column more',
    LIST.replace('Ben,70,', 'Ben,70,paid'),
    LIST.replace('Ben,70,', 'Ben,70,paid').replace(/$/gm, ',x'),
    [],
  ],
  [
    'the rows are sorted',
    'name,amount,note\nDora,50,\nCy,60,\nBen,70,\nAda,80,\n',
    LIST.replace('80', '81'),
    [],
  ],
])('in a list: %s', (_, mine, next, told) => {
  expect(workIn('list.csv', LIST, mine, next)).toEqual(told);
});

test('of a list that Excel has saved only the typed word counts, and none of the forms that it has changed', () => {
  // The day is the only thing that differs between the program's two runs.
  const list = (day: number) =>
    `name;phone;amount;day\nAda;0512440;12,50;2027-01-0${day}\nBen;0512441;25,00;2027-02-0${day}\n`;
  // Saving has changed the form of nearly every value: 0512440 has lost its zero, 12,50 has become
  // 12,5 and 2027-01-04 has become 04.01.2027, with other line ends besides. Only "called" has no
  // counterpart in the base.
  const mine = 'name;phone;amount;day\r\nAda;512440;12,5;04.01.2027\r\nBen;512441;25;04.02.2027;called\r\n';
  expect(workIn('list.csv', list(4), mine, list(5))).toEqual(['(Words:) Ben · called']);
});

// Here just two states are known, the person's and the next, so a difference could also be the
// program's. Ben's new date has something in its place and doesn't count. "paid cash" faces an
// empty cell and Eve has no row any more, so these two rows are told.
test('where nobody knows how a program had left the list, only what has nothing in its place now counts as typed', () => {
  const readOf = (text: string) => ({ text, looks: {} });
  const mine = 'Ada\t80\tpaid cash\t5 May\nBen\t70\t\t5 May\nEve\t15';
  const next = 'Ada\t85\t\t6 June\nBen\t70\t\t6 June\nFay\t9';
  expect(likelyWork(readOf(mine), readOf(next)).lost).toEqual([
    '(Words:) Ada · 80 · paid cash · 5 May · Eve · 15',
  ]);
});

/**
 * Each sum belongs to its row, as 12 + 7.5 = 19.5.
 */
const MONTH = 'member,jan,feb,sum,note\n0103,12,7.5,19.5,\n0104,3,40,43,\n0105,8,1,9,\n';
/**
 * January has gone and March has come, so columns have moved and no figure of `MONTH` is left.
 * Only the member numbers still show which rows belong together.
 */
const NEXT_MONTH = 'member,feb,mar,sum,note\n0103,8.5,6,14.5,\n0104,51,2,53,\n0105,2,33,35,\n';

// The base is `MONTH` in all cases. The asterisk is tried on a figure, which is new in the next
// list, and on a member number, which stays: both must be missed when they are gone, and the
// second must be recognised when it is kept.
test.each<[string, string, string, string[]]>([
  ['forgets their note', MONTH.replace('43,', '43,moved'), NEXT_MONTH, ['(Words:) 0104 · moved']],
  ['keeps their note', MONTH.replace('43,', '43,moved'), NEXT_MONTH.replace('53,', '53,moved'), []],
  ['forgets their asterisk', MONTH.replace('43,', '43*,'), NEXT_MONTH, ['(Words:) 0104 · 43*']],
  ['keeps it', MONTH.replace('0104', '0104*'), NEXT_MONTH.replace('0104', '0104*'), []],
  ['forgets it behind a name', MONTH.replace('0104', '0104*'), NEXT_MONTH, ['(Words:) 0104*']],
  [
    'has the row again that they took out',
    MONTH.replace(/0104.*\n/, ''),
    NEXT_MONTH,
    ['Back: (Words:) 0104 · 3 · 40 · 43'],
  ],
  ['lacks it, too', MONTH.replace(/0104.*\n/, ''), NEXT_MONTH.replace(/0104.*\n/, ''), []],
])('of a list in which all figures are new, the next one %s', (_, mine, next, told) => {
  expect(workIn('list.csv', MONTH, mine, next)).toEqual(told);
});

// The old 17 of Ben's marked row is now a figure of Ada's, who has no mark. Looking for the marked
// words one by one would find that 17 unmarked and report a loss; the row has to be recognised by
// its name.
test('a marked row keeps its mark beside new figures, though an old one stands in another row now', () => {
  // Commas keep the examples short. They become tabs in the text, where they part cells, and line
  // breaks in the marks, where each cell stands on its own line.
  const readOf = (text: string, marked = '') => ({
    text: text.replaceAll(',', '\t'),
    looks: marked ? { 'Colour:FFFF00': marked.replaceAll(',', '\n') } : {},
  });
  const list = 'Ada,12,40\nBen,17,33';
  const next = readOf('Ada,5,17\nBen,21,90', 'Ben,21,90');
  expect(handWork([readOf(list), readOf(list, 'Ben,17,33'), next]).lost).toEqual([]);
});

// A cell has one fill, so the yellow on Ben's row replaces its grey stripe. That must be told as a
// mark of the person's and not, in addition, as a stripe that has come back.
test('who marks a striped row hasn’t taken its stripe away', () => {
  const readOf = (marked: string, striped: string) => ({
    text: 'Ada\t12\nBen\t17\nCy\t33\nDi\t40',
    looks: { 'Colour:FFFF00': marked, 'Colour:EEEEEE': striped },
  });
  // Serves as the base and as the next state, so the only differences are the person's.
  const next = readOf('', 'Ben\n17\nDi\n40');
  const { lost, back } = handWork([next, readOf('Ben\n17', 'Di\n40'), next]);
  expect([lost, back]).toEqual([['(Colour:) Ben · 17'], []]);
});

test('a program that has taken over what the person did writes it with its own new figures', () => {
  // The three parameters are what changes: the share, the end of the sentence, and a row with the
  // total.
  const report = (share: string, rest: string, total: string) => ({
    text: `The best share has Bintje with ${share} %${rest}.\nBintje\t${share}${total}`,
    looks: {},
  });
  // The person has cut the end of the sentence and added a row with the total; the share is the
  // same in both.
  const [base, mine] = [report('51.4', ', the lowest Solist', ''), report('51.4', '', '\nAll\t7598\t21.1')];
  // The program now does both itself, with 52.4 for 51.4 and 7920 for 7598. Different figures in
  // the same wording must not count as a loss.
  const taken = handWork([base, mine, report('52.4', '', '\nAll\t7920\t21.2')]);
  expect(taken).toMatchObject({ lost: [], back: [] });
  // The opposite case: the new figures are there, but the row is missing and the cut words have
  // returned. Both are told with the old figures, as the person knew them.
  expect(handWork([base, mine, report('52.4', ', the lowest Solist', '')])).toMatchObject({
    lost: ['(Words:) All · 7598 · 21.1'],
    back: ['(Words:) The best share has Bintje with 51.4 %, the lowest Solist'],
  });
});

test('of many letters in one file, one is taken out, and the others get another day', () => {
  // Makes one letter for each name, with the same second line in all, so that this line alone
  // can't show whose letter has gone.
  const lettersTo = (names: string, day: string) => ({
    text: names.replace(/\w+ ?/g, (name) => `Dear ${name}\nPlease bring them back by ${day}.\n`),
    looks: {},
  });
  const [base, mine] = [lettersTo('Ada Ben Cy Eve', 'Friday'), lettersTo('Ada Ben Eve', 'Friday')];
  // Cy's letter is out in both, and the other three have a new day, which is the program's own
  // doing.
  expect(handWork([base, mine, lettersTo('Ada Ben Eve', 'Monday')])).toMatchObject({ lost: [], back: [] });
  // The new wording stands in three letters but is told once.
  const replaced = lettersTo('Ada Ben Eve', 'Saturday morning');
  expect(handWork([base, replaced, base]).lost).toEqual([
    '(Words:) Please bring them back by Saturday morning',
  ]);
  // Cy's letter has returned with Monday in it. It is told with the Friday that stood there when
  // the person took it out.
  const { lost, back } = handWork([base, mine, lettersTo('Ada Ben Cy Eve', 'Monday')]);
  expect([lost, back]).toEqual([[], ['(Words:) Dear Cy · Please bring them back by Friday']]);
});

// Follows one note over two runs. The first keeps "paid" and changes the date, and so reports
// nothing, but returns the note in `kept`. In the second, base and mine are the same state, so
// comparing them shows no work at all; that "paid" was typed can be known only from the `kept`
// handed on.
test('what one run has kept beside a new date is missed when the next one drops it', () => {
  const readOf = (text: string) => ({ text: text.replaceAll(',', '\t'), looks: {} });
  const [base, mine, kept, next] = [
    'Ada,80,,5 May',
    'Ada,80,paid,5 May',
    'Ada,80,paid,6 May',
    'Ada,80,,7 May',
  ].map(readOf) as [...Parameters<typeof handWork>[0], ReturnType<typeof readOf>];
  const first = handWork([base, mine, kept]);
  expect(first.lost).toEqual([]);
  // The date isn't told: 6 May was the program's own and not typed by the person.
  expect(handWork([kept, kept, next], first.kept).lost).toEqual(['(Words:) Ada · paid']);
});

// Each case gives a function and not a fixed text, because the marked words contain figures that
// are new in the next report.
test.each<[string, (weight: string, sum: string) => string]>([
  ['a paragraph', (weight, sum) => `In May ${weight} t came. ${weight} loads were bad. We owe them £${sum}.`],
  ['a sum in the text and in a table', (_, sum) => sum],
  ['a figure of a row that has another new one', (weight) => weight],
])('where all figures are new, a mark on %s is missed only if it has gone', (_, markedIn) => {
  // The weight stands in the text twice and once in the table. The sum is also the end of a longer
  // figure, 9849.68 in the row of pears, which must not be taken for it. An unmarked report still
  // has yellow on "Report", so the colour as such occurs in all states and only the place of the
  // mark differs.
  const report = (isMarked: boolean, ...[weight, sum]: [string, string]) => ({
    text: `In May ${weight} t came. ${weight} loads were bad. We owe them £${sum}.\nPears\t${weight}\t9${sum}\nTotal\t${sum}`,
    looks: { 'Colour:yellow': isMarked ? markedIn(weight, sum) : 'Report' },
  });
  const states = [report(false, '5.1', '849.68'), report(true, '5.1', '849.68')] as const;
  // Brings the marked words into the form in which they are told, with a dot between the sentences
  // and no full stop at the end: "In May 5.1 t came. · 5.1 loads were bad. · We owe them £849.68".
  // A bare figure passes through unchanged.
  const shown = markedIn('5.1', '849.68').replaceAll('. ', '. · ').replace(/\.$/, '');
  expect(handWork([...states, report(false, '6.2', '952.74')]).lost).toEqual([`(Colour:) ${shown}`]);
  expect(handWork([...states, report(true, '6.2', '952.74')]).lost).toEqual([]);
});

/**
 * Writes the states in the order base, mine, next as `0.docx`, `1.docx` and so on, since
 * `documentWork` takes paths. If that gives no result, the answer is undefined, which an expected
 * empty list doesn't match; a document that couldn't be compared can't pass for one without
 * losses.
 */
async function lostOf(kind: string, ...states: Uint8Array[]) {
  const folder = tempFolder();
  const paths = [...states.keys()].map((at) => join(folder, `${at}.${kind}`));
  for (const [at, path] of paths.entries()) writeFileSync(path, states[at] ?? '');
  return (await documentWork(`a.${kind}`, paths as never, []))?.lost;
}

test('of a letter also what is only bold, shaded or commented on', async () => {
  // The marked letter has the same words as the unmarked one of its date, so nothing may be told
  // as "Words".
  const letter = (date: string, isMarked = false) => {
    const row = (text: string, fill?: string) => {
      const look = fill ? { shading: { fill } } : {};
      return new TableRow({ children: [new TableCell({ ...look, children: [new Paragraph(text)] })] });
    };
    // The comment itself is in all three files; only the marked letter refers to it. It counts
    // where the text points to it.
    const comment = isMarked ? [new CommentReference(0)] : [];
    const children: FileChild[] = [
      new Paragraph({ children: [new TextRun({ text: 'Dear Ada', bold: isMarked })] }),
      new Paragraph({
        children: [new TextRun({ text: `please pay by ${date}`, bold: isMarked }), ...comment],
      }),
      new Table({ rows: [row('Berg', 'DDDDDD'), row('Tal', isMarked ? 'DDDDDD' : undefined)] }),
    ];
    const comments = { children: [{ id: 0, author: 'Otto', children: [new Paragraph('Ask her')] }] };
    return Packer.toBuffer(new Document({ comments, sections: [{ children }] }));
  };
  // Bold words are told though the next letter has another date there.
  expect(
    await lostOf('docx', await letter('5 May'), await letter('5 May', true), await letter('6 May')),
  ).toEqual(['(Bold:) Dear Ada · please pay by 5 May', '(Colour:) Tal', '(Comment by Otto: Ask her)']);
});

test('so it is with a letter and a list that LibreOffice saves in its own form', async () => {
  // The picture file is part of every package, with 1024 bytes for the "1.0 KB" expected below. It
  // must count only for the letter whose body shows it.
  const saved = (styles: string, body: string) =>
    odfWith({
      'content.xml': `<office:document-content><office:automatic-styles>${styles}</office:automatic-styles><office:body>${body}</office:body></office:document-content>`,
      'Pictures/1.png': 'x'.repeat(1024),
    });
  const yellow = (name: string) =>
    `<style:style style:name="${name}"><style:text-properties fo:background-color="#ffff00"/></style:style>`;
  const letter = (day: string) =>
    saved('', `<text:h text:outline-level="1">Bill</text:h><text:p>Please pay by ${day} May.</text:p>`);
  const mine = saved(
    yellow('T1'),
    // Its own style for the heading LibreOffice has added.
    `<text:h text:style-name="Heading_20_1" text:outline-level="1">Bill</text:h><text:p>Please <office:annotation><dc:creator>Ott</dc:creator><text:p>Ask her (soon)</text:p></office:annotation>pay by
    <text:span text:style-name="T1">5 May</text:span>.</text:p><draw:image xlink:href="Pictures/1.png"/>`,
  );
  // The comment stands in the middle of a sentence. Its words must not be taken for words of the
  // letter, and so there is no entry for "Words".
  expect(await lostOf('odt', await letter('5'), await mine, await letter('6'))).toEqual([
    '(Colour:) 5 May',
    '(Picture, 1.0 KB)',
    '(Comment by Ott: Ask her (soon)',
  ]);
  const cell = (attributes: string, sum: string) =>
    `<table:table-cell ${attributes}><text:p>${sum}</text:p></table:table-cell>`;
  // One cell element stands for two equal cells here, whereas the marked list writes them out,
  // because only the first is yellow. The reader has to see the same two cells in both forms, or
  // the second would seem typed.
  const list = (sum: string) =>
    saved('', `<table:table-row>${cell('table:number-columns-repeated="2"', sum)}</table:table-row>`);
  const marked = saved(
    yellow('ce1'),
    `<table:table-row>${cell('table:style-name="ce1"', '849.68')}${cell('', '849.68')}</table:table-row>`,
  );
  expect(await lostOf('ods', await list('849.68'), await marked, await list('849.68'))).toEqual([
    '(Colour:) 849.68',
  ]);
});

test('of a letter also how its page and its lines are laid out', async () => {
  const letter = (date: string, isOwn = false) => {
    // The size is given in half points, so 24 is the "12 pt" expected below.
    const run = (text: string) => new TextRun({ text, ...(isOwn && { font: 'Arial', size: 24 }) });
    const children = [
      new Paragraph({ children: [run(`See you on ${date}`)] }),
      new Paragraph({ children: [run('Kind regards')], pageBreakBefore: isOwn }),
    ];
    // In twentieths of a point: 850 / 1440 inch × 2.54 is about 1.5 cm, told for the left and the
    // right side.
    const margin = isOwn ? { left: 850, right: 850 } : {};
    return Packer.toBuffer(new Document({ sections: [{ properties: { page: { margin } }, children }] }));
  };
  const lost = await lostOf(
    'docx',
    await letter('5 May'),
    await letter('5 May', true),
    await letter('6 May'),
  );
  // Size, font, margins and the paragraph that now begins a page share one line, as they are all
  // layout.
  expect(lost).toEqual(['(Layout:) 12 pt · Arial · 1.5 | 1.5 cm · Kind regards']);
});

test('a logo in a mail draft is no text, also without a name', () => {
  // The image part has no file name, so its type alone shows that it is no text.
  const mail = (words: string, logo: string) =>
    `Subject: Bill\nContent-Type: multipart/related; boundary="part"\n\n--part\nContent-Type: text/plain\n\n${words}\n--part\nContent-Type: image/png\nContent-Transfer-Encoding: base64\n\n${Buffer.from(logo).toString('base64')}\n--part--\n`;
  // The logo differs in the person's draft, too, so its encoded bytes would turn up in the result
  // if they were read as words.
  const states = [mail('Hi', 'one'), mail('Hi\nCall me', 'two'), mail('Hi', 'one')] as const;
  expect(workIn('bill.eml', ...states)).toEqual(['(Words:) Call me']);
});

// The break can be a property of the paragraph, a character at the end of the one before, or a
// character at the start of its own. All three are told by the paragraph that begins the page,
// "Bye".
test('a new page is the same in all forms that programs have for it', async () => {
  const letter = (first: IParagraphOptions = {}, last: IParagraphOptions = {}) =>
    docxWith(new Paragraph({ text: 'See you', ...first }), new Paragraph({ text: 'Bye', ...last }));
  const plain = await letter();
  const forms = [
    await letter({}, { pageBreakBefore: true }),
    await letter({ children: [new PageBreak()] }),
    await letter({}, { text: '', children: [new PageBreak(), new TextRun('Bye')] }),
  ];
  // Each form is compared with a next letter without a break, which loses it, and then with all
  // three forms, its own included, which keep it. A program that writes the break in another way
  // has therefore not dropped it.
  for (const mine of forms) {
    expect(await lostOf('docx', plain, mine, plain)).toEqual(['(Layout:) Bye']);
    for (const next of forms) expect(await lostOf('docx', plain, mine, next)).toEqual([]);
  }
});

test('of a list also a mark in a colour that it uses itself, a note and a wider column', async () => {
  // `work` makes the person's changes on the finished sheet; left out, it does nothing, which
  // gives the program's own state.
  const list = (date: string, work = (_: Worksheet) => {}) => {
    const book = new Workbook();
    const sheet = book.addWorksheet('Towns');
    sheet.addRows([
      ['Town', 'Made'],
      ['Berg', date],
      ['Tal', date],
      ['Sum', { formula: 'COUNTA(A2:A3)' }],
    ]);
    const yellow = { type: 'pattern', pattern: 'solid', fgColor: { argb: 'FFFFFF00' } } as const;
    // The heading is yellow in every state, so finding this colour in the next list doesn't prove
    // that the person's mark is still there.
    sheet.getCell('A1').fill = yellow;
    sheet.getColumn(1).width = 20;
    work(sheet);
    return book.xlsx.writeBuffer() as unknown as Promise<Uint8Array>;
  };
  // The fill is copied from the heading, the note is put on A2, and the second column gets a width
  // that the program never set. The first keeps its 20 and must not be told.
  const mine = list('5 May', (sheet) => {
    sheet.getCell('A3').fill = sheet.getCell('A1').fill;
    sheet.getCell('A2').note = 'Ask Otto';
    sheet.getColumn(2).width = 40;
  });
  // The new date changes cells in the second column, yet the marks in the first and the width are
  // missed and the date itself isn't told. The test names no author for the note; "Author" is what
  // exceljs writes.
  expect(await lostOf('xlsx', await list('5 May'), await mine, await list('6 May'))).toEqual([
    '(Colour:) Tal',
    '(Layout:) Towns, B',
    '(Comment on A2 by Author:) Ask Otto',
  ]);
});

test('of a list also how it is made ready for printing', async () => {
  const list = (date: string, isOwn = false) => {
    const book = new Workbook();
    // The first row is fixed in every state. The person fixes the first column as well, so the
    // kind of setting is not new, only its extent.
    const sheet = book.addWorksheet('Towns', { views: [{ state: 'frozen', ySplit: 1 }] });
    sheet.addRows([
      ['Town', 'Made'],
      ['Berg', date],
    ]);
    if (isOwn) {
      // Three settings of the page are told as the one entry "Print".
      sheet.pageSetup = { orientation: 'landscape', fitToPage: true, printTitlesRow: '1:1' };
      sheet.views = [{ state: 'frozen', xSplit: 1, ySplit: 1 }];
      sheet.autoFilter = 'A1:B2';
      sheet.eachRow((row) => {
        row.height = 30;
        row.eachCell((cell) => {
          // Set on all cells, yet told once for the sheet and not cell by cell.
          cell.font = { name: 'Arial', size: 14 };
          cell.border = { bottom: { style: 'thin' } };
        });
      });
    }
    return book.xlsx.writeBuffer() as unknown as Promise<Uint8Array>;
  };
  const [base, mine] = [await list('5 May'), await list('5 May', true)];
  // One line for each kind of setting, with the name of the sheet; the new date adds no line.
  expect(await lostOf('xlsx', base, mine, await list('6 May'))).toEqual([
    '(Print:) Towns',
    '(Font:) Towns, 14 pt',
    '(Border:) Towns',
    '(Height:) Towns',
    '(Filter:) Towns',
    '(Fixed:) Towns',
  ]);
  // The next list has all these settings beside its new date, so nothing is missed.
  expect(await lostOf('xlsx', base, mine, await list('6 May', true))).toEqual([]);
});
