import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as after } from 'node:timers/promises';
import { type Browser, type BrowserContext, chromium, type Page } from 'playwright-core';
import type {} from '../src/renderer/base/sundrel.ts';
import { codexStrings } from '../src/shared/strings/codex.ts';
import { noteToasts } from './toasts.ts';

/** Limits only end what hangs: a busy machine may take many times as long as an idle one. */
const START_LIMIT_MS = 240_000;
const STEP_LIMIT_MS = process.env.CI ? 240_000 : 60_000;
const END_LIMIT_MS = 120_000;
const SHOTS = '.shots';
/** A machine without a graphics card needs no process to guard it. For the figures of `npm run bench` all is as the person has it. */
export const TEST_SWITCHES = process.env.VITEST ? ['--in-process-gpu'] : [];

interface WorkspaceOptions {
  /** The person's home folder: temporary, since agents' programs and the browser write there. */
  home: string;
  /** The data folder. Start again with the same one to see what survived. */
  data: string;
  env?: NodeJS.ProcessEnv;
  /** The build to start, for a test that damages a copy of it. */
  dist?: string;
  /** The folder to start it in: the person's home, as from the desktop's menu. */
  cwd?: string;
  /** For the browser, such as `--use-fake-device-for-media-stream`. */
  switches?: readonly string[];
  /** Leaves the slides, the setup and the studio's intro cards standing. They make the page inert. */
  firstRun?: boolean;
}

export interface Workspace {
  readonly page: Page;
  readonly pid: number;
  /** Everything the workspace has printed so far. */
  output(): string;
  /** The shell's question that stands above the window, or the next one: `(await dialog()).getByRole('button', { name })`. */
  dialog(): Promise<Page>;
  /** Loads the page anew as the page itself does it, after a change of language for one. */
  reload(): Promise<void>;
  /** Saves a picture of the window as `.shots/NAME.png`. */
  shot(name: string): Promise<void>;
  /** Ends the main process without a warning, as a crash would. */
  kill9(): Promise<void>;
  /** Quits as a person would. */
  stop(): Promise<void>;
}

/** Where a workspace with this data folder looks for its bot. Node cuts a socket's path after about 100 bytes. */
export const botSocketIn = (data: string): string => resolve(data, 'bot.sock');

/** Keeps a workspace to these two folders, without a window on the screen. */
export function envOf({ home, data }: Pick<WorkspaceOptions, 'home' | 'data'>): NodeJS.ProcessEnv {
  mkdirSync(home, { recursive: true });
  mkdirSync(data, { recursive: true });
  return {
    ...process.env,
    HOME: home,
    XDG_DATA_HOME: undefined,
    XDG_CONFIG_HOME: undefined,
    VARNOLT_USER_DATA: data,
    // Never the person's real bot, whose chats and reminders a test would replace.
    VARNOLT_LIVE_SESSION_SOCKET: botSocketIn(data),
    VARNOLT_HEADLESS: '1',
    VARNOLT_DEVTOOLS: '1',
  };
}

/** Starts the built workspace as a person would and answers when its window is ready. */
export async function startWorkspace({
  home,
  data,
  env = {},
  dist = 'dist',
  cwd = home,
  switches = [],
  firstRun = false,
}: WorkspaceOptions): Promise<Workspace> {
  const child = spawn(process.execPath, [resolve(dist, 'main.mjs')], {
    cwd,
    stdio: ['ignore', 'pipe', 'pipe'],
    env: {
      ...envOf({ home, data }),
      VARNOLT_SWITCHES: JSON.stringify([...TEST_SWITCHES, ...switches]),
      ...env,
    },
  });
  const exited = new Promise<void>((resolve) => child.once('exit', () => resolve()));
  const lines: string[] = [];
  const address = await readAddress(child, lines);
  const browser = await chromium.connectOverCDP(address, { timeout: START_LIMIT_MS });
  for (const context of browser.contexts()) leaveQuestions(context);
  const page = findMainPage(browser);
  page.context().setDefaultTimeout(STEP_LIMIT_MS);
  // Without a graphics card a single pulsing dot keeps a core busy, which all other tests would wait for.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  const missingTexts: string[] = [];
  page.on('console', (message) => {
    if (message.text().startsWith('[i18n]')) missingTexts.push(message.text());
  });
  await page.waitForFunction(hasStarted);
  if (!firstRun) await page.evaluate(skipFirstRun);
  const slowStart = Object.values(codexStrings['main.codex.appSrvNoInit'] ?? {});
  await page.evaluate(sendAgain, slowStart);
  await page.evaluate(noteToasts);

  const end = async (signal: NodeJS.Signals) => {
    child.kill(signal);
    const late = after(END_LIMIT_MS, 'late', { ref: false });
    const isLate = (await Promise.race([exited, late])) === 'late';
    if (isLate) child.kill('SIGKILL');
    await browser.close().catch(() => undefined);
    if (isLate) throw new Error(`The workspace did not end\n${lines.join('\n')}`);
    if (missingTexts.length > 0) throw new Error(missingTexts.splice(0).join('\n'));
  };
  return {
    page,
    pid: child.pid as number,
    output: () => lines.join('\n'),
    async dialog() {
      const asking = (candidate: Page) => candidate.url().includes('/.empty/');
      for (;;) {
        const open = page.context().pages().find(asking);
        const box = open ?? (await page.context().waitForEvent('page'));
        try {
          await box.getByRole('alertdialog').waitFor();
          return box;
        } catch (error) {
          // The question before this one may only just be closing.
          if (!box.isClosed()) throw error;
        }
      }
    },
    async reload() {
      await page.evaluate(() => {
        Object.assign(window, { isOldPage: true });
        location.reload();
      });
      await page.waitForFunction(hasStarted);
      await page.evaluate(sendAgain, slowStart);
      await page.evaluate(noteToasts);
    },
    async shot(name) {
      mkdirSync(SHOTS, { recursive: true });
      await page.screenshot({ path: join(SHOTS, `${name}.png`) });
    },
    kill9: () => end('SIGKILL'),
    stop: () => end('SIGTERM'),
  };
}

export async function openSettings(page: Page, tab: string): Promise<void> {
  // It comes together with the shortcut.
  await page.locator('.acct-line').waitFor({ state: 'attached' });
  await page.keyboard.press('ControlOrMeta+,');
  await page.locator(`.settings-tabs [data-tab="${tab}"]`).click();
}

/** A driver with no listener answers the browser's question before a page is left, and the shell never hears of it. */
export const leaveQuestions = (context: BrowserContext) => context.on('dialog', () => undefined);

export function skipFirstRun(): void {
  const intros = '["docs","design","arch","photo","video","sound","dev"]';
  for (const [key, value] of Object.entries({
    'onb:seen2': '1',
    'setup:done': '1',
    'varnolt.intro.seen3': intros,
  })) {
    localStorage.setItem(key, value);
    // As the page does it, or the setup would come back once a full disk has cost the browser its storage.
    window.sundrel?.keepStored?.(key, value);
  }
  document.querySelector<HTMLElement>('.onb .modal-x')?.click();
}

/** As it starts, the page opens the projects of its own list: whatever a test had opened before would be closed again. */
const hasStarted = () => !('isOldPage' in window) && document.body?.inert === false;

/** On a very busy machine Codex answers its start too late. The person is told so, and presses Send once more. */
function sendAgain(slowStart: string[]): void {
  window.sundrel.onOutboxEvent((event) => {
    if (event.kind === 'state' && slowStart.includes(event.rec.reason ?? ''))
      void window.sundrel.outboxDecide(event.rec.agent, event.rec.qid, 'resend');
  });
}

function findMainPage(browser: Browser): Page {
  const pages = browser.contexts().flatMap((context) => context.pages());
  const page = pages.find((candidate) => candidate.url().endsWith('/index.html'));
  if (!page) throw new Error(`No main window among: ${pages.map((other) => other.url()).join(', ')}`);
  return page;
}

function readAddress(child: ChildProcess, lines: string[]): Promise<string> {
  return new Promise((resolve, reject) => {
    const fail = (why: string) => {
      child.kill('SIGKILL');
      reject(new Error(`${why}\n${lines.join('\n')}`));
    };
    const timer = setTimeout(() => fail('The window did not open in time'), START_LIMIT_MS);
    child.once('exit', () => fail('The workspace ended before its window opened'));
    for (const stream of [child.stdout, child.stderr]) {
      if (!stream) continue;
      createInterface({ input: stream }).on('line', (line) => {
        lines.push(line);
        const address = /^devtools (\S+)$/.exec(line)?.[1];
        if (!address) return;
        clearTimeout(timer);
        resolve(address);
      });
    }
  });
}
