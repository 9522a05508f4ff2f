/*
 * Gives `letterLooks` small pieces of a letter's XML and compares the whole record it returns, so
 * a look too many fails as surely as a missing one.
 */
import { expect, test } from 'vitest';
import { letterLooks } from './document-looks.ts';

// `Light1` leads through the styles to 365F91, so `Sole` loses that colour inside the table, while
// `Hake`, outside it, keeps the same one.
test('the colours of a table’s ready style are nobody’s marks, and another colour there is one', () => {
  const run = (text: string, colour: string) => `<r><rPr><color w:val="${colour}"/></rPr><t>${text}</t></r>`;
  const table = `<tbl><tblPr><tblStyle w:val="Light1"/></tblPr>${run('Sole', '365F91')}${run('Cod', 'C00000')}</tbl>`;
  const styles = `<style w:styleId="Light1"><name w:val="Light Shading"/><rPr><color w:val="365F91"/></rPr></style>`;
  expect(letterLooks([table + run('Hake', '365F91')], styles)).toEqual({
    'Colour:C00000': 'Cod\n',
    'Colour:365F91': 'Hake\n',
  });
});

test('words that Word’s pen has marked look like those behind which LibreOffice has put the same colour', () => {
  const marked = (mark: string) => letterLooks([`<r><rPr>${mark}</rPr><t>30 days</t></r>`], '');
  const looks = { 'Colour:FFFF00': '30 days\n' };
  expect(marked('<highlight w:val="yellow"/>')).toEqual(looks);
  expect(marked('<shd w:fill="FFFF00" w:val="clear"/>')).toEqual(looks);
});
