// @vitest-environment happy-dom
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { setUiLang } from '../base/i18n.ts';
import { chatsOf } from '../state/chats.ts';
import { codexInstances, xInst } from '../state/windows.ts';
import { forgetStores } from './agent-store.ts';
import { openProviderChat } from './provider-chats.ts';
import { compactProviderHistory, pictureSizes, providerHistoryForSend } from './provider-history.ts';
import { limitProviderSummary, mergeProviderSummary } from './provider-summary.ts';

const AGENT = 'deepseek';

// Every test opens its chat in the same window id, and windows, stores and the chat list live in
// module state, so what one test leaves behind would reach the next.
beforeEach(() => {
  localStorage.clear();
  document.body.replaceChildren();
  codexInstances.clear();
  forgetStores();
  chatsOf(AGENT).length = 0;
  setUiLang('en');
});

/** A saved chat of questions and answers m0, m1, ... */
const chat = (count: number, fields: object = {}) => ({
  id: 'c',
  title: 'Chat',
  updatedAt: 0,
  messages: Array.from({ length: count }, (_, index) => ({
    role: index % 2 ? 'bot' : 'user',
    cid: `m${index}`,
    text: `m${index}`,
  })),
  ...fields,
});
/**
 * Opens the chat first, because the history is built from the window's instance. The saved object
 * itself gets the new summary fields, which callers read back from it.
 */
function sentFrom(saved: ReturnType<typeof chat>): string[] {
  openProviderChat(AGENT, 'deepseek-1', saved);
  return providerHistoryForSend(xInst('deepseek-1'), AGENT).map(({ content }) => content);
}
/**
 * Matches any text that holds the folded first question, so it only works with toEqual, not toBe.
 */
const SUMMARY = expect.stringContaining('Person: m0');

// The last column is how many chat messages the summary covers. Twelve entries exceed ten, and the
// summary pair takes two places, so eight stay and m0 to m3 are folded: 4. With a reach of 1 the
// history starts at the answer m1, which is folded too: 2.
test.each([
  [
    'ten messages go whole',
    chat(10),
    ['m0', 'm1', 'm2', 'm3', 'm4', 'm5', 'm6', 'm7', 'm8', 'm9'],
    undefined,
  ],
  [
    'twelve leave the oldest four in short',
    chat(12),
    [SUMMARY, 'Understood, I remember.', 'm4', 'm5', 'm6', 'm7', 'm8', 'm9', 'm10', 'm11'],
    4,
  ],
  ['a summary of unknown reach is made anew', chat(14, { contextSummary: 'old' }), { length: 10 }, 6],
  ['... and dropped where everything fits', chat(8, { contextSummary: 'old' }), { length: 8 }, undefined],
  [
    'a reach beyond the chat is cut',
    chat(4, { contextSummary: 'x', contextSummaryThrough: 9 }),
    { length: 2 },
    9,
  ],
  [
    'an answer at the head is folded',
    chat(6, { contextSummary: 'x', contextSummaryThrough: 1 }),
    [expect.stringMatching(/x\nAgent: m1$/), 'Understood, I remember.', 'm2', 'm3', 'm4', 'm5'],
    2,
  ],
])('%s', (_, saved, sent, through) => {
  const history = sentFrom(saved);
  // An array is compared entry by entry; a bare length checks only how many entries go.
  if (Array.isArray(sent)) expect(history).toEqual(sent);
  else expect(history).toHaveLength(sent.length);
  expect((saved as { contextSummaryThrough?: number }).contextSummaryThrough).toBe(through);
});

test('a picture goes as the name of its message, a text file and a quote with the words', () => {
  const saved = chat(0);
  const picture = { kind: 'image', name: 'a.png', path: '/a.png' };
  const note = { kind: 'text', name: 'n.txt', content: 'inside' };
  Object.assign(saved, {
    messages: [
      { role: 'user', cid: 'q', text: 'look', quotes: ['said'], attachments: [picture, note] },
      { role: 'bot', cid: 'a', text: 'fine' },
    ],
  });
  openProviderChat(AGENT, 'deepseek-1', saved);
  // The picture adds nothing to the text: messageRef carries the cid of its message. Only
  // questions are looked up for pictures, so the answer has no such field.
  expect(providerHistoryForSend(xInst('deepseek-1'), AGENT)).toEqual([
    { role: 'user', content: '<file name="n.txt">\ninside\n</file>\n\n> said\n\nlook', messageRef: 'q' },
    { role: 'assistant', content: 'fine' },
  ]);
});

test('a chat with many pictures goes on: the oldest questions are told in short', () => {
  const saved = chat(8);
  const attachments = Array.from({ length: 3 }, () => ({ kind: 'image', name: 'a.png', path: '/a.png' }));
  for (const msg of saved.messages) if (msg.role === 'user') Object.assign(msg, { attachments });
  openProviderChat(AGENT, 'deepseek-1', saved);
  const sent = (files: typeof attachments) =>
    providerHistoryForSend(xInst('deepseek-1'), AGENT, files).map(({ content }) => content);
  // Nine new pictures are too many by themselves and count as none. The twelve earlier ones still
  // have to shrink: m0 and m2 go, which leaves six, and m3 follows because the rest must begin
  // with a question.
  expect(sent([...attachments, ...attachments, ...attachments]).slice(2)).toEqual(['m4', 'm5', 'm6', 'm7']);
  // This call starts from the history the first one trimmed. Three new pictures do count: with the
  // six of m4 and m6 they make nine, so m4 is folded, and m5 after it.
  expect(sent(attachments)).toEqual([SUMMARY, 'Understood, I remember.', 'm6', 'm7']);
});

// Sizes are in MiB, and the sums show the limit: 4 × 2 + 2 = 10 fits, 9 + 2 = 11 does not. With a
// new one of 5, m0 and m2 must go before 4 + 5 = 9 fits. One of 11 is too big alone and counts as
// nothing.
test.each([
  ['that fit', [2, 2, 2, 2], 2, 'm0', ['m0', 'm2', 'm4', 'm6']],
  ['that are too big together', [3, 3, 3, 3], 0, SUMMARY, ['m2', 'm4', 'm6']],
  ['that leave no room for a new one', [2, 2, 2, 2], 5, SUMMARY, ['m4', 'm6']],
  ['beside a new one that is refused anyway', [2, 2, 2, 2], 11, 'm0', ['m0', 'm2', 'm4', 'm6']],
  ['of which one was refused: its words go on', [2, 2, 2, 11], 0, 'm0', ['m0', 'm2', 'm4']],
])('earlier pictures %s', (_name, earlier, own, first, withPicture) => {
  const saved = chat(8);
  const sizes: Record<string, number> = { new: own * 2 ** 20 };
  for (const [index, size] of earlier.entries()) {
    sizes[`${index}`] = size * 2 ** 20;
    const attachments = [{ kind: 'image', name: 'a.png', path: `${index}` }];
    // Questions stand at the even places, so picture 3 belongs to m6.
    Object.assign(saved.messages[index * 2] ?? {}, { attachments });
  }
  openProviderChat(AGENT, 'deepseek-1', saved);
  const files = [{ kind: 'image', name: 'b.png', path: 'new' }];
  const sent = providerHistoryForSend(xInst('deepseek-1'), AGENT, files, sizes);
  expect(sent[0]?.content).toEqual(first);
  expect(sent.flatMap(({ messageRef }) => messageRef ?? [])).toEqual(withPicture);
});

test('a message is not held up when nobody can say how big its pictures are', async () => {
  Object.assign(window, { sundrel: { pictureSizes: () => Promise.reject(new Error('gone')) } });
  onTestFinished(() => void Reflect.deleteProperty(window, 'sundrel'));
  const files = [{ kind: 'image', name: 'a.png', path: '/a.png' }] as const;
  // An empty record makes each picture count as zero bytes, so only their number can still shorten
  // the history.
  expect(await pictureSizes(xInst('deepseek-1'), files)).toEqual({});
});

test('questions that got no answer go with the next one', () => {
  const saved = chat(0);
  const roles = ['user', 'user', 'user', 'bot', 'user', 'user'];
  const attachments = [{ kind: 'image', name: 'a.png', path: '/a.png' }];
  const messages = roles.map((role, n) => ({
    role,
    cid: `m${n}`,
    text: `m${n}`,
    ...(n === 1 && { attachments }),
  }));
  openProviderChat(AGENT, 'deepseek-1', Object.assign(saved, { messages }));
  // m2 has no picture and so no messageRef of its own; merging it keeps the one from m1.
  expect(providerHistoryForSend(xInst('deepseek-1'), AGENT)).toEqual([
    { role: 'user', content: 'm0\n\nm1\n\nm2', messageRef: 'm1' },
    { role: 'assistant', content: 'm3' },
    { role: 'user', content: 'm4\n\nm5' },
  ]);
});

test('a summary keeps its oldest and newest part, and no half of a sign', () => {
  // The cut mark takes 3 of the 4000 units, which leaves 1999 for the head: exactly between the
  // two halves of the emoji.
  const long = `${'a'.repeat(1998)}😀${'b'.repeat(3000)}`;
  const cut = limitProviderSummary(long);
  expect([cut.length <= 4000, cut.startsWith('aaa'), cut.endsWith('bbb')]).toEqual([true, true, true]);
  // encodeURIComponent throws on a lone surrogate, so it reveals a split emoji.
  expect(() => encodeURIComponent(cut)).not.toThrow();
  // Whitespace is collapsed before the cut at 700: "a b" and 697 letters. The label comes on top.
  expect(mergeProviderSummary('', [{ role: 'user', content: ` a \n\n b${'c'.repeat(2000)}` }])).toBe(
    `Person: a b${'c'.repeat(697)}`,
  );
});

test('a compaction leaves the last question and its answer', () => {
  sentFrom(chat(2));
  // Two entries are what a compaction keeps, so without an earlier summary there is nothing to
  // fold.
  expect(compactProviderHistory(xInst('deepseek-1'))).toBe('');
  sentFrom(chat(3));
  expect(compactProviderHistory(xInst('deepseek-1'))).toBe('Person: m0');
  // Four entries: the summary pair, then m1 and m2.
  expect(xInst('deepseek-1')).toMatchObject({ contextSummaryThrough: 1, history: { length: 4 } });
});
