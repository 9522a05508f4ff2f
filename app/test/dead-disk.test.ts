/*
 * Plays a person at work with six projects when five of them stop answering at once. Each project
 * is a small git repository, and `killDisk` then mounts a file system that nobody serves over
 * every folder but `shop`. While those five hang, a chat with Claude, the document search, the git
 * status and a folder listing must still answer for the one that lives. At the end the disks are
 * revived, and the same page must show all six projects as before, without a reload.
 */
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import { canKillDisks, killDisk } from './dead-disk.ts';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

test.runIf(canKillDisks() && realClaudeMayRun())(
  'disks that stop answering hold up nothing but their own projects, which are back by themselves',
  async () => {
    const folder = tempFolder();
    const at = (name: string) => join(folder, name);
    const shares = ['share', 'share 2', 'share 3', 'share 4', 'share 5'].map(at);
    const projects = [at('shop'), ...shares];
    // `plan.md` is never committed, so each project has exactly one change. That is why six
    // projects count as changed, and why `shop` later reports a count of 1.
    for (const project of projects) {
      writeTree(project, { 'plan.md': 'A plan' });
      execFileSync('git', ['init', '-q'], { cwd: project });
    }
    const service = await startClaudeService('Noted.');
    installRealClaude(at('home'), service.url);
    const workspace = await startWorkspace({
      home: at('home'),
      data: at('data'),
      env: { LANGUAGE: 'en' },
    });
    // Vitest runs these hooks in reverse order, so the disks killed further down are revived
    // before the workspace is stopped, even when the test fails halfway.
    onTestFinished(async () => {
      await workspace.stop();
      service.close();
    });
    const { page } = workspace;
    await page.evaluate(async (paths) => {
      localStorage.setItem(
        'sundrel.projects',
        JSON.stringify(paths.map((path) => ({ path, enabled: true }))),
      );
      await window.sundrel.setProjects(paths, paths);
    }, projects);
    await workspace.reload();
    // All six must have been seen with their change before the disks die, since a mount hides the
    // repository beneath it.
    await expect.poll(() => page.locator('.proj.changed').count()).toBe(6);

    const disks = shares.map(killDisk);
    const claude = page.locator('.agent-col[data-agent="claude"]');
    await page.locator('.agent-toggle[data-agent="claude"]').click();
    await claude.locator('.input').fill('Remember apricot');
    await page.keyboard.press('Enter');
    await claude.locator('.bubble-row.bot:has(.answer-foot)', { hasText: 'Noted.' }).waitFor();
    await page.evaluate(() => window.dispatchEvent(new Event('focus')));
    await expect.poll(() => page.locator('.proj.broken').count()).toBe(5);
    await workspace.shot('dead-disk');
    // One call that hangs would keep `Promise.all` from ever settling, so an answer here proves
    // that none of the three waits for a dead disk.
    const [found, states, listing] = await page.evaluate(
      (shop) =>
        Promise.all([
          window.sundrel.searchDocs('plan'),
          window.sundrel.gitStatusAll(),
          window.sundrel.listDir(shop),
        ]),
      at('shop'),
    );
    // `toMatchObject` compares the length of arrays too: `plan.md` lies in all six projects, yet
    // only the hit in `shop` may come back.
    expect(found).toMatchObject({ ok: true, hits: [{ path: at('shop/plan.md') }] });
    expect(states).toMatchObject({ ok: true, projects: [{ dir: at('shop'), count: 1 }] });
    expect(listing).toMatchObject({ ok: true });

    for (const disk of disks) disk.revive();
    await expect.poll(() => page.locator('.proj.broken').count()).toBe(0);
    await expect.poll(() => page.locator('.proj.changed').count()).toBe(6);
  },
);
