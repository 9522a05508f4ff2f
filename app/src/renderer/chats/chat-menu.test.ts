// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { t } from '../base/i18n.ts';
import { openPage } from '../send/fixture.ts';
import type { Chat } from '../state/chats.ts';
import { exportChatFile } from './chat-actions.ts';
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

test('the file of a chat holds what the person answered on a card, and the names of their files', async () => {
  openPage();
  const saved: unknown[] = [];
  Object.assign(window.sundrel, {
    exportChat: async ({ messages }: { messages: unknown[] }) => {
      saved.push(...messages);
      return { ok: true };
    },
  });
  const early = 'I draw the chart.';
  const items = [
    { k: 'note', text: early },
    { k: 'note', text: 'Drop the last part.', l: 1, p: 1 },
  ];
  const messages = [
    { role: 'user', text: 'A report, please.', attachments: [{ name: 'bank 2026.csv' }] },
    { role: 'bot', text: `${early}\n\nIt is gone.`, work: { items, from: early.length } },
  ];
  await exportChatFile('claude', { id: 'c', title: 'Report', messages, updatedAt: 0 });
  expect(saved).toEqual([
    { role: 'user', text: 'Files: bank 2026.csv\n\nA report, please.' },
    { role: 'bot', text: early },
    { role: 'user', text: 'Drop the last part.' },
    { role: 'bot', text: '\n\nIt is gone.' },
  ]);
});
