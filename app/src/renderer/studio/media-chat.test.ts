// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { ensureChat } from '../chats/ensure-chat.ts';
import { startNewChatInWindow } from '../chats/window-chat.ts';
import { selectFoldersProject } from '../frame/side-drawers.ts';
import { playCalls } from '../state/testing/play-calls.ts';
import { cInst } from '../state/windows.ts';
import { mediaNewChat, noteMediaChat } from './media-chat.ts';
import { openStudioPage } from './testing/studio-page.ts';

test('after a new start Media goes on in the chat of the last film; "New chat" begins another one', async () => {
  const { col, chat } = openStudioPage({ outboxDetach: () => undefined });
  playCalls({ ensureClaudeChat: (id) => ensureChat('claude', id) });
  selectFoldersProject('/shop');
  localStorage.setItem('media:chats', JSON.stringify({ 'claude /shop': chat.id }));
  const inst = cInst('claude-1');
  inst.chat = null;
  await mediaNewChat(col);
  expect(inst.chat).toBe(chat);
  startNewChatInWindow('claude', 'claude-1');
  await mediaNewChat(col);
  const now = () => cInst('claude-1').chat;
  expect([now() === chat, now()?.title]).toEqual([false, 'Claude']);
  // The new chat's film is empty. Only with a clip in it is it the one to come back to.
  const noted = () => JSON.parse(localStorage.getItem('media:chats') ?? '')['claude /shop'];
  noteMediaChat(col);
  const before = noted();
  noteMediaChat(col, true);
  expect([before, noted()]).toEqual([chat.id, now()?.id]);
  startNewChatInWindow('claude', 'claude-1');
  await mediaNewChat(col);
  expect(now()?.title).toBe('Claude 2');
});
