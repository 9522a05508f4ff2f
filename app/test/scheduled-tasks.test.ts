/*
 * Starts eight stored tasks by hand, one of them with a project folder that does not exist, and
 * compares the toasts, the requests at the provider double and the number of windows. An unsent
 * text in the person's own window shows that the tasks leave it alone.
 */
import { expect, onTestFinished, test } from 'vitest';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { tempFolder } from './temp-folder.ts';
import { hearToast } from './toasts.ts';
import { openSettings, startWorkspace } from './workspace.ts';

test("more tasks than an agent has windows run one after another, behind the person's work; one without its project says why not", async () => {
  const places = { home: tempFolder(), data: tempFolder() };
  const service = await startProviderService();
  service.pointAt(places.data);
  const workspace = await startWorkspace(places);
  // Registered right after the start, so both are closed even when a later check fails.
  onTestFinished(async () => {
    await workspace.stop();
    service.close();
  });
  const { page } = workspace;
  const texts = Array.from({ length: 8 }, (_, n) => `Scheduled ${n}`);
  await page.evaluate(
    ([key = '', ...tasks]) => {
      localStorage.setItem('gpt:loginMode', 'key');
      const entry = { kind: 'task', time: '09:00', days: [], agent: 'gpt', on: false };
      // The texts run from "Scheduled 0" to "Scheduled 7", and the one ending in 3 gets the
      // missing folder.
      const list = tasks.map((text) => ({
        ...entry,
        id: text,
        text,
        project: text.endsWith('3') ? '/gone/site' : '',
      }));
      localStorage.setItem('vnt.schedule', JSON.stringify(list));
      return window.sundrel.saveProviderKey('openai', key);
    },
    [DOUBLE_KEY, ...texts],
  );
  await page.locator('.agent-toggle[data-agent="gpt"]').click();
  const mine = page.locator('.agent-col[data-instance-id="gpt-1"]');
  await mine.locator('.input').fill('my own words');

  await openSettings(page, 'schedule');
  const row = (text: string) => page.locator('.sched-list .set-row', { hasText: text });
  for (const text of texts) {
    await row(text).locator('button').first().click();
    // The refusal names the last part of the path: "/gone/site" becomes “site”.
    const outcome = text.endsWith('3') ? `“site” is removed` : `Scheduled task started: ${text}`;
    await hearToast(page, outcome);
  }
  await workspace.shot('scheduled-tasks');
  // The result follows the order of `texts`, not that in which the requests came.
  const asked = () => texts.filter((text) => JSON.stringify(service.requests).includes(text));
  expect(asked()).toEqual(texts.filter((text) => !text.endsWith('3')));
  // Seven tasks and the person's window would need eight columns. Six mean that windows were used
  // again.
  expect(await page.locator('.agent-col[data-agent="gpt"]').count()).toBe(6);
  expect([await mine.isVisible(), await mine.locator('.input').inputValue()]).toEqual([true, 'my own words']);
});
