// @vitest-environment happy-dom
import { beforeEach, expect, test, vi } from 'vitest';
import groups from '../../../../data/emoji.json' with { type: 'json' };
import type { ChatMessage } from '../../../shared/chat-records.ts';
import { isEmojiReaction } from '../../../shared/emoji-reaction.ts';
import { STRINGS } from '../../../shared/strings-dict.ts';
import { feedOf } from '../../windows/lookups.ts';
import { addUserBubble } from '../../windows/user-bubble.ts';
import { open, press, startBar, texts } from '../testing/bar.ts';
import { emojiPickerEl } from './emoji-picker.ts';

const copyText = vi.fn(async (_text: string) => ({ ok: true }));
beforeEach(() => startBar({ copyText }));

test('every emoji of the picker may be stored, and every group has its title', () => {
  // Entries are split at the bar sign, and the first word of each is the emoji itself.
  const all = groups.flatMap(({ data }) => data.split('|').map((entry) => entry.split(' ')[0]));
  // The count guards the second check: if the data were split wrongly into nothing, an empty list
  // of failures would prove nothing.
  expect([all.length > 1800, all.filter((emoji) => !isEmojiReaction(emoji))]).toEqual([true, []]);
  expect(groups.filter(({ titleKey }) => !(titleKey in STRINGS))).toEqual([]);
});

// The queries cover a capital letter with a trailing space, three languages, and the emoji itself.
test.each(['Ракета ', 'rocket', 'հրթիռ', '🚀'])(
  '«%s» finds the rocket, which heads the recent ones',
  async (query) => {
    // The stored list holds two entries that are no emoji, 'ok' and 7. After the pick they are
    // gone, and the rocket has moved from behind the thumb to the front without appearing twice.
    localStorage.setItem('vnt.emojiRecent', JSON.stringify(['ok', '👍🏽', '🚀', 7]));
    const onPick = vi.fn();
    const picker = emojiPickerEl(onPick);
    Object.assign(picker.querySelector('input') as HTMLInputElement, { value: query }).dispatchEvent(
      new Event('input'),
    );
    await press(picker, '.emoji-list .emoji', '🚀');
    expect(onPick.mock.calls).toEqual([['🚀']]);
    expect(texts(emojiPickerEl(onPick), '[data-title="emoji.recent"] .emoji')).toEqual(['🚀', '👍🏽']);
  },
);

test('a message of the person takes one reaction, is copied and goes back into the field', async () => {
  const col = await open('gemini');
  // This reaction is no emoji, so the first entry of marks is empty.
  const msg: ChatMessage = { role: 'user', reaction: 'word' };
  const saved: unknown[] = [];
  const persist = ({ reaction }: ChatMessage) => void saved.push(reaction);
  const row = addUserBubble(feedOf(col) as HTMLElement, '# **Hi**', [], [], { msg, persist });
  // Both events are sent on purpose: the last line of the test expects a single bar all the same.
  for (const type of ['pointerover', 'focusin']) row.firstElementChild?.dispatchEvent(new Event(type));
  const marks = [texts(row, '.react-mark')];
  // The second emoji replaces the first, and pressing it again takes it back, which is saved as
  // null.
  for (const emoji of ['👍', '🎉', '🎉']) {
    await press(row, '.msg-bar [title="React"]');
    await press(document, '.react-row .emoji', emoji);
    marks.push(texts(row, '.react-mark'));
  }
  expect([marks.map(String), saved]).toEqual([
    ['', '👍', '🎉', ''],
    ['👍', '🎉', null],
  ]);

  // The second button copies the message as plain text, hence 'Hi' first in the copied texts.
  await press(row, '.msg-bar :nth-child(2)');
  await press(row, '.msg-bar [title="More"]');
  expect(texts(document, '.msg-more-float .menu-row')).toEqual(['Copy as text', 'Copy as Markdown']);
  await press(document, '.menu-row', 'Markdown');
  // The field holds a draft, so the edit has something to replace.
  const input = Object.assign(col.querySelector('textarea') as HTMLTextAreaElement, { value: 'draft' });
  await press(row, '.msg-bar [title^="Edit"]');
  expect([copyText.mock.calls.flat(), input.value]).toEqual([['Hi', '# **Hi**'], '# **Hi**']);
  expect(row.querySelectorAll('.msg-bar')).toHaveLength(1);
});
