/*
 * Checks how the text that reached an agent is turned into knowledge of which files, and which
 * parts of them, it has read. The tests put small files into a folder, hand a command line or a
 * tool call together with its output to the functions under test, and then ask the read map what
 * it holds. Many outputs come from really running the line in bash; others are written by hand to
 * stand for cut, stale or failed results. The files must be on disk before an output is noted,
 * because the output is compared with their text. For Claude's blocks `begin` has to come before
 * `finish` with the same id.
 */
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join, relative } from 'node:path';
import { expect, test } from 'vitest';
import { projectFolder } from '../project/testing/project-folder.ts';
import { createReadMap, type ReadMap } from './agent-read-map.ts';
import { firstLineOf } from './disk-snapshots.ts';
import { createClaudeReadTracker, noteCommandOutput, noteToolCommandOutput } from './read-receipts.ts';

/**
 * The contents are chosen for their edges: `a.txt` starts with an empty line and has 15
 * characters, `two` stands in two files, and some paths hold double blanks, brackets, parentheses
 * and a dollar sign, which a shell would treat specially unless they are quoted.
 */
const TREE = {
  'a.txt': '\none\ntwo\nthree\n',
  'b  b.txt': 'bee\n',
  'src/c.ts': 'see\n',
  'src/d.ts': 'dee\n',
  'src/(shop)/[id]/$e.ts': 'ee\n',
  'src/(shop)/[id]/five.ts': 'one\ntwo\nthree\nfour\nfive\n',
};

/**
 * The doubled backslashes put a backslash and an `n` into the file, not a line break, so the whole
 * greeting is one line of `letter.ts`.
 */
const GREETING =
  'export const greeting = `Dear guest,\\n\\nthe quay is closed tonight, as a storm comes from the west.\\n`;\n';

/** What counts as read: a whole file by its name, a part with a tilde. */
function counted(map: ReadMap, root: string): string[] {
  // The map can know of a file that was never looked into, for instance from a search hit, so
  // `hasRead` filters those out first. Sorting makes the result independent of the order in which
  // a command named the files.
  return [...map.seenFiles().reads.keys()]
    .filter((path) => map.readStateOf(path).hasRead(path))
    .map((path) => relative(root, path) + (map.readStateOf(path).read?.fullFile ? '' : '~'))
    .sort();
}

test.each([
  ['cat a.txt', ['a.txt']],
  ['cat -n a.txt', ['a.txt']],
  ["cat 'b  b.txt'", ['b  b.txt']],
  ["cat 'src/(shop)/[id]/$e.ts'", ['src/(shop)/[id]/$e.ts']],
  ['head -n 2 a.txt', ['a.txt~']],
  ['cat a.txt | tail -n 1', ['a.txt~']],
  ["sed -n '2,3p' -- a.txt", ['a.txt~']],
  ["sed -n 1,2p a.txt; sed -n '3,$p' a.txt", ['a.txt']],
  ['cd src && cat c.ts d.ts', ['src/c.ts', 'src/d.ts']],
  ['cat src/*.ts', ['src/c.ts', 'src/d.ts']],
  ['cat a.txt */c*.ts', ['a.txt', 'src/c.ts']],
  ['tail -n +1 */c.t* src/d*.t*', ['src/c.ts', 'src/d.ts']],
  ['cat -n src/[a-c]*.ts src/[!a-c].ts', ['src/c.ts', 'src/d.ts']],
  ['head -n 2 src/?.ts a.t[a-z]t', ['a.txt~', 'src/c.ts', 'src/d.ts']],
  ['shopt -s globstar; cat **/[d-g]*.ts', ['src/(shop)/[id]/five.ts', 'src/d.ts']],
  ['for d in src/*/*; do cat "$d/five.ts"; done', ['src/(shop)/[id]/five.ts']],
  ['cat src/*/*/*.ts', ['src/(shop)/[id]/$e.ts', 'src/(shop)/[id]/five.ts']],
  ['ls; cat -- src/c.ts', ['src/c.ts']],
  ['ls && cd src; for f in *.ts; do echo "== $f =="; cat "$f"; done', ['src/c.ts', 'src/d.ts']],
  [`for f in a.txt 'b  b.txt'; do sed -n 1,2p "\${f}"; done`, ['a.txt~', 'b  b.txt']],
  ['tail -n +1 src/c.ts src/d.ts | cat', ['src/c.ts', 'src/d.ts']],
  ['cat a.txt | grep one', []],
  ['cat a.txt | grep one; cut -c1-99 a.txt | head -n 2', ['a.txt~']],
  ['wc -l a.txt', []],
  ['echo see; cat src/d.ts', ['src/d.ts']],
  ['cd src && git status 2>&1 | head -n 3; ls | grep "c\\|d"; cat c.ts d.ts', ['src/c.ts', 'src/d.ts']],
  ['cat src/d.ts; echo see', ['src/d.ts']],
  ['cat src/c.ts; echo ---; cat src/d.ts', ['src/c.ts', 'src/d.ts']],
  ['sed -n 1,9p src/c.ts; echo "== d"; sed -n 1,9p src/d.ts', ['src/c.ts', 'src/d.ts']],
  ['cat src/{c,d}.ts && ls | head -n 1', ['src/c.ts', 'src/d.ts']],
  ['head -n 9 src/*.ts', ['src/c.ts', 'src/d.ts']],
  ['for n in c d; do echo "= $n"; cat src/$n.ts; done', ['src/c.ts', 'src/d.ts']],
  ["bash -c 'cat src/c.ts && wc -l a.txt'", ['src/c.ts']],
  [`python3 -c "print(open('src/c.ts').read())"`, ['src/c.ts']],
  ['nl -ba a.txt | sed -n 1,9p', ['a.txt']],
  ['find src -name "?.ts" | xargs tail -n +1', ['src/c.ts', 'src/d.ts']],
  ['grep -rl five . | xargs cat', ['src/(shop)/[id]/five.ts']],
  ['cat $(grep -rl five .)', ['src/(shop)/[id]/five.ts']],
  ['find . -name "f*.ts" | while read -r f; do cat "$f"; done', ['src/(shop)/[id]/five.ts']],
  ['for f in $(find src -name "f*"); do echo "== $f"; sed -n 1,2p "$f"; done', ['src/(shop)/[id]/five.ts~']],
  ['find src -name "f*" | xargs -d "\\n" head -n 1 -v', ['src/(shop)/[id]/five.ts~']],
  ['grep -rh five . | xargs echo', []],
  ['cd src; cd ..; cat src/c.ts', ['src/c.ts']],
  [
    `awk '{print NR": "$0}' five.md; grep -nH '' six.md`,
    ['five.md', 'six.md'],
    { 'five.md': 'a\n  b\nc\n  d\ne\n', 'six.md': '1\n2\n  3\n4\n\n5\n' },
  ],
  ['cat a.tsv b.tsv', ['a.tsv', 'b.tsv'], { 'a.tsv': '1\tAda\n2\tBo\n', 'b.tsv': '3\tCy\n' }],
  ['cat -A stops.txt; grep -rn Nord .', ['stops.txt'], { 'stops.txt': '\tSüd\t5 €\nNord $\n' }],
  ['diff old.md new.md || true', ['new.md~', 'old.md~'], { 'old.md': 'Dear\nAda\n', 'new.md': 'Dear\nBo\n' }],
  [
    'cat $(grep -rl export .)',
    ['letter.ts'],
    {
      'letter.ts': `${GREETING}export const letter = (guest) => greeting + guest;\n`,
      'all.ts': 'export {};\n',
    },
  ],
  [
    'diff -u old.md new.md || true',
    ['new.md', 'old.md'],
    { 'old.md': 'Dear\nAda\n', 'new.md': 'Dear\nBo\n' },
  ],
])('the real output of `%s` proves %j', (line, reads, files: Record<string, string> = TREE) => {
  const root = projectFolder(files);
  const map = createReadMap();
  // `execFileSync` throws when bash ends with a nonzero status. The `diff` rows therefore end in
  // `|| true`, since diff exits with 1 as soon as the files differ.
  noteCommandOutput(map, line, root, execFileSync('bash', ['-c', line], { cwd: root }).toString());
  expect(counted(map, root)).toEqual(reads);
});

// The last row prints only counts, so no line of any file is shown and the expected list is empty.
test.each([
  ['grep -rn two .', ['a.txt', 'src/(shop)/[id]/five.ts']],
  ['cd src && grep -rn two .', ['src/(shop)/[id]/five.ts']],
  ['grep -n "two\\|none" a.txt', ['a.txt']],
  ['grep -rc two .', []],
])('`%s` shows the line that it found in %j, and is no look into these files', (line, files) => {
  const root = projectFolder(TREE);
  const map = createReadMap();
  noteCommandOutput(map, line, root, execFileSync('bash', ['-c', line], { cwd: root }).toString());
  // Files without confirmed ranges give an empty array and vanish in the flattening. The others
  // give one pair of name and shown pieces, which needs the double brackets because `flatMap`
  // removes one level.
  const shown = Object.entries(TREE).flatMap(([name, text]) => {
    const ranges = map.readStateOf(join(root, name)).confirmedRead?.ranges;
    return ranges ? [[name, ranges.map(([from, to]) => text.slice(from, to))]] : [];
  });
  expect(shown).toEqual(files.map((name) => [name, ['two\n']]));
  // A hit confirms its line without making the file a read one, and it must not leave the file
  // behind as partly read either.
  expect([counted(map, root), map.partialReadCount()]).toEqual([[], 0]);
});

test.each(['grep -n -A1 two a.txt', 'grep -rn -A1 two .'])(
  '`%s` shows the line behind its hit, too, but none of the same text elsewhere',
  (line) => {
    // `1.0` stands at 0, 12 and 22. Only the one at 12 follows the hit `two`, which starts at 8,
    // so the expected range is 8 to 16 and the other two places must stay out.
    const text = '1.0\none\ntwo\n1.0\nthree\n1.0\n';
    const root = projectFolder({ 'a.txt': text });
    const map = createReadMap();
    noteCommandOutput(map, line, root, execFileSync('bash', ['-c', line], { cwd: root }).toString());
    expect(map.readStateOf(join(root, 'a.txt')).confirmedRead?.ranges).toEqual([[8, 16]]);
  },
);

test('no file is opened that the system makes up while it is read: /proc/kmsg would hold VARNOLT up for ever', () => {
  const files = [join(projectFolder(TREE), 'a.txt'), '/proc/version'];
  // The first line of `a.txt` is empty, so `one` shows that empty lines are passed over. On Linux
  // `/proc/version` does hold text, so `undefined` there means that it was not read.
  expect(files.map(firstLineOf)).toEqual(['one', undefined]);
});

test('a file counts as read whose last line has no end, and the one that is printed before or behind it', () => {
  const root = projectFolder({
    ...TREE,
    'cabin.json': '{"name":"Cabin"}',
    'cups.md': '10 cups\n',
    '10km.md': 'far\n',
    size: '10',
  });
  // Without a line end the next output is glued on: the first row prints `{"name":"Cabin"}see`. In
  // the last one the `10` of `size` runs straight into the listing's `10km.md`, giving
  // `1010km.md`, and must still be found.
  for (const [line, files] of [
    ['cat cabin.json src/c.ts', ['cabin.json', 'src/c.ts']],
    ['cat cups.md size', ['cups.md', 'size']],
    ['cat size; ls', ['size']],
  ] as const) {
    const map = createReadMap();
    noteCommandOutput(map, line, root, execFileSync('bash', ['-c', line], { cwd: root }).toString());
    expect(counted(map, root)).toEqual(files);
  }
});

test('an output proves of each file what is still in it', () => {
  const root = projectFolder(TREE);
  const map = createReadMap();
  // The output is written by hand: `old` stands for a text that `src/d.ts` no longer holds, while
  // `see` still matches `src/c.ts`.
  noteCommandOutput(map, 'cat src/c.ts src/d.ts', root, 'see\nold\n');
  expect(counted(map, root)).toEqual(['src/c.ts']);
});

// The pieces are openings that are never closed, nested loops, braces and globs, where a parser
// that starts again at each piece would take far too long. No time is asserted, so such a slowdown
// shows as a run that hangs or times out.
test.each(['; for x in ', 'for x in a; do ', 'cat a; ', 'ls/', 'git ', '"', ' ', '{a,', '{a,b}', '*/'])(
  'a megabyte of %j is read at once',
  (piece) => {
    const map = createReadMap();
    // `repeat` cuts a fractional count down: the 11 characters of `; for x in ` are repeated
    // 90,909 times.
    noteCommandOutput(map, piece.repeat(1_000_000 / piece.length), projectFolder(TREE), piece.repeat(10_000));
    expect(map.seenFiles().reads.size).toBe(0);
  },
);

// Every row delivers the same stdout, so the differences come from the input and the outcome
// alone. A failed command still proves what it printed, an interrupted one does not.
test.each([
  [{ executable: '/bin/sh', argv: ['-c', 'cat src/c.ts'] }, 'SUCCEEDED', ['src/c.ts']],
  [{ executable: 'sh', argv: ['-c', 'cat src/c.ts'] }, 'SUCCEEDED', ['src/c.ts']],
  [{ executable: '/bin/cat', argv: ['src/c.ts'] }, 'SUCCEEDED', ['src/c.ts']],
  [{ executable: 'sh', argv: ['-c', 'cat src/c.ts; ls none'] }, 'FAILED', ['src/c.ts']],
  [{ executable: '/bin/cat', argv: ['src/c.ts'] }, 'INTERRUPTED', []],
])('the command tool with %j, %s, proves %j', (input, outcome, reads) => {
  const root = projectFolder(TREE);
  const map = createReadMap();
  const ok = outcome === 'SUCCEEDED';
  noteToolCommandOutput(map, { ...input, cwd: root }, { ok, outcome, value: { stdout: 'see\n' } });
  expect(counted(map, root)).toEqual(reads);
});

test('a command whose changes were held has shown what it printed before them', () => {
  const root = projectFolder(TREE);
  const map = createReadMap();
  const input = {
    executable: 'sh',
    argv: ['-c', 'cat src/c.ts; sed -i s/e/a/ src/c.ts src/d.ts'],
    cwd: root,
  };
  // The result as a whole is `UNKNOWN`, but the command inside it succeeded and its changes were
  // not applied. So `src/c.ts` still holds `see` on disk and matches the output. `src/d.ts` was
  // only to be edited, never printed, and stays unread.
  const value = { commandOutcome: 'SUCCEEDED', publication: 'NOT_APPLIED', stdout: 'see\n' };
  noteToolCommandOutput(map, input, { ok: false, outcome: 'UNKNOWN', value });
  expect(counted(map, root)).toEqual(['src/c.ts']);
});

test('one `cat` of the command tool proves every file that it was given', () => {
  const root = projectFolder(TREE);
  const map = createReadMap();
  const input = { executable: 'cat', argv: ['src/c.ts', 'src/d.ts'], cwd: root };
  noteToolCommandOutput(map, input, { ok: true, outcome: 'SUCCEEDED', value: { stdout: 'see\ndee\n' } });
  expect(counted(map, root)).toEqual(['src/c.ts', 'src/d.ts']);
});

test('a result of the command tool that the agent programs cut proves nothing', () => {
  const root = projectFolder(TREE);
  const map = createReadMap();
  // The stdout is complete and equals the file, so only the 50,000 characters of stderr beside it
  // can be what keeps the read from counting.
  const value = { stdout: 'see\n', stderr: 'x'.repeat(50_000) };
  const input = { executable: '/bin/cat', argv: ['src/c.ts'], cwd: root };
  noteToolCommandOutput(map, input, { ok: true, outcome: 'SUCCEEDED', value });
  expect(counted(map, root)).toEqual([]);
});

const file = { filePath: 'src/c.ts', content: 'see\n', startLine: 1, numLines: 2, totalLines: 2 };
const ran = { stdout: 'see\n', stderr: '', interrupted: false };

// For Read, the numbered lines must agree with the structured result, and that result must name
// the file that was asked for. For Bash only the text of the block counts: the background row
// still carries `see` in its stdout and proves nothing. An error proves its output only behind an
// `Exit code` line, which marks a command that did run.
test.each([
  ['Read', { content: 'A note\n1\tsee\n2\t' }, { type: 'text', file }, ['src/c.ts']],
  ['Read', { content: '1\tsee\n2\t', is_error: true }, { type: 'text', file }, []],
  ['Read', { content: 'Too large to show' }, { type: 'text', file }, []],
  ['Read', { content: '1\tsee\n2\t' }, { type: 'text', file: { ...file, filePath: 'src/d.ts' } }, []],
  ['Read', { content: '1\tother' }, undefined, []],
  ['Bash', { content: 'see' }, ran, ['src/c.ts']],
  ['Bash', { content: 'see\nA warning' }, { ...ran, stderr: 'A warning' }, ['src/c.ts']],
  ['Bash', { content: 'Exit code 1\nsee', is_error: true }, undefined, ['src/c.ts']],
  ['Bash', { content: 'see', is_error: true }, undefined, []],
  ['Bash', { content: 'Running in background' }, { ...ran, backgroundTaskId: 'b1' }, []],
  ['Grep', { content: 'a.txt\nb  b.txt\nsrc' }, undefined, []],
])('%s delivering %j beside %j proves %j', (name, block, output, reads) => {
  const root = projectFolder(TREE);
  const map = createReadMap();
  const tracker = createClaudeReadTracker(map, root);
  // One input serves all three tools, as the tracker takes `file_path` for Read and `command` for
  // Bash. Grep finds no `path` in it.
  tracker.begin({ id: 'a', name, input: { file_path: 'src/c.ts', command: 'cat src/c.ts' } });
  tracker.finish({ tool_use_id: 'a', ...block }, output);
  expect(counted(map, root)).toEqual(reads);
});

test("Claude's search shows its hits and the lines beside them, also where blanks stand in the path", () => {
  const text = 'a\nheater\n<figure>\n';
  const root = projectFolder({ 'notes/note one.md': text });
  const path = join(root, 'notes/note one.md');
  const map = createReadMap();
  const tracker = createClaudeReadTracker(map, root);
  // The hit comes back as `2:heater` and the line after it as `3-<figure>`, so both separators
  // have to be understood.
  tracker.begin({ id: 'a', name: 'Grep', input: { pattern: 'heater', path, '-n': true, '-A': 1 } });
  tracker.finish({ tool_use_id: 'a', content: '2:heater\n3-<figure>' });
  const ranges = map.readStateOf(path).confirmedRead?.ranges ?? [];
  expect(ranges.map(([from, to]) => text.slice(from, to)).join('')).toBe('heater\n<figure>\n');
});

// `JSON.stringify` with an indent puts each source string on its own row. Rows that are not a bare
// JSON text, such as the one with the picture, count as read, because only a cell line missing
// from the delivered text opens a gap.
test('of a notebook all is read but the lines of the cells that Claude has not shown', () => {
  const cell = (...source: string[]) => ({ cell_type: 'code', outputs: [{ 'image/png': 'iVBOR' }], source });
  const cells = [cell('a = "ü"\n', '\n', 'b = 2'), cell('c = 3')];
  const text = JSON.stringify({ cells }, null, 1);
  const root = projectFolder({ 'a.ipynb': text });
  const map = createReadMap();
  const tracker = createClaudeReadTracker(map, root);
  tracker.begin({ id: 'a', name: 'Read', input: { file_path: 'a.ipynb' } });
  tracker.finish({ tool_use_id: 'a', content: '<cell id="0">a = "ü"\n\nb = 2</cell id="0">\nCut here' });
  const { confirmedRead } = map.readStateOf(join(root, 'a.ipynb'));
  // The ranges are cut out from the last to the first, so the positions of the earlier ones stay
  // valid. What is left is the text that was not read.
  const unseen = confirmedRead?.ranges.reduceRight(
    (left, [from, to]) => left.slice(0, from) + left.slice(to),
    text,
  );
  expect(unseen?.trim()).toBe('"c = 3"');
  expect(map.partialReadCount()).toBe(0);
});

test("Claude's shell stays in the folder that a command went to", () => {
  const root = projectFolder(TREE);
  const map = createReadMap();
  // The tracker starts in another, empty folder, so none of the relative paths below can be found
  // until the first `cd` has been noted.
  const tracker = createClaudeReadTracker(map, projectFolder({}));
  const run = (command: string, content: string) => {
    tracker.begin({ id: command, name: 'Bash', input: { command } });
    tracker.finish({ tool_use_id: command, content });
  };
  run(`cd ${root} && git status`, 'clean');
  run('cat src/c.ts; echo ---; cat a.txt', 'see\n---\n\none\ntwo\nthree');
  run('cd src && pwd', 'src');
  // `d.ts` exists only under `src`, which the command before went to with a path relative to
  // `root`.
  run('cat d.ts', 'dee');
  expect(counted(map, root)).toEqual(['a.txt', 'src/c.ts', 'src/d.ts']);
});

test('only what came shorter than the agent asked for is read in part, until it looks there by other means', () => {
  const root = projectFolder(TREE);
  const map = createReadMap();
  const tracker = createClaudeReadTracker(map, root);
  const claude = (name: string, input: object, content: string, output?: object) => {
    tracker.begin({ id: 'a', name, input });
    tracker.finish({ tool_use_id: 'a', content }, output);
    return map.partialReadCount();
  };
  // The result reports 2 of 5 lines. That is a cut only if the call had neither offset nor limit,
  // so `limit: 2` makes the same answer a complete one.
  const read = (more: object) => {
    const file = { filePath: 'a.txt', content: '\none', startLine: 1, numLines: 2, totalLines: 5 };
    return claude('Read', { file_path: 'a.txt', ...more }, '1\t\n2\tone', { type: 'text', file });
  };
  // The order matters, since each call changes the same map: cut short, then settled by the read
  // with a limit, then cut short again.
  expect([read({}), read({ limit: 2 }), read({})]).toEqual([1, 0, 1]);
  // Listing a file does not look into it, so the count stays at 1. Sorting it does, and so does a
  // search in it, even one without a hit.
  expect(claude('Bash', { command: 'ls -l a.txt' }, 'a.txt')).toBe(1);
  expect(claude('Bash', { command: 'sort a.txt | tail -n 1' }, 'two')).toBe(0);
  expect([read({}), claude('Grep', { pattern: 'four', path: 'a.txt' }, 'No matches found')]).toEqual([1, 0]);

  const codex = (line: string, isCutShort: boolean) => {
    noteCommandOutput(map, line, root, 'one\ntwo\n', isCutShort);
    return map.partialReadCount();
  };
  // Somebody may have added lines since it was printed.
  expect([codex('cat a.txt', false), codex('cat a.txt', true)]).toEqual([0, 1]);
  // The line asks for a part by itself, so even a shortened output leaves nothing marked as partly
  // read.
  expect(codex("sed -n '2,3p' a.txt", true)).toBe(0);
});

test.each([
  ['one\n\n  two\n\n  two more\n', [4, 12]],
  ['one\r\n\r\n  two\r\n\r\n  two more\r\n', [5, 16]],
  ['one\n\r\n  two\n\n  two more\r\n', [4, 13]],
])(
  "lines of %j that Claude's shell prints count with the line end and the empty lines that it leaves out",
  (text, read) => {
    const root = projectFolder({ 'a.txt': text });
    const map = createReadMap();
    const tracker = createClaudeReadTracker(map, root);
    tracker.begin({ id: 'a', name: 'Bash', input: { command: "sed -n '2,4p' a.txt" } });
    tracker.finish({ tool_use_id: 'a', content: '  two' });
    expect(map.readStateOf(join(root, 'a.txt')).confirmedRead?.ranges).toEqual([read]);
  },
);

test('a diff shows the lines that came and those around them', () => {
  const root = projectFolder({ ...TREE, 'ё.md': '' });
  // The files are added but not committed: `git diff` compares the folder with the index, so no
  // commit and no user name are needed.
  const git = (...args: string[]) => execFileSync('git', args, { cwd: root }).toString();
  git('init', '-q');
  git('add', '-A');
  writeFileSync(join(root, 'a.txt'), '\none\nnew\nthree\n');
  for (const name of ['b  b.txt', 'src/c.ts', 'ё.md']) writeFileSync(join(root, name), 'seen');
  const map = createReadMap();
  // The command is noted as run in `src`, yet git names the files from the top of the repository.
  // By default it also writes the name `ё.md` quoted, with octal escapes.
  noteCommandOutput(map, 'git diff | head -99', join(root, 'src'), git('diff', '-U1'));
  expect(counted(map, root)).toEqual(['a.txt~', 'b  b.txt', 'src/c.ts', 'ё.md']);
  // One line of context shows `one`, `new` and `three`, which are positions 1 to 15. The empty
  // first line lies outside, so `a.txt` is only partly read.
  expect(map.readStateOf(join(root, 'a.txt')).confirmedRead?.ranges).toEqual([[1, 15]]);
});

test.each([
  ['claude', 50_000, true],
  ['codex', 50_000, false],
  ['claude', 65_000, false],
])('what %s gets of a command that printed %i bytes counts as read: %s', (engineId, length, isRead) => {
  // The piece has 15 characters, so 50,000 gives 2,941 lines or 44,115 characters, and 65,000
  // gives 3,823 lines or 57,345 characters.
  const text = `${'let total = 0;\n'.repeat(length / 17)}`;
  const root = projectFolder({ 'long.js': text });
  const map = createReadMap();
  const input = { executable: 'cat', argv: ['long.js'], cwd: root };
  noteToolCommandOutput(map, input, { ok: true, outcome: 'SUCCEEDED', value: { stdout: text } }, engineId);
  expect(counted(map, root)).toEqual(isRead ? ['long.js'] : []);
});
