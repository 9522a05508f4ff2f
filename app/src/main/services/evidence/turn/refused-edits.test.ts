import { expect, test } from 'vitest';
import { madeGoodBy } from './made-good.ts';
import { createRefusedEdits } from './refused-edits.ts';
import { createTurnSteps } from './turn-steps.ts';

const GUIDE = `<h1>Open day</h1>
<p>Saturday, from 11 to 16.</p>
<h2>What to wear</h2>
<p>Light clothes.</p>
<h2>Price</h2>
<p>Adults pay 10 €.</p>
<p class="note">Allergic to stings? Tell us beforehand.</p>
`;
const WARNING = '<p class="note">Allergic to stings? Tell us beforehand.</p>\n';
const PACK = '<h2>What to pack</h2>\n<p>A jar for honey.</p>\n';
const CODE = 'import { a } from "./a.ts";\n\nexport function one(n: number): number {\n  return n;\n}\n';
const TWO = 'export function two(n: number): number {\n  return n * 2;\n}\n';

type Change = readonly [old: string, text: string];
const changed = (file: string, changes: readonly Change[]) =>
  changes.reduce((now, [old, text]) => now.replace(old, () => text), file);

test.each<[string, string, Change, Change[], boolean]>([
  [
    'a warning that was taken out below and never put in above',
    GUIDE.replace(WARNING, ''),
    ['<p>Saturday, from 11 to 16.</p>\n', `<p>Saturday, from 11 to 16.</p>\n${WARNING}`],
    [['<h1>Open', '<style>.note { color: white; }</style>\n<h1>Open']],
    true,
  ],
  [
    'the same where it is taken out only then',
    GUIDE,
    ['<p>Saturday, from 11 to 16.</p>\n', `<p>Saturday, from 11 to 16.</p>\n${WARNING}`],
    [[WARNING, '']],
    true,
  ],
  [
    'a section whose place was copied wrongly, after another edit',
    GUIDE,
    ['<h2>Prices</h2>\n', `${PACK}<h2>Prices</h2>\n`],
    [['Light clothes.', 'Light clothes and a cap.']],
    true,
  ],
  [
    'it, after it was made in other words',
    GUIDE,
    ['<h2>Prices</h2>\n', `${PACK}<h2>Prices</h2>\n`],
    [['<h2>Price</h2>\n', '<h2>Pack this</h2>\n<ul><li>a jar for the honey</li></ul>\n<h2>Price</h2>\n']],
    false,
  ],
  ['a price', GUIDE, ['pay 10 €', 'pay 12 €'], [['from 11', 'from 12']], true],
  [
    'one that is now higher still',
    GUIDE,
    ['pay 10 €', 'pay 12 €'],
    [['Adults pay 10 €', 'It is 13 €']],
    false,
  ],
  [
    'one that was copied wrongly and is told in another sentence',
    GUIDE,
    ['pay 8 €', 'pay 12 €'],
    [['Adults pay 10 €', 'The ticket is 12 €']],
    false,
  ],
  ['a sentence that was to go', GUIDE, ['<p>Light clothes.</p>\n', ''], [['pay 10', 'pay 12']], true],
  ['one that has gone', GUIDE, ['<p>Light clothing.</p>\n', ''], [['<p>Light clothes.</p>\n', '']], false],
  [
    'what was said otherwise in that very place',
    GUIDE,
    ['Light clothes.</p>\n', 'Light clothes.</p>\n<p>Bring a cap.</p>\n'],
    [['Light clothes.</p>\n', 'Light clothes.</p>\n<p>Cover your head!</p>\n']],
    false,
  ],
  [
    'one of two places with the same name',
    'Captain Olson came aboard.\nThen Olson slept.\n',
    ['Captain Olson come', 'Captain Olsen come'],
    [['Then Olson', 'Then Olsen']],
    true,
  ],
  [
    'a function, beside another one',
    CODE,
    ['  return n;\n}\n', `  return n;\n}\n\n${TWO}`],
    [['import', `${TWO.replace('two', 'three')}import`]],
    true,
  ],
  ['what was there before', GUIDE, ['pay 8 €', 'pay 10 €'], [], false],
  ['a sign', GUIDE, ['16.</p>', '16!</p>'], [['pay 10', 'pay 12']], true],
  ['a sign that has come', GUIDE, ['16.</p>', '16!</p>'], [['to 16.', 'to 16!']], false],
])('whether %s is still missing', (_name, before, [old, text], later, isMissing) => {
  let file = before;
  const edits = createRefusedEdits();
  edits.note({ path: '/p/a.html', old, text }, () => file);
  file = changed(file, later);
  for (const [was, now] of later) edits.noteMade({ path: '/p/a.html', old: was, text: now });
  expect(edits.left().length > 0).toBe(isMissing);
});

const EDIT = { path: '/p/a.ts', old: ' n;\n}\n', text: ` n;\n}\n\n${TWO}` };
const THREE = TWO.replaceAll('two', 'three');

test('an edit of a file that had grown too long is made by a new file, and not by the same words in another', () => {
  const edits = createRefusedEdits();
  edits.note(EDIT, () => CODE);
  edits.noteMade({ path: '/p/b.ts', text: TWO });
  edits.noteMade({ path: '/p/c.ts', text: THREE }, true);
  expect(edits.left()).toHaveLength(1);
  edits.noteMade({ path: '/p/d.ts', text: `// Doubles.\n${TWO}` }, true);
  expect(edits.left()).toEqual([]);
});

test('a section that an agent moves is taken out by the edit that copies its old place rightly', () => {
  const dates = '<table><tr><td>1871</td><td>The mill burns down</td></tr></table>\n';
  const saved = dates.replace('<tr>', '<tbody><tr>').replace('</tr>', '</tr></tbody>');
  let file = `<h1>Mill</h1>\n${saved}<p>Come and see.</p>\n`;
  const edits = createRefusedEdits();
  const make = (old: string, text: string) => {
    file = file.replace(old, text);
    edits.noteMade({ path: '/p/a.html', old, text });
  };
  edits.note({ path: '/p/a.html', old: dates, text: '' }, () => file);
  make('see.</p>\n', `see.</p>\n${dates}`);
  expect(edits.left()).toHaveLength(1);
  make(saved, '');
  expect(edits.left()).toEqual([]);
});

test('an edit that was meant for another file is made there', () => {
  const edits = createRefusedEdits();
  edits.note({ path: '/p/a.ts', old: '.note { color: red; }', text: '.note { color: green; }' }, () => CODE);
  edits.noteMade({ path: '/p/a.css', text: '.note { color: green; }' });
  expect(edits.left()).toEqual([]);
});

test('who has read the file again and then changes it has thought better of the refused edit', () => {
  for (const [look, left] of [
    ['{"file_path":"/p/b.ts"}', 1],
    ['{"file_path":"/p/a.ts"}', 0],
  ] as const) {
    const edits = createRefusedEdits();
    edits.note(EDIT, () => CODE);
    edits.noteLook(look);
    expect(edits.left()).toHaveLength(1);
    edits.noteMade({ path: '/p/a.ts', text: 'return -n;' });
    expect(edits.left()).toHaveLength(left);
  }
});

test('the step of a refused edit names what is missing, and is made good by the step that brings it', () => {
  const turn = createTurnSteps();
  let file = GUIDE;
  const end = (id: string, old: string, text: string, isMade: boolean) => {
    const path = '/p/a.html';
    if (isMade) file = file.replace(old, text);
    if (isMade) turn.refusedEdits.noteMade({ path, text });
    else turn.refusedEdits.note({ path, old, text }, () => file);
    const args = JSON.stringify({ path, old_text: old, new_text: text });
    const word = isMade ? 'SUCCEEDED' : 'FAILED';
    return madeGoodBy(turn, id, { name: 'varnolt_file_edit', args, target: path, word }, '{}');
  };
  expect(end('a', '<h2>Prices</h2>\n', `${PACK}<h2>Prices</h2>\n`, false)).toEqual({
    missingEdit: { words: 'What to pack…' },
  });
  expect(end('b', 'pay 10', 'pay 12', false)).toEqual({ missingEdit: { words: 'pay 12' } });
  expect(end('c', '<p>Light clothes.</p>', '', false)).toEqual({
    missingEdit: { words: 'Light clothes.', isRemoval: true },
  });
  expect(end('d', '11 to 16', '10 to 16', true)).toEqual({});
  expect(end('e', '<h2>Price</h2>\n', `${PACK}<h2>Price</h2>\n`, true)).toEqual({ madeGood: ['a'] });
  expect(end('f', 'pay 10', 'pay 12', true)).toEqual({ madeGood: ['b'] });
  // No number of other edits makes good what was to go.
  expect(end('g', '10 to 16', '10 to 17', true)).toEqual({});
  expect(turn.refusedEdits.left()).toHaveLength(1);
});
