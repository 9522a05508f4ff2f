import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { findBrowser } from '../src/main/shell/chromium/browser.ts';
import { bridge } from '../src/shared/channels/index.ts';
import { skipFirstRun } from '../test/workspace.ts';

declare global {
  interface Window {
    /** Plays the main process: hands an event to whoever listens with that method of the bridge. */
    tell(method: string, payload: unknown): void;
    /** What the page asked so far, by method. */
    readonly asked: Record<string, unknown[]>;
    /** What the page works on a change and on the frame that shows it: the median, in milliseconds. */
    costOf(change: (run: number) => void): Promise<number>;
  }
}

/** The built page in a browser of its own, with a bridge that gives fixed answers. */
export async function openPage(
  answers: Record<string, unknown>,
): Promise<{ page: Page; close(): Promise<void> }> {
  const browser = await chromium.launch({ executablePath: findBrowser() });
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  await page.route('http://page.test/**', (route) => {
    const { pathname } = new URL(route.request().url());
    return route.fulfill({ path: join('dist/renderer', pathname) });
  });
  const immediate = Object.entries(bridge).flatMap(([name, { kind }]) => (kind === 'now' ? [name] : []));
  await page.addInitScript(
    ([fixed, atOnce]) => {
      const listeners: Record<string, ((payload: unknown) => void)[]> = {};
      const asked: Record<string, unknown[]> = {};
      const call = (name: string, args: unknown[]) => {
        asked[name] = args;
        if (atOnce.includes(name)) return fixed[name];
        if (!/^on[A-Z]/.test(name)) return Promise.resolve(fixed[name] ?? { ok: false });
        listeners[name] = [...(listeners[name] ?? []), args[0] as (payload: unknown) => void];
        return () => undefined;
      };
      const sundrel = new Proxy(
        {},
        {
          get:
            (_, name) =>
            (...args: unknown[]) =>
              call(String(name), args),
        },
      );
      const tell = (name: string, payload: unknown) => {
        for (const listen of listeners[name] ?? []) listen(payload);
      };
      Object.assign(window, { sundrel, tell, asked });
    },
    [answers, immediate] as const,
  );
  await page.addInitScript(addCostOf);
  await page.addInitScript(skipFirstRun);
  await page.goto('http://page.test/index.html');
  return { page, close: () => browser.close() };
}

/** Runs in the page. */
export function addCostOf(): void {
  const RUNS = 20;
  const pause = (ms: number) => new Promise((over) => setTimeout(over, ms));
  /** From the start of a frame's work to its end. */
  const drawFrame = () =>
    new Promise<number>((drawn) => {
      requestAnimationFrame(() => {
        const start = performance.now();
        const { port1, port2 } = new MessageChannel();
        port1.onmessage = () => drawn(performance.now() - start);
        port2.postMessage(0);
      });
    });
  const costOf = async (change: (run: number) => void) => {
    const times: number[] = [];
    for (let run = -4; run < RUNS; run += 1) {
      await pause(50);
      const start = performance.now();
      change(run + 4);
      const handled = performance.now() - start;
      const drawn = await drawFrame();
      if (run >= 0) times.push(handled + drawn);
    }
    return times.sort((a, b) => a - b)[RUNS / 2] ?? 0;
  };
  window.costOf = costOf;
}
