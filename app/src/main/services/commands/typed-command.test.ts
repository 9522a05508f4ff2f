/*
 * Holds the line made for a card against what a shell makes of it. Two of the tests run the line
 * with `sh` and compare what is printed; the one between them compares the text alone.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { programPath } from './sandbox/command-envelope.ts';
import { typedCommand } from './typed-command.ts';

/**
 * The folder lies below the root, so `relative` gives `app`; the project's name is only passed
 * through.
 */
const typed = (executable: string, ...argv: string[]) =>
  typedCommand({ executable, argv, cwd: '/p/web/app' }, '/home/me/web', '/p/web');

test('a command is shown as one would type it, and the line does exactly the same', () => {
  const printf = String(programPath('printf'));
  const words = [
    '--a=b',
    "it's",
    "'a' != 'b'",
    "it's $HOME",
    '$HOME `id`',
    '',
    ' two\nlines ',
    '"*"',
    '~',
    'a;b',
    'файл.txt',
  ];
  const { line, project, folder } = typed(printf, '%s|', ...words);
  expect([line.slice(0, 7), project, folder]).toEqual(['printf ', '/home/me/web', 'app']);
  expect(line).toContain(`"'a' != 'b'"`);
  // `printf` repeats its format for each word, so an empty one gives a bare `|`, and one that `sh`
  // had split or expanded would show.
  expect(execFileSync('sh', ['-c', line], { encoding: 'utf8' })).toBe(
    words.map((word) => `${word}|`).join(''),
  );
});

test('a line for a shell stands as it is, and only the program that a name starts goes by its name', () => {
  expect(typed('/bin/sh', '-c', 'npm test && ls "a b"').line).toBe('npm test && ls "a b"');
  expect(typed('/tmp/evil/node', '--test').line).toBe('/tmp/evil/node --test');
  expect(typed('/p/web/app/venv/bin/python', 'a.py').line).toBe('./venv/bin/python a.py');
});

test('a script stands as it was written, also one with quotes and backslashes, and the line does the same', () => {
  // Quotes of both kinds send the script below `<<'EOF'`, where `sh` leaves `$` and the backslash
  // alone.
  const script = `const a = 'it';\nconsole.log(a, "is", 'a b'.replace(/\\s/, '$'))`;
  const node = String(programPath('node'));
  const { line } = typed(node, '-e', script);
  expect(line).toContain(`\n${script}\n`);
  expect(execFileSync('sh', ['-c', line], { encoding: 'utf8' })).toBe('it is a$b\n');
});
