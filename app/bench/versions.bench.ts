/*
 * Measures git state and the window that shows it on a project of 20,000 files. The project is
 * built and committed first, and reading its state is timed beside a plain git status. Then one
 * file grows to about 10 MB, and a real workspace opens its diff, scrolls it and runs a busy
 * shell, while the longest gap between frames is taken. The window part needs that large change in
 * place before it starts.
 */
import { execFile, execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Page } from 'playwright-core';
import { readProjectState } from '../src/main/services/git/read-versions.ts';
import { startWorkspace } from '../test/workspace.ts';
import { figure, median } from './figure.ts';

/** The longest pause between two frames while the work runs. */
async function longestFrame(page: Page, work: () => Promise<unknown>): Promise<number> {
  // Each call puts a new object in window.frames_. A loop goes on only while its own object is
  // there, so starting a new watch ends the one before it.
  await page.evaluate(`{
    const watch = window.frames_ = { longest: 0, last: performance.now() };
    const step = () => {
      watch.longest = Math.max(watch.longest, performance.now() - watch.last);
      watch.last = performance.now();
      if (window.frames_ === watch) requestAnimationFrame(step);
    };
    step();
  }`);
  await work();
  // Frames that the work set off may come after it has returned, and this wait lets them count.
  await page.waitForTimeout(200);
  return page.evaluate('window.frames_.longest');
}

async function inWindow(folder: string, project: string): Promise<void> {
  // Answers the folder question with the project's path; the folder goes first on PATH so that
  // this script is the one found.
  writeFileSync(join(folder, 'zenity'), `#!/bin/sh\necho '${project}'\n`, { mode: 0o755 });
  const env = { LANGUAGE: 'en', SHELL: '/bin/sh', PATH: `${folder}:${process.env.PATH}` };
  const workspace = await startWorkspace({ home: join(folder, 'home'), data: join(folder, 'data'), env });
  const { page } = workspace;
  const click = (selector: string) => page.locator(selector).first().click();
  try {
    for (const step of ['#new-project', '.proj-ed-folder button', '.proj-ed .primary']) await click(step);
    for (const step of ['.acct-line', '#versions-row']) await click(step);
    const idle = await longestFrame(page, () => page.waitForTimeout(1000));
    const opening = await longestFrame(page, async () => {
      await click('.versions-menu button:has-text("Show changes")');
      await page.locator('.changes-diff').waitFor();
    });
    figure('longest frame while a diff of 10 MB opens', opening, idle);
    // The condition also does the scrolling: each check moves 600 px down, until a second portion
    // stands in the diff.
    const scrolling = await longestFrame(page, () =>
      page.waitForFunction(() => {
        document.querySelector('.changes-window .modal-body')?.scrollBy(0, 600);
        return document.querySelectorAll('.changes-diff > div').length > 1;
      }),
    );
    figure('longest frame while it scrolls into its next portion', scrolling, idle);

    for (const step of ['.modal-x', '#toggle-term', '.term-notice-ok', '.xterm']) await click(step);
    await page.keyboard.type('yes; echo\n');
    await click('.agent-col .input');
    // Twenty-five letters at 40 ms take about a second, as long as the idle measure they are set
    // beside.
    const typing = await longestFrame(page, () =>
      page.keyboard.type('typed beside a busy shell', { delay: 40 }),
    );
    figure('longest frame while typing beside `yes`', typing, idle);
    await click('.xterm');
    const interrupt = async (sign: string) => {
      const start = performance.now();
      await page.keyboard.press('Control+c');
      // The quotes tell the output from the typed line: the terminal shows `echo stopp"ed"` while
      // it is typed, and only the shell's answer reads `stopped`.
      await page.keyboard.type(`echo ${sign}"ed"\n`);
      await page.waitForFunction(
        (word) => document.querySelector('.xterm-rows')?.textContent?.includes(word),
        `${sign}ed`,
      );
      return performance.now() - start;
    };
    // The second call does the same at a shell with nothing to stop and serves as the baseline. It
    // needs another word, since the first may still be on the screen.
    figure(
      'Ctrl+C stops `yes`, and the next command answers',
      await interrupt('stopp'),
      await interrupt('rest'),
    );
  } finally {
    await workspace.stop();
  }
}

async function run(): Promise<void> {
  const folder = mkdtempSync(join(tmpdir(), 'varnolt-bench-'));
  const cwd = join(folder, 'project');
  // With gc.auto at 0 git starts no clean-up of its own that could run into the timings.
  const git = (...args: string[]) => execFileSync('git', ['-c', 'gc.auto=0', ...args], { cwd });
  try {
    for (let group = 0; group < 200; group += 1) {
      // The recursive mkdir also makes the project folder itself, which must exist before git can
      // run in it.
      mkdirSync(join(cwd, `d${group}`), { recursive: true });
      for (let file = 0; file < 100; file += 1)
        writeFileSync(join(cwd, `d${group}`, `f${file}.txt`), 'text\n');
    }
    git('init', '-q');
    git('add', '-A');
    git('-c', 'user.name=Ann', '-c', 'user.email=ann@localhost', 'commit', '-qm', 'first');
    const bare = await median(15, () => promisify(execFile)('git', ['status', '--porcelain'], { cwd }));
    figure('state of a project of 20,000 files', await median(15, () => readProjectState(cwd, false)), bare);
    // Lines of 41 bytes, 250,000 times, make 10.25 MB. This comes after the state was timed, so
    // those runs saw a project without changes.
    writeFileSync(join(cwd, 'd0/f0.txt'), 'one more line of forty characters, about\n'.repeat(250_000));
    await inWindow(folder, cwd);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

await run();
