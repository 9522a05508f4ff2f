/*
 * Checks which edits of a shell line are told to have changed nothing. No shell runs here: the
 * folder is written as such a line would have left it, `partsOf` splits the line's text, and
 * `vainEdits` is asked which new words are missing from the files. The last test goes through
 * `madeGoodBy` instead, where one `createTurnSteps` object carries the missing edit from call to
 * call.
 */
import { writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { expect, test } from 'vitest';
import { projectFolder } from '../project/testing/project-folder.ts';
import { partsOf } from './line-parts.ts';
import { madeGoodBy } from './made-good.ts';
import { createTurnSteps } from './turn-steps.ts';
import { vainEdits } from './vain-edits.ts';

/** As the files are once the line has run. */
const TREE = {
  'members.csv': '1,Kira Ebner,B001,0966 16328,B\n2,Carla Ritter-Holm,C002,0966 5531,A\n',
  'hours.ts': "export const HOURS = { friday: { from: '8:00', to: '17:00' } };\n",
  'README.md': '# Market \n\nThe market hall is open. A metre costs 14 euros, a stall 12 metres.\n',
  'mails.ts': `export const mail = "Hello, " + name + ",\\nplease pay.";\n`,
};
/**
 * The quoted `'PY'` keeps the shell from expanding anything, so a `$` in `code` reaches Python as
 * typed. `code` has to leave its result in `s`, which is written back.
 */
const python = (code: string) =>
  `python3 - <<'PY'\ns = open('hours.ts').read()\n${code}\nopen('hours.ts', 'w').write(s)\nPY`;

// A row with nothing after its line expects no vain edit. In the first row `16328$` can't match,
// since Kira's row goes on with `,B`, and `0966 44100` is nowhere in the file. `2,Carla
// Ritter-Holm,` stands there already, so only the first text is missing.
test.each<[line: string, ...missing: string[]]>([
  [
    "sed -i 's/^1,Kira Ebner,B001,0966 16328$/1,Kira Ebner,B001,0966 44100/; s/^2,Carla Ritter,/2,Carla Ritter-Holm,/' members.csv",
    'members.csv: 1,Kira Ebner,B001,0966 44100',
  ],
  ["sed -i 's/Hello,$/Dear/' mails.ts && npm test", 'mails.ts: Dear'],
  ["perl -0pi -e 's/Hello\\n/Dear\\n/' mails.ts", 'mails.ts: Dear\n'],
  [
    "sed -i '/friday/s/18:00/19:00/' hours.ts; sed -i \"s/to: '17:00' }$/to: '19:00' }/\" hours.ts",
    "hours.ts: to: '19:00' }",
  ],
  [python(`old = "'17:00' },"\ns = s.replace(old, "'19:00' },")`), "hours.ts: '19:00' },"],
  ["sed -i 's/# Market$/# Market square/' README.md", 'README.md: # Market square'],
  ["sed -i 's/Kira Stern/Kira Wolf/' members.csv && npm test", 'members.csv: Kira Wolf'],
  [
    "sed -i '/^## Usage/a Days above the limit are marked.' README.md",
    'README.md: Days above the limit are marked.',
  ],
  ["sed -i '/^# Market/a Days above the limit are marked.' README.md && git checkout README.md"],
  ["sed -i '/^# Market/a The market hall\\\nis open.' README.md"],
  ["sed -i 's/the hall/the market hall/; s/Market  /Market/; s/colour/color/' README.md"],
  ["sed -i 's/hope to see you/please pay/' mails.ts"],
  ["sed -i 's/colour/color/' README.md && python3 fix.py && echo 'The end' >> README.md"],
  // It came about, if by another part of the line, or was to be replaced only where it stands.
  ["sed -i -e 's/12 euros/14 euros/' -e 's/EUR 12/EUR 14/' README.md"],
  ["sed -i 's/The Market is/The Market hall is/; s/The market is/The market hall is/' README.md"],
  ["sed -i 's/Carla Ritter,/Carla Ritter-Holm,/' members.csv README.md"],
  // Nobody knows what they were to bring, or they were to bring nothing.
  ["sed -i 's/, B$//; /Kira/d' members.csv"],
  ['sed -i "s/Kira Ebner/$NAME/" members.csv'],
  ["sed -i 's/\\(Kira\\) Ebner/\\1 Stern/' members.csv"],
  ["sed 's/Hello/Dear/' mails.ts"],
  [python("s = s.replace(' ', '_')")],
])('%j has found nothing to replace: %j', (line, ...missing) => {
  const folder = projectFolder(TREE);
  const edits = vainEdits(partsOf({ line, folder }), {});
  expect(edits.map(({ path, text }) => `${relative(folder, path)}: ${text}`)).toEqual(missing);
});

test('what stands in one of several files in the letters of an older program was not replaced there', () => {
  const folder = projectFolder({ 'common.py': "CAFE = 'Café Klein'\n", 'hours.csv': '' });
  // In latin1 "é" is the single byte E9, in UTF-8 it is C3 A9, so the line's pattern matches no
  // row. At 16 bytes a row the file has 1,599,984 bytes, more than `WHOLE_BYTES`.
  writeFileSync(join(folder, 'hours.csv'), Buffer.from('1;Café im Hof;3\n'.repeat(99_999), 'latin1'));
  const line = "sed -i 's/Café im Hof/Café Klein/' hours.csv common.py";
  const [edit] = vainEdits(partsOf({ line, folder }), {});
  expect(edit?.path).toBe(join(folder, 'hours.csv'));
  // The "é" doesn't survive being decoded as UTF-8, so the check leaves out `Café`.
  expect(edit?.read()).toContain('im Hof');
});

test('what an edit has not brought is missing until its file changes again', () => {
  const folder = projectFolder(TREE);
  const [turn, file] = [createTurnSteps(), join(folder, 'mails.ts')];
  const run = (id: string, line: string) => {
    const args = JSON.stringify({ executable: 'bash', argv: ['-c', line], cwd: folder });
    return madeGoodBy(turn, id, { name: 'varnolt_command', args, target: folder, word: 'SUCCEEDED' }, '{}');
  };
  expect(run('a', "sed -i 's/Hello,$/Dear friend/' mails.ts; npm test")).toEqual({
    missingEdit: { file, words: 'Dear friend' },
  });
  expect(turn.refusedEdits.left()).toHaveLength(1);
  turn.refusedEdits.noteAnswer('2');
  // `Dear friend` is missing here too: a change of the file settles the edit, even without the
  // words asked for.
  writeFileSync(file, 'export const mail = "Dear " + name;\n');
  // `ls` changes nothing itself; the new content is noticed when the next call ends.
  expect(run('b', 'ls')).toEqual({ madeGood: ['a'] });
});
