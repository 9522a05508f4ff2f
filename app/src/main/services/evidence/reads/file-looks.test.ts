/*
 * Checks which commands count as having looked into a file and which touch only its name. The
 * project on disk holds a table, a note that mentions it and scripts that reach it directly or
 * through imports. Each command goes in as JSON with the project root as its cwd, without which
 * masks and named scripts wouldn't be followed.
 */
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { projectFolder } from '../project/testing/project-folder.ts';
import { looksInto } from './file-looks.ts';

const root = projectFolder({
  'data/large.csv': 'a;b\n',
  'notes.md': 'See large.csv',
  'count.py': 'print(len(open("data/large.csv").readlines()))',
  'scripts/sum.py': 'import sys\nfrom tables import rows\n\nprint(sum(rows()))',
  'scripts/tables.py': 'def rows():\n    return map(int, open("data/large.csv"))',
  'scripts/sum.mjs': "import { rows } from './tables.mjs';\nconsole.log(rows);",
  'scripts/tables.mjs': "import './large.mjs';\nexport const rows = readFileSync('data/large.csv');",
  'scripts/large.mjs': '',
});
const ran = (argv: readonly string[]) =>
  looksInto(
    join(root, 'data/large.csv'),
    JSON.stringify({ executable: argv[0], argv: argv.slice(1), cwd: root }),
  );
/**
 * The shell prefix is stripped before matching, so the quoted line is judged as if typed.
 */
const typed = (line: string) => ran(['bash', '-c', line]);

test.each([
  'head -5 data/large.csv',
  "cd data && ls -la && sed -n '1,20p' large.csv",
  'sort < data/large.csv | uniq -c',
  'wc -l data/*.csv',
  'find . -name large.csv | xargs head -3',
  'echo "$(head -1 data/large.csv)"',
  'python3 count.py',
  'python3 scripts/sum.py',
  'node scripts/sum.mjs',
  'cd scripts && python3 -c "import tables; print(sum(tables.rows()))"',
  "cd scripts && python3 - <<'EOF' > ../sums.csv\nfrom tables import rows\nprint(sum(rows()))\nEOF",
  "python3 - <<'EOF'\nimport csv\nprint(sum(1 for _ in csv.reader(open('data/large.csv'))))\nEOF",
])('%j looks into the table', (line) => expect(typed(line)).toBe(true));

// notes.md does name the table, but a file's text is searched only when the line also runs a
// program that isn't a known reader.
test.each([
  'ls -la data/large.csv',
  'ls data; rm -f data/large.csv',
  'cp data/large.csv /tmp/ && echo "copied large.csv"',
  'find . -name large.csv',
  'cat notes.md',
  'git add data/large.csv && npm test',
  'sed -i s/a/b/ scripts/large.mjs',
])('%j does not', (line) => expect(typed(line)).toBe(false));

test('a program that is named without a shell', () => {
  expect([ran(['head', 'data/large.csv']), ran(['/bin/ls', 'data/large.csv'])]).toEqual([true, false]);
});

// Only the text of sum.mjs is searched, and it names tables.mjs; the import of large.mjs one step
// further isn't followed.
test('who runs a program has not looked into the code that it is made of', () => {
  const args = JSON.stringify({ command: 'node scripts/sum.mjs', cwd: root });
  expect(looksInto(join(root, 'scripts/large.mjs'), args)).toBe(false);
});
