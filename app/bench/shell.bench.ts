/*
 * Measures the started app beside a plain Chromium: the time to a loaded window, the memory at
 * rest on Linux, and the bridge out of the page with short and long texts. Both kinds of start
 * push their moment of readiness onto one shared list, from which timeOf reads the last entry, so
 * starts must not overlap. The first bare start also measures a browser command, with which the
 * bridge is compared later. Each part closes its processes before the next one begins.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as wait } from 'node:timers/promises';
import { chromium } from 'playwright-core';
import { findBrowser, startBrowser } from '../src/main/shell/chromium/browser.ts';
import { serve } from '../test/loopback-service.ts';
import { openTestShell } from '../test/open-shell.ts';
import { envOf, startWorkspace } from '../test/workspace.ts';
import { figure, median } from './figure.ts';
import { memoryOfChildren } from './memory.ts';

const REST_MS = 10_000;
const folder = mkdtempSync(join(tmpdir(), 'shell-bench-'));

/** The browser alone: started, attached to its empty page, and asked one thing. */
async function emptyPage(run: number, whileOpen?: () => Promise<void>): Promise<void> {
  const { pipe, exited } = startBrowser({
    profile: join(folder, `bare${run}`),
    headless: true,
    devtools: false,
    ground: '#0e0f11',
    env: process.env,
  });
  // Listening starts before auto-attach is asked for, or the event of the first page could be
  // missed.
  const attached = new Promise<string>((resolve) =>
    pipe.root.on('Target.attachedToTarget', ({ sessionId }) => resolve(sessionId)),
  );
  await pipe.root.send('Target.setAutoAttach', {
    autoAttach: true,
    waitForDebuggerOnStart: false,
    flatten: true,
  });
  const ask = async () => {
    await pipe.session(await attached).send('Runtime.evaluate', { expression: '0' });
  };
  await ask();
  // Noted before the pings and the shutdown, which are no part of a start.
  shown.push(performance.now());
  if (run === 0) ping = await median(500, ask);
  await whileOpen?.();
  // The browser may be gone before it answers, so a failed reply is let pass and the exit is
  // awaited instead.
  await pipe.root.send('Browser.close').catch(() => undefined);
  await exited;
}

/**
 * Declared ahead of the first call of emptyPage, which would throw if it reached ping or shown
 * earlier.
 */
let ping = 0;
// Ending is not part of the figure, so each start notes when its page was there.
const shown: number[] = [];
async function timeOf(start: () => Promise<void>): Promise<number> {
  const begin = performance.now();
  await start();
  return (shown.at(-1) ?? 0) - begin;
}
const places = { home: join(folder, 'home'), data: join(folder, 'data') };
async function ourWindow(): Promise<void> {
  // With detached, npm leads a process group of its own, which the negative pid below addresses as
  // a whole.
  const child = spawn('npm', ['start'], {
    env: envOf(places),
    stdio: ['ignore', 'pipe', 'inherit'],
    detached: true,
  });
  // Listening starts early, because an exit that came before the listener would leave the last
  // await hanging.
  const exited = once(child, 'exit');
  // The workspace names its channels at the moment at which its window has loaded.
  for await (const line of createInterface({ input: child.stdout })) if (line.startsWith('channels ')) break;
  shown.push(performance.now());
  // Further output is read and dropped, so that a full pipe cannot hold up the shutdown.
  child.stdout.resume();
  // As Ctrl+C in a terminal: to npm and to all that it has started.
  process.kill(-Number(child.pid), 'SIGINT');
  await exited;
}

// In turns, so that other work on the machine weighs on both alike.
const pairs: [number, number][] = [];
for (let run = 0; run < 8; run += 1)
  pairs.push([await timeOf(ourWindow), await timeOf(() => emptyPage(run))]);
/**
 * The first pair is dropped as a warm-up. The other seven are sorted by ratio and the middle one
 * is taken, so both times come from the same pair.
 */
const [ours = 0, bare = 0] = pairs.slice(1).sort(([a, b], [c, d]) => a / b - c / d)[3] ?? [];
figure('npm start to the loaded window, beside a bare Chromium', ours, bare);

const megabytes: number[] = [];
async function weighAtRest(): Promise<void> {
  await wait(REST_MS);
  megabytes.push(memoryOfChildren());
}
if (process.platform === 'linux') {
  const workspace = await startWorkspace(places);
  await weighAtRest();
  await workspace.stop();
  // Its input is a pipe that stays open, so this Node idles until it is killed.
  const node = spawn(process.execPath, ['-e', 'process.stdin.resume()']);
  // Run 8 has a fresh profile, as the timed runs used 0 to 7, and leaves ping as it is. The
  // weighing happens while the page is open.
  await emptyPage(8, weighAtRest);
  node.kill();
  const [oursAtRest = 0, bareAtRest = 0] = megabytes;
  figure('memory at rest, beside that browser and a bare Node', oursAtRest, bareAtRest, 'MB');
}

const open = await openTestShell(mkdtempSync(join(folder, 'shell-')), async (shell) => {
  // The handler hands the text back, so one call of setUiLang carries it both ways.
  shell.ipcMain.handle('ui:lang', (_event, value: unknown) => value);
  await new shell.BrowserWindow({ webPreferences: { preload: shell.preload } }).loadFile(
    join(process.cwd(), 'dist/renderer/index.html'),
  );
});
const [page] = open.pages();
if (!page) throw new Error('No window');
const roundTrip = (runs: number, size: number) =>
  page.evaluate(
    async ([times, length]) => {
      const text = 'x'.repeat(length);
      const took: number[] = [];
      for (let run = 0; run < times; run += 1) {
        const start = performance.now();
        await window.sundrel.setUiLang(text);
        took.push(performance.now() - start);
      }
      // The shift halves the count: index 500 of 1,000 runs, index 2 of 5.
      return took.sort((a, b) => a - b)[times >> 1] ?? 0;
    },
    [runs, size] as const,
  );
figure('bridge, there and back, beside one bare browser command', await roundTrip(1_000, 2), ping);
const throughBridge = await roundTrip(5, 5_000_000);
await open.close();

/** A text sent to this process by one request and fetched back by another. */
async function plainRequests(size: number): Promise<number> {
  let kept = '';
  const service = await serve((request, response, body) => {
    if (request.method === 'POST') kept = body;
    response.writeHead(200, { 'content-type': 'text/html' }).end(request.url === '/kept' ? kept : '');
  });
  const browser = await chromium.launch({ executablePath: findBrowser() });
  const plain = await browser.newPage();
  // The page must come from this service, so that the relative addresses in fetch lead back to it.
  await plain.goto(service.url);
  const took = await plain.evaluate(async (length) => {
    const text = 'x'.repeat(length);
    const times: number[] = [];
    for (let run = 0; run < 5; run += 1) {
      const start = performance.now();
      await fetch('/', { method: 'POST', body: text });
      await (await fetch('/kept')).text();
      times.push(performance.now() - start);
    }
    return times.sort((x, y) => x - y)[2] ?? 0;
  }, size);
  await browser.close();
  service.close();
  return took;
}
figure('5 MB there and back, beside two plain requests', throughBridge, await plainRequests(5_000_000));

rmSync(folder, { recursive: true, force: true });
// Ends the process even if something still keeps it alive.
process.exit();
