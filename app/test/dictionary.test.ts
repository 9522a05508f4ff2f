import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { STRINGS } from '../src/shared/strings-dict.ts';

const sources = readdirSync('app/src', { recursive: true, encoding: 'utf8' }).filter(
  (file) => /\.(ts|html)$/.test(file) && !file.endsWith('.test.ts') && !file.startsWith('shared/strings'),
);

/** Keys written out in a lookup or in the page's markup; composed ones can't be seen from here. */
const USES =
  /(?<![\w.])(?:t|tp|i18n\.t|i18n\.tp|agent|i18n\.agent)\(\s*'([a-zA-Z0-9_.]+)'|data-i18n(?:-\w+)?="([^"]+)"/g;

test('every text that the code asks for is in the dictionary', () => {
  const missing = sources.flatMap((file) => {
    const keys = [...readFileSync(join('app/src', file), 'utf8').matchAll(USES)].map(
      ([, call, markup]) => call ?? markup,
    );
    return keys.filter((key) => key && !(key in STRINGS)).map((key) => `${file}: ${key}`);
  });
  expect(missing).toEqual([]);
});
