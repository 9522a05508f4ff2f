/*
 * Builds small LibreOffice files in memory and reads them with extractOdf. One test checks the
 * text and typed cells of a list with repeated cells and rows, the other that styled spans leave
 * the words of lists and letters whole.
 */
import { expect, test } from 'vitest';
import { odfWith } from '../testing/documents.ts';
import { extractOdf } from './read-odf.ts';

test('the empty cells to the end of a LibreOffice list take no room, however many rows it has', async () => {
  const cell = (text: string, more = '') =>
    `<table:table-cell${more}><text:p>${text}</text:p></table:table-cell>`;
  const empty = (what: string, count: number) => ` table:number-${what}-repeated="${count}"`;
  const row = (...cells: string[]) =>
    `<table:table-row>${cells.join('')}<table:table-cell${empty('columns', 16_381)}/></table:table-row>`;
  // The second entry stands for rows 2 and 3, so Bo is in row 4. Its first cell counts twice,
  // which puts the formula into the third column.
  const rows = [
    row(cell('Ada'), cell('7', ' office:value="7"')),
    `<table:table-row${empty('rows', 2)}><table:table-cell${empty('columns', 16_384)}/></table:table-row>`,
    row(cell('Bo', empty('columns', 2)), cell('14', ' office:value="14" table:formula="of:=[.B1]*2"')),
  ];
  const body = `<office:spreadsheet><table:table table:name="May">${rows.join('')}</table:table></office:spreadsheet>`;
  const { text, cells } = extractOdf(
    await odfWith({ 'content.xml': `<office:body>${body}</office:body>` }),
    {},
  );
  expect(text).toBe('# May\nAda\t7\n\n\nBo\tBo\t14');
  // Rows lie at their own number, so index 0 is skipped, as are the empty rows 2 and 3.
  const [, first, , , fourth] = cells?.get('May') ?? [];
  // A formula keeps its references as distances, column first: from C4 to B1 is one column left
  // and three rows up, hence [-1,-3].
  expect([first, fourth]).toEqual([
    ['Ada', '7'],
    ['Bo', 'Bo', '=[-1,-3]*2'],
  ]);
});

test.each(['spreadsheet', 'text'])(
  'what LibreOffice parts when it saves a file stays one word (%s)',
  async (kind) => {
    const words = async (sent: string, name: string) => {
      const note = `<office:annotation><text:p>${sent}</text:p></office:annotation>`;
      const cells = `<table:table-row><table:table-cell>${note}<text:p>${name}</text:p></table:table-cell></table:table-row>`;
      const body = `<office:${kind}><table:table table:name="May">${cells}</table:table></office:${kind}>`;
      return extractOdf(await odfWith({ 'content.xml': `<office:body>${body}</office:body>` }), {}).text;
    };
    const span = (text: string) => `<text:span text:style-name="T1">${text}</text:span>`;
    expect(await words(span('To be paid'), `Jewel${span('ler')}`)).toBe(
      await words('To be paid', 'Jeweller'),
    );
  },
);
