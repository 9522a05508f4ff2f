import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import { canKillDisks, killDisk } from './dead-disk.ts';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

const COUNT = 40;

test.runIf(canKillDisks() && realClaudeMayRun())(
  'among forty projects disks die and come back: chats go on, the search finds, and discarding touches one project',
  async () => {
    const folder = tempFolder();
    const at = (name: string) => join(folder, name);
    const git = (cwd: string, ...args: string[]) =>
      execFileSync('git', ['-c', 'user.name=Ann', '-c', 'user.email=ann@localhost', ...args], { cwd });
    const shares = ['share', 'share 2', 'share 3', 'share 4', 'share 5'].map(at);
    const others = Array.from({ length: COUNT - shares.length - 2 }, (_none, place) => at(`p${place}`));
    const [site, shop] = [at('large/site'), at('large/shop')];
    const projects = [site, shop, ...shares, ...others];
    const notes = Object.fromEntries(Array.from({ length: 60 }, (_none, n) => [`notes/${n}.md`, 'A note']));
    for (const project of projects) writeTree(project, { 'plan.md': 'A plan', ...notes });
    writeTree(others.at(-1) ?? '', { 'deep/down/zebra-plan.md': 'Stripes' });
    for (const repository of [at('large'), ...shares, ...others]) {
      git(repository, 'init', '-q');
      git(repository, 'add', '-A');
      git(repository, 'commit', '-qm', 'first');
    }
    const service = await startClaudeService('Noted.');
    installRealClaude(at('home'), service.url);
    const workspace = await startWorkspace({
      home: at('home'),
      data: at('data'),
      env: { LANGUAGE: 'en' },
    });
    onTestFinished(async () => {
      await workspace.stop();
      service.close();
    });
    const { page } = workspace;
    const changed = () => page.locator('.proj.changed .proj-name').allTextContents();
    await page.evaluate(async (paths) => {
      localStorage.setItem(
        'sundrel.projects',
        JSON.stringify(paths.map((path) => ({ path, enabled: true }))),
      );
      await window.sundrel.setProjects(paths, paths);
    }, projects);
    await workspace.reload();
    await expect.poll(() => page.locator('.proj').count()).toBe(COUNT);
    // All are open and watched once a change shows.
    writeTree(shares.at(-1) ?? '', { 'new.md': 'New' });
    await expect.poll(changed).toEqual(['share 5']);

    const disks = shares.map(killDisk);
    const claude = page.locator('.agent-col[data-agent="claude"]');
    await page.locator('.agent-toggle[data-agent="claude"]').click();
    await claude.locator('.input').fill('Remember apricot');
    await page.keyboard.press('Enter');
    await claude.locator('.bubble-row.bot:has(.answer-foot)', { hasText: 'Noted.' }).waitFor();
    await expect.poll(() => page.locator('.proj.broken').count()).toBe(shares.length);

    await page.locator('#chat-search').fill('zebra');
    await page.locator('.doc-hit', { hasText: 'zebra-plan.md' }).waitFor();
    await workspace.shot('forty-projects');
    await page.locator('#chat-search').press('Escape');

    // Nothing but the files and the repositories tells the window: it never gets the focus anew.
    writeTree(site, { 'plan.md': 'Another plan' });
    writeTree(shop, { 'new.md': 'A day of work' });
    await expect.poll(changed).toEqual(['site', 'shop']);
    expect(await page.evaluate((dir) => window.sundrel.gitRevertUnsaved(dir), site)).toMatchObject({
      ok: true,
    });
    expect([readFileSync(join(site, 'plan.md'), 'utf8'), readFileSync(join(shop, 'new.md'), 'utf8')]).toEqual(
      ['A plan', 'A day of work'],
    );
    git(shop, 'add', '-A');
    git(shop, 'commit', '-qm', 'from a terminal');
    await expect.poll(changed).toEqual([]);

    // What lies on a dead disk is found as soon as it is back, and nobody types again.
    await page.locator('#chat-search').fill('new.md');
    await page.locator('.doc-hit', { hasText: 'shop/new.md' }).waitFor();
    for (const disk of disks) disk.revive();
    await page.locator('.doc-hit', { hasText: 'share 5/new.md' }).waitFor();
    await expect.poll(() => page.locator('.proj.broken').count()).toBe(0);
    expect(await page.evaluate((dir) => window.sundrel.listDir(dir), shares[0])).toMatchObject({ ok: true });
  },
);
