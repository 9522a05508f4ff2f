/*
 * Checks that `offer` refuses a name already in the shared `calls` table.
 */
import { expect, test } from 'vitest';
import { calls, offer } from './index.ts';

test('a second offer of a name throws and changes nothing', () => {
  offer({ codexBranchTitle: () => 'first' });
  // The new name comes first, so a partial write would show in the keys below.
  expect(() => offer({ studioCommand: () => 'new', codexBranchTitle: () => 'second' })).toThrow(
    'Offered a second time: codexBranchTitle',
  );
  expect([calls.codexBranchTitle(), Object.keys(calls)]).toEqual(['first', ['codexBranchTitle']]);
});
