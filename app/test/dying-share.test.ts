import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import { canKillDisks, dyingShare } from './dead-disk.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

/** After so many answers each share dies. Opening one takes some fifty. */
const DEATHS = [3, 9, 15, 18, 21, 24, 30, 40];
/** The shares die within half a minute, with all cores busy within two. */
const STEP_LIMIT_MS = 180_000;
/** Other tests that look at every disk hang as long as these. */
const LIMIT_MS = 300_000;

const listed = (page: Page, folder: string) => page.evaluate((near) => window.sundrel.listDir(near), folder);

test.runIf(canKillDisks())(
  'network shares may die at any moment while they are opened: the window goes on, and closes',
  async () => {
    const folder = tempFolder();
    const at = (name: string) => join(folder, name);
    writeTree(at('near'), { 'plan.md': 'A plan' });
    writeTree(at('server'), {
      '.git/HEAD': 'ref: refs/heads/main',
      '.gitignore': 'out',
      'src/cart.ts': 'export const cart = [];',
    });
    const projects = DEATHS.map((answers) => at(`project ${answers}`));
    // Every other one only holds a share.
    const shares = projects.map((project, place) => (place % 2 ? join(project, 'data') : project));
    for (const share of shares) mkdirSync(share, { recursive: true });
    const workspace = await startWorkspace({ home: at('home'), data: at('data') });
    onTestFinished(() => workspace.stop());
    const { page } = workspace;
    // The person's own, but opened only once the shares are there: no share comes while its empty folder is being read.
    await page.evaluate(
      async (paths) => {
        await window.sundrel.setProjects([], paths);
        const list = paths.map((path) => ({ path, enabled: true }));
        localStorage.setItem('sundrel.projects', JSON.stringify(list));
      },
      [...projects, at('near')],
    );
    for (const [place, answers] of DEATHS.entries())
      await dyingShare(shares[place] ?? '', at('server'), answers);
    await workspace.reload();
    const missing = async () => {
      await page.evaluate((paths) => Promise.all(paths.map(window.sundrel.pathExists)), projects);
      return page.locator('.proj.broken').count();
    };
    await expect.poll(missing, { timeout: STEP_LIMIT_MS }).toBe(projects.length);
    expect(await listed(page, at('near'))).toMatchObject({ ok: true });
    await workspace.stop();
  },
  LIMIT_MS,
);
