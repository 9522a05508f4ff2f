import { expect, test } from 'vitest';
import { sliceUnicodeChunk, sourceTextCoverage, stripPromptEcho } from './text.ts';

test('slices never split a character and give the whole text back', () => {
  const text = 'a😀b';
  expect(sliceUnicodeChunk(text, 2)).toMatchObject({ offset: 1, content: '😀b' });
  const pieces: string[] = [];
  for (let offset: number | undefined = 0; offset !== undefined; ) {
    const piece = sliceUnicodeChunk(text, offset, 2);
    pieces.push(piece.content);
    offset = piece.nextOffset;
  }
  expect(pieces).toEqual(['a', '😀', 'b']);
  expect(sliceUnicodeChunk(undefined)).toMatchObject({ content: '', totalChars: 0, nextOffset: undefined });
  expect(sliceUnicodeChunk('ab', 9)).toMatchObject({ content: '', offset: 2, truncated: false });
});

test.each([
  [-1, 1, 'offset must'],
  [1.5, 1, 'offset must'],
  ['3', 1, 'offset must'],
  [0, 0, 'maxUnits must'],
  [0, 1, 'too small'],
])('refuses offset %j with limit %j', (offset, limit, message) => {
  expect(() => sliceUnicodeChunk('😀', offset as number, limit)).toThrow(message);
});

test('coverage ends where the shown text differs, never inside a character', () => {
  expect(sourceTextCoverage('ab', 'ab', true)).toEqual({
    contentMatchesSource: true,
    sourceTotalChars: 2,
    sourcePrefixEnd: 2,
  });
  expect(sourceTextCoverage('a😀', 'a😁', true).sourcePrefixEnd).toBe(1);
  expect(sourceTextCoverage('ab', 'ab', false).contentMatchesSource).toBe(false);
});

test('leading echo paragraphs go; a real prompt with the same verb stays', () => {
  const echo = 'Rewrite the message below and return only the prompt.';
  expect(stripPromptEcho(`${echo}\n\n> ${echo}\n\nA cat\n  \nin a hat`)).toBe('A cat\n\nin a hat');
  expect(stripPromptEcho(' Создай сайт-визитку\n\nдля гончара ')).toBe('Создай сайт-визитку\n\nдля гончара');
  expect(stripPromptEcho(`${echo}\n\n`)).toBe(echo);
});
