/*
 * Builds small letters and workbooks in memory, writes two states of each to disk and checks what
 * documentChange tells about the step from one to the other. Some states come from the docx and
 * exceljs libraries; others are made by opening the zip and rewriting its XML, which gives exact
 * control over a single mark, formula or relationship. The checks look at lost things, lost looks,
 * changed rows and cells, and whether the document counts as the same. The readers have to be
 * configured before the first test runs.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  CommentReference,
  DeletedTextRun,
  Document,
  ExternalHyperlink,
  HeadingLevel,
  ImageRun,
  InsertedTextRun,
  type IRunOptions,
  Packer,
  Paragraph,
  type ParagraphChild,
  TextRun,
} from 'docx';
import { Workbook } from 'exceljs';
import JSZip from 'jszip';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { configureDocReaders, documentChange } from '../documents/doc-extract.ts';
import { documentReaders } from '../testing/document-readers.ts';
import { xlsxWith } from '../testing/documents.ts';
import type { DocumentChange } from './document-change.ts';

// Runs once while the module loads, so the readers are in place before any test calls
// documentChange.
configureDocReaders(documentReaders);

/**
 * The order of the states matters: the first is the old document and the second the new one, so
 * swapping them asks about the way back.
 */
async function changeOf(kind: 'docx' | 'xlsx', ...states: Uint8Array[]): Promise<DocumentChange | undefined> {
  const folder = tempFolder();
  // The place in the list becomes the file name, 0.docx and 1.docx, so the two states never
  // overwrite each other in the shared folder.
  const [old = '', now = ''] = states.map((bytes, at) => {
    const path = join(folder, `${at}.${kind}`);
    writeFileSync(path, bytes);
    return path;
  });
  return documentChange(old, now);
}

const word = (text: string, look: IRunOptions = {}) => new TextRun({ text, ...look });
/**
 * Each argument is one paragraph, given as a list of parts, where a bare string becomes a run
 * without any look. The comment with id 0 is defined in each letter, but it is tied to a place in
 * the text only where a test adds a CommentReference(0).
 */
const letter = (...lines: (ParagraphChild | string)[][]) =>
  Packer.toBuffer(
    new Document({
      comments: { children: [{ id: 0, author: 'Otto', children: [new Paragraph('Ask her')] }] },
      sections: [
        {
          children: lines.map(
            (line) =>
              new Paragraph({ children: line.map((part) => (typeof part === 'string' ? word(part) : part)) }),
          ),
        },
      ],
    }),
  );
/**
 * The bytes are mere filling and no real picture. Their number matters, since 2048 bytes are the
 * "2.0 KB" that a test expects, and another colour changes the content while the size stays the
 * same.
 */
const stamp = (colour = 0) =>
  new ImageRun({ type: 'png', data: Buffer.alloc(2048, colour), transformation: { width: 9, height: 9 } });

/** As by python-docx's `paragraph.text = …`: a paragraph keeps its words, and the picture's file stays in the document. */
async function withPlainWords(bytes: Uint8Array): Promise<Uint8Array> {
  const zip = await JSZip.loadAsync(bytes);
  const xml = (await zip.file('word/document.xml')?.async('string')) ?? '';
  // Each paragraph is rebuilt as a single run from its w:t texts, so run looks, paragraph styles,
  // links, pictures and comment references all fall away. The class after "w:t" keeps out longer
  // tag names such as w:tab, and deleted text, which stands in w:delText, is not carried over
  // either.
  const plain = xml.replace(
    /<w:p>[\s\S]*?<\/w:p>/g,
    (line) =>
      `<w:p><w:r><w:t>${[...line.matchAll(/<w:t[ >][^<]*/g)].map(([text]) => text.replace(/^[^>]*>/, '')).join('')}</w:t></w:r></w:p>`,
  );
  // Only the body is replaced. The parts for media and comments stay in the zip, so a loss can be
  // seen only by what the body still refers to.
  zip.file('word/document.xml', plain);
  return zip.generateAsync({ type: 'uint8array' });
}

test('a letter whose words are written anew tells which pictures, comments, marks and links go with that', async () => {
  // One mark of each kind: bold on a single word, a highlight, a comment, two identical pictures
  // and a link. The pictures are alike on purpose, so that the test shows that both are told and
  // not merged into one.
  const old = await letter(
    ['Dear ', word('Ada', { bold: true }), ','],
    [word('please pay by 5 May', { highlight: 'yellow' }), new CommentReference(0), stamp(), stamp()],
    [new ExternalHyperlink({ link: 'https://a.example', children: [word('our prices')] })],
  );
  const change = await changeOf('docx', old, await withPlainWords(old));
  // Only the marked words are named: "Ada" is told without the "Dear" before it and the comma
  // after it, as these were plain already.
  expect(change?.lost).toEqual({
    things: ['(Picture, 2.0 KB)', '(Picture, 2.0 KB)', '(Comment by Otto: Ask her)'],
    looks: ['(Bold:) Ada', '(Colour:) please pay by 5 May', '(Field:) our prices'],
  });
  // The lost pictures and looks are also put among the lines that go, and the pictures have to
  // stand directly before the first look.
  expect(change?.rows?.go).toContain('(Picture, 2.0 KB)\n(Picture, 2.0 KB)\n(Bold:) Ada\n');
  // The other way round only something comes.
  const back = await changeOf('docx', await withPlainWords(old), old);
  // With the states swapped nothing may count as lost, and the same marks have to turn up among
  // the lines that come.
  expect(back).toMatchObject({
    lost: { things: [], looks: [] },
    rows: { come: expect.stringContaining('(Colour:) please') },
  });
});

test('of a bold sentence that goes, a small word may stand elsewhere', async () => {
  const old = await letter([word('Please pay by 5 May', { bold: true })], ['Ada']);
  // The bold sentence is gone as a whole, yet its word "by" also occurs in the new plain sentence.
  // That one shared word must not pass for a sentence that has merely lost its bold.
  expect((await changeOf('docx', old, await letter(['We come by train'], ['Ada'])))?.lost.looks).toEqual([]);
});

test('a heading that becomes plain text is told, also where Word speaks Russian', async () => {
  const lines = [
    new Paragraph({ heading: HeadingLevel.HEADING_1, children: [word('Our prices')] }),
    new Paragraph({ children: [word('From May')] }),
  ];
  const zip = await JSZip.loadAsync(await Packer.toBuffer(new Document({ sections: [{ children: lines }] })));
  // The style id has to be renamed in both parts, or the paragraph would point to a style that is
  // not defined. The quotes belong to the search, so only a whole attribute value is replaced.
  // With the id "1" the heading can no longer be known by an English id.
  for (const part of ['word/styles.xml', 'word/document.xml'])
    zip.file(part, ((await zip.file(part)?.async('string')) ?? '').replaceAll('"Heading1"', '"1"'));
  const old = await zip.generateAsync({ type: 'uint8array' });
  const change = await changeOf('docx', old, await withPlainWords(old));
  expect(change?.lost.looks).toEqual(['(Style:) Our prices']);
});

test('a yellow line in which somebody has recorded a change tells that its yellow goes', async () => {
  const by = { author: 'B. Keller', date: '2027-01-01T17:20:00Z' };
  const [old, now] = [
    new DeletedTextRun({ ...by, id: 1, text: '15 June' }),
    new InsertedTextRun({ ...by, id: 2, text: '25 May' }),
  ];
  // The colour lies on the paragraph and not on its runs, so it covers the plain, the deleted and
  // the inserted words alike.
  const line = new Paragraph({ shading: { fill: 'FFFF00' }, children: [word('Pay before '), old, now] });
  const marked = await Packer.toBuffer(new Document({ sections: [{ children: [line] }] }));
  const change = await changeOf('docx', marked, await withPlainWords(marked));
  // The told line holds both the deleted and the inserted words, although the plain state keeps
  // only the inserted ones. The line still has to be recognised as the one that lost its yellow.
  expect(change?.lost.looks).toEqual(['(Colour:) Pay before 15 June 25 May']);
});

/**
 * The first two digits are the opacity, so FF means fully opaque, and the other six are red, green
 * and blue.
 */
const GREY = 'FFEEEEEE';
const YELLOW = 'FFFFFF00';
/** A sheet of rows, each in its colour. */
function sheet(...rows: [words: string, colour?: string][]): Promise<Buffer> {
  // The place in this list serves three times: as the number of the fill, of the cell format and
  // of the style that a cell names. A new colour has to be added here, or indexOf gives -1 and the
  // cell points to no format.
  const colours = ['', GREY, YELLOW];
  const fills = colours.map(
    (rgb) => `<fill><patternFill>${rgb && `<fgColor rgb="${rgb}"/>`}</patternFill></fill>`,
  );
  // Words are split at spaces, so "Berg 12" fills two cells and both get the colour of the row.
  // Rows and cells carry no addresses here; a test that needs them writes them itself.
  const cells = rows.map(([words, colour = '']) => {
    const cell = (text: string) =>
      `<c s="${colours.indexOf(colour)}" t="inlineStr"><is><t>${text}</t></is></c>`;
    return `<row>${words.split(' ').map(cell).join('')}</row>`;
  });
  // Called without rows this gives an empty sheet named Towns, which later tests use as a shell:
  // they open the zip and put their own XML in place of xl/a.xml.
  return xlsxWith({
    'workbook.xml': '<workbook><sheets><sheet name="Towns" r:id="r1"/></sheets></workbook>',
    '_rels/workbook.xml.rels': '<Relationships><Relationship Id="r1" Target="a.xml"/></Relationships>',
    'styles.xml': `<styleSheet><fonts><font/></fonts><fills>${fills.join('')}</fills><cellXfs>${colours.map((_, at) => `<xf fontId="0" fillId="${at}"/>`).join('')}</cellXfs></styleSheet>`,
    'a.xml': `<worksheet><sheetData>${cells.join('')}</sheetData></worksheet>`,
  });
}

/**
 * Grey on every second row is decoration that follows the position and not the words, so moving
 * rows beneath it must not be told as a lost mark.
 */
const STRIPED: [string, string?][] = [['Berg 12'], ['Tal 9', GREY], ['See 4'], ['Au 3', GREY]];

/**
 * Ten rows with the same rhythm, long enough for one yellow row in place of a grey one to stand
 * out as an exception.
 */
const LONG: [string, string?][] = [
  ...STRIPED,
  ['Ried 6'],
  ['Moos 5', GREY],
  ['Egg 8'],
  ['Ohl 1', GREY],
  ['Inn 2'],
  ['Ufer 7', GREY],
];

// Each case holds its title, the old rows, the new rows and the looks that have to be told. Only
// words that survive without their mark count: where "Berg 12" in yellow becomes a plain "Berg
// 13", just "Berg" is told. A marked row that is taken out, or a mark that only takes another
// colour, gives nothing. Where rows are sorted but the yellow stays in the first row, the words
// that used to stand there have lost it, so "Berg · 12" is told.
test.each<[string, [string, string?][], [string, string?][], string[]]>([
  [
    'made anew, without the marks',
    [['Berg 12', YELLOW], ['Tal 9', YELLOW], ['See 4']],
    STRIPED,
    ['(Colour:) Berg · 12 · Tal · 9'],
  ],
  [
    'made anew, with other figures',
    [['Berg 12', YELLOW], ['Tal 9']],
    [['Berg 13'], ['Tal 9']],
    ['(Colour:) Berg'],
  ],
  [
    'one of the marks goes',
    [
      ['Berg 12', YELLOW],
      ['Tal 9', YELLOW],
    ],
    [['Berg 12', YELLOW], ['Tal 9']],
    ['(Colour:) Tal · 9'],
  ],
  [
    'changed in a marked row, which is plain for that',
    [
      ['Berg no 12', YELLOW],
      ['Tal no 9', YELLOW],
    ],
    [['Berg no 12', YELLOW], ['Tal yes 9']],
    [],
  ],
  ['a marked row is taken out', [['Berg 12', YELLOW], ['Tal 9']], [['Tal 9']], []],
  [
    'a new row moves the stripes',
    STRIPED,
    [['Neu 7'], ['Berg 12', GREY], ['Tal 9'], ['See 4', GREY], ['Au 3']],
    [],
  ],
  [
    'sorted, while the marks stay in their places',
    [['Berg 12', YELLOW], ['Tal 9'], ['See 4'], ['Au 3']],
    [['Au 3', YELLOW], ['See 4'], ['Tal 9'], ['Berg 12']],
    ['(Colour:) Berg · 12'],
  ],
  [
    'sorted, while a mark stays in a row that now has fewer cells',
    [['Berg 12 rung', YELLOW], ['Tal 9'], ['See 8'], ['Moos 7'], ['Ried 6'], ['Au 3']],
    [['Au 3', YELLOW], ['Ried 6'], ['Moos 7'], ['See 8'], ['Tal 9'], ['Berg 12 rung']],
    ['(Colour:) Berg · 12 · rung'],
  ],
  [
    'sorted with its marks',
    [['Berg 12', YELLOW], ['Tal 9'], ['Au 3']],
    [['Tal 9'], ['Au 3'], ['Berg 12', YELLOW]],
    [],
  ],
  ['sorted under its stripes', STRIPED, [['Au 3'], ['See 4', GREY], ['Tal 9'], ['Berg 12', GREY]], []],
  [
    'sorted and changed in one cell, while the marks stay in their places',
    [['Berg 12', YELLOW], ['Tal 9'], ['See 4'], ['Au 3'], ['Moos 5'], ['Ried 6']],
    [['Au 3', YELLOW], ['Berg 12'], ['Moos 8'], ['Ried 6'], ['See 4'], ['Tal 9']],
    ['(Colour:) Berg · 12'],
  ],
  [
    'two figures have changed places in it',
    [['Berg 12', YELLOW], ['Tal 9'], ['See 4'], ['Au 3']],
    [['Berg 9', YELLOW], ['Tal 12'], ['See 4'], ['Au 3']],
    [],
  ],
  [
    'all that was yellow is marked in another colour',
    [['Berg 12', YELLOW], ['Tal 9'], ['See 4', YELLOW]],
    [['Berg 12', GREY], ['Tal 9'], ['See 4', GREY]],
    [],
  ],
  [
    'marked in one striped row, and made anew without the mark',
    [...LONG.slice(0, 5), ['Moos 5', YELLOW], ...LONG.slice(6)],
    LONG,
    ['(Colour:) Moos · 5'],
  ],
  ['a stripe is marked by order', STRIPED, [['Berg 12'], ['Tal 9', YELLOW], ['See 4'], ['Au 3', GREY]], []],
])('of a workbook that is %s, it is told which words lose their colour', async (_, old, now, lost) => {
  // The other fields of lost are left open here, but both lists have to match in full, so one look
  // too many fails as well.
  const change = await changeOf('xlsx', await sheet(...old), await sheet(...now));
  expect(change?.lost).toMatchObject({ things: [], looks: lost });
});

test('an office program that writes the lighter colours of a theme in another way takes no mark away', async () => {
  const now = await sheet(['Berg 12', GREY], ['Tal 9'], ['See 4', YELLOW]);
  const zip = await JSZip.loadAsync(now);
  const styles = (await zip.file('xl/styles.xml')?.async('string')) ?? '';
  // Both colours use the same theme entry and differ only in tint, so the old state has no rgb
  // values left to compare. Words and marked rows are the same in both states, and only the
  // notation differs.
  const inTheme = styles
    .replace(`rgb="${GREY}"`, 'theme="4" tint="0.8"')
    .replace(`rgb="${YELLOW}"`, 'theme="4" tint="0.4"');
  zip.file('xl/styles.xml', inTheme);
  const change = await changeOf('xlsx', await zip.generateAsync({ type: 'uint8array' }), now);
  expect(change?.lost.looks).toEqual([]);
});

test('a link that a program has left where it was, beside another name, is told', async () => {
  const list = async (names: string[], links: string[]) => {
    const book = new Workbook();
    const contacts = book.addWorksheet('Contacts');
    contacts.addRows([['Name', 'Mail'], ...names.map((name) => [name, 'mail'])]);
    // Links are set by position: row 1 is the head and rows count from 1, so the first link lands
    // in row 2. A name put on top therefore shifts the names but not the links.
    for (const [at, hyperlink] of links.entries())
      contacts.getCell(at + 2, 2).value = { text: 'mail', hyperlink };
    // Only the old list has two names, so the column is hidden before and visible after. This is
    // the second loss that the test expects.
    contacts.getColumn(2).hidden = names.length === 2;
    return new Uint8Array(await book.xlsx.writeBuffer());
  };
  const links = ['mailto:ada@post.example', 'mailto:bo@post.example'];
  const change = await changeOf(
    'xlsx',
    await list(['Ada', 'Bo'], links),
    await list(['Al', 'Ada', 'Bo'], links),
  );
  // Ada moves from row 2 to row 3 and now stands beside the link that was Bo's. The visible text
  // is "mail" both times, so the target has to be shown for the change to be seen at all.
  expect([change?.cells, change?.lost.looks[0]]).toEqual([
    [`Mail: mail [${links[0]}] → mail [${links[1]}] (Ada, +1)`],
    '(Hidden:) Mail',
  ]);
});

test('single words that stood out in a cell are told once they look like the others there', async () => {
  const list = async (words: string, look = {}) => {
    const book = new Workbook();
    // The cell is made of two runs, and only the second takes the look. Without one the words stay
    // the same, so nothing but the bold can differ.
    const richText = [{ text: 'New blade, ' }, { text: words, font: look }];
    book.addWorksheet('Saws').addRow([3, { richText }]);
    return new Uint8Array(await book.xlsx.writeBuffer());
  };
  const marked = await list('not the cheap one!', { bold: true });
  const looksAfter = async (now: Uint8Array) => (await changeOf('xlsx', marked, now))?.lost.looks;
  expect(await looksAfter(await list('not the cheap one!'))).toEqual(['(Bold:) not the cheap one!']);
  // The counter-check: compared with itself, the marked workbook must tell nothing.
  expect(await looksAfter(marked)).toEqual([]);
});

test('a hidden row is known by its name, also after a program has put another one above it', async () => {
  const list = async (...names: string[]) => {
    const zip = await JSZip.loadAsync(await sheet());
    // It is always the second row that is hidden. In the old list that is Bo, in the new one Ada,
    // so a comparison by row number would find no difference, while by name Bo has become visible.
    const rows = names.map(
      (name, at) => `<row r="${at + 1}"${at === 1 ? ' hidden="1"' : ''}><c t="str"><v>${name}</v></c></row>`,
    );
    zip.file('xl/a.xml', `<worksheet><sheetData>${rows.join('')}</sheetData></worksheet>`);
    return zip.generateAsync({ type: 'uint8array' });
  };
  const change = await changeOf('xlsx', await list('Ada', 'Bo', 'Cy'), await list('Al', 'Ada', 'Bo', 'Cy'));
  expect(change?.lost.looks).toEqual(['(Hidden:) Bo']);
});

test('of a workbook that a script saves without the figures of its formulas only the rows that it has changed are shown, and that the next one leaves these cells empty', async () => {
  const withRows = async (...rows: string[]) => {
    const zip = await JSZip.loadAsync(await sheet());
    const xml = rows.map((cells, at) => `<row r="${at + 1}">${cells}</row>`).join('');
    zip.file('xl/a.xml', `<worksheet><sheetData>${xml}</sheetData></worksheet>`);
    return zip.generateAsync({ type: 'uint8array' });
  };
  // Each formula has an empty value, as after a save by a program that does not calculate. Only
  // the formula in B3 differs from the old state, which sums A1:A2 there.
  const unworked = await withRows(
    '<c r="A1"><v>2</v></c><c r="B1"><f>A1*$A$1</f><v/></c>',
    '<c r="A2"><v>3</v></c><c r="B2"><f>A2*$A$1</f><v/></c>',
    '<c r="A3"><v>5</v></c><c r="B3"><f>SUM(A1:A3)</f><v/></c><c r="C3"><f>MAX(A1:A3)</f><v/></c>',
  );
  // In the old state B2 only refers to the shared formula of B1. Moved down one row, A1*$A$1 reads
  // A2*$A$1, which is what the new state writes out, so the second row must count as unchanged.
  const change = await changeOf(
    'xlsx',
    await withRows(
      '<c r="A1"><v>2</v></c><c r="B1"><f t="shared" ref="B1:B2" si="0">A1*$A$1</f><v>4</v></c>',
      '<c r="A2"><v>3</v></c><c r="B2"><f t="shared" si="0"/><v>6</v></c>',
      '<c r="A3"><v>5</v></c><c r="B3"><f>SUM(A1:A2)</f><v>5</v></c><c r="C3"><f>MAX(A1:A3)</f><v>5</v></c>',
    ),
    unworked,
  );
  // Rows 1 and 2 are left out, since their formulas are the same and only the worked-out figures
  // are missing. In row 3 the new sum has no figure and is shown as a formula, while C3 still
  // shows 5 because its formula has not changed.
  expect(change?.rows).toEqual({ go: '5\t5\t5\n', come: '5\t=SUM(A1:A3)\t5\n' });

  // The numbers in the first column stay and the cells beside them are written empty, so all four
  // formulas go without a value in their place.
  const values = await withRows(...[2, 3, 5].map((each) => `<c><v>${each}</v></c><c/>`));
  const emptied = await changeOf('xlsx', unworked, values);
  expect(emptied?.lost).toEqual({
    things: [],
    looks: ['(Formula:) =A1*$A$1 · =A2*$A$1 · =SUM(A1:A3) · =MAX(A1:A3)'],
  });
});

// The columns are what the title names, the defined name, the number of the hidden row and the
// expected isSame. The old state has the range A1 to A2 and hides row 2, so the first case repeats
// it and each of the others changes one thing.
test.each([
  ['nothing', '<definedName name="Rands">Pay!$A$1:$A$2</definedName>', 2, true],
  ['what a name stands for', '<definedName name="Rands">Pay!$A$1:$A$3</definedName>', 2, false],
  ['which row is hidden', '<definedName name="Rands">Pay!$A$1:$A$2</definedName>', 3, false],
])(
  'a workbook in which a command has changed %s has only been saved again: %4$s',
  async (_, name, hidden, isSame) => {
    // The cell values are 1, 2 and 3 in each state, so a comparison of the cells alone would call
    // all of them the same.
    const book = async (definedName: string, hiddenRow: number) => {
      const zip = await JSZip.loadAsync(await sheet());
      const rows = [1, 2, 3].map(
        (row) => `<row r="${row}"${row === hiddenRow ? ' hidden="1"' : ''}><c><v>${row}</v></c></row>`,
      );
      zip.file('xl/a.xml', `<worksheet><sheetData>${rows.join('')}</sheetData></worksheet>`);
      const workbook = (await zip.file('xl/workbook.xml')?.async('string')) ?? '';
      zip.file('xl/workbook.xml', workbook.replace('</workbook>', `${definedName}</workbook>`));
      return zip.generateAsync({ type: 'uint8array' });
    };
    const old = await book('<definedName name="Rands">Pay!$A$1:$A$2</definedName>', 2);
    expect((await changeOf('xlsx', old, await book(name, hidden)))?.isSame).toBe(isSame);
  },
);

test('a letter has not only been saved again where its chart has another colour, or stands elsewhere', async () => {
  // The second state differs from the first only in the bytes of the picture, at equal size, and
  // the third only in the order of the paragraphs. The words are the same in all three.
  const states = [
    [['Income'], [stamp()]],
    [['Income'], [stamp(1)]],
    [[stamp()], ['Income']],
  ].map((lines) => letter(...lines));
  const [old = new Uint8Array(), ...others] = await Promise.all(states);
  // The old letter is also compared with itself, which gives the true at the head of the expected
  // list and shows that isSame is not simply false for each letter with a picture.
  const changes = await Promise.all([old, ...others].map((now) => changeOf('docx', old, now)));
  expect(changes.map((change) => change?.isSame)).toEqual([true, false, false]);
});

test('of a workbook that a script saves without what is drawn beside the cells, that is told', async () => {
  const rels = (kind: string, target: string) =>
    `<Relationships><Relationship Id="r1" Type="http://a.org/relationships/${kind}" Target="${target}"/></Relationships>`;
  // The text element is written even when it is empty. "Oval 2" has no words and is told by its
  // name, while the shape with words is told by these and its name "Note" does not appear.
  const shape = (name: string, text = '') =>
    `<sp><nvSpPr><cNvPr id="2" name="${name}"/></nvSpPr><txBody><p><r><t>${text}</t></r></p></txBody></sp>`;
  const now = await sheet(['Berg 12']);
  const zip = await JSZip.loadAsync(now);
  zip.file('xl/_rels/a.xml.rels', rels('drawing', 'drawing1.xml'));
  zip.file('xl/drawing1.xml', `<wsDr>${shape('Note', 'Ask Leo (Peg) first')}${shape('Oval 2')}</wsDr>`);
  const trends = '<extLst><x14:sparklineGroup><xm:f>A1:B1</xm:f></x14:sparklineGroup></extLst>';
  const xml = (await zip.file('xl/a.xml')?.async('string')) ?? '';
  // In a replacement string $& stands for the text that was found, so the closing tag is put back
  // after the inserted part.
  zip.file('xl/a.xml', xml.replace('</worksheet>', `${trends}$&`));
  const change = await changeOf('xlsx', await zip.generateAsync({ type: 'uint8array' }), now);
  expect(change?.lost.things).toEqual(['(Chart)', '(Text box:) Ask Leo (Peg) first', '(Shape, Oval 2)']);
});

test('a comment that stays in its place while the rows are sorted is told by the words that it stood beside', async () => {
  const withComment = async (...rows: [string][]) => {
    const zip = await JSZip.loadAsync(await sheet(...rows));
    const xml = (await zip.file('xl/a.xml')?.async('string')) ?? '';
    // The counter runs over all cells and not per row, so the addresses A1, A2 and so on are right
    // only while each row has a single word. They are needed because the comment points to its
    // cell by address.
    let place = 0;
    zip.file(
      'xl/a.xml',
      xml.replace(/<c /g, () => `<c r="A${++place}" `),
    );
    const type = 'http://a.org/relationships/comments';
    const relationship = `<Relationship Id="r1" Type="${type}" Target="comments.xml"/>`;
    zip.file('xl/_rels/a.xml.rels', `<Relationships>${relationship}</Relationships>`);
    zip.file(
      'xl/comments.xml',
      '<comments><comment ref="A1"><text><t>Sister pays</t></text></comment></comments>',
    );
    return zip.generateAsync({ type: 'uint8array' });
  };
  // The comment is tied to A1 in both states, where Emil stood before and Ada stands now. It still
  // exists, so it is no lost thing, but Emil has lost it, and that is told among the looks.
  const change = await changeOf(
    'xlsx',
    await withComment(['Emil'], ['Ada'], ['Karl'], ['Otto']),
    await withComment(['Ada'], ['Emil'], ['Karl'], ['Otto']),
  );
  expect(change?.lost).toEqual({ things: [], looks: ['(Comment:) Emil'] });
});

test('so is a sheet of mere values, without its list to choose from, its colours by rule and its widths', async () => {
  // The rules are empty elements without ranges or conditions, so their mere presence has to be
  // enough for the loss to be told.
  const rules =
    '<conditionalFormatting><cfRule/></conditionalFormatting><dataValidations><dataValidation/></dataValidations>';
  const [old, now] = await Promise.all([sheet(['Berg 12']), sheet(['Berg 12'])]);
  const zip = await JSZip.loadAsync(old);
  const xml = (await zip.file('xl/a.xml')?.async('string')) ?? '';
  zip.file('xl/a.xml', xml.replace('</worksheet>', `<cols><col/></cols>${rules}$&`));
  const change = await changeOf('xlsx', await zip.generateAsync({ type: 'uint8array' }), now);
  // Neither the rules nor the widths belong to a particular cell here, so each loss is told by the
  // name of the sheet, Towns, and not by words from its rows.
  expect(change?.lost.looks).toEqual(['(Colour:) Towns', '(Field:) Towns', '(Layout:) Towns']);
});
