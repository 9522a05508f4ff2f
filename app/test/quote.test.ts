/*
 * Quotes a paragraph of an answer into the next message and follows the quote through a reload
 * into the request that the service double receives. The same selection is then tried on the
 * answers that the studio mirrors. Workspace and service live for this one test and are closed in
 * `finally`, also when a check fails.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { addProject, newChatInProject, offerProject } from './add-project.ts';
import { installRealClaude, realClaudeMayRun } from './doubles/claude-program.ts';
import { startClaudeService } from './doubles/claude-service.ts';
import { tempFolder } from './temp-folder.ts';
import { startWorkspace } from './workspace.ts';

test.skipIf(!realClaudeMayRun())(
  'a selected piece of an answer goes with the next message, also after a new start',
  async () => {
    const folder = tempFolder();
    const service = await startClaudeService('The first half. The second half.');
    const home = join(folder, 'home');
    installRealClaude(home, service.url);
    const env = { ...offerProject(join(folder, 'project'), { 'a.txt': '' }), LANGUAGE: 'en' };
    const workspace = await startWorkspace({ home, data: join(folder, 'data'), env });
    try {
      const { page } = workspace;
      const say = async (text: string) => {
        await page.locator('.input').fill(text);
        await page.keyboard.press('Enter');
      };
      await addProject(page);
      await newChatInProject(page, 'Claude');
      await say('say hello');
      await page.locator('.answer-foot').waitFor();
      // Three clicks select the whole paragraph, so both sentences belong to the quote.
      await page.locator('.answer p').click({ clickCount: 3 });
      await workspace.shot('quote-button');
      await page.locator('.quote-add-btn').click();
      // Nothing is focused by hand: the typing arrives only if the quote button has put the focus
      // into the input.
      await page.keyboard.type('why?');
      await workspace.shot('quote-chip');
      expect(await page.locator('.quote-chip').innerText()).toContain('The second half.');
      // The reload must not come before the draft is stored, or there would be nothing to bring
      // back.
      await expect.poll(() => page.evaluate(() => localStorage.getItem('composer:unsent'))).toContain('why?');
      await workspace.reload();
      await page.locator('.quote-chip').waitFor();
      await page.locator('.chat-row').waitFor();
      await page.locator('.input').focus();
      await page.keyboard.press('Enter');
      await expect.poll(() => page.locator('.bubble-quote').innerText()).toContain('The second half.');
      // The model gets the quote as a Markdown quotation, with "> " before its text.
      await expect
        .poll(() => JSON.stringify(service.requests.at(-1)?.messages))
        .toContain('> The first half.');
      // Sending uses the quote up, so the next message starts without it.
      expect(await page.locator('.quote-chip').count()).toBe(0);

      // The studio shows the same chat beside its texts.
      await say('/studio');
      await page.locator('.plan-mirror .answer p').first().click({ clickCount: 3 });
      await page.locator('.quote-add-btn').click();
      await page.locator('.quote-chip').first().waitFor();
    } finally {
      await workspace.stop();
      service.close();
    }
  },
);
