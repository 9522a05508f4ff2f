/*
 * Plays short sequences of shell lines and file edits in a small git project, by way of a scripted
 * provider turn, and checks what the turn's events still count as undone at the end. The closing
 * event of a step can carry entries for what it left undone, and can name entries that it made
 * good; `play` takes the second from the first. Sequences in the first table must leave nothing,
 * while those in the second must leave exactly the paths or commands listed.
 */
import { execFileSync } from 'node:child_process';
import { relative } from 'node:path';
import { expect, test } from 'vitest';
import { toolScript } from '../../../../../test/doubles/tool-script.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { openProviderWindow } from '../testing/provider-window.ts';

/**
 * The cases lean on these contents: `mail.py` fails until its `raise SystemExit` is replaced by
 * `print`, and the column is called `fee`, so a script that asks for `fees` stops with a KeyError.
 */
const tree = {
  'letters/Ann.txt': 'Dear Ann, 2026\n',
  'letters/Ben.txt': 'Dear Ben, 2026\n',
  'members.csv': 'name,fee\nAnn,3\nBen,4\n',
  'mail.py': "raise SystemExit('no connection')\n",
};

/** A shell line, or the words of a file and those that take their place. */
type Step = string | readonly [file: string, old: string, now: string];

/**
 * The quoted 'PY' keeps the shell from expanding anything in the script. The first line of the
 * command, `python3 - <<'PY'`, is also the name that a case below expects for such a run.
 */
const python = (...lines: string[]) => `python3 - <<'PY'\n${lines.join('\n')}\nPY`;
const EDIT: Step = ['letters/Ann.txt', '2026', '2027'];
const RAISE = "sed -i 's/Ben,4/Ben,6/' members.csv";
const LIST = 'cut -d, -f1 members.csv > list.md';

/** Runs the steps one by one, and names what is left undone at the end. */
async function play(steps: readonly Step[]): Promise<string[]> {
  useRealWorker();
  const { ask, at, root } = await openProviderWindow({ tree, mode: 'auto' });
  // The identity is passed with each call, so the commit works on a machine where git has no user
  // set.
  const git = (...args: string[]) =>
    execFileSync('git', ['-c', 'user.name=a', '-c', 'user.email=a@b', ...args], { cwd: root });
  // Without this commit, the cases with `git restore`, `git show HEAD:` and `git archive HEAD`
  // would have nothing to take the files from.
  git('init', '-q');
  git('add', '.');
  git('commit', '-qm', 'One');
  const reads = Object.keys(tree).map((name) => ({ name: 'read_file', input: { path: at(name) } }));
  const calls = steps.map((step) =>
    typeof step === 'string'
      ? { name: 'varnolt_command', input: { executable: 'bash', argv: ['-c', step], cwd: root } }
      : { name: 'varnolt_file_edit', input: { path: at(step[0]), old_text: step[1], new_text: step[2] } },
  );
  const { events } = await ask(
    'deepseek',
    `Bring the letters up to date.\n${toolScript(...reads, ...calls)}`,
  );
  // The reads stand first in the script, so dropping as many closing events as there are files
  // (four) leaves those of the steps under test.
  const ends = events.flatMap((event) => (event.type === 'tool_done' ? [event] : [])).slice(reads.length);
  // Entries are keyed by id, and ids are struck out only after all have been gathered, so one that
  // is made good goes wherever its event stands.
  const left = new Map(ends.flatMap((end) => Object.entries(end.leftUndone ?? {})));
  for (const id of ends.flatMap((end) => end.madeGood ?? [])) left.delete(id);
  // Paths are made relative to match the tables; runs and tests stay as reported. The order
  // counts, since the result is compared as a list.
  return [...left.values()].flatMap(({ changed = [], deleted = [], runs = [], tests = [] }) => [
    ...[...changed, ...deleted].map((path) => relative(root, path)),
    ...runs,
    ...tests,
  ]);
}

// Several first steps fail on purpose: the `s/2026/2027` given to perl lacks its last slash, and
// the patch looks for a "Dear Bob" that no letter has. With `| tail -1`, bash returns the status
// of `tail`, so that line ends with 0 although `mail.py` failed.
test.each<[string, ...Step[]]>([
  ['put back by git', RAISE, 'git restore members.csv', 'git show HEAD:./members.csv > members.csv'],
  [
    'a whole folder put back',
    "sed -i 's/2026/2027/' letters/*",
    'git restore letters',
    'git archive HEAD letters | tar -x',
  ],
  [
    'made without the library',
    python('from nolib import Doc', "Doc(open('members.csv')).save('list.md')"),
    LIST,
  ],
  [
    'two ways that failed, and a third',
    python('import nolib', "open('list.md', 'w')"),
    'nopandoc members.csv -o list.md',
    LIST,
  ],
  ['a slip in a script, and the file tool', python("open('letters/Ann.txt', 'w').write(2027)"), EDIT],
  [
    'a helper beside the project',
    "echo \"open('list.md', 'w').write(1)\" > /tmp/a.py; python3 /tmp/a.py",
    LIST,
  ],
  ['a look in the wrong place', 'sed -i s/2026/2027/ Ann.txt', EDIT],
  [
    'a patch that did not fit',
    'patch -p1 <<E\n--- a/letters/Ann.txt\n+++ b/letters/Ann.txt\n@@ -1 +1 @@\n-Dear Bob\n+Dear Ann\nE',
    EDIT,
  ],
  [
    'one by one',
    "perl -pi -e 's/2026/2027' letters/Ann.txt letters/Ben.txt",
    EDIT,
    ['letters/Ben.txt', '2026', '2027'],
  ],
  [
    'a sum that was then found in another way',
    python('import csv', "print(sum(int(row['fees']) for row in csv.DictReader(open('members.csv'))))"),
    'cut -d, -f2 members.csv',
  ],
  [
    'a mailing that reached nobody, and then did',
    'python3 mail.py Ann | tail -1',
    ['mail.py', 'raise SystemExit', 'print'],
    'python3 mail.py Ann',
  ],
  [
    'one of two letters, which its agent has decided on',
    "perl -pi -e 's/2026/2027' letters/Ann.txt letters/Ben.txt",
    EDIT,
  ],
  ['a try to make a PDF, of which only the answer tells', 'nooffice --convert-to pdf letters/Ann.txt'],
  [
    'new files, which are missed only where the answer names them',
    python("for row in open('members.csv'):", "  open(row[:3] + '.md', 'w').write(1)"),
    'cp members.csv old/members.csv',
  ],
  [
    'moved and changed in two lines',
    "mv letters/Ann.txt letters/Anna.txt; sed -i 's/Ann/Anna' letters/Anna.txt",
    'mv letters/Ann.txt letters/Anna.txt',
    "sed -i 's/Ann/Anna/' letters/Anna.txt",
  ],
])('nothing is undone: %s', async (_name, ...steps) => {
  expect(await play(steps)).toEqual([]);
});

// The second element is what must remain, and the steps follow it. In `python3 mail.py Ann; wc -l
// members.csv` the line ends with the status of `wc`, yet the mailing alone is expected, without
// the count.
test.each<[string, string[], ...Step[]]>([
  [
    'a letter, though what it is made from has changed',
    ['letters/Ben.txt'],
    python('import nolib', "nolib.Book(open('members.csv')).save('letters/Ben.txt')"),
    RAISE,
  ],
  [
    'a letter that is only named in another file',
    ['letters/Ann.txt'],
    "sed -i 's/2026/2027' letters/Ann.txt",
    ['members.csv', 'Ann,3', 'letters/Ann.txt,3'],
  ],
  [
    'a change that a script has only looked at',
    ['letters/Ann.txt'],
    python("open('letters/Ann.txt', 'a').write(1)"),
    python("print(open('letters/Ann.txt').read())"),
  ],
  [
    'a letter that was not sent before the members were counted',
    ['python3 mail.py Ann'],
    'python3 mail.py Ann; wc -l members.csv',
  ],
  [
    'a letter that was changed, but not sent',
    ['python3 mail.py letters/Ann.txt'],
    'python3 mail.py letters/Ann.txt | tail -1',
    EDIT,
  ],
  [
    'the same by a script in the line',
    ["python3 - <<'PY'"],
    python(
      'import smtplib',
      "smtplib.SMTP('127.0.0.1', 9).sendmail('a', 'b', open('letters/Ann.txt').read())",
    ),
    EDIT,
  ],
])('still undone: %s', async (_name, undone, ...steps) => {
  expect(await play(steps)).toEqual(undone);
});
