import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { startBrowser } from '../src/main/shell/chromium/browser.ts';
import { openTestShell } from '../test/open-shell.ts';
import { startWorkspace } from '../test/workspace.ts';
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
  shown.push(performance.now());
  if (run === 0) ping = await median(500, ask);
  await whileOpen?.();
  await pipe.root.send('Browser.close').catch(() => undefined);
  await exited;
}

let ping = 0;
// Ending is not part of the figure, so each start notes when its page was there.
const shown: number[] = [];
async function timeOf(start: () => Promise<void>): Promise<number> {
  const begin = performance.now();
  await start();
  return (shown.at(-1) ?? 0) - begin;
}
async function ourWindow(whileOpen?: () => Promise<void>): Promise<void> {
  const workspace = await startWorkspace({ home: join(folder, 'home'), data: join(folder, 'data') });
  shown.push(performance.now());
  await whileOpen?.();
  await workspace.stop();
}

// In turns, so that other work on the machine weighs on both alike.
const pairs: [number, number][] = [];
for (let run = 0; run < 8; run += 1)
  pairs.push([await timeOf(ourWindow), await timeOf(() => emptyPage(run))]);
const [ours = 0, bare = 0] = pairs.slice(1).sort(([a, b], [c, d]) => a / b - c / d)[3] ?? [];
figure('start to the window, beside Chromium on an empty page', ours, bare);

const megabytes: number[] = [];
async function weighAtRest(): Promise<void> {
  await wait(REST_MS);
  megabytes.push(memoryOfChildren());
}
if (process.platform === 'linux') {
  await ourWindow(weighAtRest);
  const node = spawn(process.execPath, ['-e', 'process.stdin.resume()']);
  await emptyPage(8, weighAtRest);
  node.kill();
  const [oursAtRest = 0, bareAtRest = 0] = megabytes;
  figure('memory at rest, beside that browser and a bare Node', oursAtRest, bareAtRest, 'MB');
}

const open = await openTestShell(mkdtempSync(join(folder, 'shell-')), async (shell) => {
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
      return took.sort((a, b) => a - b)[times >> 1] ?? 0;
    },
    [runs, size] as const,
  );
figure('bridge, there and back, beside one bare browser command', await roundTrip(1_000, 2), ping);
const copy = (size: number) => median(5, () => structuredClone('x'.repeat(size)));
figure('5 MB there and back, beside copying them once', await roundTrip(5, 5_000_000), await copy(5_000_000));

await open.close();
rmSync(folder, { recursive: true, force: true });
process.exit();
