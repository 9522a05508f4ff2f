// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { startWindows } from '../windows/start.ts';
import { startChats } from './start.ts';

test('a chat that cannot be read says so instead of looking empty', async () => {
  localStorage.setItem('ui:lang', 'en');
  // Every request for content is refused, while the list of chats still arrives. So the row can be
  // clicked, but its messages never come.
  const refuse = async () => ({ ok: false, error: 'EIO' });
  // The count promises two messages, which tells a chat that isn't loaded from an empty one.
  const chats = [{ id: 'c1', title: 'One', count: 2 }];
  Object.assign(window, {
    sundrel: {
      outboxAttach: refuse,
      turnsOrphans: refuse,
      chatsLoad: refuse,
      chatsList: async (agent: string) => ({ ok: true, chats: agent === 'gpt' ? chats : [], migrated: true }),
      outboxDetach() {},
      onChatsSpaceWarning() {},
      onWordsUnsaved() {},
      onOutboxEvent() {},
      onConnectionsChanged() {},
    },
  });
  document.body.innerHTML = `<button class="agent-toggle" data-agent="gpt"></button><div id="projects-tree"></div>
    <main class="agents" id="agents"><section class="group"><div class="gbody"></div></section></main>`;
  startWindows();
  startChats();
  const row = () => document.querySelector<HTMLElement>('.chat-row');
  await expect.poll(row).toBeTruthy();
  row()?.click();
  const isBusy = () => document.querySelector('[aria-busy="true"]') !== null;
  // No waiting here: the feed is marked busy in the click itself, before the refusal can arrive.
  expect(isBusy()).toBe(true);
  await expect.poll(() => document.querySelector('.sys-note')?.textContent).toContain('can’t be read');
  // The mark is taken off before the note is added, so once the note is there this holds at once.
  expect(isBusy()).toBe(false);
});
