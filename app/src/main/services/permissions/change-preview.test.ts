import { expect, test } from 'vitest';
import { changePreview } from './change-preview.ts';

// Every PNG ends with the same bytes.
const photo = (own: string) =>
  `<img src="data:image/png;base64,${'aB+/'.repeat(5_000)}${own}AAAABJRU5ErkJggg==">`;
const HALL = 'use Depot;\n\nfn find() {}\n\nDepot::open();\n';

test.each([
  ['a line in the middle', 'a\nb\nc', 'a\nB\nc', '− b\n+ B'],
  [
    'the first line and the last',
    HALL,
    HALL.replaceAll('Depot', 'Stock'),
    '− use Depot;\n+ use Stock;\n⋮\n− Depot::open();\n+ Stock::open();',
  ],
  ['lines that come and go', 'a\nb\nc\nd', 'b\nc\nx\ny\nd', '− a\n⋮\n+ x\n+ y'],
  [
    'a photo that stands in the text',
    `a\n${photo('first+')}`,
    `a\n${photo('second')}`,
    '− <img src="data:image/png;base64,…first+AAAABJRU5ErkJggg==">\n+ <img src="data:image/png;base64,…secondAAAABJRU5ErkJggg==">',
  ],
  ['a file that is emptied', 'a\nb', '', '− a\n− b\n+ '],
])('%s', (_what, oldText, newText, text) => {
  expect(changePreview([{ oldText, newText }])).toEqual({ text, isCut: false });
});

test('a word that is renamed all over a long file shows the lines that hold it, and no others', () => {
  const lessons = '{\n  "klass": "7a",\n  "room": 7\n},\n'.repeat(400);
  const { text } = changePreview([{ oldText: lessons, newText: lessons.replaceAll('klass', 'form') }]);
  expect(text.split('\n⋮\n')).toEqual(Array(400).fill('−   "klass": "7a",\n+   "form": "7a",'));
});
