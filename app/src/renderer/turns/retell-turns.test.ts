// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import type { EndedTurn } from '../../shared/channels/outbox.ts';
import type { ClaudeStreamData } from '../../shared/turn-events.ts';
import { openClaudeChat } from '../chats/claude-chats.ts';
import { answered, openPage } from '../send/fixture.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { retellTurns } from './retell-turns.ts';

/**
 * The ids tie this record to the saved chat: qid is the cid of the question, appTurnId stands on
 * the rescued answer.
 */
const start = {
  kind: 'turnStarted',
  agent: 'claude',
  chatId: 'c1',
  qid: 'q1',
  appTurnId: 't1',
  instanceId: 'claude-1',
  settings: { web: false, fork: false },
  text: 'why',
  extraProfiles: [],
  startedAt: 1_000,
} as const;
type Event = ClaudeStreamData extends infer E ? (E extends unknown ? Omit<E, 'id'> : never) : never;
/**
 * Words on both sides of a step, so the retelling has to split the saved text: 'I look.' before
 * it, 'All is well.' after it.
 */
const events: Event[] = [
  { type: 'delta', text: 'I look.' },
  { type: 'tool', toolId: 'a', label: 'Reads a.txt', actKind: 'read', actName: 'a.txt' },
  { type: 'tool_done', toolId: 'a', outcome: 'SUCCEEDED', ok: true },
  { type: 'delta', text: 'All is well.' },
  { type: 'done', text: '', usage: { cost: 2 } as never },
];

let page: ReturnType<typeof openPage>;
let patched: object[];
let paid: object[];
beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('ui:lang', 'en');
  page = openPage();
  [patched, paid] = [[], []];
  const ended: EndedTurn[] = [
    { start, endedAt: 8_000, events: events.map((event) => ({ id: 't1', ...event })) },
  ];
  playCalls({
    retellTurns,
    botDisplayText: ({ text = '' }) => text,
    persistMessagePatch: (_agent, _chat, msg) => void patched.push({ ...msg }),
  });
  Object.assign(window.sundrel, {
    // Gives the same ended turn at every call, so doing the work only once is up to the code under
    // test.
    turnsEnded: async () => ({ ok: true, turns: ended }),
    aiSpendAdd: async (row: object) => paid.push(row),
  });
});

test('an answer that ended in a reload gets its steps and its time back, once, and is paid once', async () => {
  const [chat] = page.chats;
  // The saved answer has both parts run together and no work or dur; rescued marks it as the line
  // to be filled.
  chat.messages.push(
    { role: 'user', cid: 'q1', text: 'why' },
    { role: 'bot', cid: 'at1', text: 'I look.All is well.', appTurnId: 't1', rescued: true },
    { role: 'user', cid: 'q2', text: 'and then' },
  );
  // The second load finds the line already filled and must draw the same rows without paying
  // again.
  for (let load = 0; load < 2; load++) {
    openClaudeChat('claude-1', chat);
    await answered();
    const rows = [...page.feed.querySelectorAll('.bubble-text, .step, .answer')];
    // 'I look.' is missing from these rows because the answer element keeps only what followed the
    // step. 'and then' coming last shows that the retold answer stays under its own question.
    expect(rows.map(({ textContent }) => textContent)).toEqual([
      'why',
      '✓Reads a.txt',
      'All is well.',
      'and then',
    ]);
  }
  // dur is 8000 minus 1000 milliseconds, so 7 seconds. from is where the last part begins: 19
  // signs in all less the 12 of 'All is well.' gives 7.
  expect(patched[0]).toMatchObject({ cid: 'at1', dur: 7, rescued: false, work: { from: 7 } });
  // Still three messages: the answer filled its old line and added none.
  expect([chat.messages.length, paid.length, page.feed.textContent?.includes('restarted')]).toEqual([
    3,
    1,
    false,
  ]);
});
