/*
 * Opens the built page twice, with a size of 8 and then of 5000, and takes the same five
 * measurements in both; the small run is the bare figure. `measure` prepares the bridge's answers,
 * then works inside the page with `costOf` and `tell`. The five share one page, so order matters:
 * the search is cleared before folders are opened, and the waiting cards are closed before the
 * long one comes.
 */
import { figure } from './figure.ts';
import { openPage } from './page.ts';

// On the built page itself, in a real browser: the left drawer with many chats, a large folder, and cards.
const PROJECTS = 50;

async function measure(count: number) {
  const paths = Array.from({ length: PROJECTS }, (_, n) => `/work/project-${n}`);
  // Eight agents list the same chats.
  const chats = Array.from({ length: count / 8 }, (_, n) => ({
    id: `c${n}`,
    title: `Why is letter ${n} sent twice?`,
    preview: 'Two places send it: the order form and the payment service.',
    updatedAt: (n * 7919) % 1000,
    project: paths[n % PROJECTS],
  }));
  const entries = Array.from({ length: count }, (_, n) => ({
    name: `${n}.md`,
    path: `/large/${n}.md`,
    dir: false,
  }));
  const { page, close } = await openPage({ chatsList: { ok: true, chats }, listDir: { ok: true, entries } });
  await page.evaluate((list) => {
    localStorage.setItem('sundrel.projects', JSON.stringify(list.map((path) => ({ path, enabled: true }))));
  }, paths);
  // The page has already started once without these projects, so it must start again to find them
  // in storage.
  await page.reload();
  await page.locator('.chat-row').first().waitFor();

  const costs = await page.evaluate(async (size) => {
    const { costOf, tell } = window;
    const search = document.querySelector('#chat-search') as HTMLInputElement;
    const names = document.querySelectorAll<HTMLElement>('.proj-name');
    // The search waits for quiet typing; here it applies at once.
    const find = (text: string) => {
      // The real timer is kept and put back right after the synchronous dispatch, because `costOf`
      // itself waits with `setTimeout`.
      const { setTimeout } = window;
      Object.assign(window, { setTimeout: (apply: () => void) => apply() });
      search.value = text;
      search.dispatchEvent(new Event('input'));
      Object.assign(window, { setTimeout });
    };
    const card = (permId: string, more: object) =>
      tell('onPermRequest', {
        permId,
        instanceId: 'claude-1',
        kind: 'command',
        detail: 'rm -r old',
        ...more,
      });
    const drop = (permId: string) => tell('onPermClosed', { permId, instanceId: 'claude-1', reason: 'stop' });

    const repaint = await costOf(() => find(''));
    const found = await costOf((run) => find(`letter ${run % 10}`));
    find('');
    const folder = await costOf((run) => names[run]?.click());
    // A size of 8 gives one waiting card, and 5000 gives 50.
    const waiting = Math.max(1, size / 100);
    for (let n = 0; n < waiting; n++) card(`p${n}`, {});
    // Adds one card and closes the oldest, so the queue keeps its length: with 50 waiting, run 0
    // adds p50 and closes p0.
    const next = await costOf((run) => {
      card(`p${waiting + run}`, {});
      drop(`p${run}`);
    });
    for (let n = 0; n < waiting + 50; n++) drop(`p${n}`);
    // The repeated piece has 19 characters: 50,000 repeats make 950,000, and 80 make 1520.
    card('long', { reviewText: JSON.stringify({ command: 'echo some words && '.repeat(size * 10) }) });
    document.querySelector<HTMLElement>('.input')?.focus();
    const letter = await costOf(() => document.execCommand('insertText', false, 'a'));
    return { repaint, found, folder, next, letter };
  }, count);
  await close();
  return costs;
}

const bare = await measure(8);
const full = await measure(5000);
figure('the drawer repainted, 5000 chats (bare: 8)', full.repaint, bare.repaint);
figure('a search applied, 5000 chats (bare: 8)', full.found, bare.found);
figure('a folder of 5000 files opened (bare: 8)', full.folder, bare.folder);
figure('the next card drawn, 50 waiting (bare: one)', full.next, bare.next);
figure('a letter typed under a review of 1 MB (bare: 2 KB)', full.letter, bare.letter);
