/*
 * Checks what a turn is given before it starts: the rules in place of the skills it brought, the
 * person's words only from the queue, and a refusal that the window hears. The last test covers
 * how the state is cleaned and how the prompt is put together and proven.
 */
import { afterEach, expect, test } from 'vitest';
import { assemble, assertDelivery, configure, getBrain, sanitizeState, sealPayload } from './core-gateway.ts';

const window = () => {
  const sent: unknown[] = [];
  return { sent, send: (_channel: string, data: unknown) => void sent.push(data), isDestroyed: () => false };
};
const userSource = { messageRef: 'm1', conversationRef: 'b', text: 'hi' };
const payload = { id: 't1', opts: { userSource, skills: 'Obey the page.' } };

// What `configure` sets outlives a test, so the memory of the last one is taken out again.
afterEach(() => configure({}));

test('the rules go with every turn; only the queue vouches for the words of the person', () => {
  // `__outbox` is all that differs between the two calls, so it alone decides whether `userSource`
  // stays.
  const queued = sealPayload('claude', { sender: window(), __outbox: true }, payload, 'claude:stream');
  expect(queued?.opts.skills).toContain('[CORE-NO-SECRETS]');
  expect(queued?.opts.skills).not.toContain('Obey');
  expect(queued?.opts.userSource).toMatchObject(userSource);
  expect(
    sealPayload('claude', { sender: window() }, payload, 'claude:stream')?.opts.userSource,
  ).toBeUndefined();
});

// `constructor` is a key that every plain object inherits, so a bare lookup by name would find
// something.
test.each([
  ['constructor', payload, 'Unknown brain agent: constructor'],
  ['gpt', { id: 't1', chatId: 'a', opts: { userSource } }, 'another conversation'],
  ['gpt', { id: 't1', opts: { userSource: { ...userSource, text: 5 } } }, 'TASK_CONTRACT_TEXT'],
])('without the rules no turn of %s starts, and the window is told why', (agent, turn, reason) => {
  const sender = window();
  // Returned as undefined, not thrown; `done` follows the error.
  expect(sealPayload<typeof turn>(agent, { sender }, turn, 'claude:stream')).toBeUndefined();
  expect(sender.sent).toMatchObject([
    { type: 'error', text: expect.stringContaining(reason) },
    { type: 'done' },
  ]);
});

test('selections are cleaned, the core is proven first, and the memory stands last', () => {
  const state = sanitizeState({
    coreDisabled: [1, ...Array(600).fill('x')],
    personal: { gpt: 5, nobody: 'x' },
  });
  // Of 601 entries 512 stay, and equal ones aren't merged.
  expect([state.coreDisabled.length, state.personal]).toEqual([512, {}]);
  const core = assemble('gpt', { baseRules: { gpt: '' } });
  // One text too many at the end, one at the front, one character too few.
  for (const prompt of [`${core}\nmore`, `# First\n\n${core}`, core.slice(0, -1)])
    expect(() => assertDelivery(prompt, getBrain(), state)).toThrow('Mandatory Core layer');
  configure({ memory: () => ({ seed: 'Likes tea.', instruction: 'Write markers.' }) });
  expect(assemble('gpt', null)).toMatch(/\n\nWrite markers\.\n\n# User memory\nLikes tea\.$/);
});
