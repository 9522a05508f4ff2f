/*
 * Takes one chat through a refused question, a reload and a kill, against a local double of the
 * provider that records its requests. Both starts of the workspace use the same folders, so the
 * second finds what the first left on disk.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { DOUBLE_KEY, startProviderService } from './doubles/provider-service.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

test('a chat with GPT by key goes on after a refused question and a crash, and what waited stands there as not sent', async () => {
  const places = { home: tempFolder(), data: tempFolder() };
  const service = await startProviderService();
  service.pointAt(places.data);
  let workspace = await startWorkspace(places);
  onTestFinished(async () => {
    await workspace.stop();
    service.close();
  });
  // These are functions because `workspace` is replaced after the kill: a locator kept from before
  // would still point into the dead window.
  const col = () => workspace.page.locator('.agent-col[data-agent="gpt"]');
  const lastRow = () => col().locator('.bubble-row').last().innerText();
  const open = () => workspace.page.locator('.agent-toggle[data-agent="gpt"]').click();
  async function say(text: string): Promise<void> {
    await col().locator('.input').fill(text);
    await col().locator('.input').press('Enter');
  }
  async function letWait(text: string): Promise<void> {
    // The slow answer keeps the chat busy. Only once its words are showing is the second message
    // sent, so that it has to queue.
    await say(`Go slowly, ${text} @@slow @@long 9`);
    await expect.poll(lastRow).toContain('word by word');
    await say(text);
    await col().locator('.bubble-row[data-queued]').waitFor();
  }

  await workspace.page.evaluate((key) => {
    localStorage.setItem('gpt:loginMode', 'key');
    return window.sundrel.saveProviderKey('openai', key);
  }, DOUBLE_KEY);
  await open();
  await say('First @@refused');
  await col().locator('.turn-error', { hasText: 'flagged' }).waitFor();
  await letWait('after a reload');
  await workspace.reload();
  await expect.poll(lastRow).toContain('Hello from the double.');
  expect(await col().innerText()).toContain('the window was loaded again');

  await letWait('after a crash');
  const stored = join(places.data, 'browser/Default/Local Storage/leveldb');
  // Local storage reaches the disk some time after the page writes it. The raw store files are
  // searched until the waiting text is there, since a kill before that would lose it.
  const isStored = () =>
    readdirSync(stored).some((name) => readFileSync(join(stored, name)).includes('"text":"after a crash"'));
  await expect.poll(isStored).toBe(true);
  await workspace.kill9();
  const asked = service.requests.length;
  workspace = await startWorkspace(places);
  // Its chat stands open by itself, before the empty one of a new start.
  await workspace.page.locator('.tab.active[data-instance-id="gpt-1"]').waitFor();
  await expect.poll(lastRow).toMatch(/^after a crash\s+Not sent/);
  await workspace.shot('waiting-unsent');
  // The new start must not have sent the waiting message by itself.
  expect(service.requests).toHaveLength(asked);
  await col().locator('.queue-btns button', { hasText: 'Send' }).click();
  // Where nothing of the answer was on disk yet, its question is asked again along with this one.
  await expect.poll(lastRow).toMatch(/Hello from the double|word by word/);
  // The refused question did go out once, which gives the next check its meaning: later requests
  // must leave it out.
  expect(JSON.stringify(service.requests)).toContain('@@refused');
  expect(JSON.stringify(service.requests.at(-1))).not.toContain('@@refused');
});
