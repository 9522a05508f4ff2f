import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { ExportRequest } from '../../../shared/channels/chats.ts';
import { t } from '../../core/i18n.ts';
import { deskOf } from '../media/testing/desk.ts';
import { register } from './chat-export.ts';

const dir = tempFolder();
/**
 * The title has characters that a file name can't keep, and the blank answer must leave no trace
 * in the export.
 */
const chat = {
  title: 'Сад/огород: план',
  messages: [
    { role: 'user', text: ' why ' },
    { role: 'bot', text: ' ' },
    { role: 'bot', text: '**because**' },
  ],
  labels: { you: 'You:', agent: 'Agent:' },
};

/** The person's part: picks a name in the dialog, or closes it. */
async function save(request: ExportRequest, pick: string | undefined) {
  // The handler is caught in a map, so it can be called without a running shell.
  const channels = new Map<string, (event: never, request: never) => unknown>();
  const suggested: unknown[] = [];
  // Returning `undefined` stands for a closed dialog.
  const desk = deskOf((options) => {
    suggested.push(options);
    return pick && join(dir, pick);
  });
  register(
    { handle: (channel, answer) => channels.set(channel, answer), on: () => {}, validateSender: () => true },
    desk,
    (name) => (name === 'studio' ? { printToPDF: async () => Buffer.from('its sheets') } : undefined),
  );
  // The page gives `%PDF` only if `desk.saved()` holds at the moment of printing, so the order of
  // dialog and printing is tested too.
  const sender = {
    printToPDF: async () => Buffer.from(desk.saved() ? '%PDF' : 'unseen by the closing window'),
  };
  const answer = await channels.get('chat:export')?.({ sender } as never, request as never);
  // Reading waits until a test asks for it, because a closed dialog or a failed write leaves no
  // file.
  return { answer, suggested: suggested[0], text: () => readFileSync(join(dir, pick ?? ''), 'utf8') };
}

test('a chat becomes Markdown, or plain text when the person picks it', async () => {
  const markdown = await save(chat, 'a.md');
  // The slash and the colon go from the suggested name only; the heading inside the file keeps
  // them.
  expect(markdown.suggested).toMatchObject({ defaultPath: 'Сад огород план.md' });
  expect(markdown.answer).toEqual({ ok: true, path: join(dir, 'a.md') });
  expect(markdown.text()).toBe('# Сад/огород: план\n\n**You:**\n\nwhy\n\n**Agent:**\n\n**because**\n');
  // The capital `.TXT` must count as plain text. The labels lose their asterisks, but the
  // message's own stay.
  expect((await save(chat, 'a.TXT')).text()).toBe('Сад/огород: план\n\nYou:\nwhy\n\nAgent:\n**because**\n');
});

test('a ready document is written as it is, under its own kind', async () => {
  // The emoji takes two code units, 81 with the 79 letters before it. The name has to end before
  // it, not in its middle.
  const sheet = { title: `${'x'.repeat(79)}😀`, doc: ' {}\n', ext: 'design.json' };
  const saved = await save(sheet, 'b.txt');
  expect(saved.suggested).toMatchObject({
    defaultPath: `${'x'.repeat(79)}.design.json`,
    filters: [{ extensions: ['json'] }],
  });
  // There is no `plain` text here, so even a `.txt` name gets the document, with its leading
  // space.
  expect(saved.text()).toBe(' {}\n');
  const text = { doc: 'with pictures', plain: 'without' };
  expect([(await save(text, 'd.md')).text(), (await save(text, 'd.txt')).text()]).toEqual(
    Object.values(text),
  );
  expect((await save({ doc: 'pdf', ext: 'pdf' }, 'b.pdf')).text()).toBe('%PDF');
  // While the main window's print dialog is open, its page can't become a PDF.
  const separate = { doc: 'pdf', ext: 'pdf', window: 'studio' };
  // A named window prints its own page, not the sender's.
  expect((await save(separate, 'c.pdf')).text()).toBe('its sheets');
});

test('a text is not written under the name of a Word file', async () => {
  // The file exists beforehand, so the test also shows that a refusal leaves its content alone.
  writeFileSync(join(dir, 'e.docx'), 'comments');
  const saved = await save({ doc: 'report' }, 'e.docx');
  expect(saved.answer).toEqual({ ok: false, error: expect.stringContaining('Word') });
  expect(saved.text()).toBe('comments');
});

test('nothing to save, a closed dialog and a failed write are told apart', async () => {
  // No suggested options means that the dialog was never opened.
  expect(await save({ doc: ' \n' }, 'c.md')).toMatchObject({ answer: { ok: false }, suggested: undefined });
  expect((await save(chat, undefined)).answer).toEqual({ ok: false, canceled: true });
  // The folder `none` doesn't exist, so it is the write that fails here.
  expect((await save(chat, 'none/c.md')).answer).toEqual({ ok: false, error: t('main.files.folderGone') });
});
