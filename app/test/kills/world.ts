// One person's home, data folder and project with all the doubles, in which the workspace is started and killed.
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { vi } from 'vitest';
import { LONG_JOURNAL_BYTES } from '../../src/main/services/control/settings/journal-gap.ts';
import { put } from '../../src/main/services/media/testing/studio.ts';
import { writeLongJournal } from '../../src/main/services/tasks/testing/store.ts';
import type { PermMode } from '../../src/shared/channels/access.ts';
import { addProject, newChatInProject, offerProject } from '../add-project.ts';
import { PROJECTS, type ProjectName, unpack } from '../day/projects.ts';
import { installRealClaude } from '../doubles/claude-program.ts';
import { startClaudeService } from '../doubles/claude-service.ts';
import { installRealCodex, logInToCodex } from '../doubles/codex-program.ts';
import { startCodexService } from '../doubles/codex-service.ts';
import { startMediaService } from '../doubles/media-service.ts';
import { DOUBLE_KEY, startProviderService } from '../doubles/provider-service.ts';
import { ownDisk } from '../own-disk.ts';
import { tempFolder } from '../temp-folder.ts';
import { startWorkspace, type Workspace } from '../workspace.ts';
import { answerSeal } from './seal-question.ts';

const WAIT_MS = 180_000;
const NO_KILL = JSON.stringify({ left: 0, place: '', ms: 0, fill: '' });
/** The chat whose studio holds the house, the film and the paid jobs. */
export const STUDIO_CHAT = 'Atelier';

export const until = <T>(fact: () => T | Promise<T>) =>
  vi.waitUntil(fact, { timeout: WAIT_MS, interval: 150 });

export async function createWorld(projectName: ProjectName) {
  const folder = tempFolder('varnolt-kills-');
  const disk = ownDisk(join(folder, 'disk'));
  const at = (name: string) => join(folder, 'disk', name);
  const home = at('home');
  const data = at('data');
  const project = at('project');
  const fuse = join(folder, 'fuse');
  for (const each of [home, at('tmp')]) mkdirSync(each);
  unpack(PROJECTS[projectName], project);
  const doubles = {
    claude: await startClaudeService(),
    codex: await startCodexService(),
    deepseek: await startProviderService(),
    media: await startMediaService(),
  };
  installRealClaude(home, doubles.claude.url);
  installRealCodex(home, doubles.codex.url);
  logInToCodex(data);
  doubles.deepseek.pointAt(data);
  doubles.media.pointAt(data);
  put(join(data, 'media-limits.json'), { threshold: 5, daily: 1000 });
  const env = {
    ...offerProject(project, {}),
    ...doubles.media.env,
    TMPDIR: at('tmp'),
    LANGUAGE: 'en',
    KILLS_FUSE: fuse,
    NODE_OPTIONS: `--require=${resolve('app/test/kills/fuse.cjs')}`,
  };
  let workspace: Workspace;
  const armings = () => [...workspace.output().matchAll(/^fuse armed (\d+)$/gm)];

  const world = {
    ...{ folder, disk, data, project, projectName, doubles },
    studio: join(project, 'Студия', STUDIO_CHAT),
    get workspace() {
      return workspace;
    },
    get page() {
      return workspace.page;
    },
    isAlive: () => existsSync(`/proc/${workspace.pid}`),

    /** All that the person reads in the window, and has read in its toasts. */
    async saying(): Promise<string> {
      const toasts = await workspace.page.evaluate(() => window.toasts);
      return [await workspace.page.locator('body').innerText(), ...toasts].join('\n');
    },
    /** The step for which the world was armed has come. */
    isBlown: () => /^fuse blown/m.test(workspace.output()),

    async start(): Promise<void> {
      writeFileSync(fuse, NO_KILL);
      workspace = await startWorkspace({ home, data, env });
      workspace.page.setDefaultTimeout(WAIT_MS);
    },

    /**
     * The workspace dies `ms` after so many more steps on the disk, of which only those on paths that fit `place` count.
     * With 0 it lives. With the command `fill` the disk is full then, and it lives on. Answers those since the last call.
     */
    async arm(left: number, place = '', ms = 0, fill = ''): Promise<number> {
      const before = armings().length;
      writeFileSync(fuse, JSON.stringify({ left, place, ms, fill }));
      process.kill(workspace.pid, 'SIGUSR2');
      await until(() => armings().length > before || !world.isAlive());
      return Number(armings().at(-1)?.[1]);
    },

    async setMode(agent: string, value: PermMode): Promise<void> {
      const { page, dialog } = workspace;
      const before = await page.evaluate((whose) => window.sundrel.permGet(whose), agent);
      const changed = page.evaluate((change) => window.sundrel.permSet(change), { agent, value });
      if (value !== 'ask' && before.value !== value)
        // The page goes with the click, which the driver may take for a failure.
        await (await dialog())
          .locator('.btn:not(.primary)')
          .click()
          .catch(() => undefined);
      await changed;
    },

    async close(): Promise<void> {
      disk?.makeRoom();
      await workspace.stop().finally(() => disk?.remove());
      for (const double of Object.values(doubles)) double.close();
    },
  };

  // After some work the task memory is so long that the start behind the next kill begins it anew.
  writeLongJournal(join(data, 'task-memory'), LONG_JOURNAL_BYTES);
  await Promise.all([answerSeal(data, true), world.start()]);
  await settleIn(world.workspace);
  return world;
}

export type World = Awaited<ReturnType<typeof createWorld>>;

/** What a person does once: the project, the keys, and a chat for the studio. */
async function settleIn({ page, reload }: Workspace): Promise<void> {
  await addProject(page);
  for (const provider of ['deepseek', 'wavespeed'])
    await page.evaluate((to) => window.sundrel.saveProviderKey(to.provider, to.key), {
      provider,
      key: DOUBLE_KEY,
    });
  await newChatInProject(page, 'Claude');
  await page.locator('.agent-col[data-agent="claude"] .input').first().fill(STUDIO_CHAT);
  await page.keyboard.press('Enter');
  await page.locator('.answer-foot').waitFor();
  await page.locator('.media-head-btn').click();
  await page.locator('[data-section="arch"]').waitFor();
  await reload();
}
