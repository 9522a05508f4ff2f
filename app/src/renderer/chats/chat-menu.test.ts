// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { t } from '../base/i18n.ts';
import { openPage } from '../send/fixture.ts';
import type { Chat } from '../state/chats.ts';
import { projectChatMenu } from './chat-menu.ts';

test('whoever deletes a chat reads first that its film and pages go out of reach with it', async () => {
  openPage();
  const docs: Record<string, readonly unknown[]> = {
    '/a/Студия/Site': [{}],
    '/a/Студия/Film': [],
    '/a/Студия/Empty': [],
  };
  const films: Record<string, string> = { '/a/Студия/Film': '{"v":2}' };
  Object.assign(window.sundrel, {
    studioList: async (dir: string) => ({ ok: dir in docs, docs: docs[dir] }),
    videoLoadCut: async (dir: string) => ({ ok: dir in docs, text: films[dir] ?? '' }),
  });
  const asked = async (studio?: string, archived = false) => {
    const chat: Chat = {
      id: 'c',
      title: 'Site',
      messages: [],
      updatedAt: 0,
      archived,
      ...(studio && { studio }),
    };
    const row = document.createElement('div');
    document.body.replaceChildren(row);
    projectChatMenu(row, row, 'claude', chat);
    [...document.querySelectorAll<HTMLElement>('.menu-row, [role^=menuitem]')]
      .find((each) => each.textContent === t('common.delete'))
      ?.click();
    await expect.poll(() => document.querySelector('.confirm')).toBeTruthy();
    const text = document.querySelector('.confirm .modal-body')?.textContent ?? '';
    return [t('chat.deleteStudio'), t('chat.deleteArchive')].map((line) => text.includes(line));
  };
  expect(await asked()).toEqual([false, false]);
  expect(await asked('/a/Студия/Empty')).toEqual([false, false]);
  expect(await asked('/a/Студия/Site')).toEqual([true, true]);
  expect(await asked('/a/Студия/Film')).toEqual([true, true]);
  expect(await asked('/switched-off/Студия/Site')).toEqual([true, true]);
  expect(await asked('/a/Студия/Film', true)).toEqual([true, false]);
});
