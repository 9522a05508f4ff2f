/*
 * Each bracketed equation goes through withSpelledEquations, and the tags still around it are
 * stripped, so the bare text shows that commas part the figures of a row and semicolons the rows.
 */
import { expect, test } from 'vitest';
import { withSpelledEquations } from './equations.ts';

const cells = (...texts: string[]) =>
  texts.map((text) => `<m:e><m:r><m:t>${text}</m:t></m:r></m:e>`).join('');

test.each([
  ['matrix', `<m:m><m:mr>${cells('1', '0')}</m:mr><m:mr>${cells('0', '1')}</m:mr></m:m>`, '(1, 0; 0, 1)'],
  ['two cases', `<m:eqArr>${cells('x=1', 'y=2')}</m:eqArr>`, '(x=1; y=2)'],
])('the figures of a %s stand apart', (_name, inside, text) => {
  const xml = withSpelledEquations(`<m:oMath><m:d><m:e>${inside}</m:e></m:d></m:oMath>`);
  expect(xml.replace(/<[^>]*>/g, '')).toBe(text);
});
