// The task journal against its seal, and the question of a start that finds it changed from outside.
import { rmSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { chromium } from 'playwright-core';
import { vi } from 'vitest';
import { jsonAt } from '../../src/main/services/media/testing/studio.ts';
import { devtoolsAddress } from '../../src/main/shell/chromium/browser.ts';

const JOURNAL = 'task-memory/tasks.jsonl';

export const isSealBehind = (data: string): boolean =>
  jsonAt(join(data, 'control-seal.json')).files[JOURNAL].bytes !==
  statSync(join(data, JOURNAL), { throwIfNoEntry: false })?.size;

/** To be called before the start. No window opens while the question stands, so it finds the browser by itself. */
export async function answerSeal(data: string, accepts: boolean): Promise<void> {
  const profile = join(data, 'browser');
  rmSync(join(profile, 'DevToolsActivePort'), { force: true });
  const browser = await chromium.connectOverCDP(await vi.waitFor(() => devtoolsAddress(profile), 90_000));
  const pages = () => browser.contexts().flatMap((context) => context.pages());
  const dialog = await vi.waitUntil(() => pages().find((page) => page.url().includes('/.empty/')), 90_000);
  // The page goes with the click, which the driver may take for a failure.
  await dialog
    .locator(accepts ? '.btn:not(.primary)' : '.btn.primary')
    .click()
    .catch(() => undefined);
  await browser.close();
}
