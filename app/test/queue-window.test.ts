/*
 * Follows one message that cannot go out: its bubble says why, outlives a hard kill of the
 * workspace, and then waits for a press. `start` opens the workspace before each test and again
 * after the kill.
 */
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace, type Workspace } from './workspace.ts';

let folder: string;
let workspace: Workspace;
const start = async () => {
  workspace = await startWorkspace({
    home: join(folder, 'home'),
    data: join(folder, 'data'),
    env: { LANGUAGE: 'en' },
  });
};
beforeEach(async () => {
  folder = tempFolder();
  await start();
});
afterEach(async () => {
  await workspace.stop();
});

const message = () => workspace.page.locator('.bubble-row.user').innerText();

test('without the program a message says so; a crash keeps it, and the person decides', async () => {
  await workspace.page.locator('.input').fill('say hello');
  await workspace.page.keyboard.press('Enter');
  await expect.poll(message).toMatch(/^say hello\n.*Claude Code.*\nOpen Connections\nSend\nRemove$/);

  await workspace.kill9();
  // `folder` is unchanged here, so the new workspace finds the chat that the killed one has left
  // on disk.
  await start();
  await workspace.page.locator('.chat-row').first().click();
  await expect.poll(message).toBe('say hello\nNot sent: VARNOLT was restarted\nSend\nRemove');
  // The last button is Remove. It takes the buttons away, while the text and its mark stay.
  await workspace.page.locator('.queue-btns .btn').last().click();
  await expect.poll(message).toBe('say hello\nNot sent');
});
