import { type ChildProcess, spawn } from 'node:child_process';
import { accessSync, constants, mkdirSync, readFileSync, readlinkSync, rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { delimiter, join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as wait } from 'node:timers/promises';
import { isExecutable } from '../../core/look-up.ts';
import { Pipe } from './pipe.ts';

const PROGRAMS = ['chromium', 'chromium-browser', 'google-chrome'];
/** Shown until the page itself is there: the page's own ground, so that nothing flashes. */
const emptyPage = (ground: string) =>
  `data:text/html,<title>VARNOLT</title><html style="background:${encodeURIComponent(ground)}">`;

/**
 * The browser writes what a page has stored when it sees fit, up to a minute later. With this switch it does so within
 * a second, and a project that was just added outlives the death of every process.
 */
export const STORE_SOON = 'enable-aggressive-domstorage-flushing';

interface BrowserOptions {
  profile: string;
  headless: boolean;
  /** Opens a debugging port on loopback, through which any local process could drive the workspace. */
  devtools: boolean;
  languages?: string | undefined;
  ground: string;
  env: NodeJS.ProcessEnv;
  switches?: readonly string[];
}

export interface Browser {
  readonly pipe: Pipe;
  readonly exited: Promise<void>;
  kill(): void;
}

export function findProgram(names: readonly string[], path = process.env.PATH ?? ''): string | undefined {
  const files = names.flatMap((name) => path.split(delimiter).map((folder) => join(folder, name)));
  return files.find(isExecutable);
}

export function findBrowser(): string {
  const program = findProgram(PROGRAMS);
  if (!program)
    throw new Error('Chromium is missing. Install it, for example with: sudo apt-get install chromium');
  return program;
}

export function startBrowser(options: BrowserOptions): Browser {
  const { profile, headless, devtools, languages, ground, env, switches = [] } = options;
  const program = findBrowser();
  mkdirSync(profile, { recursive: true, mode: 0o700 });
  // The browser itself would end without a word.
  accessSync(profile, constants.W_OK);
  rmSync(portFile(profile), { force: true });
  dropForeignLock(join(profile, 'SingletonLock'));
  const args = [
    '--remote-debugging-pipe',
    '--no-first-run',
    '--no-default-browser-check',
    // On a full disk it would put a box about "your profile" over the window, which tells of the disk itself.
    '--noerrdialogs',
    '--disable-background-networking',
    '--disable-component-update',
    '--disable-sync',
    '--disable-quic',
    '--disable-domain-reliability',
    '--no-pings',
    // It still asks its maker for the time and for updates. No page needs a network, so it gets a proxy that isn't there.
    '--proxy-server=http://127.0.0.1:9',
    // Where its spelling dictionaries come from.
    '--proxy-bypass-list=*.gvt1.com',
    // The spare renderer would wait for another site, which never comes.
    '--disable-features=Translate,MediaRouter,OptimizationHints,AutofillServerCommunication,SpareRendererForSitePerProcess',
    // Pages reach this machine alone. For that little the network's service needs no process of its own.
    '--enable-features=NetworkServiceInProcess2',
    // A studio's separate window also opens by itself, where a moved project is found again. Frames may open none.
    '--disable-popup-blocking',
    '--password-store=basic',
    `--${STORE_SOON}`,
    '--enable-unsafe-swiftshader',
    `--user-data-dir=${profile}`,
    '--class=varnolt',
    // Without its package of translations the browser would call every person English.
    ...(languages ? [`--accept-lang=${languages}`] : []),
    // A page address or a plain "about:blank" here would open a window with tabs and an address bar.
    `--app=${emptyPage(ground)}`,
    // Else a white bar above the page would warn of the next two switches.
    '--test-type',
    // The browser's sandbox refuses to run as root.
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    // Without the speech service there are no voices. It outlives the browser, so only a real window starts it.
    // Without a screen a print's preview never opens nor ends, and the page could make no PDF until the next start.
    ...(headless
      ? ['--headless', '--screen-info={2560x1440}', '--disable-print-preview']
      : ['--enable-speech-dispatcher']),
    ...(devtools ? ['--remote-debugging-port=0'] : []),
    ...switches,
  ];
  // In a process group of its own: Ctrl+C in the terminal reaches the workspace first, which then closes its windows.
  const child = spawn(program, args, {
    env,
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
    detached: true,
  });
  const [, , , write, read] = child.stdio as unknown as [null, null, null, Writable, Readable];
  return {
    pipe: new Pipe(write, read),
    exited: exitOf(child),
    kill: () => void child.kill('SIGKILL'),
  };
}

/**
 * A crash leaves the browser's own lock behind. Once this machine has another name, the browser takes it for a lock of
 * another machine and never starts again. The data folder is ours alone, so nobody can hold it.
 */
function dropForeignLock(lock: string): void {
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
  } catch {
    // There is none.
  }
}

function exitOf(child: ChildProcess): Promise<void> {
  return new Promise((resolve) => {
    child.once('exit', () => resolve());
    child.once('error', () => resolve());
  });
}

const portFile = (profile: string) => join(profile, 'DevToolsActivePort');

/** The address that the browser announces in its profile some moments after its start. */
export async function devtoolsAddress(profile: string): Promise<string> {
  for (let tries = 0; tries < 2_000; tries++) {
    try {
      const port = readFileSync(portFile(profile), 'utf8').split('\n')[0];
      if (port) return `http://127.0.0.1:${port}`;
    } catch {}
    await wait(50);
  }
  throw new Error('The browser announced no debugging port');
}
