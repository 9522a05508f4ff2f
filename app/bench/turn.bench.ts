/*
 * Measures how long frames take in the built page while an answer streams in, when it ends, and
 * while an agent works with steps and a plan. A message is sent through the real input field, and
 * its chat id is then used to feed the page events as if they came from the main process. Work is
 * done once a frame and the gaps between frames are kept. An idle stretch of the same page is the
 * baseline for all three.
 */
import type {} from '../src/renderer/base/sundrel.ts';
import { figure } from './figure.ts';
import { openPage } from './page.ts';

// On the built page itself, in a real browser.
const { page, close } = await openPage({
  chatsList: { ok: true, chats: [] },
  outboxAttach: { ok: true, rev: 0, records: [], turnLive: false, damaged: false },
  submitMessage: { ok: true, qid: 'q1' },
});

/**
 * The whole function is sent to the browser, so it can use nothing declared outside it and gives
 * back plain numbers.
 */
const frames = await page.evaluate(async () => {
  const frame = () => new Promise<number>((resolve) => requestAnimationFrame(resolve));
  // Takes the 99th percentile, so one stray pause does not decide the figure: the sixth slowest of
  // 600 frames, the second slowest of 200.
  const longest = (times: number[]) => times.sort((a, b) => a - b)[Math.floor(times.length * 0.99)] ?? 0;
  async function watch(frames: number, work: (n: number) => void): Promise<number> {
    const times: number[] = [];
    let before = await frame();
    for (let n = 0; n < frames; n += 1) {
      // The work starts right after a frame callback, so what it costs falls into the gap before
      // the next one.
      work(n);
      const now = await frame();
      times.push(now - before);
      before = now;
    }
    return longest(times);
  }
  const input = document.querySelector<HTMLTextAreaElement>('.agent-col .input');
  if (!input) throw new Error('No field to type into');
  input.value = 'Why is the letter sent twice?';
  input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
  const bare = await watch(200, () => undefined);
  // The page chose this id itself, and the events have to carry it. It is read after the 200 idle
  // frames, when the message has been handed over.
  const chatId = (window.asked.submitMessage as [string, { chatId: string }])[1].chatId;
  let rev = 0;
  const begin = (appTurnId: string) =>
    window.tell('onOutboxEvent', {
      rev: ++rev,
      kind: 'turnStarted',
      agent: 'claude',
      chatId,
      qid: 'q1',
      appTurnId,
      instanceId: 'claude-1',
      settings: {},
      text: '',
      extraProfiles: [],
    });
  const part = `## Part of it\n\nSome **words** and \`code.ts:12\`, see [this](https://example.org).\n\n- one\n- two\n\n\`\`\`ts\nconst a = 1;\n\`\`\`\n\n| a | b |\n|---|---|\n| 1 | 2 |\n\n`;
  const text = part.repeat(Math.ceil(200_000 / part.length));
  // About 334 characters a frame, rounded up so that 600 frames bring the whole text; the last
  // slice is shorter.
  const size = Math.ceil(text.length / 600);
  const say = (id: string, n: number) =>
    window.tell('onClaudeStream', { id, type: 'delta', text: text.slice(n * size, (n + 1) * size) });
  begin('turn');
  const running = await watch(600, (n) => say('turn', n));
  window.tell('onClaudeStream', { id: 'turn', type: 'done', text: '' });
  // Nothing is sent in these frames, so a long one comes from finishing the answer.
  const ending = await watch(200, () => undefined);
  // A page that drew nothing would give fine figures, so a missing footer stops the bench.
  if (!document.querySelector('.answer-foot')) throw new Error('The answer was not finished');

  // An agent at work: a step every eighth frame, words before each, and a plan that it keeps.
  begin('work');
  const items = (done: number) =>
    Array.from({ length: 12 }, (_, at) => ({
      text: `Item ${at} of the plan`,
      status: at < done ? 'done' : 'todo',
    }));
  const working = await watch(600, (n) => {
    say('work', n);
    if (n % 8 > 0) return;
    const step = {
      id: 'work',
      toolId: `tool-${n}`,
      label: `Reads file-${n}.ts`,
      actKind: 'read',
      actName: `file-${n}.ts`,
    };
    window.tell('onClaudeStream', { ...step, type: 'tool' });
    window.tell('onClaudeStream', { ...step, type: 'tool_done', outcome: 'SUCCEEDED', ok: true });
    // Frames 0, 48 and so on to 576 send the plan with 0 to 12 items done. 48 is a multiple of 8,
    // so the return above does not skip them.
    if (n % 48 === 0) window.tell('onClaudeStream', { id: 'work', type: 'todo', items: items(n / 48) });
  });
  if (document.querySelectorAll('.plan-chip-row').length < 12) throw new Error('The plan was not drawn');
  return { bare, running, ending, working };
});
figure('slowest frames while 200 KB stream in (bare: an idle page)', frames.running, frames.bare);
figure('slowest frames at the end of that answer (bare: an idle page)', frames.ending, frames.bare);
figure(
  'slowest frames while an agent reads, writes and plans (bare: an idle page)',
  frames.working,
  frames.bare,
);
await close();
