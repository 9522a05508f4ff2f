/*
 * Pins down which file names count as build output, judged by the name alone.
 */
import { expect, test } from 'vitest';
import { isBuiltKind } from './made-file.ts';

// `bill-8a3f01c2.pdf` has the same hash as the logo, but office kinds are exempt.
test.each([
  ['assets/logo-BSCNiteP.png', true],
  ['logo.8a3f01c2.png', true],
  ['index.html', true],
  ['my-holidays.png', false],
  ['chart-2026-Q4.png', false],
  ['scan-20261224.jpg', false],
  ['plan-kitchen2.png', false],
  ['quarter-report-2026-Q4.docx', false],
  ['bill-8a3f01c2.pdf', false],
])('%s is part of a build: %s', (name, isBuilt) => {
  expect(isBuiltKind(name)).toBe(isBuilt);
});
