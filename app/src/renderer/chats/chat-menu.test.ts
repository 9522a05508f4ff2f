// @vitest-environment happy-dom
import { expect, test } from 'vitest';
import { t } from '../base/i18n.ts';
import { openPage } from '../send/fixture.ts';
import type { Chat } from '../state/chats.ts';
import { exportChatFile } from './chat-actions.ts';
import { projectChatMenu } from './chat-menu.ts';

// Each call to `asked` opens the chat's menu, presses delete and reads the dialog. The two
// booleans tell whether its text has the studio line and the line about archiving.
test('whoever deletes a chat reads first that its film and pages go out of reach with it', async () => {
  openPage();
  // The keys double as the list of folders that can be read: a folder missing here makes both
  // stubs answer `ok: false`, while an empty array is a studio that was read and has no pages.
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
    // Clears the body of what the former call left there, or the poll below could find the dialog
    // of an earlier chat.
    document.body.replaceChildren(row);
    projectChatMenu(row, row, 'claude', chat);
    [...document.querySelectorAll<HTMLElement>('.menu-row, [role^=menuitem]')]
      .find((each) => each.textContent === t('common.delete'))
      ?.click();
    // The dialog opens only after both studio lookups have answered, so it isn't there right after
    // the click.
    await expect.poll(() => document.querySelector('.confirm')).toBeTruthy();
    const text = document.querySelector('.confirm .modal-body')?.textContent ?? '';
    return [t('chat.deleteStudio'), t('chat.deleteArchive')].map((line) => text.includes(line));
  };
  expect(await asked()).toEqual([false, false]);
  expect(await asked('/a/Студия/Empty')).toEqual([false, false]);
  expect(await asked('/a/Студия/Site')).toEqual([true, true]);
  expect(await asked('/a/Студия/Film')).toEqual([true, true]);
  // This folder is not in `docs`: a lookup that fails warns just as found work does.
  expect(await asked('/switched-off/Студия/Site')).toEqual([true, true]);
  // An archived chat still hears of its studio, but is not offered the archive, where it already
  // is.
  expect(await asked('/a/Студия/Film', true)).toEqual([true, false]);
});

test('the file of a chat holds what the person answered on a card, and the names of their files', async () => {
  openPage();
  const saved: unknown[] = [];
  // Catches the messages at the bridge, so the test sees what would be written out.
  Object.assign(window.sundrel, {
    exportChat: async ({ messages }: { messages: unknown[] }) => {
      saved.push(...messages);
      return { ok: true };
    },
  });
  const note = (text: string, own = false) => ({ k: 'note', text, ...(own && { l: 1, p: 1 }) });
  const items = [
    note('I draw the chart.'),
    note('Drop the last part.', true),
    note('It is gone.'),
    note('In which colour?\n\n→ Blue'),
    // After a crash the question is not known any more.
    note('→ Dark'),
    note(`Your words\n[1] A report\n\nproposalHash: ${'0a'.repeat(32)}\n\n→ Accept`),
  ];
  const text = 'I draw the chart.\n\nIt is gone.\n\nAll is dark blue.';
  // `from` counts the characters of the answer with its markdown: "It is **big**." is 14 long,
  // though the note without asterisks has only 10. The export must keep the asterisks.
  const bold = { items: [note('It is big.'), note('Smaller', true)], from: 14 };
  const messages = [
    { role: 'user', text: 'A report, please.', attachments: [{ name: 'bank 2026.csv' }] },
    { role: 'bot', text, work: { items, from: text.indexOf('All') } },
    { role: 'bot', text: 'It is **big**.\n\nDone.', work: bold },
  ];
  await exportChatFile('claude', { id: 'c', title: 'Report', messages, updatedAt: 0 });
  // Joining all values also pins the fields and their order: anything beside role and text would
  // show up in the line.
  expect(saved.map((message) => Object.values(message as object).join(': '))).toEqual([
    'user: Files: bank 2026.csv\n\nA report, please.',
    'bot: I draw the chart.',
    'user: Drop the last part.',
    'bot: It is gone.\n\nIn which colour?',
    'user: Blue',
    'bot: ',
    'user: Dark',
    'bot: Intent and task',
    'user: Accept',
    'bot: All is dark blue.',
    'bot: It is **big**.',
    'user: Smaller',
    'bot: Done.',
  ]);
});
