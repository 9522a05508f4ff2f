/*
 * Compares pairs of small design systems, written as JSON, by the lines that `designInWords` tells
 * of them. The cases are a changed system, a new one and a text that can't be read.
 */
import { expect, test } from 'vitest';
import { setCurrentLang } from '../ui-lang.ts';
import { designInWords } from './in-words.ts';

const system = (accent: string, disabled: string, ...sizes: string[]) =>
  JSON.stringify({
    color: {
      themes: [{ id: 'dark', name: 'Dark' }],
      tokens: [{ name: 'accent', value: { dark: accent } }],
    },
    spacing: { tokens: sizes.map((value, index) => ({ name: `s${index + 1}`, value })) },
    components: { tokens: [{ name: 'save', kind: 'button', states: { disabled: { bg: disabled } } }] },
  });

test('a value is told with the token, the theme and the state that it belongs to', () => {
  setCurrentLang('en');
  // The first size is 4px in both systems, so only the added `s2` is told.
  const before = system('#3366ff', '{hover}', '4px');
  expect(designInWords(before, system('#2255ee', '{panel}', '4px', '8px'))).toEqual([
    'Palette › accent: dark #3366ff → #2255ee',
    'Components › save: states › Disabled › Background {hover} → {panel}',
    'New: Spacing › s2',
  ]);
  expect(designInWords(undefined, before)).toEqual([
    'New: Palette › accent',
    'New: Spacing › s1',
    'New: Components › save',
  ]);
  // A lone brace is no JSON, and gives no lines instead of an error.
  expect(designInWords(before, '{')).toEqual([]);
});
