/*
 * Checks which exact steps are stored for later turns, how they are merged with the visible chat,
 * and which history may be summed up. Small builders make the messages, and the expected values
 * follow from the limits in the code under test. Only the test of secrets writes to the shared map
 * of chats.
 */
import { expect, test } from 'vitest';
import type { Message } from '../chat-messages.ts';
import { compactableHistory } from './deepseek-compact.ts';
import {
  boundDeepseekProtocol,
  providerProtocolHistory,
  restoreDeepseekProtocol,
  saveDeepseekProtocol,
  withVisible,
} from './provider-deepseek-protocol.ts';

const system: Message = { role: 'system', content: 'Rules' };
const user = (content = 'Question'): Message => ({ role: 'user', content });
const said = (content = 'Answer'): Message => ({ role: 'assistant', content });
const step = (...ids: string[]): Message => ({
  ...said(''),
  tool_calls: ids.map((id) => ({ id, type: 'function', function: { name: 'read_file', arguments: '{}' } })),
});
const result = (id: string, content = 'Text'): Message => ({ role: 'tool', tool_call_id: id, content });

test('a long result is kept by its two ends, and a turn too large to keep leaves the older ones', () => {
  // Index 2 is the tool result; its angle brackets show whether both ends survived.
  const stored = (length: number) =>
    String(
      boundDeepseekProtocol([user(), step('a'), result('a', `<${' '.repeat(length - 2)}>`)])[2]?.content,
    );
  expect(stored(6000)).toHaveLength(6000);
  // The marker takes part of the 6000, and halving the rest may round down, so the copy can be one
  // shorter.
  expect([stored(6001).length <= 6000, stored(6001)]).toEqual([
    true,
    expect.stringMatching(/^<.*6001 знаков.*>$/s),
  ]);
  // The long question has 70,000 characters, over the 65,536 limit. Its turn is skipped and the
  // search goes on to the older one.
  expect(boundDeepseekProtocol([system, user('Old'), said(), user('word '.repeat(14_000)), said()])).toEqual([
    user('Old'),
    said(),
  ]);
  // One question and 40 answers make a single turn of 41 messages, one too many, and turns aren't
  // split.
  expect(boundDeepseekProtocol([user(), ...Array(40).fill(said())])).toEqual([]);
});

test('secrets are not kept, and the chat that was used longest ago is forgotten first', () => {
  const secret = `sk-${'a1B2'.repeat(10)}`;
  const visible = [user(`Try ${secret}`), said()];
  for (let n = 0; n < 64; n++)
    saveDeepseekProtocol(`deepseek:${n}`, [...visible.slice(0, 1), step('a'), result('a'), said()]);
  // Restoring moves chat 0 to the end of the map, so chat 1 is the oldest when the 65th is saved.
  const restored = restoreDeepseekProtocol('deepseek:0', visible);
  expect([restored?.length, JSON.stringify(restored).includes(secret)]).toEqual([4, false]);
  saveDeepseekProtocol('deepseek:new', visible);
  expect(['0', '1', 'new'].map((id) => providerProtocolHistory.has(`deepseek:${id}`))).toEqual([
    true,
    false,
    true,
  ]);
});

test('the summary of the beginning goes along with the exact steps, and so does a turn that was too large to keep', () => {
  const kept = [user('Two'), step('a'), result('a'), said(), user('Yes'), said(), user('Four'), said()];
  const summary = [user('In short: Tess is 12'), said('Understood')];
  const large = [user('All of it'), said()];
  // 'Yes' matches the second kept turn, which brings the unmatched 'Two' before it along: six
  // messages.
  expect(withVisible(kept, [...summary, user('Yes'), said(), ...large, user('Four'), said()])).toEqual([
    ...summary,
    ...kept.slice(0, 6),
    ...large,
    ...kept.slice(6),
  ]);
  expect(withVisible(kept, kept)).toEqual(kept);
});

test.each([
  [
    'finished work before a whole round',
    [user(), said(), user(), step('a', 'b'), result('a'), result('b')],
    3,
  ],
  ['only the question before it', [user(), step('a'), result('a')], undefined],
  ['a call without its result', [user(), said(), step('a', 'b'), result('a')], undefined],
  ["another call's result", [user(), said(), step('a'), result('b')], undefined],
])('what may be summed up: %s', (_, messages, length) => {
  // The system message must come first but isn't counted: the first case has its round at index 4,
  // leaving three messages before it.
  expect(compactableHistory([system, ...messages])?.length).toBe(length);
});
