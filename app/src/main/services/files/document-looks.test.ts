/*
 * Checks that letterLooks passes over a colour inside a table which the table's own style sets,
 * yet lists the same 365F91 for words outside it: Hake is named, Sole isn't.
 */
import { expect, test } from 'vitest';
import { letterLooks } from './document-looks.ts';

test('the colours of a table’s ready style are nobody’s marks, and another colour there is one', () => {
  const run = (text: string, colour: string) => `<r><rPr><color w:val="${colour}"/></rPr><t>${text}</t></r>`;
  const table = `<tbl><tblPr><tblStyle w:val="Light1"/></tblPr>${run('Sole', '365F91')}${run('Cod', 'C00000')}</tbl>`;
  const styles = `<style w:styleId="Light1"><name w:val="Light Shading"/><rPr><color w:val="365F91"/></rPr></style>`;
  expect(letterLooks([table + run('Hake', '365F91')], styles)).toEqual({
    'Colour:C00000': 'Cod\n',
    'Colour:365F91': 'Hake\n',
  });
});
