import { expect, test } from 'vitest';
import { mergeText } from './merge-text.ts';

test.each([
  ['a\nb\nc\nd\n', 'a\nb, typed\nc\nd\n', 'A\nb\nc\nD\n', 'A\nb, typed\nc\nD\n'],
  // At the end of a text without a last line end, where both write on.
  ['a\nThe end.', 'a\nThe end. Thanks!', 'a\nThe end.\n\n## More', 'a\nThe end. Thanks!\n\n## More'],
  ['a\n', 'a\nmine\n', 'a\ntheirs\n', 'a\nmine\ntheirs\n'],
  [
    '| Sand | 0.5 t | 900 |',
    '| Clean sand | 0.5 t | 900 |',
    '| Sand | 0.5 t | 1 100 |',
    '| Clean sand | 0.5 t | 1 100 |',
  ],
  ['6 500 ₽', '6 700 ₽', '7 500 ₽', undefined],
  ['6&nbsp;500 ₽', '6&nbsp;700 ₽', '7&nbsp;500 ₽', undefined],
  ['1 000,50 ₽', '2 000,50 ₽', '1 000,75 ₽', undefined],
  ['12 500 000 ₽', '13 500 000 ₽', '12 500 900 ₽', undefined],
  ['6,5', '6,7', '7,5', undefined],
  // An agent adds a column while somebody corrects a name.
  [
    '1;Kiefer;Uffing\n2;Lenz;Au\n',
    '1;Kiefer-Braun;Uffing\n2;Lenz;Au\n',
    '1;Kiefer;Uffing;k@a.example\n2;Lenz;Au;\n',
    '1;Kiefer-Braun;Uffing;k@a.example\n2;Lenz;Au;\n',
  ],
  [
    'Kiefer,3,Uffing\n',
    'Kiefer-Braun,3,Uffing\n',
    'Kiefer,3,Uffing,k@a.example\n',
    'Kiefer-Braun,3,Uffing,k@a.example\n',
  ],
  // So in any row, also where the new cell holds the same as the one beside it.
  ['Lenz;Au\nMai;\n', 'Lenz;Au\nMai-Groß;3\n', 'Lenz;Au;\nMai;;\n', 'Lenz;Au;\nMai-Groß;3;\n'],
  ['Lenz,Au\nMai,Au\n', 'Lenz,Au\nGroß,Au\n', 'Lenz,Au,x\nMai,Au,y\n', 'Lenz,Au,x\nGroß,Au,y\n'],
  // Two paragraphs of a page that is one line.
  [
    '<h1>Fox</h1><p>It lives.</p><p>It eats.</p>',
    '<h1>Fox</h1><p>It lives.</p><p>It eats soup.</p>',
    '<h1>Fox</h1><p>It lives here.</p><p>It eats.</p>',
    '<h1>Fox</h1><p>It lives here.</p><p>It eats soup.</p>',
  ],
  // Both add a cell to one row.
  ['Lenz;Au\n', 'Lenz;Au;typed\n', 'Lenz;Au;new\n', undefined],
  // Both add the same line.
  ['a\nc\nd\n', 'a\nb\nc\nd\n', 'a\nb\nc\ne\n', 'a\nb\nc\ne\n'],
  ['a\nb\nc\n', 'a\nb typed\nc\n', 'Another text\n', undefined],
  // An empty line is filled that the other takes out, or the end of the last one goes.
  ['a\n\nb\n', 'a\nTyped\nb\n', 'a\nb\n', 'a\nTyped\nb\n'],
  ['a\n\nb\n', 'a\nTyped\nb\n', 'a\nB\n', undefined],
  ['a\nb\n', 'a\nb\nTyped', 'a\nb', 'a\nb\nTyped'],
  ['', 'Typed', 'Theirs', undefined],
  ['a\n', 'a', 'Typed', undefined],
  // The other sorts the rows.
  ['Ott;3\nLenz;3\nAu;3\n', 'Ott;3\nLenz;3\nAu;4\n', 'Au;3\nLenz;3\nOtt;3\n', 'Au;4\nLenz;3\nOtt;3\n'],
])('%j, changed to %j and to %j', (before, own, other, merged) => {
  expect(mergeText(before, own, other)).toBe(merged);
});

test('where both have changed the same words, those of the chosen side stand, and all else is joined', () => {
  const sides = [
    '60 pieces | 6 500 ₽\nBack door.\n',
    '60 pieces | 6 700 ₽\nBack door.\nMarta\n',
    '62 pieces | 7 500 ₽\nThe back door.\n',
  ] as const;
  expect([mergeText(...sides), mergeText(...sides, 'own'), mergeText(...sides, 'other')]).toEqual([
    undefined,
    '62 pieces | 6 700 ₽\nThe back door.\nMarta\n',
    '62 pieces | 7 500 ₽\nThe back door.\nMarta\n',
  ]);
});
