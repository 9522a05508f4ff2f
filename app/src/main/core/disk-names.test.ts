/*
 * Checks that names typed in one Unicode form are turned into the form on disk, for single paths,
 * shell lines and tool inputs. The tests share one folder, filled once and only read afterwards.
 * It holds names in the decomposed form, one in the composed form and one in both, so that each
 * direction and the ambiguous case can be asked for.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { tempFolder } from '../../../test/temp-folder.ts';
import { asOnDisk, inputOnDisk, lineOnDisk } from './disk-names.ts';

/** As a Mac writes it. */
const mac = (text: string) => text.normalize('NFD');
let dir: string;
beforeAll(() => {
  dir = tempFolder();
  mkdirSync(join(dir, mac('Чертежи й')));
  writeFileSync(join(dir, mac('Отчёт за май.md')), '');
  writeFileSync(join(dir, mac('Чертежи й/дом ё.txt')), '');
  for (const name of ['ёж.txt', 'й.txt', mac('й.txt')]) writeFileSync(join(dir, name), '');
});

// A name that is there as asked stays, even with a namesake beside it. A missing one is exchanged
// only if a namesake exists, part by part: a new file in a known folder gets just the folder's
// name changed.
test.each([
  ['Отчёт за май.md', mac('Отчёт за май.md')],
  ['Чертежи й/дом ё.txt', mac('Чертежи й/дом ё.txt')],
  ['Чертежи й/новый.txt', `${mac('Чертежи й')}/новый.txt`],
  [mac('ёж.txt'), 'ёж.txt'],
  [mac('й.txt'), mac('й.txt')],
  ['й.txt', 'й.txt'],
  ['новый.txt', 'новый.txt'],
])('%s is found in either form', (asked, found) => {
  expect(asOnDisk(join(dir, asked))).toBe(join(dir, found));
});

test.each([
  ['cat "Отчёт за май.md"', mac('cat "Отчёт за май.md"')],
  [String.raw`wc -l Отчёт\ за\ май.md | head`, mac(String.raw`wc -l Отчёт\ за\ май.md | head`)],
  [
    "cd 'Чертежи й' && cat 'дом ё.txt' 'новый.txt'",
    `${mac("cd 'Чертежи й' && cat 'дом ё.txt'")} 'новый.txt'`,
  ],
  [mac('sed -i s/й/и/ ёж.txt'), `${mac('sed -i s/й/и/')} ёж.txt`],
  ['git show "HEAD:Отчёт за май.md"', mac('git show "HEAD:Отчёт за май.md"')],
  // What is looked for or written stays as it was typed.
  ['grep -rn "Отчёт за май.md" .', 'grep -rn "Отчёт за май.md" .'],
  ['echo "Новый отчёт" >> "Отчёт за май.md"', `echo "Новый отчёт" >> ${mac('"Отчёт за май.md"')}`],
  ["cat > ёж.txt <<'E'\nОтчёт за май.md\nE", "cat > ёж.txt <<'E'\nОтчёт за май.md\nE"],
])('the line %s names the files that are there', (line, named) => {
  expect(lineOnDisk(line, dir)).toBe(named);
  // The same line as an argument of a shell must come out the same, while `-c` stays.
  const command = { executable: '/bin/sh', argv: ['-c', line], cwd: dir };
  expect(inputOnDisk(command)).toEqual({ ...command, argv: ['-c', named] });
});

test('a program without a shell gets the names that are there too', () => {
  // The first word is what grep looks for and stays. The folder is renamed first, and the file is
  // then looked up in it.
  const command = { executable: 'grep', argv: ['ё', 'дом ё.txt'], cwd: join(dir, 'Чертежи й') };
  expect(inputOnDisk(command)).toEqual({
    executable: 'grep',
    argv: ['ё', mac('дом ё.txt')],
    cwd: join(dir, mac('Чертежи й')),
  });
});

// Repeated words are looked up once: 60,000 words behind `ls` come down to three. None changes,
// since `й.txt` exists as typed and `ё ё` doesn't exist.
test('a line of very many words is read to its end', () => {
  const line = `cd . && ls ${'. й.txt "ё ё" '.repeat(20_000)}`;
  expect(lineOnDisk(line, dir)).toBe(line);
});
