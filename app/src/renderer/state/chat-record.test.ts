// @vitest-environment happy-dom
import { beforeEach, expect, test } from 'vitest';
import { NEW_CHAT_SENTINEL } from '../../shared/utils-text.ts';
import { setUiLang } from '../base/i18n.ts';
import {
  applyChatRename,
  chatDisplayTitle,
  newBotMessage,
  newBranchChat,
  newChatObject,
  newCid,
  newUserMessage,
} from './chat-record.ts';

// The titles expected below are English, and chatDisplayTitle words them in the language set at
// that moment. `void` keeps the hook from returning a value, since Vitest would run a returned
// function as cleanup.
beforeEach(() => void setUiLang('en'));

// A branch prefix stored in any of the three languages is swapped for the current one, and the
// rest of the title stays as typed. A title that is nothing but the prefix is shown unchanged,
// because the match needs at least one character after it.
test.each([
  ['', 'Untitled'],
  [NEW_CHAT_SENTINEL, 'New chat'],
  ['Ветка: Сад', 'Branch: Сад'],
  ['Branch: Garden', 'Branch: Garden'],
  ['Ճյուղ՝ Այգի', 'Branch: Այգի'],
  ['Ветка: ', 'Ветка: '],
  ['Garden', 'Garden'],
])('a chat stored as %j is shown as %j', (title, shown) => {
  expect(chatDisplayTitle({ ...newChatObject('claude', 1), title })).toBe(shown);
});

test('a name is tidied; an empty one gives the automatic title back', () => {
  const chat = { ...newChatObject('claude', 1), title: 'Auto' };
  expect(chatDisplayTitle(applyChatRename(chat, '  My \n garden '))).toBe('My garden');
  expect(applyChatRename(chat, ' ')).not.toHaveProperty('customTitle');
});

test('messages carry an id of their own and no empty lists', () => {
  const picture = { kind: 'image', name: 'a.png', path: '/a.png', data: 'base64' };
  // With a path and a kind other than text, an attachment keeps only name, kind and path, so the
  // picture's `data` is dropped. The id has 21 characters, one for each random byte.
  expect(newUserMessage('why', [], [picture])).toEqual({
    role: 'user',
    cid: expect.stringMatching(/^[\w-]{21}$/),
    ts: expect.any(Number),
    text: 'why',
    attachments: [{ kind: 'image', name: 'a.png', path: '/a.png' }],
  });
  expect(newBotMessage('because', [])).not.toHaveProperty('sources');
  expect(newCid()).not.toBe(newCid());
});

test('a branch is a copy of its own, up to the answer, that splits a session off', () => {
  // The same objects go into `source.messages`, because newBranchChat finds the answer by
  // identity, not by content.
  const answers = ['s1', 's2'].map((sid) => ({ role: 'bot', text: sid, sid, rating: 'up' as const }));
  const [first, second] = answers;
  const source = { ...newChatObject('claude', 1), title: 'Garden', project: '/p', messages: [...answers] };
  if (!first || !second) throw new Error('two answers');
  const branch = newBranchChat('claude', source, first, 2);
  expect(branch).toMatchObject({
    id: 'c2',
    title: 'Branch: Garden',
    project: '/p',
    sessionId: 's1',
    forkPending: true,
    messages: [{ text: 's1', rating: null, comment: null }],
  });
  // The branch cleared the rating on its clone; the source's own answer must keep it.
  expect(first.rating).toBe('up');
  // An equal copy of the answer isn't in the list, so there is no place to branch from.
  expect(newBranchChat('claude', source, { ...first }, 2)).toBeNull();
  expect(newBranchChat('claude', { ...source, messages: [{ role: 'bot' }] }, { role: 'bot' }, 2)).toBeNull();
  // It was taken out of its project, where its agent works still.
  const ofCodex = newBranchChat('codex', { ...source, acct: 'me', workFolder: '/w' }, first, 2);
  // Codex copies the whole chat even though the first answer was given.
  const messages = [{ text: 's1' }, { text: 's2' }];
  expect(ofCodex).toMatchObject({ acct: 'me', threadId: null, workFolder: '/w', messages });
});
