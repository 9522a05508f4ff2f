/*
 * Follows one project folder through two changes on disk. `folderWithRules` answers from the last
 * look and starts the next one, so the test polls until the answer catches up.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { folderWithRules, lookForAgentRules } from './agent-rules.ts';

test('a folder is told with the rules that lie in it, as they were at the last look', async () => {
  const root = tempFolder();
  const rules = ['CLAUDE.md', 'AGENTS.md'].map((name) => join(root, name)) as [string, string];
  writeFileSync(rules[0], 'Tabs only');
  // A folder with a rule's name must not be listed.
  mkdirSync(rules[1]);
  lookForAgentRules([root]);
  // The first look is still waiting for the disk here.
  expect(folderWithRules(root)).toBe(root);
  await expect
    .poll(() => folderWithRules(root))
    .toBe(`${root} (rules of this project, read them first: ${rules[0]})`);
  rmSync(rules[0]);
  await expect.poll(() => folderWithRules(root)).toBe(root);
});
