/*
 * Runs the bridge methods against a wire that records instead of sending, so the tests can compare
 * the exact channel and arguments that would cross. Each test that needs one builds a fresh
 * recorder with a small table of its own. Refused calls are checked by what they return and by the
 * record, where they must leave no row. The size check for chat fields is also tested directly,
 * without a wire.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { invoke, send } from '../../shared/channels/contract.ts';
import { chatMetaStrOverCap } from './caps.ts';
import { bridgeMethods } from './methods.ts';

// A swapped `localStorage` or `navigator` would otherwise carry over into the next test.
afterEach(() => vi.unstubAllGlobals());

function bridge() {
  const crossed: unknown[][] = [];
  // `push` runs at once, so a shape that doesn't wait has its row here before the call returns;
  // the last three tests count on that and don't await.
  const cross = (...line: unknown[]) => crossed.push(line);
  const methods = bridgeMethods(
    {
      chatsAppend: invoke('chats:append'),
      chatsPatch: invoke('chats:patch'),
      chatsReplace: invoke('chats:replace'),
      attachDropped: invoke('attach:dropped'),
      projectFromDrop: invoke('project:dropped'),
      soundImport: invoke('sound:import'),
      compactClaude: send('claude:compact'),
      saveFeedback: invoke('claude:feedback'),
      sendPermReply: send('perm:reply'),
    },
    {
      invoke: async (...line) => cross(...line),
      send: cross,
      now: () => undefined,
      // The name 'lost' plays a file with no place on disk: its path is empty, and the shapes
      // filter it out.
      pathOf: async (file) => (file.name === 'lost' ? '' : `/home/${file.name}`),
      on: () => () => undefined,
    },
  ) as Record<string, (...args: unknown[]) => Promise<unknown>>;
  return { crossed, methods };
}

/**
 * `nested(0)` is already one level, so `nested(5)` is six, the deepest that passes.
 */
const nested = (depth: number): object => (depth === 0 ? {} : { in: nested(depth - 1) });
const cycle: Record<string, unknown> = {};
cycle.self = cycle;

test.each<[string, unknown, boolean]>([
  ['a text at the cap', { comment: 'x'.repeat(65_536) }, false],
  ['a text over it', { comment: 'x'.repeat(65_537) }, true],
  ['many texts, together too long', Array(70).fill('x'.repeat(8_000)), true],
  ['a long key of an inner object', { in: { ['k'.repeat(5_000_000)]: 1 } }, true],
  ['a text in a box', { in: Object('x'.repeat(5_000_000)) }, true],
  ['a huge whole number', { in: 10n ** 70_000n }, true],
  ['a list of millions', Array(2_000_000).fill(1), true],
  ['six levels', nested(5), false],
  ['seven levels', nested(6), true],
  ['a cycle', cycle, true],
  ['a lone number, which the store itself refuses', 5, false],
])('chat fields: %s', (_name, value, over) => expect(chatMetaStrOverCap(value)).toBe(over));

test('what is too large for the chat store never crosses', async () => {
  // A stored 'hy' gives the English refusal; further down, with nothing stored, 'ru-RU' gives the
  // Russian one.
  vi.stubGlobal('localStorage', { getItem: () => 'hy' });
  const { crossed, methods } = bridge();
  const refused = { ok: false, error: 'the request exceeds the channel cap' };
  expect(await methods.chatsAppend?.('claude', 'c', { text: 'x'.repeat(4_194_304) })).toEqual(refused);
  expect(await methods.chatsReplace?.('claude', 'c', Array(40_001).fill({}))).toEqual(refused);
  expect(await methods.chatsPatch?.('claude', 'c', 0, { comment: 'x'.repeat(65_537) })).toEqual(refused);
  vi.stubGlobal('localStorage', { getItem: () => null });
  vi.stubGlobal('navigator', { language: 'ru-RU' });
  expect(await methods.chatsAppend?.('claude', 'c', cycle)).toEqual({
    ok: false,
    error: 'запрос больше потолка канала',
  });
  // None of the four refusals crossed. The next call has exactly 40,000 messages, one fewer than
  // the refused list, and does.
  expect(crossed).toEqual([]);
  await methods.chatsReplace?.('claude', 'c', Array(40_000).fill({}));
  expect(crossed).toHaveLength(1);
});

test('dropped files cross as paths', async () => {
  const { crossed, methods } = bridge();
  const files = ['/etc', { name: 'a' }, { name: 'lost' }];
  await methods.attachDropped?.(files, { extractDocs: true });
  await methods.projectFromDrop?.(files);
  // Unlike the two calls above, an import keeps texts as paths: '/ready' stays and only 'lost'
  // falls out.
  await methods.soundImport?.('/studio', ['/ready', ...files.slice(1)], 'take');
  await methods.soundImport?.('/studio');
  // A list left empty by the filter ends the call here, while no list at all, as just above,
  // crosses as undefined.
  expect(await methods.soundImport?.('/studio', [{ name: 'lost' }])).toEqual({ ok: false });
  expect(await methods.projectFromDrop?.([{ name: 'lost' }])).toBeNull();
  expect(await methods.projectFromDrop?.(['/'])).toBeNull();
  expect(crossed).toEqual([
    ['attach:dropped', ['/home/a'], { extractDocs: true }],
    ['project:dropped', '/home/a'],
    ['sound:import', '/studio', ['/ready', '/home/a'], 'take'],
    ['sound:import', '/studio', undefined, ''],
  ]);
});

test('a compaction crosses as one record', () => {
  const { crossed, methods } = bridge();
  void methods.compactClaude?.('t1', { instanceId: 'claude-1' });
  expect(crossed).toEqual([['claude:compact', { id: 't1', opts: { instanceId: 'claude-1' } }]]);
});

test('feedback crosses as texts of a bounded length', () => {
  const { crossed, methods } = bridge();
  // `String` of a one-item array is the item's own text, so 20,001 characters are cut to 20,000;
  // the missing excerpt becomes an empty text.
  void methods.saveFeedback?.({ rating: 'up', comment: ['x'.repeat(20_001)] });
  expect(crossed).toEqual([
    ['claude:feedback', { rating: 'up', comment: 'x'.repeat(20_000), answerExcerpt: '' }],
  ]);
});

test('a permission answer is cut to size; a reviewed one that is too long is left out', () => {
  const { crossed, methods } = bridge();
  const long = 'x'.repeat(4_001);
  // 4,001 is one over the limit: with the review flag the message is dropped and marked too long,
  // without it cut to 4,000.
  void methods.sendPermReply?.('p', 'allow', long, 'c'.repeat(300), true);
  void methods.sendPermReply?.('p', 'allow', long, '', false, { ['k'.repeat(200)]: 1, ok: true }, true);
  const marks = Object.fromEntries(Array.from({ length: 100 }, (_, index) => [`m${index}`, true]));
  // A 5 is no text and a 1 is not `true`, so neither field is sent; of the 100 marks 64 remain.
  void methods.sendPermReply?.('p', 'deny', 5, undefined, 1, marks);
  const replies = crossed.map(([, reply]) => reply as { marks: object });
  expect(replies.slice(0, 2)).toEqual([
    { permId: 'p', decision: 'allow', choice: 'c'.repeat(200), reviewShown: true, reviewAnswerTooLong: true },
    {
      permId: 'p',
      decision: 'allow',
      message: long.slice(1),
      byClass: true,
      marks: { ['k'.repeat(128)]: false, ok: true },
    },
  ]);
  expect(Object.keys(replies[2]?.marks ?? {})).toHaveLength(64);
});
