// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import type { ClaudeStreamData } from '../../shared/turn-events.ts';
import { setUiLang } from '../base/i18n.ts';
import { compactClaude } from '../send/compact-claude.ts';
import { openPage } from '../send/fixture.ts';
import { pending } from '../state/turns.ts';
import { cInst } from '../state/windows.ts';
import { receiveTurnEvent } from './receiver.ts';

/**
 * Made anew before each test, so no window state or recorded call passes from one test to the
 * next.
 */
let page: ReturnType<typeof openPage>;
/**
 * Both stubs below push into this one list, so positions tell the order: a start is an object, a
 * kick of the queue is an array of its arguments.
 */
let told: unknown[];
beforeEach(() => {
  page = openPage();
  told = [];
  Object.assign(window.sundrel, {
    compactClaude: (id: string, options: object) => void told.push({ id, ...options }),
    outboxKick: (...chat: unknown[]) => void told.push(chat),
  });
  setUiLang('en');
});
/**
 * The id is made inside compactClaude, so a test reads it from the first key of pending; an empty
 * string means that nothing runs.
 */
const running = () => [...pending.keys()][0] ?? '';
/**
 * The type stands before the spread, so a row that brings its own type, such as 'error', replaces
 * 'done'.
 */
const end = (id: string, data: object) =>
  receiveTurnEvent({ id, type: 'done', ...data } as unknown as ClaudeStreamData);

test('a compaction holds the window until its end, which tells how it went and moves the queue on', () => {
  Object.assign(cInst('claude-1'), { session: 's1', cfg: { model: 'm', effort: 'low' } });
  compactClaude('claude-1');
  const id = running();
  expect(told).toEqual([{ id, sessionId: 's1', instanceId: 'claude-1', model: 'm', effort: 'low' }]);
  // A second press during the run may only show the toast: had it started anything, told[1] below
  // would not be the kick.
  compactClaude('claude-1');
  expect([page.notes(), document.querySelector('.toast')?.textContent, cInst('claude-1').busy]).toEqual([
    ['Compacting the chat’s memory…'],
    'Compacting the chat’s memory…',
    true,
  ]);
  end(id, { compact: { ok: true, postTokens: 10 } });
  expect([page.notes(), cInst('claude-1').busy, told[1]]).toEqual([
    ['The chat’s memory has been compacted'],
    false,
    ['claude', 'c1'],
  ]);
});

// The error with empty text checks the fallback word, 'Error'.
test.each([
  [{ compact: { ok: false, error: 'no room' } }, 'The chat’s memory could not be compacted: no room'],
  [{ type: 'error', text: '' }, 'The chat’s memory could not be compacted: Error'],
  [{ interrupted: true }, 'Compacting was stopped'],
])('an end with %j is told; a late one leaves the window to its newer turn', (data, note) => {
  cInst('claude-1').session = 's1';
  compactClaude('claude-1');
  // The window now belongs to another turn, so the late end may write its note but must neither
  // clear busy nor kick the queue: told keeps its single start.
  cInst('claude-1').currentId = 'newer';
  end(running(), data);
  expect([page.notes(), cInst('claude-1').busy, told]).toEqual([[note], true, [expect.anything()]]);
});

test.each([
  ['Nothing to compact yet: the chat has no answers', {}],
  ['This branch has not begun yet: write its first message', { session: 's1', forks: true }],
])('"%s" is said instead of starting', (note, { session = null, forks = false }: Record<string, unknown>) => {
  Object.assign(cInst('claude-1'), { session });
  // The flag needs a chat in the window; without one it would land on a throwaway object and the
  // refusal would not come.
  if (forks) Object.assign(cInst('claude-1').chat ?? {}, { forkPending: true });
  compactClaude('claude-1');
  expect([page.notes(), told, cInst('claude-1').busy]).toEqual([[note], [], false]);
});
