import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import { addProject } from './add-project.ts';
import { AGENTS, agentAtWork } from './agents-at-work.ts';
import { canKillDisks, dyingShare } from './dead-disk.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

/** After so many answers each share dies. Opening one takes some fifty. */
const DEATHS = [3, 9, 15, 18, 21, 24, 30, 40];
/** The shares die within half a minute, and an agent starts in a few seconds: with all cores busy either takes two minutes. */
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
    for (const [place, answers] of DEATHS.entries()) dyingShare(shares[place] ?? '', at('server'), answers);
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

test.runIf(canKillDisks()).each(AGENTS)(
  "a share that dies in the middle of %s's work is named to the agent, and the window goes on",
  async (agent) => {
    const work = await agentAtWork(agent, { 'plan.md': 'A plan' });
    const { page } = work.workspace;
    const share = join(tempFolder(), 'share');
    mkdirSync(share);
    const server = tempFolder();
    writeTree(server, { 'src/cart.ts': 'export const cart = [];' });
    const disk = dyingShare(share, server);
    writeFileSync(`${work.project}.next`, share);
    await addProject(page);
    await expect.poll(() => page.locator('.proj').count()).toBe(2);

    const list = work.tool('command', { executable: 'ls', argv: ['src'], cwd: share });
    const turn = work.turnIn(share, 'full', list, { ...list, say: 'Wait. '.repeat(30), pauseMs: 100 });
    const heard = () => JSON.stringify(work.service.requests.at(-1))?.includes('cart.ts');
    await expect.poll(heard, { timeout: STEP_LIMIT_MS }).toBe(true);
    disk.die();
    const [, told] = await turn;
    expect(told).toMatchObject({ ok: false, code: 'TASK_PROJECT_SILENT' });
    expect(await listed(page, work.project)).toMatchObject({ ok: true });
  },
  LIMIT_MS,
);
