/*
 * Checks when a command's change counts as ordered by its line, and when a chart drawn anew
 * replaces a picture that must be asked about.
 */
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { noteLeft } from './agents-left.ts';
import { isByOrder, replacesPicture } from './own-output.ts';

const LETTERS = ['/shop/out/bill-H012.docx', '/shop/out/bill-H171.docx', '/shop/out/bill-H200.docx'];

// The number tells how many of LETTERS, from the first, must match. In the last case "H012" is a
// word of the line, but "bill" and "docx" are not: "bills" is another word.
test.each([
  ["for h in ('H012', 'H171'):\n d = Document('out/bill-%s.docx' % h); d.add_paragraph('PS'); d.save()", 2],
  ["d = Document('out/bill-H012.docx'); d.add_paragraph('PS'); d.save()", 1],
  ["for f in glob('out/*.docx'):\n d = Document(f); d.add_paragraph('PS'); d.save(f)", 3],
  ['for h in H012 H171; do cp new.docx out/bill-$h.docx; done', 2],
  ['for n in 012 171 200; do cp new.docx out/bill-H$n.docx; done', 3],
  [`for a in 01 17; do for b in 1 2; do cp new.docx out/bill-H\${a}\${b}.docx; done; done`, 3],
  ['import bills; bills.write_all()', 0],
  ["import bills; bills.write('H012', 'H171')", 0],
])(
  'only a letter that the line itself names or looks for holds what the agent put there by order: %s',
  (line, count) => {
    // Without `outputKind` the line itself is judged; the empty map leaves no program of the agent
    // to match.
    const change = { operation: 'edit_file', beforeRevision: 'old', content: '' } as const;
    expect(LETTERS.map((path) => isByOrder({ ...change, path }, line, new Map()))).toEqual(
      LETTERS.map((_, at) => at < count),
    );
  },
);

test('after a restart a chart of an agent is drawn anew without a question, unless somebody else has changed it or brought an older one back', () => {
  vi.stubEnv('VARNOLT_USER_DATA', tempFolder());
  const path = '/shop/chart.png';
  // The order matters: the last one noted is the latest state.
  for (const drawing of ['older drawing', 'as the agent drew it']) noteLeft(path, drawing, { isMade: true });
  const change = { path, operation: 'edit_file', content: '', outputKind: 'PLAIN' } as const;
  const made = { at: '', hash: 'new', size: 9 };
  // No command's output has been noted for this path, as after a restart, so only the noted states
  // can spare the question.
  const asks = (beforeRevision: string) => replacesPicture('claude-1', { ...change, made, beforeRevision });
  const found = ['as the agent drew it', 'as somebody cut it', 'older drawing'];
  expect(found.map(asks)).toEqual([false, true, true]);
});
