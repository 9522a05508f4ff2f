import { expect, test } from 'vitest';
import { createTermScreen } from './term-screen.ts';

function shown(...chunks: (string | Uint8Array)[]): string[] {
  const screen = createTermScreen();
  for (const chunk of chunks) screen.feed(chunk);
  return screen.lines();
}
const letter = Buffer.from('ж');

test.each([
  ['a jump over a cell of an earlier frame', ['abcdef\r', 'AB\x1b[4GD'], ['ABcDef']],
  ['a character in two pieces', [letter.subarray(0, 1), letter.subarray(1)], ['ж']],
  ['a sequence in two pieces', ['ab\x1b', '[1', '0Gc'], ['ab       c']],
  ['titles, colours and modes', ['\x1b]0;title\x07a\x1b]0;title\x1b\\b\x1b[31m\x1b[?25lc\x1b(Bd'], ['abcd']],
  ['tabs, backspaces and other signs', ['a\tb\b\bc\x01\x7fd'], ['a      cd']],
  ['moves', ['one\r\ntwo\x1b[A\x1b[2D!\x1b[3;2Hx\x1b[1dy'], ['o!y', 'two', ' x']],
  ['a saved cursor', ['ab\x1b7cd\x1b8X\x1b[s\x1b[9GZ\x1b[uY'], ['abXY    Z']],
  ['erasing in a line', ['abcdef\x1b[3D\x1b[K'], ['abc']],
  ['erasing up to the cursor', ['one\r\nabc\x1b[2G\x1b[1J'], ['', '  c']],
  ['erasing everything keeps the rows and the cursor', ['one\r\ntwo\x1b[2J!'], ['', '   !']],
  ['an abandoned sequence', ['a\x1b[3\nb'], ['a', ' b']],
  ['an emoji', ['😀!'], ['😀!']],
])('%s', (_what, chunks, lines) => expect(shown(...chunks)).toEqual(lines));

test('long lines wrap, old rows go, and a saved cursor goes up with its text', () => {
  expect(shown('x'.repeat(600)).map((line) => line.length)).toEqual([512, 88]);
  expect(createTermScreen({ width: 80 }).width).toBe(512);
  const screen = createTermScreen({ maxRows: 3 });
  screen.feed('1\r\n2\x1b7\r\n3\r\n4\x1b8!');
  expect(screen.lines()).toEqual(['2!', '3', '4']);
});

test('a sequence without an end is given up and read as text', () => {
  expect(shown(`\x1b[${'1'.repeat(5000)}`).join('')).toBe(`[${'1'.repeat(5000)}`);
  expect(shown(`\x1b]${'a'.repeat(100)}`)).toEqual(['']);
});
