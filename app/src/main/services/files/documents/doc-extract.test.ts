/*
 * Runs extractDocText on documents built on the spot and compares the whole answer, be it the text
 * or the translated refusal. No process is started: fork hands out an event emitter, and a conduct
 * decides what that worker does with its job. The usual conduct calls the real handleJob, so
 * parsing is tested together with the exchange of messages; the last test uses others that stay
 * silent, exit or send too much. The larger tests each build one document with many special cases
 * and expect a single string, in which order and gaps count too.
 */
import { EventEmitter } from 'node:events';
import { truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import {
  CommentReference,
  DeletedTextRun,
  Document,
  Math as Equation,
  Footer,
  FootnoteReferenceRun,
  Header,
  ImageRun,
  InsertedTextRun,
  MathFraction,
  MathRadical,
  MathRun,
  MathSquareBrackets,
  MathSum,
  MathSuperScript,
  Packer,
  Paragraph,
  type ParagraphChild,
  TextRun,
} from 'docx';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { t } from '../../../core/i18n.ts';
import { docxLines, docxTable, docxWith, odfWith, pdfWith, xlsxWith } from '../testing/documents.ts';
import { extractDocText } from './doc-extract.ts';
import { handleJob } from './doc-job.ts';
import { DOC_MAX_BYTES, DOC_TEXT_MAX_CHARS, DOC_TEXT_RETURN_MAX_CHARS } from './doc-limits.ts';

/**
 * How the worker behaves once it is sent a job. It answers by emitting on the worker, so its
 * return value isn't used.
 */
type Conduct = (worker: EventEmitter, job: { fp: string; ext: string; maxChars: number }) => unknown;

/**
 * The 25 has to agree with DOC_MAX_BYTES. It is passed for each key, as is the format, though that
 * is filled in only where a test expects the refusal of a corrupt file.
 */
const refusal = (key: string, fmt = '') => ({ ok: false, error: t(`main.doc.${key}`, { fmt, mb: 25 }) });
/**
 * The message has to go out before the exit: an exit without an answer is what the row "crashed"
 * below expects to be refused.
 */
const doesItsJob: Conduct = async (worker, { fp, ext, maxChars }) => {
  worker.emit('message', await handleJob({ fp, ext, maxChars, oldPath: '' }));
  worker.emit('exit', 0);
};

/**
 * The limits are wide by default, with no memory in use and 200 seconds, so that a test which sets
 * neither meets only the outcome of its document.
 */
async function extract(
  name: string,
  bytes: Uint8Array | string,
  conduct = doesItsJob,
  { mb = 0, ms = 200_000, isWhole = false } = {},
) {
  const path = join(tempFolder(), name);
  writeFileSync(path, bytes);
  const kill = vi.fn();
  const worker = Object.assign(new EventEmitter(), {
    pid: 1,
    kill,
    // Returns at once, as sending to a process does; the answer comes later as an event. Waiting
    // for the conduct here would hide a caller that relies on the order.
    send: (job: never) => void conduct(worker, job),
  });
  const fork = vi.fn(() => worker as never);
  const answer = await extractDocText({ fork, memoryMB: () => mb }, path, { isWhole, timeoutMs: ms });
  // Holds for each test that goes through here: a worker that was started is killed exactly once,
  // whatever came of it. Where none was started both counts are 0.
  expect(kill.mock.calls.length).toBe(fork.mock.calls.length);
  return answer;
}

/**
 * One short of the 64,000 characters that are returned. With the emoji behind it, which takes two
 * UTF-16 units, the text has 64,001: a cut at the limit would leave half a sign, so the row
 * "long.docx" expects the emoji to go as a whole.
 */
const longest = 'a'.repeat(DOC_TEXT_RETURN_MAX_CHARS - 1);

// The capital letters of ".PDF" must not matter. In the mail, "=" at the end of a line joins it to
// the next one. "bomb.docx" has one character more than may be unpacked, which is refused, whereas
// "long.docx" is merely cut. "old.doc" and "plain.txt" are empty, so their refusals can rest only
// on the name.
test.each([
  ['Счёт.PDF', () => pdfWith('Счёт за глину'), { ok: true, content: 'Счёт за глину' }],
  [
    'read.pdf',
    () => pdfWith('Two seats', { comment: 'Three?' }),
    {
      ok: true,
      content: 'Two seats\n\n(Comment on page 1 by Ada:) Three?\n(Field name:) Jo Hill\n(Field meal:) soup',
    },
  ],
  ['letter.docx', () => docxWith(' Բարև '), { ok: true, content: 'Բարև' }],
  ['letter.rtf', () => '{\\rtf1 Dear \\b Ann\\b0 ,\\par hello}', { ok: true, content: 'Dear Ann,\nhello' }],
  [
    'answer.eml',
    () => 'Subject: Bill\nContent-Transfer-Encoding: quoted-printable\n\nGr=C3=BC=C3=9Fe =\nan alle',
    { ok: true, content: 'Subject: Bill\nGrüße an alle' },
  ],
  ['long.docx', () => docxWith(`${longest}🙂`), { ok: true, content: longest }],
  ['bomb.docx', () => docxWith('a'.repeat(DOC_TEXT_MAX_CHARS + 1)), refusal('textTooBig')],
  ['scan.pdf', () => pdfWith(''), refusal('pdfNoText')],
  ['blank.docx', () => docxWith(' '), refusal('noText')],
  ['locked.pdf', () => pdfWith('secret', { isLocked: true }), refusal('locked')],
  ['false.pdf', () => 'no document', refusal('corrupt', 'PDF.')],
  ['false.docx', () => 'no document', refusal('corrupt', 'DOCX.')],
  ['old.doc', () => '', refusal('oldWord')],
  ['plain.txt', () => '', refusal('badFormat')],
])('%s gives its text or says why not', async (name, make, answer) => {
  expect(await extract(name, await make())).toEqual(answer);
});

test('of a LibreOffice list each cell stands in its column, with what its formula gives', async () => {
  const cell = (text: string, more = '') =>
    `<table:table-cell table:style-name="ce1"${more}><text:p>${text}</text:p></table:table-cell>`;
  // The repeated empty cell fills the row up from 3 to 16,384 columns, and must not leave a tail
  // of tabs.
  const row = (...cells: string[]) =>
    `<table:table-row>${cells.join('')}<table:table-cell table:number-columns-repeated="16381"/></table:table-row>`;
  // "0512" has to keep its zero, the empty cell has to hold its column, which gives two tabs after
  // "Total", and the formula gives way to its result 7.5.
  const sheet = [
    row(cell('Hill &amp; Ott'), cell('0512'), cell('7.5')),
    row(cell('Total'), '<table:table-cell/>', cell('7.5', ' table:formula="of:=SUM([.C1:.C1])"')),
  ].join('');
  const body = `<office:spreadsheet><table:table table:style-name="ta1" table:name="May">${sheet}</table:table></office:spreadsheet>`;
  const list = await odfWith({ 'content.xml': `<office:body>${body}</office:body>` });
  expect(await extract('list.ods', list, doesItsJob, { isWhole: true })).toEqual({
    ok: true,
    content: '# May\nHill & Ott\t0512\t7.5\nTotal\t\t7.5',
  });
});

test('a LibreOffice letter is read with what stands at the head and the foot of its pages', async () => {
  const text = (words: string) => `<text:p>${words}</text:p>`;
  // Both page styles have the same head and foot, and each is expected once. The tab in the head
  // becomes a space. The empty header-style element below begins with the same letters as a header
  // but holds no words.
  const pages = ['Standard', 'First'].map(
    (name) =>
      `<style:master-page style:name="${name}"><style:header>${text('Bill<text:tab/>No. 47')}</style:header><style:footer>${text('DE12 3456')}</style:footer></style:master-page>`,
  );
  const parts = {
    'content.xml': `<office:body><office:text>${text('Dear Ann,')}</office:text></office:body>`,
    'styles.xml': `<style:header-style/><office:master-styles>${pages.join('')}</office:master-styles>`,
  };
  const whole = { isWhole: true };
  const read = await extract('letter.odt', await odfWith(parts), doesItsJob, whole);
  expect(read).toEqual({ ok: true, content: 'Bill No. 47\nDear Ann,\n\nDE12 3456' });
});

/**
 * The order of the sheets is that of the workbook, not of the ids: "Prices & days" comes first
 * through rId2, which leads to a.xml. A cell's s counts the xf entries from 0. Style 2 has a D and
 * an M in its format, but behind "_", so 421.4 stays a number; 1 and 3 are days, and 46387.75
 * becomes 18:00 on 2026-12-31. Style 4 fills 9 up to 009. The other sheet has prefixed tags and
 * cells without names.
 */
const BOOK = {
  'workbook.xml':
    '<workbook><sheets><sheet name="Prices &amp; days" r:id="rId2"/><sheet name="Notes" r:id="rId1"/></sheets></workbook>',
  '_rels/workbook.xml.rels':
    '<Relationships><Relationship Id="rId1" Target="/xl/worksheets/b.xml"/><Relationship Id="rId2" Target="worksheets/a.xml"/></Relationships>',
  'sharedStrings.xml':
    '<sst><si><t>Flour</t></si><si><r><t>Rye</t></r><r><t xml:space="preserve"> fine</t></r></si></sst>',
  'styles.xml':
    '<styleSheet><numFmts><numFmt numFmtId="164" formatCode="dd\\.mm\\.yyyy"/><numFmt numFmtId="165" formatCode="_-* 0.00\\ _D_M_-&quot;dram&quot;"/><numFmt numFmtId="166" formatCode="000"/></numFmts><cellXfs><xf numFmtId="0"/><xf numFmtId="164"/><xf numFmtId="165"/><xf numFmtId="22"/><xf numFmtId="166"/></cellXfs></styleSheet>',
  'worksheets/a.xml':
    '<worksheet><cols><col min="1"/></cols><sheetData><row r="1"><c r="A1" t="s"><v>0</v></c><c r="C1" t="inlineStr"><is><t>Paid\non</t></is></c></row><row r="2"/><row r="3"><c r="A3" t="s"><v>1</v></c><c r="B3" s="2"><f>1+0.35</f><v>421.39999999999998</v></c><c r="C3" s="1"><v>46387</v></c><c r="D3" s="3"><v>46387.75</v></c><c r="E3"><v>8.2000000000000003E-2</v></c><c r="F3"><v>12345678901234567</v></c><c r="G3"><f>B3&gt;1</f></c></row><row r="900"><c s="4"><v>9</v></c><c t="inlineStr"><is><t/></is></c></row></sheetData></worksheet>',
  'worksheets/b.xml': '<x:worksheet><x:row><x:c t="b"><x:v>1</x:v></x:c></x:row></x:worksheet>',
};

test('of a document that an agent opens nothing is left out, and an Excel file is read as tables', async () => {
  const long = 'a'.repeat(DOC_TEXT_RETURN_MAX_CHARS * 2);
  const whole = { isWhole: true };
  expect(await extract('long.docx', await docxWith(long), doesItsJob, whole)).toEqual({
    ok: true,
    content: long,
  });
  // The empty row 2 stays as a blank line, but the long gap before row 900 becomes a label. The 17
  // digits in F3 must come through unrounded, and G3, which has no stored result, shows its
  // formula.
  const content =
    '# Prices & days\nFlour\t\tPaid on\n\nRye fine\t421.4\t2026-12-31\t2026-12-31 18:00\t0.082\t12345678901234567\t=B3>1\n(Row 900:)\n009\n\n# Notes\nTRUE';
  const book = await xlsxWith(BOOK);
  for (const name of ['book.xlsx', 'with macros.xlsm'])
    expect(await extract(name, book, doesItsJob, whole)).toEqual({ ok: true, content });
  // Without isWhole the same workbook is refused by its format, so a caller has to ask for the
  // whole text to get tables.
  expect(await extract('book.xlsx', book)).toEqual(refusal('badFormat'));
  expect(await extract('false.xlsx', await xlsxWith({}), doesItsJob, whole)).toEqual(
    refusal('corrupt', 'XLSX.'),
  );
});

test('what a person has put beside the cells or the lines is read as well', async () => {
  // Ids follow the position in the list: in the drawing r0 is the image and r1 the chart.
  const rels = (...parts: [kind: string, target: string][]) =>
    `<Relationships>${parts.map(([kind, target], n) => `<Relationship Id="r${n}" Type="http://a.org/relationships/${kind}" Target="${target}"/>`).join('')}</Relationships>`;
  const box = (text: string) => `<a:p><a:r><a:t>${text}</a:t></a:r></a:p>`;
  // The codes for place, font and size vanish, and the doubled sign becomes one "&". The foot
  // holds nothing but a page number, so no line is expected for it.
  const margins =
    '<headerFooter><oddHeader>&amp;L&amp;"Arial,Bold"&amp;12Ink &amp;&amp; Co</oddHeader><oddFooter>&amp;P</oddFooter></headerFooter>';
  // The first note opens with its author's name, so that isn't told twice; the second needs it
  // added. The note on B2 only repeats the thread there and is dropped. "Costs" is found by going
  // from the sheet to its drawing and from there to the chart.
  const book = await xlsxWith({
    ...BOOK,
    'worksheets/b.xml': BOOK['worksheets/b.xml'].replace('</x:worksheet>', `${margins}$&`),
    'worksheets/_rels/b.xml.rels': rels(
      ['comments', '/xl/comments/comment1.xml'],
      ['threadedComment', '../threadedComments/t.xml'],
      ['drawing', '../drawings/drawing1.xml'],
    ),
    'comments/comment1.xml':
      '<comments><authors><author>Anna</author><author>Nora</author></authors><commentList><comment ref="A1" authorId="0"><text><r><t>Anna:</t></r><r><t>\nDon’t press her</t></r></text></comment><comment ref="A2" authorId="1"><text><t>After 2 pm</t></text></comment><comment ref="B2"><text><t>[Threaded comment] Paid?</t></text></comment></commentList></comments>',
    'persons/person.xml': '<personList><person displayName="Ada &amp; Co" id="{7}"/></personList>',
    'threadedComments/t.xml':
      '<ThreadedComments><threadedComment ref="B2" personId="{7}"><text>Paid?</text></threadedComment><threadedComment ref="B2"><text>Yes &amp; no</text></threadedComment></ThreadedComments>',
    'drawings/drawing1.xml': `<xdr:wsDr><xdr:sp><xdr:txBody><a:bodyPr/>${box('Ask Milan')}${box('in March')}</xdr:txBody></xdr:sp><a:blip r:embed="r0"/><c:chart r:id="r1"/></xdr:wsDr>`,
    'drawings/_rels/drawing1.xml.rels': rels(['image', '../media/a.png'], ['chart', '../charts/chart1.xml']),
    'charts/chart1.xml': `<c:chart><c:title><c:tx><c:rich>${box('Costs')}</c:rich></c:tx></c:title></c:chart>`,
  });
  expect(await extract('book.xlsx', book, doesItsJob, { isWhole: true })).toEqual({
    ok: true,
    content: expect.stringMatching(
      /# Notes\nTRUE\n\(Comment on A1:\) Anna: Don’t press her\n\(Comment on A2 by Nora:\) After 2 pm\n\(Comment on B2 by Ada & Co:\) Paid\?\n\(Comment on B2:\) Yes & no\n\(Text box:\) Ask Milan in March\n\(Text box:\) Costs\n\(Picture, 0\.0 KB\)\n\(Chart\)\n\(On each page:\) Ink & Co$/,
    ),
  });
  const photo = new ImageRun({
    type: 'png',
    data: Buffer.alloc(2048),
    transformation: { width: 9, height: 9 },
  });
  const letter = new Document({
    comments: {
      children: [
        { id: 0, author: 'Otto', children: [new Paragraph('Say a word'), new Paragraph('about him')] },
      ],
    },
    sections: [
      {
        children: [
          new Paragraph({
            children: [new TextRun('Dear Jo'), new CommentReference(0), new TextRun(' and all'), photo],
          }),
        ],
      },
    ],
  });
  // The comment stands where its reference is, in the middle of the sentence, with its two
  // paragraphs on one line. The 2,048 bytes of the picture are told as 2.0 KB.
  expect(await extract('letter.docx', await Packer.toBuffer(letter))).toEqual({
    ok: true,
    content: 'Dear Jo (Comment by Otto: Say a word about him) and all\n\n(Picture, 2.0 KB)',
  });
});

test('what somebody has struck out of a contract and written into it is told with their name', async () => {
  const by = { author: 'B. Keller', date: '2027-01-01T17:20:00Z' };
  // An empty old text makes no deletion, so a line can also have an insertion alone. Several new
  // texts become separate runs with ids of their own.
  const changed = (old: string, ...now: string[]) => [
    ...(old ? [new DeletedTextRun({ ...by, id: 1, text: old })] : []),
    ...now.map((text, at) => new InsertedTextRun({ ...by, id: 2 + at, text })),
  ];
  const line = (...children: ParagraphChild[]) => new Paragraph({ children });
  const contract = await docxWith(
    line(new TextRun('1. Not before '), ...changed('15 June', '25 ', 'May'), new TextRun('.')),
    line(...changed('2. No insecticides.')),
    line(new TextRun('3.'), ...changed('', ' '), new TextRun('On foot.')),
  );
  // "25 " and "May" are two insertions by one author but told as one. The added space in the third
  // line is kept without a remark, since it holds no words.
  expect(await extract('contract.docx', contract)).toEqual({
    ok: true,
    content:
      '1. Not before (Deleted by B. Keller: 15 June)(Added by B. Keller: 25 May).\n\n(Deleted by B. Keller: 2. No insecticides.)\n\n3. On foot.',
  });
});

test('an equation stands in the text as people type it', async () => {
  const words = (text: string) => [new MathRun(text)];
  const equation = new Equation({
    children: [
      ...words('S(t)=1-'),
      new MathSuperScript({ children: words('e'), superScript: words('-0.04t') }),
      ...words('+'),
      new MathFraction({ numerator: words('a+b'), denominator: words('2') }),
      new MathSum({ children: words('x'), subScript: words('i=1'), superScript: words('n') }),
      new MathRadical({ children: [new MathSquareBrackets({ children: words('y<2') })], degree: words('3') }),
    ],
  });
  const paper = await docxWith('It follows', new Paragraph({ children: [equation] }), 'for each day.');
  // Brackets keep the meaning on a single line: without them (a+b)/(2) would read as a plus half
  // of b. The degree of a root stands in square brackets before its sign.
  expect(await extract('paper.docx', paper)).toEqual({
    ok: true,
    content: 'It follows\n\nS(t)=1-e^(-0.04t)+(a+b)/(2)∑_(i=1)^(n)x[3]√([y<2])\n\nfor each day.',
  });
});

test('the lines of a letter and the rows of its table stay apart', async () => {
  const [ada, pier] = [docxLines('Ada Hill', 'Pier Road 4'), docxLines('The pier', 'Oban')];
  const days = docxTable([docxLines('Day'), docxLines('Seats')], [docxLines('12 March'), docxLines('24')]);
  // Cells of one line each are joined by a tab, one table row to a line. In the first table the
  // cells have two lines, so they follow each other as blocks with a blank line between.
  const letter = await docxWith(docxTable([ada, pier]), days, docxLines('12', '9'), 'Yours');
  expect(await extract('letter.docx', letter)).toEqual({
    ok: true,
    content: 'Ada Hill\nPier Road 4\n\nThe pier\nOban\n\nDay\tSeats\n12 March\t24\n\n12\n9\n\nYours',
  });
});

test('a letter arrives with its head, its notes and its foot, each once', async () => {
  const head = new Header({ children: [docxLines('Harbour Trust', 'No. HT-2207')] });
  // Makes a new foot for each use. The default and the first page carry the same words, which may
  // appear only once, behind the footnote.
  const foot = () => new Footer({ children: [new Paragraph('Payable by 31 January & in full')] });
  const body = new Paragraph({
    children: [new TextRun('We rent you berth 7.'), new FootnoteReferenceRun(1)],
  });
  const letter = new Document({
    footnotes: { 1: { children: [new Paragraph('Not in winter.')] } },
    sections: [{ headers: { default: head }, footers: { default: foot(), first: foot() }, children: [body] }],
  });
  expect(await extract('letter.docx', await Packer.toBuffer(letter))).toEqual({
    ok: true,
    content:
      'Harbour Trust\nNo. HT-2207\n\nWe rent you berth 7.\n\nNot in winter.\n\nPayable by 31 January & in full',
  });
});

// A silent worker is ended by the 10 ms or by the 5,000 MB it seems to use. The reply of 64,001
// characters says ok and is still refused: the receiving side measures for itself.
test.each<[string, Conduct, { mb?: number; ms?: number }]>([
  ['timeout', () => {}, { ms: 10 }],
  ['memory', () => {}, { mb: 5000 }],
  ['crashed', (worker) => worker.emit('exit', 1), {}],
  ['textTooBig', (worker) => worker.emit('message', { ok: true, text: `${longest}aa` }), {}],
  [
    'overLimit',
    (worker, job) => {
      // The file is empty when the job is sent and grows only now, to one byte above the limit, so
      // the refusal has to come from the worker's own look at the size.
      truncateSync(job.fp, DOC_MAX_BYTES + 1);
      return doesItsJob(worker, job);
    },
    {},
  ],
])('a worker is killed at its first outcome: %s', async (key, conduct, limits) => {
  expect(await extract('a.pdf', '', conduct, limits)).toEqual(refusal(key));
});
