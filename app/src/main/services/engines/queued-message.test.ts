/*
 * Gives chatBefore small made-up journals and checks the prompt and the history that come out. The
 * store and the record have just the functions these calls reach, hence the casts. The journal's
 * entry for the message being asked stays out of the history, while the answer before it may add
 * words to the prompt.
 */
import { expect, test } from 'vitest';
import { chatBefore, type QueuedMessage } from './queued-message.ts';

/**
 * It supplies only the prompt. The words of earlier messages come from the askTextOf that
 * chatBefore imports itself.
 */
const askTextOf = () => 'Go on';

test('an agent that never heard a message is told its quotes and files with its words', () => {
  const note = { kind: 'text', name: 'note.txt', content: 'Saturday, 7 o’clock' };
  const picture = { kind: 'image', name: 'cake.png', att: 'q2-0.png' };
  const messages = [
    { role: 'user', cid: 'q1', text: 'Is that so?', quotes: ['40 croissants'], attachments: [note] },
    { role: 'bot', cid: 'a1', text: '', cut: 'stopped' },
    { role: 'user', cid: 'q2', text: '', attachments: [picture] },
    { role: 'bot', cid: 'a2', text: 'It is.' },
    { role: 'user', cid: 'q3', text: 'the question itself' },
  ];
  const chatStore = { getChatMeta: () => null, readJournalSync: () => ({ messages }) };
  const asked = { qid: 'q3', chatId: 'c1' } as QueuedMessage;
  const record = { askTextOf, pictureNote: (name: string, kept: string) => `${name} is ${kept}` };
  const { history } = chatBefore({ chatStore, record } as never, 'claude', asked);
  const file = '<file name="note.txt">\nSaturday, 7 o’clock\n</file>';
  // Five messages leave three: q3 is the one being asked, and a1 has neither words nor finished
  // steps, so its text is empty and is dropped. The picture is told as a text file whose content
  // is the note.
  expect(history).toEqual([
    { role: 'user', text: `> 40 croissants\n\nIs that so?\n\n${file}` },
    { role: 'user', text: expect.stringContaining('\ncake.png is q2-0.png\n') },
    { role: 'bot', text: 'It is.' },
  ]);
});

test('an agent that lost its conversation is told what it had changed before it was cut off', () => {
  const done = ['Edits prices.csv'];
  const messages = [
    { role: 'user', cid: 'q1', text: 'Raise the prices' },
    { role: 'bot', cid: 'a1', text: '', cut: 'died', done },
  ];
  const chatStore = { getChatMeta: () => null, readJournalSync: () => ({ messages }) };
  const { history } = chatBefore({ chatStore, record: { askTextOf } } as never, 'claude', {
    qid: 'q2',
    chatId: 'c1',
  } as QueuedMessage);
  // The answer has no words of its own, but its finished step gives it a text, which keeps it from
  // being dropped as empty.
  expect(history.at(-1)).toEqual({ role: 'bot', text: expect.stringMatching(/^.+\n- Edits prices\.csv$/) });
});

// Only a cut answer passes on what was said on its cards, and a command gets nothing put before it
// even then, since it must still begin with its slash.
test.each([
  ['stopped', 'Go on', /said on your cards:\n- Only the first two\n\nGo on$/],
  [undefined, 'Go on', /^Go on$/],
  ['died', '/compact', /^\/compact$/],
])('what was said on a card of an answer that was %s goes with “%s”', (cut, text, prompt) => {
  // Only the note marked with p is quoted. The first pattern would fail if “Sorting” were listed
  // before it.
  const work = {
    items: [
      { k: 'note', text: 'Sorting' },
      { k: 'note', text: 'Only the first two', p: 1 },
    ],
  };
  const messages = [
    { role: 'bot', cid: 'a1', text: 'Sorting', cut, work },
    { role: 'user', cid: 'q2', text },
  ];
  const chatStore = { getChatMeta: () => null, readJournalSync: () => ({ messages }) };
  const asked = { qid: 'q2', chatId: 'c1' } as QueuedMessage;
  const source = { chatStore, record: { askTextOf: () => text } } as never;
  expect(chatBefore(source, 'claude', asked).prompt).toMatch(prompt);
});
