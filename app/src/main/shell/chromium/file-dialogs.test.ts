/*
 * Tests the file pickers and the dialogs built on them against a fake `zenity`, a shell script put
 * first on the PATH. Each call of `answering` rewrites that script and its answer in one shared
 * folder, and each run overwrites the noted arguments, so `asked` tells of the last dialog only.
 */
import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import type { Window } from '../../core/shell-types.ts';
import { createDialogs } from './dialogs.ts';
import { pickFiles, pickTarget } from './file-dialogs.ts';

const folder = tempFolder();

/** A dialog program that notes what it was asked, prints `answer` in the letters it may use and ends with `code`. */
function answering(answer: string, code = 0, complaint = ''): NodeJS.ProcessEnv {
  const program = join(folder, 'zenity');
  writeFileSync(join(folder, 'answer'), answer);
  const lines = [
    '#!/bin/sh',
    `for word; do echo "$word"; done > '${folder}/asked'`,
    `iconv -f UTF-8 -t "\${CHARSET:-$(locale charmap)}//TRANSLIT" '${folder}/answer'`,
    `echo '${complaint}' >&2`,
    `exit ${code}`,
  ];
  writeFileSync(program, lines.join('\n'));
  chmodSync(program, 0o755);
  // In the C locale the Cyrillic letters would be lost, so the answer stays whole only if the
  // picker sets CHARSET or another locale for the program.
  return { ...process.env, LC_ALL: 'C', PATH: [folder, process.env.PATH].join(delimiter) };
}
const asked = () => readFileSync(join(folder, 'asked'), 'utf8').split('\n');

test('chosen files come back whole, whatever their names hold', async () => {
  const options = { defaultPath: folder, properties: ['openFile' as const, 'multiSelections' as const] };
  // The line d/y has no leading slash, so it is expected as the rest of the name begun by /c, not
  // as a third file.
  const chosen = await pickFiles(options, answering('/мой проект/x\n/c\nd/y\n'));
  expect(chosen).toEqual({ canceled: false, filePaths: ['/мой проект/x', '/c\nd/y'] });
  expect(asked()).toEqual(expect.arrayContaining(['--multiple', `--filename=${folder}/`]));
});

test('closing the dialog is no choice; a dialog that could not open is an error', async () => {
  expect(await pickTarget({ defaultPath: '/x/chat.md' }, answering('', 1))).toEqual({
    canceled: true,
    filePath: '',
  });
  expect(asked()).toEqual(expect.arrayContaining(['--save', '--filename=/x/chat.md']));
  // Same exit code 1 as a closed dialog: the text on stderr alone makes it an error.
  const closed = answering('', 1, 'cannot open display: :9');
  await expect(pickFiles({}, closed)).rejects.toThrow('cannot open display');
  await expect(pickFiles({}, { PATH: '/nowhere' })).rejects.toThrow('zenity');
});

test('a double click opens one dialog', async () => {
  const { showOpenDialog } = createDialogs({
    env: answering('/x'),
    openBox() {
      throw new Error('No box is needed');
    },
  });
  const window = { hold: () => () => undefined } as unknown as Window;
  // The first call marks the window before it first waits, so the second finds the mark and
  // returns without a choice.
  const [first, second] = await Promise.all([showOpenDialog(window, {}), showOpenDialog(window, {})]);
  expect([first.filePaths, second]).toEqual([['/x'], { canceled: true, filePaths: [] }]);
  expect((await showOpenDialog(window, {})).filePaths).toEqual(['/x']);
});

test('a filter finds both letter cases', async () => {
  mkdirSync(join(folder, 'in'), { recursive: true });
  await pickFiles({ filters: [{ name: 'Images | all', extensions: ['png'] }] }, answering('/x'));
  // The bar in the filter's name turns into a space, as a bar parts the name from the patterns in
  // this argument.
  expect(asked()).toContain('--file-filter=Images   all | *.[pP][nN][gG]');
});
