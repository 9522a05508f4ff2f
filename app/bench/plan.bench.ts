import type {} from '../src/renderer/base/sundrel.ts';
import { figure } from './figure.ts';
import { openPage } from './page.ts';

// On the built page itself, in a real browser.
const { page, close } = await openPage({
  chatsList: { ok: true, chats: [] },
  outboxAttach: { ok: true, rev: 0, records: [], turnLive: false, damaged: false },
  submitMessage: { ok: true, qid: 'q1' },
  resolveFile: { ok: true, path: '/project/a.md' },
  readFile: { ok: true, kind: 'text', content: '# A document\n\nSome words. '.repeat(100) },
});

await page.locator('.agent-col .input').evaluate((input: HTMLTextAreaElement) => {
  input.value = 'Why is the letter sent twice?';
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
});
await page.waitForFunction(() => window.asked.submitMessage);

const frames = await page.evaluate(async () => {
  const slowest = async (count: number, work: (n: number) => void) => {
    const stamps: number[] = [];
    // Each push returns the new length, so a count of 200 takes 201 stamps, calls work 200 times
    // with 0 to 199 and leaves 200 gaps.
    while (stamps.push(await new Promise<number>(requestAnimationFrame)) <= count) work(stamps.length - 1);
    const gaps = stamps.slice(1).map((stamp, at) => stamp - (stamps[at] ?? 0));
    // Longest first, with the very worst passed over: of 200 gaps this takes the third longest, of
    // 600 the seventh.
    return gaps.sort((a, b) => b - a)[Math.floor(count / 100)] ?? 0;
  };
  const [, { chatId }] = window.asked.submitMessage as [string, { chatId: string }];
  // The qid is the one submitMessage answered with, and the appTurnId added below is the id that
  // the stream events carry.
  const started = { rev: 1, kind: 'turnStarted', settings: {}, text: '', extraProfiles: [], qid: 'q1' };
  window.tell('onOutboxEvent', {
    ...started,
    agent: 'claude',
    chatId,
    appTurnId: 'turn',
    instanceId: 'claude-1',
  });
  const stream = (event: object) => window.tell('onClaudeStream', { id: 'turn', ...event });
  stream({ type: 'todo', items: ['Read', 'Mend', 'Test'].map((text) => ({ text, status: 'doing' })) });
  document.querySelector<HTMLElement>('.plan-strip-open')?.click();
  const piece =
    '## A part\n\nSome **words** and `code.ts:12`.\n\n- one\n- two\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n';
  const bare = await slowest(200, () => undefined);
  // A piece has 89 characters, so four of them in each of 600 frames make about 214,000.
  const running = await slowest(600, () => stream({ type: 'delta', text: piece.repeat(4) }));
  stream({ type: 'done', text: '' });
  // The rest of the answer is still being typed: its end is measured until the copy has its foot.
  let ending = 0;
  for (let round = 0; round === 0 || !document.querySelector('.plan-mirror-feed .answer-foot'); round++) {
    if (round === 15) throw new Error('The copy was not finished');
    // The worst of up to 15 rounds counts. The first round is measured even if the foot is there
    // already.
    ending = Math.max(ending, await slowest(200, () => undefined));
  }
  // The figures count only if each feed still stands within 80 pixels of its end after all that
  // text.
  for (const feed of document.querySelectorAll('.agent-history'))
    if (feed.scrollHeight - feed.scrollTop - feed.clientHeight > 80) throw new Error('A feed lost its end');
  return { bare, running, ending };
});
figure('slowest frames of 200 KB with a plan window (bare: idle)', frames.running, frames.bare);
figure('slowest frames at the end of that answer (bare: idle)', frames.ending, frames.bare);

const title = await page.locator('.plan-win-title').boundingBox();
await page.mouse.move((title?.x ?? 0) + 4, (title?.y ?? 0) + 4);
await page.mouse.down();
const drag = await page.evaluate(async () => {
  // Found only if the press above has really begun a drag; otherwise the moves would measure
  // nothing.
  const bar = document.querySelector('.is-dragging .plan-win-bar');
  if (!bar) throw new Error('No drag has begun');
  const step = (run: number) =>
    bar.dispatchEvent(
      new PointerEvent('pointermove', { buttons: 1, clientX: 300 + run * 3, clientY: 90 + run }),
    );
  // The window moves in a frame callback of its own, before the one that measures.
  const request = window.requestAnimationFrame;
  const moved = await window.costOf((run) => {
    let move: FrameRequestCallback | undefined;
    // The page's request is caught here instead of waiting for a frame, and is run below inside
    // the measured step.
    window.requestAnimationFrame = (callback) => {
      move = callback;
      return 0;
    };
    step(run);
    // Put back before the step ends, so that later requests reach the browser again.
    window.requestAnimationFrame = request;
    move?.(0);
  });
  return { moved, bare: await window.costOf(() => undefined) };
});
await page.mouse.up();
figure('a step of dragging that window (bare: an idle frame)', drag.moved, drag.bare);
await page.locator('.win-dot-close').click();

const paint = (mark: string) =>
  page.evaluate(async (quote) => {
    const address = './calls.js';
    const { calls } = await import(address);
    const feed = document.querySelector('.agent-history') as HTMLElement;
    return window.costOf(() => {
      // Gone before the next run, which would pay for taking the previews away.
      requestAnimationFrame(() => setTimeout(() => feed.replaceChildren(), 20));
      const drawn = document.createElement('div');
      for (let n = 0; n < 10; n += 1) {
        // Ten messages of six names make the 60 files; with ** as the mark the same names are bold
        // text instead of code.
        const names = [1, 2, 3, 4, 5, 6].map((file) => `${quote}notes-${n}-${file}.md${quote}`);
        calls.addBotText(drawn, `See ${names.join(', ')}.`, { role: 'bot' });
      }
      feed.replaceChildren(...drawn.children);
    });
  }, mark);
figure('paint a chat that names 60 files (bare: it names none)', await paint('`'), await paint('**'));
await close();
