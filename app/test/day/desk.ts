// The running workspace with one agent and one real project, and the person who types into its window.
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect } from 'vitest';
import type { DeliveryRecord } from '../../src/main/services/control/control-delivery-journal.ts';
import type { LevelId, PermMode } from '../../src/shared/channels/access.ts';
import type { PermissionCard } from '../../src/shared/channels/permissions.ts';
import { parseRecord } from '../../src/shared/values.ts';
import { addProject, offerProject } from '../add-project.ts';
import { press } from '../agents-at-work.ts';
import { installRealClaude } from '../doubles/claude-program.ts';
import { startClaudeService } from '../doubles/claude-service.ts';
import { installRealCodex, logInToCodex } from '../doubles/codex-program.ts';
import { startCodexService } from '../doubles/codex-service.ts';
import { DOUBLE_KEY, startProviderService } from '../doubles/provider-service.ts';
import { tempFolder } from '../temp-folder.ts';
import { startWorkspace } from '../workspace.ts';
import { createModel, type Errand } from './model.ts';

/** The two programs, and a model by key. */
export const WORKERS = ['claude', 'codex', 'deepseek'] as const;
export type Worker = (typeof WORKERS)[number];

/** Every exchange is left there for a developer to read. */
const STORIES = '.shots/day';

/**
 * Starts the double that plays the model and makes the agent find it: by a pointer in the data
 * folder for the model by key, by an installed program in the home folder for the other two.
 */
async function startService(worker: Worker, home: string, data: string) {
  if (worker === 'deepseek') {
    const service = await startProviderService();
    service.pointAt(data);
    return service;
  }
  const service = await (worker === 'claude' ? startClaudeService() : startCodexService());
  (worker === 'claude' ? installRealClaude : installRealCodex)(home, service.url);
  logInToCodex(data);
  return service;
}

/** What the doors have judged of the answers so far. */
function verdictsIn(data: string): DeliveryRecord[] {
  const log = join(data, 'control-delivery-journal.log');
  return (
    (existsSync(log) ? readFileSync(log, 'utf8') : '')
      .split('\n')
      // A full disk may have cut a line off.
      .flatMap((line) => (parseRecord(line) as DeliveryRecord | undefined) ?? [])
      .filter(({ phase }) => /ANSWER|FINAL/.test(phase ?? ''))
  );
}

/** `layOut` fills the folder of the person's project. */
export async function openDesk(worker: Worker, level: LevelId, layOut: (root: string) => void) {
  const folder = tempFolder();
  const [home, data, root] = [join(folder, 'home'), join(folder, 'data'), join(folder, 'project')];
  for (const each of [home, data]) mkdirSync(each);
  // The project's folder isn't made above, so layOut has to create it as well as fill it.
  layOut(root);
  // The service comes before the workspace, so its address already lies in the home or data folder
  // when the window starts.
  const service = await startService(worker, home, data);
  const workspace = await startWorkspace({ home, data, env: offerProject(root, {}) });
  const { page } = workspace;
  const column = page.locator(`.agent-col[data-agent="${worker}"]`);
  const person = { cards: [] as PermissionCard[], allows: (_card: PermissionCard) => true };

  /** The page goes with the click, which the driver may take for a failure. The next question finds it gone. */
  const confirm = async () => {
    const box = await workspace.dialog();
    // The wait begins before the click, or the close event could pass unheard. A click that failed
    // for a real reason is swallowed below, but then this wait runs into its timeout.
    const gone = box.isClosed() || box.waitForEvent('close');
    await box
      .locator('.btn:not(.primary)')
      .click()
      .catch(() => undefined);
    await gone;
  };

  // Runs here and not in the page, and has to be exposed before the page hands it to
  // onPermRequest. It reads person.allows at each card, so a test can change the answers midway.
  // The card is noted before the button is pressed.
  await page.exposeFunction('hearCard', (card: PermissionCard) => {
    person.cards.push(card);
    return press(page.locator(`.perm-card[data-perm-id="${card.permId}"]`), card, {
      allow: person.allows(card),
    });
  });
  await addProject(page);
  await page.evaluate(async (key) => {
    const { sundrel, hearCard } = window as unknown as typeof window & {
      hearCard(card: PermissionCard): void;
    };
    sundrel.onPermRequest(hearCard);
    await sundrel.saveProviderKey('deepseek', key);
  }, DOUBLE_KEY);
  if (!(await column.isVisible())) await page.locator(`.agent-toggle[data-agent="${worker}"]`).click();
  if (level === 'full') {
    await column.locator('.cur-access').click();
    // The full level is found by its place as the last entry, so the order of that list matters.
    await page.locator('.access-pop .acc-list > *').last().click();
    // Waiting for a box that never opens would fail, so it is done only for the agent that asks
    // back.
    if (worker === 'codex') await confirm();
  }

  return {
    ...{ folder, home, data, root, service, workspace, person },

    async setMode(value: PermMode): Promise<void> {
      // Ask is taken as the mode in which a desk starts. Nothing is sent for it, so this can't
      // lead back from another mode.
      if (value === 'ask') return;
      // Left pending on purpose: the change is settled by the box, and awaiting it first would
      // leave nobody to press the button.
      const changed = page.evaluate((change) => window.sundrel.permSet(change), { agent: worker, value });
      await confirm();
      expect(await changed).toMatchObject({ value });
    },

    /** One more message, as soon as the model takes its time. */
    write(words: string): void {
      if (!('meanwhile' in service)) throw new Error(`No message reaches ${worker} in mid-turn`);
      // The callback ends only once the message stands in the chat, so a double that awaits it
      // goes on after the message is there.
      service.meanwhile(async () => {
        await column.locator('.input').fill(words);
        await column.locator('.input').press('Enter');
        await column.locator('.bubble-row.user', { hasText: words }).last().waitFor();
      });
    },

    /** One message in the open chat, to its end. Gives the model's notes, the cards and the door's records of the answer. */
    async say(errand: Errand, title: string) {
      // Drops what isn't a Latin letter, a digit, an underscore or a space: "install, delete,
      // commit" becomes "install delete commit". Titles that end up alike overwrite each other's
      // story.
      const name = title.replace(/[^\w ]/g, '');
      const { mind, notes } = createModel(root, [errand]);
      // The mind has to sit in the service before Enter is pressed, or the message would meet the
      // one from the errand before.
      service.seat.mind = mind;
      // The finished answers are counted before sending. With two of them, nth(2) counts from zero
      // and waits for the third. The door's records are cut off in the same way by judged.
      const answers = await column.locator('.answer-foot').count();
      const judged = verdictsIn(data).length;
      try {
        await column.locator('.input').fill(errand.ask);
        await column.locator('.input').press('Enter');
        await column.locator('.answer-foot').nth(answers).waitFor({ state: 'attached', timeout: 600_000 });
      } catch (error) {
        await workspace.shot(`day/${name}`);
        throw error;
      } finally {
        // The story is written after a failure, too. The notes may then lack this errand or parts
        // of it, hence the defaults.
        const { calls = [], answer, answerWord = '' } = notes.get(errand) ?? {};
        const story = [
          errand.ask,
          ...calls.flatMap(({ name, input, told }) => [
            `CALL ${name} ${JSON.stringify(input)}`,
            `TOLD ${told}`,
          ]),
          ...person.cards.map(({ kind, label }) => `CARD ${kind} ${label}`),
          `ANSWER ${answer}\n${answerWord}`,
        ].map((line) => line.slice(0, 1500));
        mkdirSync(STORIES, { recursive: true });
        writeFileSync(join(STORIES, `${name}.txt`), `${story.join('\n')}\n`);
      }
      // The empty lists come first, so that the notes replace them where there are any. Taking the
      // cards out with splice lets the next message start with none; the story above has only read
      // them.
      return {
        ...{ holds: [], calls: [], ...notes.get(errand) },
        cards: person.cards.splice(0),
        verdicts: verdictsIn(data).slice(judged),
      };
    },

    async close(): Promise<void> {
      // The workspace stops first, so its agent doesn't lose the service while still running.
      await workspace.stop();
      service.close();
    },
  };
}

export type Desk = Awaited<ReturnType<typeof openDesk>>;
