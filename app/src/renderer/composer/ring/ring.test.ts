// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import type { CompactAnswer } from '../../../shared/channels/codex.ts';
import { calls } from '../../state/calls/index.ts';
import { ctxRingBase, ringOf } from '../../state/ctx-rings.ts';
import { type ContextUsage, cInst, xInst } from '../../state/windows.ts';
import { open, press, settled, startBar, texts } from '../testing/bar.ts';
import { chooseInWindow } from '../window-model.ts';
import { compactChatContext } from './compact-chat.ts';
import { knownThreadUsage, rememberThreadUsage } from './ctx-memory.ts';
import { fmtCtx } from './ring-popover.ts';

/**
 * One resolver for each compaction still running: the faked call stays pending until a test calls
 * its entry, and the length tells how many calls got through.
 */
let answers: ((answer: CompactAnswer) => void)[];
const outboxKick = vi.fn();
const claudeUsage = vi.fn(async () => ({ limits: [{ kind: 'session', percent: 72 }] }));

// The function that startBar returns is handed back to Vitest, which runs it after each test and
// so restores the real clock.
beforeEach(() => {
  answers = [];
  vi.clearAllMocks();
  return startBar({
    outboxKick,
    claudeUsage,
    compactCodexThread: () => new Promise((end) => answers.push(end)),
  });
});

const lineOf = (col: HTMLElement) => col.querySelector<HTMLElement>('.ctx-ring')?.ariaLabel;
function report(col: HTMLElement, usage: ContextUsage) {
  ringOf(col.dataset.agent ?? '', col.dataset.instanceId ?? '')?.(usage);
  return lineOf(col);
}

test('counts are short, and the memory keeps the 200 chats written last', () => {
  // 999,960 would round to 1000.0k, so it has to move up a unit and read 1M; a negative count
  // reads 0.
  expect([999, 518_800, 999_960, -4].map(fmtCtx)).toEqual(['999', '518.8k', '1M', '0']);
  // Broken JSON in the store must not stop later writes.
  localStorage.setItem('ctx:usage', '[broken');
  // These are 202 writes over 201 keys. Writing t0 again makes it recent, so t1 is the oldest when
  // t200 arrives and is the one dropped.
  for (const n of [...Array(200).keys(), 0, 200]) rememberThreadUsage(`t${n}`, { used: n, window: 9 });
  // A fractional count is refused, and the 2 written earlier stays.
  rememberThreadUsage('t2', { used: 12.5, window: 9 });
  expect(['t0', 't1', 't2', 't200'].map((key) => knownThreadUsage(key)?.used)).toEqual([
    0,
    undefined,
    2,
    200,
  ]);
});

test('Claude’s ring guesses until the engine names a window; a live tick and another model keep nothing', async () => {
  const col = await open('claude');
  cInst('claude-1').session = 's';
  // Window 0 means that the engine named none: 50,000 is measured against an assumed 1,000,000,
  // hence "about".
  expect(report(col, { used: 50_000, window: 0 })).toBe('Filled about 5%: 50,000 of 1,000,000 tokens');
  expect(report(col, { used: 50_000, window: 200_000, cost: 0.25 })).toMatch(/^Filled 25%.*\$0\.250$/);
  // The 200,000 named before still serves as the scale: 60,000 of it is 30%. The memory keeps the
  // 50,000 of the finished report.
  expect(report(col, { used: 60_000, window: 0, live: true, estimate: true })).toContain('about 30%');
  expect(knownThreadUsage('claude:s')).toMatchObject({ used: 50_000, estimate: false });
  // The change of model voids the scale and redraws from the last finished count: 50,000 of
  // 1,000,000 is 5%, where the live 60,000 would have given 6%.
  chooseInWindow('claude', 'claude-1', { model: 'claude-opus-5-6', autoModel: false });
  expect(lineOf(col)).toContain('about 5%');
});

test('the button works from exactly half, and an overflow moves no base', async () => {
  const col = await open('codex');
  // The second press closes the popover, so that the next call opens one built from its own
  // report.
  const shownAt = async (used: number) => {
    report(col, { used, window: 1000 });
    await press(col, '.ctx-ring');
    const shown = [
      ...texts(document, '.ctx-pop small, .ctx-foot > span'),
      !document.querySelector('.ctx-pop :disabled'),
    ];
    await press(col, '.ctx-ring');
    return shown;
  };
  // 49.6% is shown rounded as 50%, yet the button stays disabled: it goes by the count, and 4
  // tokens are lacking.
  expect(await shownAt(496)).toEqual(['496 / 1k · 50%', '4 until compaction', false]);
  expect(await shownAt(500)).toEqual(['500 / 1k · 50%', '', true]);
  expect(report(col, { used: 2000, window: 1000, overflow: true })).toBe('The model’s memory is full');
  expect(ctxRingBase.get('codex-1')?.used).toBe(500);
});

test.each<[CompactAnswer, string, string]>([
  [{ ok: true, ctx: 100 }, 'Filled 10%', 'remembers what matters'],
  [{ ok: true, ctxUnconfirmed: true }, 'Filled about 60%', 'after the next answer'],
  [{ ok: false, error: 'too old' }, 'Filled 60%', 'too old'],
])('a compaction that ends with %j runs once and sets the window free', async (answer, line, note) => {
  const col = await open('codex');
  // Without a thread there is nothing to compact: the call is refused before it reaches the
  // bridge.
  expect([await compactChatContext('codex-1'), answers]).toEqual([false, []]);
  const inst = Object.assign(xInst('codex-1'), { threadId: 't', chat: { id: 'x1', threadId: 't' } });
  report(col, { used: 600, window: 1000 });
  const done = compactChatContext('codex-1');
  // A second call during the first gets a plain false, not a promise, and starts nothing.
  expect([compactChatContext('codex-1'), answers.length, inst.busy]).toEqual([false, 1, true]);
  answers[0]?.(answer);
  // The queue is kicked once for the chat after a failure too, or messages held back by the busy
  // window would go on waiting.
  expect([await done, inst.busy, outboxKick.mock.calls]).toEqual([answer.ok, false, [['codex', 'x1']]]);
  expect([lineOf(col), texts(col, '.sys-note').at(-1)]).toEqual([
    expect.stringContaining(line),
    expect.stringContaining(note),
  ]);
});

test('the limits colour the ring; its polls and its popover end with the window', async () => {
  const col = await open('claude');
  // A second and a half on the fake clock is enough for the first reading of the limits; its 72%
  // gives the warning colour.
  await vi.advanceTimersByTimeAsync(1500);
  expect(col.querySelector('.ctx-ring--limit-warn')).not.toBeNull();
  await press(col, '.ctx-ring');
  expect(texts(document, '.ctx-limits').join()).toContain('72%');
  calls.endComposer(col);
  await settled();
  await vi.advanceTimersByTimeAsync(600_000);
  // Still one call: the popover reused the reading, and ten minutes after the end of the window no
  // poll has followed.
  expect([claudeUsage.mock.calls.length, document.querySelector('.ctx-pop')]).toEqual([1, null]);
});
