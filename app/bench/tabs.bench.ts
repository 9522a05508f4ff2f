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
    chatsList: { ok: true, chats: [{ id: 'long', title: 'Long', updatedAt: 1, messages: [] }] },
    chatsLoad: { ok: true, messages: chat },
    outboxAttach: { ok: true, rev: 0, records: [], turnLive: false, damaged: false },
  });
  const windows = ['claude', 'claude', 'codex', 'codex'].map((agent) => ({ agent, chatId: 'long' }));
  await page.evaluate(
    (group) => {
      const snapshot = JSON.stringify({ v: 1, groups: [group, group, group] });
      window.addEventListener('beforeunload', () => sessionStorage.setItem('tabs:layoutSnapshot', snapshot));
      location.reload();
    },
    { active: 0, windows },
  );
  await page.waitForFunction(
    (drawn) => {
      const feeds = [...document.querySelectorAll('.agent-history')];
      return feeds.length === 12 && feeds.every((feed) => feed.children.length >= drawn);
    },
    Math.min(messages, 20),
  );

  const costs = await page.evaluate(async () => {
    const RUNS = 40;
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
    /** What the page works on a change and on the frame that shows it. */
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
    const pills = document.querySelectorAll<HTMLElement>('.tab');
    const divider = document.querySelector('.divider');
    const key = (run: number) =>
      new KeyboardEvent('keydown', { key: run % 8 < 4 ? 'ArrowLeft' : 'ArrowRight' });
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
figure('elements with 4000 messages in each chat (bare: 1000)', longer.elements, long.elements, '');
