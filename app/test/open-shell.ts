import { join, resolve } from 'node:path';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { devtoolsAddress } from '../src/main/shell/chromium/browser.ts';
import type { ChromiumShell } from '../src/main/shell/chromium/index.ts';
import { openChromiumShell } from '../src/main/shell/chromium/open.ts';
import { leaveQuestions, TEST_SWITCHES } from './workspace.ts';

export const INDEX = resolve('dist/renderer/index.html');

export interface OpenShell {
  readonly shell: ChromiumShell;
  readonly folder: string;
  /** The pages of every open window. */
  pages(): Page[];
  nextPage(): Promise<Page>;
  /** Anew: the driver never speaks to a page again that has died once. */
  connect(): Promise<void>;
  close(): Promise<void>;
}

/** The desktop shell itself, inside this process and without the workspace's services. Open a window at once. */
export async function openTestShell(
  folder: string,
  open: (shell: ChromiumShell) => Promise<unknown>,
  switches: readonly string[] = [],
): Promise<OpenShell> {
  const env = { ...process.env, DISPLAY: '', HOME: folder, VARNOLT_HEADLESS: '1', VARNOLT_DEVTOOLS: '1' };
  const shell = await openChromiumShell({
    dataFolder: folder,
    programFolder: 'dist',
    env: { ...env, VARNOLT_SWITCHES: JSON.stringify([...TEST_SWITCHES, ...switches]) },
    endProcess: () => undefined,
  });
  if (!shell) throw new Error('The folder belongs to another copy');
  await open(shell);
  let context: BrowserContext;
  const connect = async () => {
    const driver = await chromium.connectOverCDP(await devtoolsAddress(join(folder, 'browser')));
    context = driver.contexts()[0] as BrowserContext;
    leaveQuestions(context);
  };
  await connect();
  return {
    shell,
    folder,
    connect,
    pages: () => context.pages(),
    nextPage: () => context.waitForEvent('page'),
    close: async () => void (await shell.app.exit()),
  };
}
