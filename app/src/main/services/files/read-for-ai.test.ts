/*
 * Real files in one temp folder are read through readTextForAi, with only `project` open as a
 * root. They cover cutting into chunks, masking, refusals by kind of file and bad numbers. The
 * files are written once and shared, and the last test removes one that the table of refusals
 * needs, so it has to stay behind that table.
 */
import { execFileSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { linkSync, mkdirSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { t } from '../../core/i18n.ts';
import { configurePlaces } from './places.ts';
import { type AiChunk, readTextForAi } from './read-for-ai.ts';
import { AI_FILE_MAX_BYTES } from './text-file.ts';

const SECRET = `sk-${'a1B2'.repeat(10)}`;
let dir: string;
const path = (name: string) => join(dir, name);
/**
 * The cast also covers refusals, so a test that expects one has to check `ok` or `error` itself.
 */
const read = (name: string, offset?: number, maxChars?: number) =>
  readTextForAi(path(name), offset, maxChars) as AiChunk;

beforeAll(() => {
  dir = tempFolder();
  configurePlaces({ getEnabledRoots: () => [path('project')] });
  mkdirSync(path('project/.git'), { recursive: true });
  const put = (name: string, content: string | Buffer) => writeFileSync(path(name), content);
  put('project/faces.txt', 'a😀b');
  put('project/key.txt', `ключ ${SECRET} конец`);
  put('project/latin1.txt', Buffer.from([0x61, 0xe9]));
  // Exactly at the limit is still read; one byte more, in the next file, is refused.
  put('project/full.txt', 'x'.repeat(AI_FILE_MAX_BYTES));
  put('project/over.txt', 'x'.repeat(AI_FILE_MAX_BYTES + 1));
  put('project/zero.txt', 'a\0');
  put('project/paper.pdf', '%PDF-1.7\n1 0 obj\n');
  put('project/image.svg', '<svg/>');
  put('project/image.png', 'PNG');
  put('project/.git/config', '');
  put('project/.env', '');
  put('outside.txt', 'outside');
  symlinkSync('.env', path('project/linked.txt'));
  linkSync(path('outside.txt'), path('project/second.txt'));
  // Opening a pipe for reading normally blocks until somebody writes, so a reader that doesn't
  // guard against it would hang here.
  execFileSync('mkfifo', [path('project/pipe.txt')]);
});

test('chunks never split a character and share the revision', () => {
  // The text has four UTF-16 units: `a` at 0, the face at 1 and 2, `b` at 3. Two units from 0
  // would cut the face, so the chunk ends at 1. Below, offset 2 lies inside the face and moves
  // back to 1.
  const first = read('project/faces.txt', 0, 2);
  expect(first).toMatchObject({ ok: true, name: 'faces.txt', content: 'a', nextOffset: 1, truncated: true });
  const second = read('project/faces.txt', 2, 3);
  expect(second).toMatchObject({
    content: '😀b',
    offset: 1,
    nextOffset: null,
    truncated: false,
    totalChars: 4,
  });
  expect(second.revision).toBe(createHash('sha256').update('a😀b').digest('hex'));
  expect(first.revision).toBe(second.revision);
  // An offset behind the end becomes the end, 4, and gives an empty chunk, not an error.
  expect(read('project/faces.txt', 99)).toMatchObject({ ok: true, content: '', offset: 4, truncated: false });
  expect(read('project/full.txt')).toMatchObject({ ok: true, contentMatchesSource: true });
});

test('secrets are masked, and the answer says how far the text is the file’s own', () => {
  const masked = read('project/key.txt');
  expect(masked.content).toMatch(/^ключ .* конец$/);
  // The mask may leave the first five characters, `sk-a1`, but not the 38 that follow them.
  expect(masked.content).not.toContain(SECRET.slice(5));
  expect(masked).toMatchObject({ contentMatchesSource: false, hidesSecrets: true });
  expect(masked.sourcePrefixEnd).toBeGreaterThanOrEqual('ключ '.length);
  // A lone 0xE9 is no valid UTF-8. The text is a translation, so it doesn't match the source
  // although nothing is masked, and no position in the source is given.
  expect(read('project/latin1.txt')).toMatchObject({
    content: 'aé',
    contentMatchesSource: false,
    hidesSecrets: false,
    sourceTotalChars: null,
    sourcePrefixEnd: null,
  });
});

test('a drawing is read as the text that it is', () => {
  expect(read('project/image.svg')).toMatchObject({
    ok: true,
    content: '<svg/>',
    contentMatchesSource: true,
  });
});

test.each([
  ['outside.txt', 'outside'],
  ['project/.git/config', 'serviceFolder'],
  ['project/linked.txt', 'secret'],
  ['project', 'isDir'],
  ['project/second.txt', 'hardlink'],
  ['project/image.png', 'image'],
  ['project/over.txt', 'tooBig'],
  ['project/zero.txt', 'binary'],
  ['project/paper.pdf', 'binary'],
  ['project/pipe.txt', 'binary'],
])('%s is refused: %s', (name, reason) => {
  expect(readTextForAi(path(name))).toEqual({ ok: false, error: t(`main.files.${reason}`) });
});

test('bad numbers are refused; a place outside opens only when it is admitted', () => {
  const badChunk = { ok: false, error: t('main.files.badChunk', { max: AI_FILE_MAX_BYTES }) };
  // 1 can't hold a character of two units, 2.5 is not whole, and the last is one above the limit.
  expect([1, 2.5, AI_FILE_MAX_BYTES + 1].map((max) => read('project/faces.txt', 0, max))).toEqual(
    Array(3).fill(badChunk),
  );
  expect(read('project/faces.txt', -1)).toEqual({ ok: false, error: t('main.files.badOffset') });
  expect(read('project/none.txt')).toMatchObject({ error: expect.stringContaining('ENOENT') });
  // Both names belong to one file. While the second exists, `outside.txt` has two names as well,
  // which is a reason for refusal of its own.
  rmSync(path('project/second.txt'));
  expect(readTextForAi(path('outside.txt'), 0, 10, () => true)).toMatchObject({
    ok: true,
    content: 'outside',
  });
});
