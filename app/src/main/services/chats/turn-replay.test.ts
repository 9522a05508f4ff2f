/*
 * Checks how a reloaded window gets a running turn back: the replay records what passes through
 * the window's send, and reattach plays it into a column. A turn can be taken only after orphanAll
 * has marked it as having lost its place. The tests share the module's state, so it is reset
 * before each one.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TurnStarted } from '../../../shared/outbox-events.ts';
import * as replay from './turn-replay.ts';

const started = (appTurnId: string, chatId = 'c1'): TurnStarted => ({
  kind: 'turnStarted',
  agent: 'claude',
  chatId,
  qid: 'q1',
  appTurnId,
  instanceId: 'claude-1',
  settings: { web: false, fork: false },
  text: 'why',
  extraProfiles: [],
});

function page() {
  const got: unknown[] = [];
  const handle = {
    send: (channel: string, data: unknown) => void got.push([channel, data]),
    isDestroyed: () => false,
  };
  replay.watch(handle);
  // Watching the same window twice must not record an event twice; the exact lists expected below
  // would show the doubles.
  replay.watch(handle);
  const attach = (instanceId: string, chatId = 'c1') =>
    replay.reattach('claude', chatId, instanceId, (event) => handle.send('outbox:event', event), handle);
  return { got, handle, attach };
}
const delta = (id: string, text: string) => ['claude:stream', { id, type: 'delta', text }] as const;

beforeEach(replay.reset);

test('a reloaded window sees the turn from its start, in one column, and the next event follows the last', () => {
  const { got, handle, attach } = page();
  replay.begin(started('t1'));
  const events = [delta('t1', 'a'), delta('other', 'x'), delta('t1', 'b')];
  for (const event of events) handle.send(...event);
  expect(attach('claude-2')).toEqual({ ok: false, reason: 'shown' });
  replay.orphanAll();
  // Emptied in place, because the window's send keeps pushing into this very array.
  got.length = 0;
  expect(attach('claude-2')).toEqual({ ok: true });
  expect(got).toMatchObject([
    ['outbox:event', { kind: 'turnStarted', instanceId: 'claude-2', engineIid: 'claude-1', resumed: true }],
    events[0],
    events[2],
  ]);
  expect(attach('claude-3')).toEqual({ ok: false, reason: 'shown' });
  replay.orphanAll();
  got.length = 0;
  attach('claude-1');
  // Still the start and two pieces: the first replay was not itself added to the record.
  expect(got).toHaveLength(3);
});

test('a turn that is over is not shown again, unless the engine goes on with it', () => {
  const { handle, attach } = page();
  replay.begin(started('t1'));
  replay.orphanAll();
  handle.send('claude:stream', { id: 't1', type: 'done' });
  expect(attach('claude-1')).toEqual({ ok: false, reason: 'none' });
  handle.send(...delta('t1', 'again'));
  expect(attach('claude-1')).toEqual({ ok: true });
});

test('a turn that ended in a reload waits for a page that draws it and saves what it drew', () => {
  const { handle } = page();
  const ended = () => {
    replay.orphanAll();
    const taken = () => replay.takeEnded('claude', 'c1', 'claude-1');
    const found = taken();
    // A second take without a new reload finds nothing, so one page cannot save the same answer
    // twice.
    expect(taken()).toEqual([]);
    return found.map(({ start, events }) => [start.appTurnId, events]);
  };
  replay.begin(started('t1'));
  const said = delta('t1', 'a');
  handle.send(...said);
  replay.orphanAll();
  expect([replay.isLost('t1'), replay.isLost('unknown')]).toEqual([true, false]);
  // Noted before the next turn begins in the same column, so that it belongs to t1.
  replay.note('claude-1', 'The question closed');
  replay.begin(started('wordless'));
  for (const id of ['t1', 'wordless']) replay.end(id);
  // A helper of the agent outlives its turn.
  handle.send('claude:stream', { id: 't1', type: 'subagent' });
  const note = { id: 't1', type: 'note', text: 'The question closed', toPerson: true };
  // The turn without words is left out, and so is the helper's late event.
  expect(ended()).toEqual([['t1', [said[1], note]]]);
  // With nineteen more turns t1 is still held; the next one pushes it out.
  for (let n = 0; n < 19; n += 1) replay.begin(started(`other${n}`, 'c2'));
  expect(ended()).toHaveLength(1);
  replay.begin(started('one too many', 'c2'));
  expect(ended()).toEqual([]);

  replay.begin(started('t2'));
  handle.send(...delta('t2', 'b'));
  replay.end('t2');
  // The saved answer is named by its message id, the turn's id with an a in front.
  replay.saved('at2');
  expect(ended()).toEqual([]);
});

test('memory is bounded: a log that grew too long and the oldest of many turns are given up', () => {
  const { handle, attach } = page();
  replay.begin(started('long'));
  replay.orphanAll();
  // Nine pieces of 1,048,576 signs outgrow the log, and the turn is then given up whole, not
  // replayed from its middle.
  for (let n = 0; n < 9; n += 1) handle.send(...delta('long', 'x'.repeat(1024 * 1024)));
  expect(attach('claude-1')).toEqual({ ok: false, reason: 'none' });
  // Begins twenty-one turns, t0 to t20, one more than is kept, so the chat c0 loses its turn.
  for (let n = 0; n <= 20; n += 1) replay.begin(started(`t${n}`, `c${n}`));
  replay.orphanAll();
  expect([attach('claude-1', 'c0'), attach('claude-1', 'c20')]).toEqual([
    { ok: false, reason: 'none' },
    { ok: true },
  ]);
});

test('a column or a window that cannot show it is refused', () => {
  const { attach, handle } = page();
  replay.begin(started('t1'));
  replay.orphanAll();
  for (const bad of ['.hidden', 'a/b', 'x'.repeat(65), '']) expect(attach(bad)).toEqual({ ok: false });
  // Changed after the window was watched, so the refusal shows that reattach asks anew.
  handle.isDestroyed = () => true;
  expect(attach('claude-1')).toEqual({ ok: false });
});
