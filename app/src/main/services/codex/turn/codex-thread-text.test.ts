/*
 * Builds the thread rules at two levels and checks that the autonomy marker appears only in the
 * non-plan text.
 */
import { expect, test, vi } from 'vitest';
import { threadRulesText } from './codex-thread-text.ts';

vi.mock(import('../../access/perm-policy.ts'), async (real) => ({
  ...(await real()),
  // Held true for both levels, so a missing marker can only come from the level check, not from
  // forbidden edits.
  editsAllowed: () => true,
}));

test('who works by itself, and is to plan now, is not told to carry the task out', () => {
  const rules = (level: 'plan' | 'folder') =>
    threadRulesText({
      ...{ role: 'codex', level, readAnywhere: false, core: '', projectNote: '' },
      ...{ workingFolder: '/p', enabledRoots: ['/p'] },
    });
  expect([rules('plan'), rules('folder')].map((text) => text.includes('CONDUCT-AUTONOMY'))).toEqual([
    false,
    true,
  ]);
});
