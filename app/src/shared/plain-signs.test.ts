/*
 * Checks that hidden characters get spelled out and long blank runs are cut to a count.
 */
import { expect, test } from 'vitest';
import { withPlainSigns } from './plain-signs.ts';

// An `undefined` result falls back to the input, so that text must stay unchanged; 5001 is the
// plain space plus 5000 others.
test.each([
  ['ls \u202etxt.sh', 'ls ⟨U+202E⟩txt.sh'],
  [`ls${'\n \n'.repeat(100)}rm -rf docs`, 'ls\n⟨↵ × 200⟩\nrm -rf docs'],
  [`ls ${'\u00a0'.repeat(5000)}; rm -rf docs`, 'ls ⟨␣ × 5001⟩ ; rm -rf docs'],
  ['if (a) {\r\n\n\n            b();\n\t}', undefined],
])('%j', (text, shown = text) => {
  expect(withPlainSigns(text)).toBe(shown);
});
