// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { fixTerms } from './term-dictionary.ts';

test.each<[string, string, Record<string, string>?]>([
  ['клод,  код и ГИТХАБ, вс код', 'Claude Code и GitHub, VS Code'],
  ['клодовый гитхаб', 'клодовый GitHub'],
  ['спроси close про dipsik и githb', 'спроси Claude про DeepSeek и GitHub'],
  ['сделай git clone в Figma', 'сделай git clone в Figma'],
  ['close the cloud codes, open ai broke', 'close the cloud codes, OpenAI broke'],
  ['клод и си++ (икс', 'Клод и C++ X', { 'voice:mywords': 'Клод: клод\nC++: си++\nX: (икс, --' }],
  ['клод', 'клод', { 'voice:dictionary': '' }],
  ['клод', 'клод', { 'voice:fixwords': '0' }],
])('«%s» becomes «%s»', (heard, fixed, stored = {}) => {
  localStorage.clear();
  for (const [key, value] of Object.entries(stored)) localStorage.setItem(key, value);
  expect(fixTerms(heard)).toBe(fixed);
});
