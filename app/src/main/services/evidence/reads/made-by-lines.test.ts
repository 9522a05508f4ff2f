/*
 * Checks which remembered lines are put before a chat's next prompt.
 */
import { expect, test } from 'vitest';
import { noteMade, withMade } from './made-by-lines.ts';

test('a chat model that is to make a picture again begins with the line that made it, and texts it reads itself', () => {
  noteMade('chat', 'draw blue', ['a.png', 'a.csv']);
  noteMade('chat', 'sort', ['a.csv']);
  noteMade('chat', 'write', ['b.docx']);
  // The readable a.csv was left out of the first key, so the same a.png replaces "draw blue" and
  // moves behind b.docx.
  noteMade('chat', 'draw red', ['a.png']);
  const told = withMade('chat', 'Once more, please');
  expect(told).toMatch(/\n\nb\.docx:\nwrite\n\na\.png:\ndraw red\n\nOnce more, please$/);
  expect(told).not.toMatch(/blue|sort/);
  expect(withMade('another', 'Hello')).toBe('Hello');
});
