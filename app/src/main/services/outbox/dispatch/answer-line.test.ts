/*
 * Checks that answerLine keeps a chat line below the size limit by cutting an answer's start,
 * never its end, and leaves a short answer alone.
 */
import { expect, test } from 'vitest';
import { MESSAGE_MAX_BYTES } from '../../chats/chat-store/index.ts';
import { answerLine } from './answer-line.ts';

const lineOf = (answer: string) => {
  const { msg } = answerLine('t1', answer, ['q1'], {});
  return { msg, text: String(msg.text) };
};

test.each([
  ['Cyrillic', 'я'.repeat(3_000_000)],
  ['line breaks, which double in the journal', '\n'.repeat(1_500_000)],
  ['pairs that must not be split', '😀'.repeat(1_000_000)],
])('an answer too long for the chat keeps its end: %s', (_name, text) => {
  const kept = lineOf(`${text} The result.`);
  expect(Buffer.byteLength(JSON.stringify(kept.msg))).toBeLessThan(MESSAGE_MAX_BYTES);
  expect(kept.text.length).toBeGreaterThan(400_000);
  expect(kept.text).toMatch(/^….* The result\.$/s);
  // Half of a split pair would turn into a replacement character on the way through UTF-8, and the
  // texts would differ.
  expect(Buffer.from(kept.text).toString()).toBe(kept.text);
});

test('earlier words that fit nowhere else stand in the answer itself', () => {
  // Too long to stand beside the answer as work, these words are joined in front of it, and the
  // cut takes their start.
  const said = { earlier: ['First. '.repeat(200_000)], joined: [] };
  const { msg } = answerLine('t1', 'Second. '.repeat(100_000), ['q1'], { said });
  expect(msg.work).toBeUndefined();
  expect(msg.text).toMatch(/^….*First\. \n\nSecond\. /s);
});

test('any other answer is saved as it is', () => {
  expect(lineOf('short').text).toBe('short');
});
