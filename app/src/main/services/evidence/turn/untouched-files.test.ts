/*
 * Runs shell lines for real in bash, in a folder filled from one small tree, and compares the
 * files that the watcher names as left unchanged with those the row lists. The watcher must be
 * made before the line runs, because it reads the files' bytes at that moment. The function it
 * gives back reads them again, so it is asked only after bash has ended.
 */
import { spawnSync } from 'node:child_process';
import { relative } from 'node:path';
import { expect, test } from 'vitest';
import { projectFolder } from '../project/testing/project-folder.ts';
import { partsOf } from './line-parts.ts';
import { watchEdits } from './untouched-files.ts';

/**
 * The rows depend on these exact texts. The blank after `# Market` keeps `s/# Market$/…/` from
 * matching, and `2.4;` doesn't match the pattern `2.40`. A small correction here can turn a miss
 * into a hit.
 */
const TREE = {
  'members.csv': '1,Kira Ebner,B001,0966 16328,B\n2,Carla Ritter,C002,0966 5531,A\n',
  'hours.ts': "export const HOURS = { friday: { from: '8:00', to: '17:00' } };\n",
  'README.md': '# Market \n\nThe market hall is open. A metre costs 12 euros, a stall 12 metres.\n',
  'mails.ts': `export const mail = "Hello, " + name + ",\\nplease pay.";\n`,
  'sunday.ts': "export const SUNDAY = { HOURS: { friday: {}, from: '8:00' } };\n",
  'price.ts': 'export const TAX = 2.4;\n',
};
/**
 * The file is written back even if `code` replaced nothing, so a miss shows only in equal bytes.
 * `code` must leave its result in `s`. The quoted `'PY'` keeps the shell from expanding anything
 * in it.
 */
const python = (code: string) =>
  `python3 - <<'PY'\ns = open('hours.ts').read()\n${code}\nopen('hours.ts', 'w').write(s)\nPY`;

// A row with nothing after its line expects an empty list. In the `2.4/2.7` row the first sed
// changes price.ts, while the second looks for Kira Stern where the file has Kira Ebner, so only
// members.csv is named. In the first `grep -q colour` row the closing `ls` makes the line end with
// 0, so the exit code doesn't show that sed was skipped.
test.each<[line: string, ...untouched: string[]]>([
  // Their file is as it was.
  ["sed -i 's/TAX = 2.40/TAX = 2.70/' price.ts; ls", 'price.ts'],
  ["perl -pi -e 's/TAX = 2.40/TAX = 2.70/' price.ts", 'price.ts'],
  ["sed -i -E 's/(TAX = )2.40/\\12.70/' price.ts", 'price.ts'],
  ["sed -i 's/2.4/2.7/' price.ts && sed -i 's/Kira Stern/Kira Wolf/' members.csv", 'members.csv'],
  [`for f in README.md "mails.ts"; do sed -i 's/Market hal,/Market square/' "$f"; done`, 'README.md'],
  ["sed -i 's/# Market$/# Market square/' README.md", 'README.md'],
  ["sed -i 's/Market hal,/Market square/' *.md", 'README.md'],
  ['for f in *.md; do sed -i "s/Market hal,/Market square/" $f; done', 'README.md'],
  ["sed -i '/^## Usage/a Late days are marked.' README.md", 'README.md'],
  ["perl -0pi -e 's/Hello\\n/Dear\\n/' mails.ts", 'mails.ts'],
  [python(`old = "'17:00' },"\ns = s.replace(old, "'19:00' },")`), 'hours.ts'],
  // Another edit has changed it.
  [
    "sed -i 's/^1,Kira Ebner,B001,0966 16328$/1,Kira Ebner,B001,0966 44100/; s/^2,Carla Ritter,/2,Carla Ritter-Holm,/' members.csv",
  ],
  ["sed -i '/friday/s/8:00/9:00/' hours.ts; sed -i \"s/to: '17:00' }$/to: '19:00' }/\" hours.ts"],
  ["sed -i -e 's/12 euros/14 euros/' -e 's/EUR 12/EUR 14/' README.md"],
  ["sed -i 's/Carla Ritter,/Carla Ritter-Holm,/' members.csv README.md"],
  // It is as it was to be.
  ["sed -i 's/the hall/the market hall/; s/Market  /Market/; s/colour/color/' README.md"],
  ["sed -i 's/hope to see you/please pay/' mails.ts"],
  // A later one has gone over it.
  ["sed -i 's/12 euros/TMP/; s/12 metres/12 euros/; s/TMP/12 metres/' README.md"],
  ["sed -i 's/Market /Market hall, /; s/hall, $/square/' README.md && sed -i 's/costs/is/' README.md"],
  // It was meant for the first of two files.
  [
    `python3 - <<'PY'
p = 'hours.ts'
s = open(p).read().replace("HOURS = { friday: { from: '8:00'", "HOURS = { friday: { from: '9:00'")
open(p, 'w').write(s)
p = 'sunday.ts'
s = open(p).read().replace('SUNDAY', 'Sundays')
open(p, 'w').write(s)
PY`,
  ],
  // It was changed, and then taken back.
  ["sed -i 's/Market/Stall/' README.md; sed -i 's/Stall/Market/' README.md"],
  ["cp README.md /tmp/$$; sed -i 's/Market/Stall/' README.md; cp /tmp/$$ README.md; rm /tmp/$$"],
  // It never ran, or nobody knows what it was to bring.
  ["grep -q colour README.md && sed -i 's/colour/color/' README.md; ls"],
  ["if grep -q colour README.md; then sed -i 's/colour/color/' README.md; fi"],
  ["grep -q Market README.md || sed -i '1i Stalls' README.md"],
  ["sed -i 's/, C$//; /Karl/d' members.csv"],
  ['NAME=Wolf; sed -i "s/Kira Stern/$NAME/" members.csv'],
  ["ls *.md | xargs sed -i 's/colour/color/'"],
  ["sed -i 's/stall/stand/' *.md *.ts"],
  ["sed 's/Hello/Dear/' mails.ts"],
  [python("s = s.replace('_', '-')")],
])('%j has left as they were: %j', (line, ...untouched) => {
  // The parts get the same folder that bash runs in, so that relative names in a line mean the
  // same files to both.
  const folder = projectFolder(TREE);
  const untouchedBy = watchEdits(partsOf({ line, folder }));
  const { status } = spawnSync('bash', ['-c', line], { cwd: folder });
  expect(untouchedBy({ exitCode: status }).map((path) => relative(folder, path))).toEqual(untouched);
});
