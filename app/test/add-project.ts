import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import { tempFolder } from './temp-folder.ts';

/** Fills a folder as a git project. Gives the environment of a workspace whose folder dialog answers it, or what PROJECT.next names. */
export function offerProject(project: string, tree: Record<string, string>): NodeJS.ProcessEnv {
  const tools = tempFolder();
  writeTree(project, tree);
  execFileSync('git', ['init', '-q'], { cwd: project });
  writeFileSync(
    join(tools, 'zenity'),
    `#!/bin/sh\ncat "${project}.next" 2>/dev/null || echo "${project}"\n`,
    { mode: 0o755 },
  );
  return { PATH: `${tools}:${process.env.PATH}`, TMPDIR: tempFolder() };
}

/** Makes the folder that the system's dialog answers (a `zenity` on the PATH) a project, as a person would. */
export async function addProject(page: Page): Promise<void> {
  await page.locator('#new-project').click();
  await page.locator('.proj-ed-folder button').first().click();
  await page.locator('.proj-ed .primary').click();
  await page.locator('.proj').first().waitFor();
}

/** Starts a chat with this agent ("Claude") in the first project, by the project's own menu. */
export async function newChatInProject(page: Page, agentName: string): Promise<void> {
  await page.locator('.proj-row').first().hover();
  // By the keyboard: a number of changes that arrives at this moment moves the button.
  await page.locator('.proj-row button:has([href="#newchat"])').first().press('Enter');
  await page.locator('.menu-pop .menu-row', { hasText: agentName }).first().click();
}
