// The document skills hand the person a script: each one runs, and what it makes opens with its Cyrillic text.
import { execFileSync } from 'node:child_process';
import { mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import JSZip from 'jszip';
import { extractText } from 'unpdf';
import { expect, test } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { allowed } from './skills-catalog.ts';

/**
 * Relative to the working directory, like node_modules below, so the tests must be started from
 * the folder that holds both.
 */
const SKILLS = 'app/data/skills';
const skillText = (id: string) => readFileSync(join(SKILLS, id, 'SKILL.md'), 'utf8');

test('every shipped skill can be connected, and says when to use it', () => {
  // An exact count: whoever adds or removes a skill has to change it here.
  expect(readdirSync(SKILLS)).toHaveLength(18);
  for (const id of readdirSync(SKILLS)) {
    expect(allowed('claude', id)).toBe(true);
    // The description must be one line without a colon, as a colon and a space inside an unquoted
    // YAML value would break the header.
    expect(skillText(id)).toMatch(new RegExp(`^---\nname: ${id}\ndescription: Use when [^\n:]+\n---\n`));
  }
});

const partOf = (name: string) => async (bytes: Buffer) =>
  (await JSZip.loadAsync(bytes)).file(name)?.async('string');
const pdfText = async (bytes: Buffer) => (await extractText(new Uint8Array(bytes))).text.join();
const font = () =>
  execFileSync('fc-match', ['-f', '%{file}', 'sans:lang=ru:fontformat=TrueType'], { encoding: 'utf8' });

test.each([
  ['docx', partOf('word/document.xml')],
  ['xlsx', partOf('xl/sharedStrings.xml')],
  ['pptx', partOf('ppt/slides/slide1.xml')],
  ['pdf', pdfText],
])('the script of %s makes its file', async (id, open) => {
  const folder = tempFolder();
  // Takes the first script name after “node” and the first js block behind it. Without a match the
  // name is empty, and writing the script fails on the folder itself.
  const [, name = '', script = ''] = /node (make-\S+js).*?```js\n(.*?)```/s.exec(skillText(id)) ?? [];
  const scripts = join(folder, 'scripts');
  mkdirSync(scripts);
  // Node looks for packages from the script's own folder upwards, and the temporary folder has
  // none.
  symlinkSync(resolve('node_modules'), join(scripts, 'node_modules'));
  writeFileSync(join(scripts, name), script);
  // The script runs in the inner folder, but its result is expected one level up.
  execFileSync(process.execPath, [name, id === 'pdf' ? font() : ''], { cwd: scripts });
  expect(await open(readFileSync(join(folder, `result.${id}`)))).toContain('Чай');
});
