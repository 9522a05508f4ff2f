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
const PACKED: Change = ['<h2>Prices</h2>\n', `${PACK}<h2>Prices</h2>\n`];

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
    'a section whose place was copied wrongly',
    GUIDE,
    PACKED,
    [['Light clothes.', 'Light clothes and a cap.']],
    true,
  ],
  ['a price', GUIDE, ['pay 10 €', 'pay 12 €'], [['from 11', 'from 12']], true],
  ['a sentence that was to go', GUIDE, ['<p>Light clothes.</p>\n', ''], [['pay 10', 'pay 12']], true],
  [
    'one that another edit has taken out',
    GUIDE,
    ['<p>Light clothes.</p>\n', ''],
    [['<h2>What to wear</h2>\n<p>Light clothes.</p>\n', '']],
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
])(
  'whether %s is missing after the other edits of the same answer',
  (_name, before, [old, text], others, isMissing) => {
    let file = before;
    const edits = createRefusedEdits();
    edits.noteAnswer('1');
    edits.note({ path: '/p/a.html', old, text }, () => file);
    edits.noteAnswer('1');
    file = changed(file, others);
    expect(edits.left().length > 0).toBe(isMissing);
    edits.noteAnswer('2');
    expect(edits.left().length > 0).toBe(isMissing);
  },
);

test.each<[string, string, Change, Change]>([
  [
    'made in other words',
    GUIDE,
    PACKED,
    ['<h2>Price</h2>\n', '<h2>Bring along</h2>\n<ul><li>a glass for your honey</li></ul>\n<h2>Price</h2>\n'],
  ],
  ['made with another figure', GUIDE, ['pay 8 €', 'pay 12 €'], ['Adults pay 10 €', 'It is 13 €']],
])(
  'an agent that knows of the refusal has decided on the edit by its next one: %s',
  (_name, before, [old, text], next) => {
    let file = before;
    const edits = createRefusedEdits();
    edits.note({ path: '/p/a.html', old, text }, () => file);
    edits.noteAnswer('2');
    expect(edits.left()).toHaveLength(1);
    file = changed(file, [next]);
    expect(edits.left()).toEqual([]);
  },
);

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

test('what an agent knows to be refused in one module it has made by the same lines in another, but not so in a letter', () => {
  const edits = createRefusedEdits();
  for (const path of ['/p/a.ts', '/p/a.html']) edits.note({ ...EDIT, path }, () => CODE);
  edits.noteMade({ path: '/p/b.ts', text: TWO });
  expect(edits.left()).toHaveLength(2);
  edits.noteAnswer('2');
  edits.noteMade({ path: '/p/b.ts', text: THREE });
  expect(edits.left()).toHaveLength(2);
  edits.noteMade({ path: '/p/b.ts', text: `// Doubles.\n${TWO}` });
  expect(edits.left()).toMatchObject([{ path: '/p/a.html' }]);
});

test('a section that an agent moves is taken out by the edit that copies its old place rightly', () => {
  const dates = '<table><tr><td>1871</td><td>The mill burns down</td></tr></table>\n';
  const saved = dates.replace('<tr>', '<tbody><tr>').replace('</tr>', '</tr></tbody>');
  let file = `<h1>Mill</h1>\n${saved}<p>Come and see.</p>\n`;
  const edits = createRefusedEdits();
  edits.note({ path: '/p/a.html', old: dates, text: '' }, () => file);
  file = file.replace('see.</p>\n', `see.</p>\n${dates}`);
  edits.noteAnswer('2');
  expect(edits.left()).toHaveLength(1);
  file = file.replace(saved, '');
  expect(edits.left()).toEqual([]);
});

test('an edit that was meant for another file is made there', () => {
  const edits = createRefusedEdits();
  edits.note({ path: '/p/a.ts', old: '.note { color: red; }', text: '.note { color: green; }' }, () => CODE);
  edits.noteMade({ path: '/p/a.css', text: '.note { color: green; }' });
  expect(edits.left()).toEqual([]);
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
  expect(end('e', 'Adults pay 10', 'Adults pay 12', true)).toEqual({ madeGood: ['b'] });
  turn.refusedEdits.noteAnswer('2');
  expect(end('f', '<h2>Price</h2>\n', `${PACK}<h2>Price</h2>\n`, true)).toEqual({ madeGood: ['a', 'c'] });
  expect(turn.refusedEdits.left()).toEqual([]);
});

test('who looked for a text in a file that never held it, and then changes another one, has found its place', () => {
  const edits = createRefusedEdits();
  edits.noteAnswer('1');
  edits.note({ path: '/p/page.ts', old: 'No hires yet.', text: 'Time for a ride!' }, () => 'draw(hires);\n');
  edits.note({ path: '/p/page.md', old: 'The hire, 3 euros', text: '4 euros' }, () => 'The hire: 3 euros\n');
  const other = { path: '/p/texts.ts', text: "'Where shall we go?'" };
  edits.noteMade(other);
  expect(edits.left()).toHaveLength(2);
  edits.noteAnswer('2');
  edits.noteMade(other);
  expect(edits.left().map(({ path }) => path)).toEqual(['/p/page.md']);
});
