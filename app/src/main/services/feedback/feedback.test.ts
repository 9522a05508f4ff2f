/*
 * Drives feedback from the window's side of the bridge down to real files in a temporary folder,
 * and reads the journal and the staging folder back. Only the edges are faked: the file chooser,
 * the clipboard, the thumbnails, the sender and the channel registry. Each test that needs the
 * service calls openFeedback first, which gives it a folder of its own and points the user data
 * there. The tests then depend on the order of their steps, since pictures staged by one call
 * count against the next.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { feedbackBridge } from '../../../shared/channels/feedback.ts';
import type { Sundrel } from '../../../shared/channels/index.ts';
import * as measureDir from '../usage/measure-dir.ts';
import { createFeedback } from './feedback.ts';
import { insertFeedbackEntry } from './feedback-entries.ts';
import { feedbackStagingDir } from './feedback-shots.ts';

/**
 * latin1 keeps \x89 a single byte, as the PNG signature needs; UTF-8 would write two.
 */
const PNG = Buffer.from('\x89PNG\r\n\x1a\n and the rest', 'latin1');
const KEY = `sk-${'a1B2c3D4'.repeat(5)}`;

function openFeedback() {
  const folder = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', join(folder, 'data'));
  measureDir.init();
  // The queue of paths for the next choice: pick fills it, and splice(0) hands it over and empties
  // it, so no file is offered twice.
  const chosen: string[] = [];
  const sendFeedback = vi.fn(async (_entry: object) => ({ sent: true }));
  const { register, feedbackFilePath: path } = createFeedback({
    app: { getVersion: () => '1.2.3', getPath: (name) => join(folder, name) },
    choose: async () => chosen.splice(0),
    readClipboardImage: async () => PNG,
    thumbnail: async () => null,
    sendFeedback,
  });
  const channels = new Map<string, (...args: never[]) => unknown>();
  register({ handle: (name, answer) => channels.set(name, answer), on() {}, validateSender: () => true });
  // Each handler gets an empty object in place of the event, so the tests call it with the
  // window's arguments alone. A channel that nobody registered stays undefined and fails when
  // called.
  const methods = Object.entries(feedbackBridge).map(([name, { channel }]) => [
    name,
    channels.get(channel)?.bind(null, {} as never),
  ]);
  const bridge = Object.fromEntries(methods) as Pick<Sundrel, keyof typeof feedbackBridge>;
  async function pick(...files: (readonly [name: string, bytes: Buffer])[]): Promise<string[]> {
    // push returns the new length, so one less is the index of the path just added. The ids
    // returned are those of accepted pictures, which may be fewer than the files.
    for (const [name, bytes] of files)
      writeFileSync(chosen[chosen.push(join(folder, name)) - 1] ?? '', bytes);
    return (await bridge.feedbackPickShots()).shots.map(({ id }) => id);
  }
  // The split swallows the heading up to its last dot, so each piece starts with the mark or the
  // kind's label. What stands above the first entry is sliced off.
  const entries = () =>
    readFileSync(path(), 'utf8')
      .split(/^## .* · /m)
      .slice(1);
  return { ...bridge, folder, path, entries, pick, sendFeedback };
}

test('entries stand newest first, cut and masked, and nothing is written for nothing', async () => {
  const { saveFeedback, submitFeedback, entries, sendFeedback, path } = openFeedback();
  expect(await saveFeedback({ rating: null, comment: ' ', answerExcerpt: 'x' })).toEqual({
    ok: true,
    skipped: true,
  });
  expect(await submitFeedback({ kind: 'bug', text: ' \n', shots: [] })).toEqual({ ok: true, skipped: true });
  expect(existsSync(path())).toBe(false);

  // The raw answer has 4 + 200 + 3 = 207 characters, over the limit of 200, so the ellipsis is
  // expected though the excerpt shrinks to "One two".
  await saveFeedback({ rating: 'up', comment: '', answerExcerpt: `One\n${' '.repeat(200)}two` });
  // 25,000 characters, of which 20,000 are to be kept; the trim then takes the last space. The
  // blank excerpt must leave no answer line.
  await saveFeedback({ rating: null, comment: 'y '.repeat(12_500), answerExcerpt: ' \n' });
  await saveFeedback({ rating: 'down', comment: `my key ${KEY}`, answerExcerpt: `Use ${KEY}` });
  const sent = await submitFeedback({ kind: 'constructor', text: `A\n\n## B ${KEY}`, shots: [] });
  expect(sent).toEqual({ ok: true, path: path(), shots: [], sent: true });
  const [form, down, comment, up] = entries();
  expect(form).toMatch(
    /^Обратная связь\n.*\n\*\*Версия:\*\* 1\.2\.3\n\*\*Текст:\*\*\n> A\n>\n> ## B .*\n\n---\n\n$/,
  );
  expect(down).toMatch(/^👎\n.*\n\*\*Ответ:\*\* Use .*\n\*\*Комментарий:\*\* my key /);
  expect(comment).toBe(
    `—\n**Источник:** оценка под ответом\n**Комментарий:** ${'y '.repeat(10_000).trim()}\n\n---\n\n`,
  );
  expect(up).toBe('👍\n**Источник:** оценка под ответом\n**Ответ:** One two…\n\n---\n\n');
  // Only the form is sent on; the three ratings before it stay in the journal.
  expect(sendFeedback.mock.calls).toEqual([
    [{ kind: 'constructor', text: expect.any(String), version: '1.2.3', shots: 0 }],
  ]);
  expect(entries().join() + JSON.stringify(sendFeedback.mock.calls)).not.toContain(KEY);
});

// The three places for an entry: at byte 0, below a person's own words, and at the end when there
// is no heading. \xff is not valid UTF-8, so decoding and encoding the journal as text would
// change it.
test.each([
  ['## old\n', '## new\n## old\n'],
  ['My own \xff words\n## old\n', 'My own \xff words\n## new\n## old\n'],
  ['No entries', 'No entries\n## new\n'],
])('a journal edited by hand keeps every byte: %j', (before, after) => {
  expect(insertFeedbackEntry(Buffer.from(before, 'latin1'), '## new\n').toString('latin1')).toBe(after);
});

test('twenty true pictures may wait, for a day; an id names nothing else', async () => {
  const { pick, feedbackPasteShot, feedbackRemoveShot, submitFeedback, folder } = openFeedback();
  const jpeg = Buffer.from('\xff\xd8\xff and the rest', 'latin1');
  const huge = Buffer.concat([PNG, Buffer.alloc(20 * 2 ** 20)]);
  // Refused in turn: JPEG bytes under a PNG name, an extension that isn't taken, and a file over
  // 20 MiB by the length of PNG. The last passes because its extension is lowercased.
  expect(
    await pick(['false.png', jpeg], ['other.gif', PNG], ['huge.png', huge], ['true.JPG', jpeg]),
  ).toHaveLength(1);
  // One picture is already waiting, so 20 - 1 = 19 of the 25 find room, and the paste after them
  // is refused.
  const ids = await pick(...Array.from({ length: 25 }, (_, at) => [`${at}.png`, PNG] as const));
  expect([ids.length, await feedbackPasteShot()]).toEqual([19, { ok: true, shot: null }]);
  expect(await feedbackRemoveShot(ids[0] ?? '')).toEqual({ ok: true, removed: true });
  // A file dated 1970 is past its day, and the next paste clears it out before counting: 20 - 1
  // removed - 1 expired + 1 pasted = 19.
  utimesSync(join(feedbackStagingDir(), ids[1] ?? ''), 0, 0);
  expect(await feedbackPasteShot()).toMatchObject({ shot: { name: 'clipboard.png', dataUrl: '' } });
  expect(readdirSync(feedbackStagingDir())).toHaveLength(19);

  symlinkSync(join(folder, '0.png'), join(feedbackStagingDir(), 'fbshot_1_1.png'));
  // The first two are paths and fail the name pattern; the third is a link, which lstat doesn't
  // follow; the fourth is well formed but names no file.
  const foreign = ['../../0.png', join(folder, '0.png'), 'fbshot_1_1.png', 'fbshot_2_2.png'];
  for (const id of foreign) expect(await feedbackRemoveShot(id)).toEqual({ ok: true, removed: false });
  expect(await submitFeedback({ kind: 'bug', text: 'x', shots: foreign })).toMatchObject({ shots: [] });
  // No folder for screenshots either, as it is made only when there is a picture to copy.
  expect(readdirSync(join(folder, 'documents', 'Замеры'))).toEqual(['Обратная связь.md']);
});

test('a chosen folder that is gone is not made again: the entry and its pictures go to Documents', async () => {
  const { pick, submitFeedback, folder, sendFeedback } = openFeedback();
  measureDir.set(join(folder, 'gone'));
  // A failed sending costs only the sent flag: the entry is kept and the staged pictures are
  // cleared.
  sendFeedback.mockRejectedValue(new Error('offline'));
  const answer = await submitFeedback({
    kind: 'idea',
    text: 'x',
    shots: await pick(['a.png', PNG], ['b.png', PNG]),
  });
  const usual = join(folder, 'documents', 'Замеры');
  const shots = readdirSync(join(usual, 'Скриншоты'));
  expect(answer).toEqual({ ok: true, path: join(usual, 'Обратная связь.md'), shots, sent: false });
  expect(readFileSync(join(usual, 'Обратная связь.md'), 'utf8')).toContain(
    `**Скриншоты:** ${shots[0]}, ${shots[1]}\n`,
  );
  expect([existsSync(join(folder, 'gone')), readdirSync(feedbackStagingDir())]).toEqual([false, []]);
});

test('a journal that cannot be written is a refusal, and the pictures wait for the next try', async () => {
  const { pick, submitFeedback, path, sendFeedback } = openFeedback();
  const form = { kind: 'bug', text: 'x', shots: await pick(['a.png', PNG]) };
  // A folder under the journal's own name makes reading it fail with EISDIR.
  mkdirSync(path(), { recursive: true });
  expect(await submitFeedback(form)).toEqual({ ok: false, error: expect.stringContaining('EISDIR') });
  expect(sendFeedback).not.toHaveBeenCalled();
  rmSync(path(), { recursive: true });
  const again = await submitFeedback(form);
  // Exactly one copy, that of the second try: the refused one may leave no picture behind.
  expect(readdirSync(join(path(), '..', 'Скриншоты'))).toEqual([again.ok && again.shots?.[0]]);
});
