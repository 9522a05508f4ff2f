/*
 * Checks how askTextOf joins quotes, news, words and notes into one turn text, what it says when
 * there are only attachments, and when it warns of an interruption.
 */
import { expect, test } from 'vitest';
import { askTextOf } from './compose-ask.ts';

test('the turn text carries every quote in order and the words without the blanks around them', () => {
  // Only the string and the record with text survive; the empty string, the empty record and null
  // leave no blank quotation behind.
  const quotes = ['first\nsecond line', '', { text: 'b' }, {}, null];
  expect(askTextOf({ text: ' \n fix it \n', quotes, atts: [] })).toBe(
    '> first\n> second line\n\n> b\n\nfix it',
  );
  expect(askTextOf({ text: 'plain', quotes: 'not a list' })).toBe('plain');
  expect(askTextOf({ text: 'again', quotes: ['then'], news: ['since'] })).toBe('> then\n\n> since\n\nagain');
});

test('attachments without words still say something, no words and no attachments say nothing', () => {
  expect(askTextOf({ text: ' ', quotes: [], atts: [{ kind: 'image' }] })).toBe('Посмотри прикреплённое.');
  expect(askTextOf({ text: 'look', atts: [{ kind: 'image' }] })).toBe('look');
  expect(askTextOf({ text: '', atts: [] })).toBe('');
});

test('only a message cut off by a restart asks the agent to continue', () => {
  expect(askTextOf({ text: 'go', restartResume: true })).toMatch(
    /^\[App: interrupted\] .*finished steps\.\n\ngo$/,
  );
  // The flag has to be the boolean true: a string that reads the same adds no note.
  expect(askTextOf({ text: 'go', restartResume: 'true' })).toBe('go');
});
