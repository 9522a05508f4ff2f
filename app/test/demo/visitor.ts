// Somebody who opens the demo and does what it prints.
import { join } from 'node:path';
import { build } from 'esbuild';
import { onTestFinished } from 'vitest';
import type { PermissionCard } from '../../src/shared/channels/permissions.ts';
import { press } from '../agents-at-work.ts';
import { tempFolder } from '../temp-folder.ts';
import { startWorkspace } from '../workspace.ts';

export async function visitDemo() {
  const folder = tempFolder('demo-');
  const [home, data] = [join(folder, 'own-home'), join(folder, 'own-data')];
  // The demo's own process, in the place of a build.
  await build({
    entryPoints: ['app/test/demo/start.ts'],
    outfile: join(folder, 'main.mjs'),
    bundle: true,
    platform: 'node',
    format: 'esm',
    packages: 'external',
  });
  const workspace = await startWorkspace({
    ...{ home, data, dist: folder, firstRun: true },
    // The demo is started in the repository, whose build it shows.
    cwd: '.',
    env: { VARNOLT_DEMO: folder, LANGUAGE: 'en', VARNOLT_LIVE_SESSION_SOCKET: join(folder, 'bot.sock') },
  });
  onTestFinished(() => workspace.stop());
  const { page } = workspace;
  const person = { cards: [] as PermissionCard[], look: async (_card: PermissionCard) => {} };
  await page.exposeFunction('hearCard', async (card: PermissionCard) => {
    person.cards.push(card);
    await person.look(card);
    // An open studio holds a second one, which is only a likeness.
    await press(page.locator(`.perm-card[data-perm-id="${card.permId}"]`).first(), card, { allow: true });
  });
  await page.evaluate('void sundrel.onPermRequest(hearCard)');
  await page.locator('.proj-row').waitFor();

  const column = (agent: string) => page.locator(`#agents .agent-col[data-agent="${agent}"]`);
  async function send(text: string, agent = 'claude'): Promise<void> {
    const field = column(agent).locator('.composer-row:not(.composer-ghost) .input');
    await field.fill(text);
    await field.press('Enter');
  }
  return {
    ...{ workspace, page, person, send, home, data },
    project: join(folder, 'home', 'glina-pottery'),
    /** Sends a message, allows every card, and gives the answer. */
    async ask(text: string, agent = 'claude'): Promise<string> {
      const feet = column(agent).locator('.answer-foot');
      const foot = feet.nth(await feet.count());
      await send(text, agent);
      await foot.waitFor({ state: 'attached', timeout: 400_000 });
      return foot.locator('..').innerText();
    },
  };
}
