import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { writeTree } from '../src/main/services/evidence/project/testing/project-folder.ts';
import { STUDIO_DIR } from '../src/shared/file-types.ts';
import { MEDIA_FOLDERS } from '../src/shared/media/names.ts';
import { makeClip, makeMedia } from './clips.ts';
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
    const allAskers: ReadonlySet<number>[] = [];
    for (const [place, answers] of DEATHS.entries())
      allAskers.push((await dyingShare(shares[place] ?? '', at('server'), answers)).askers);
    await workspace.reload();
    const missing = async () => {
      await page.evaluate((paths) => Promise.all(paths.map(window.sundrel.pathExists)), projects);
      return page.locator('.proj.broken').count();
    };
    await expect.poll(missing, { timeout: STEP_LIMIT_MS }).toBe(projects.length);
    expect(await listed(page, at('near'))).toMatchObject({ ok: true });
    await workspace.stop();
    // Had it looked at a share itself, it would hang with the next one that dies a moment earlier.
    for (const askers of allAskers) expect([...askers]).not.toContain(workspace.pid);
  },
  LIMIT_MS,
);

const LIBRARY = join(STUDIO_DIR, MEDIA_FOLDERS.shared, MEDIA_FOLDERS.media);
const PHOTO = join(LIBRARY, 'shop.png');
const VIDEO = join(LIBRARY, MEDIA_FOLDERS.video, 'shop.mp4');

/** Whoever looks at a share when it dies hangs for good. So the workspace leaves that to others, also where none dies. */
test.runIf(canKillDisks())('the workspace itself looks at no network share', async () => {
  const folder = tempFolder();
  const at = (name: string) => join(folder, name);
  const git = (place: string, ...args: string[]) => {
    const author = ['-c', 'user.name=Ann', '-c', 'user.email=ann@localhost'];
    execFileSync('git', [...author, ...args], { cwd: at(place), stdio: 'ignore' });
  };
  writeTree(at('server'), {
    'src/cart.ts': 'export const cart = [];',
    'lib/sum.ts': 'sum',
    [`${STUDIO_DIR}/Shop/plan.md`]: 'A plan',
  });
  makeMedia(at(`server/${PHOTO}`), { picture: 'testsrc=s=160x90' });
  makeClip(at(`server/${VIDEO}`));
  for (const place of ['server/lib', 'server']) {
    git(place, 'init');
    git(place, 'add', '-A');
    git(place, 'commit', '-m', 'First');
  }
  writeTree(at('server'), { 'src/cart.ts': 'export const cart = [1];', 'src/new.ts': 'new' });
  const workspace = await startWorkspace({ home: at('home'), data: at('data') });
  onTestFinished(() => workspace.stop());
  const share = at('share');
  mkdirSync(share);
  const { askers } = await dyingShare(share, at('server'));
  const read = async ([project = '', studio = '', photo = '', video = '']: readonly string[]) => {
    const { sundrel } = window;
    await sundrel.setProjects([project], [project]);
    const answers = {
      list: await sundrel.listDir(project),
      file: await sundrel.readFile(`${project}/src/cart.ts`),
      found: await sundrel.resolveFile('new.ts', project),
      all: await sundrel.gitStatusAll({ withRemote: true }),
      status: await sundrel.gitStatus(project),
      diff: await sundrel.gitDiff(project),
      log: await sundrel.gitLog(project),
      documents: await sundrel.studioList(studio),
      photos: await sundrel.mediaList(studio),
      sounds: await sundrel.soundList(studio),
      videos: await sundrel.videoList(studio),
      video: await sundrel.videoUrl(video),
      thumbnail: { ok: (await sundrel.mediaThumb(photo)) !== null },
      attached: { ok: (await sundrel.attachPaths([photo]))[0]?.kind === 'image' },
    };
    return Object.entries(answers).flatMap(([name, { ok }]) => (ok ? [] : [name]));
  };
  // A share that is slow on a busy machine is taken for dead until it answers.
  const paths = [share, ...[join(STUDIO_DIR, 'Shop'), PHOTO, VIDEO].map((path) => join(share, path))];
  const unread = () => workspace.page.evaluate(read, paths);
  await expect.poll(unread).toEqual([]);
  expect(askers.size).toBeGreaterThan(1);
  expect([...askers]).not.toContain(workspace.pid);
});
