// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { branchClaudeChatFrom } from '../chats/branch-chat.ts';
import { ensureChat } from '../chats/ensure-chat.ts';
import { startNewChatInWindow } from '../chats/window-chat.ts';
import { selectFoldersProject } from '../frame/side-drawers.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { cInst } from '../state/windows.ts';
import { mediaNewChat, noteMediaChat } from './media-chat.ts';
import { moveStudios } from './moved-studios.ts';
import { openStudios } from './studio-state.ts';
import { openStudio } from './studio-window.ts';
import { openStudioPage, STUDIO } from './testing/studio-page.ts';

test('after a new start Media goes on in the chat of the last film; "New chat" begins another one', async () => {
  const { col, chat } = openStudioPage({ outboxDetach: () => undefined });
  playCalls({ ensureClaudeChat: (id) => ensureChat('claude', id) });
  // A plain id notes a studio with nothing in it yet; one with work is noted as `{ worked: id }`.
  localStorage.setItem('media:chats', JSON.stringify({ 'claude /old shop': chat.id }));
  // Its folder was renamed since.
  moveStudios('/old shop', '/shop');
  selectFoldersProject('/shop');
  const inst = cInst('claude-1');
  // The chat of before is looked for just in a window without a chat.
  inst.chat = null;
  await mediaNewChat(col);
  expect(inst.chat).toBe(chat);
  startNewChatInWindow('claude', 'claude-1');
  await mediaNewChat(col);
  const now = () => cInst('claude-1').chat;
  // The new chat is named after its agent, as no other chat has taken "Claude" yet.
  expect([now() === chat, now()?.title]).toEqual([false, 'Claude']);
  // An empty studio is the one to come back to only as long as no other has anything in it.
  const noted = () => localStorage.getItem('media:chats');
  // The note so far is a plain id, so even an empty studio may replace it.
  noteMediaChat(col);
  expect(noted()).toContain(now()?.id);
  const worked = now()?.id;
  // From here the chat counts as worked in, and as long as it can be found, an empty one can't
  // take its place.
  noteMediaChat(col, true);
  startNewChatInWindow('claude', 'claude-1');
  await mediaNewChat(col);
  noteMediaChat(col);
  // "Claude" is taken by the chat before, so the name gets a number, and the note still holds the
  // worked chat.
  expect([now()?.title, noted()]).toEqual(['Claude 2', expect.stringContaining(worked ?? '')]);
  // Work in the new chat's studio does move the note.
  noteMediaChat(col, true);
  expect(noted()).toContain(now()?.id);
});

test('a chat that is gone on with in a new one beside its studio gets a studio of its own, which its agent knows', async () => {
  // The folder that is made for the branched chat, apart from the one that its origin keeps.
  const own = `${STUDIO} 2`;
  const { col, chat } = openStudioPage({
    outboxDetach: () => undefined,
    studioCreate: async () => ({ ok: true, dir: own }),
  });
  const answer = { role: 'bot', text: 'Two stalls', sid: 's' } as const;
  chat.messages = [{ role: 'user', text: 'How many?' }, answer];
  await openStudio(col);
  await branchClaudeChatFrom('claude-1', chat, answer);
  // The studio follows some time after the branching, hence the poll. One folder in the list means
  // that the open studio moved over and no second one was opened.
  await expect.poll(() => openStudios().map(({ folder }) => folder)).toEqual([own]);
  // Messages take their studio folder from the chat's record, so the new chat has to carry its
  // own.
  expect(cInst('claude-1').chat?.studio).toBe(own);
});

// A studio alone is enough to keep a chat where it is; without project and studio it takes the
// project that the drawer shows.
test.each([
  ['with its studio stays', STUDIO, undefined],
  ['without one goes into the open project', undefined, '/shop'],
])('where Media opens, a chat of no project %s', async (_what, studio, project) => {
  const { col, chat } = openStudioPage();
  selectFoldersProject('/shop');
  Object.assign(chat, { project: undefined, studio });
  await mediaNewChat(col);
  expect(chat.project).toBe(project);
});
