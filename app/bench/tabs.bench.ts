/*
 * Measures typing, switching tabs and moving a divider with twelve chat windows open, first with
 * empty chats and then with 1,000 messages in each. A third pass with 4,000 messages serves for
 * its element count alone, which shows whether the page grows with the length of a chat. Each pass
 * opens a page of its own, plants a layout in the session storage, reloads, and waits for the
 * feeds before it measures.
 */
import { figure } from './figure.ts';
import { openPage } from './page.ts';

// On the built page itself, in a real browser: twelve windows in three screens, each with a long chat.
const ANSWER = `## Why the letter is sent twice

Two places send it: the order form and \`src/mail/paid.ts:12\`. I kept **one** of them.

- a second notice of the bank causes *no* second letter;
- the numbers are kept in \`sent.ts\`

\`\`\`ts
if (sent.has(order.id)) return;
await mail.send('paid', order);
\`\`\`

| Check | Before | After |
|:--|--:|:-:|
| Card | 2 letters | 1 letter |
`;
const QUESTION = 'Why is the letter sent twice?';

async function measure(messages: number) {
  const chat = Array.from({ length: messages }, (_, n) =>
    n % 2 ? { cid: `m${n}`, role: 'bot', text: ANSWER } : { cid: `m${n}`, role: 'user', text: QUESTION },
  );
  const { page, close } = await openPage({
    chatsList: { ok: true, chats: [{ id: 'long', title: 'Long', updatedAt: 1, acct: 'one', messages: [] }] },
    // Codex shows only the chats of its account.
    codexAccount: 'one',
    chatsLoad: { ok: true, messages: chat },
    outboxAttach: { ok: true, rev: 0, records: [], turnLive: false, damaged: false },
  });
  const windows = ['claude', 'claude', 'codex', 'codex'].map((agent) => ({ agent, chatId: 'long' }));
  await page.evaluate(
    (group) => {
      const snapshot = JSON.stringify({ v: 1, groups: [group, group, group] });
      // Written while the page is being left, so that it replaces a layout stored earlier; session
      // storage outlives the reload.
      window.addEventListener('beforeunload', () => sessionStorage.setItem('tabs:layoutSnapshot', snapshot));
      location.reload();
    },
    { active: 0, windows },
  );
  // With 0 messages twelve feeds are enough; with 1,000 each feed must hold at least 20 elements.
  await page.waitForFunction(
    (drawn) => {
      const feeds = [...document.querySelectorAll('.agent-history')];
      return feeds.length === 12 && feeds.every((feed) => feed.children.length >= drawn);
    },
    Math.min(messages, 20),
  );

  const costs = await page.evaluate(async () => {
    const { costOf } = window;
    const pills = document.querySelectorAll<HTMLElement>('.tab');
    const divider = document.querySelector('.divider');
    // Runs 0 to 3 press left and 4 to 7 right, so the moves cancel out instead of pushing the
    // divider to its limit.
    const key = (run: number) =>
      new KeyboardEvent('keydown', { key: run % 8 < 4 ? 'ArrowLeft' : 'ArrowRight' });
    // The command insertText types into whatever has the focus, so an input outside the background
    // windows gets it first.
    document.querySelector<HTMLElement>('.agent-col:not(.is-bg) .input')?.focus();
    return {
      letter: await costOf(() => document.execCommand('insertText', false, 'a')),
      tab: await costOf((run) => pills[run % 4]?.click()),
      divider: await costOf((run) => divider?.dispatchEvent(key(run))),
      elements: document.querySelectorAll('*').length,
    };
  });
  await close();
  return costs;
}

const bare = await measure(0);
const long = await measure(1000);
figure('a letter typed, 12 long chats open (bare: empty windows)', long.letter, bare.letter);
figure('a switch to another tab (bare: empty windows)', long.tab, bare.tab);
figure('a move of a divider (bare: empty windows)', long.divider, bare.divider);
const longer = await measure(4000);
// Here the pass with 1,000 messages is the yardstick, not the empty one.
figure('elements with 4000 messages in each chat (bare: 1000)', longer.elements, long.elements, '');
