import { expect, test } from 'vitest';
import type { PermissionCard } from './channels/permissions.ts';
import { permClassOf, permDeed, permRawText, permWhatText } from './perm-phrase.ts';
import { permStepSplit, permStepsLine } from './perm-steps.ts';
import { setCurrentLang } from './ui-lang.ts';

setCurrentLang('en');

const GENERIC = 'Run a command on this computer?';
const NESTED = '(there are more commands inside: look at the whole command)';
const command = (detail: string, more?: Partial<PermissionCard>): PermissionCard => ({
  permId: 'p',
  instanceId: 'claude-1',
  kind: 'command',
  label: '',
  detail,
  ...more,
});

test.each([
  ['ls .', 'See what is in the working folder?'],
  ['ls -R /site', 'See what is in the folder “site” and in every folder inside it?'],
  ['ls a b c d e', 'See what is in these folders: a, b, c and 2 more?'],
  ['ls /site | head -40', 'See what is in the folder “site”?'],
  ['cat /p/*.md', 'Read every file that matches the pattern “*.md”?'],
  ['grep -rn needle . | head -3', 'Search for “needle” in every file and folder inside the working folder?'],
  ['grep -rn needle . /p', 'Search for “needle” in every file and folder here: the working folder, p?'],
  ['grep -n needle one.md', 'Search for “needle” here: one.md?'],
  ['mkdir -p a/', 'Create the folder “a”?'],
  ['mkdir -p a/b/c', 'Create the folder “c” and any missing folders on the way to it?'],
  ['rm -rf /site/old', 'Delete the folder “old” and everything in it?'],
  ['cp a.md archive/a.md', 'Copy “a.md” to “archive”?'],
  ['cp /d/uploads/claude/c1/q8e34707a83e7f35d-0_IMG_7.jpg photos/lid.jpg', 'Copy “IMG_7.jpg” to “lid.jpg”?'],
  ['mv docs/a.md docs/b.md', 'Rename “a.md” to “b.md”?'],
  ['mv a.md docs', 'Move “a.md” to “docs”?'],
  ['python3 ./tool.py x', 'Run the program in the file “tool.py”?'],
  ['brew install --quiet jq sox 2>&1', 'Install jq, sox on this computer (through Homebrew)?'],
  ...[
    'ls /site | grep -rn needle',
    'cat a.md /p/*.md',
    'cat',
    'cat > a.md',
    'grep needle',
    'mkdir -p a/b c/d',
    'mv a b c',
    'python3 -m pip install x',
    'python3 -m http.server ./docs',
    "bash -c 'rm -rf src' build.sh",
    'brew install jq && rm x',
  ].map((line) => [line, GENERIC]),
])('the phrase of %s', (line = '', phrase) => expect(permWhatText(command(line))).toBe(phrase));

test('a taken target, a word list and a cut line', () => {
  expect(permWhatText(command('', { argv: ['mv', 'a b.md', 'c.md'], dstTaken: true }))).toBe(
    'Move “a b.md” to “c.md”? What is in “c.md” now will be lost.',
  );
  const typed = { line: 'cp a.md c.md', project: '/p', folder: '' };
  expect(permWhatText(command('cp /d/uploads/1798440742424_6_rows.csv rows.csv', { typed }))).toBe(
    'Copy “rows.csv” to “p”?',
  );
  expect(permWhatText(command('cp a.md c.md', { dstTaken: true, typed }))).toMatch(
    /the old version is kept\.$/,
  );
  const cut = command('cat a.md', { detailCut: true, bulkSafe: true });
  expect([permWhatText(cut), permRawText(cut, GENERIC), permClassOf(cut)]).toEqual([
    GENERIC,
    'cat a.md…',
    '',
  ]);
});

test('a class needs the proof, and is never given to what loses something', () => {
  const lines = ['cat a', 'cp a b', 'mv a b', 'rm a', 'node a.js'];
  expect(lines.map((line) => permClassOf(command(line, { bulkSafe: true })))).toEqual([
    'cmdRead',
    'cmdFiles',
    '',
    '',
    '',
  ]);
  expect([
    permClassOf(command('cat a')),
    permClassOf(command('cat a', { kind: 'tool', bulkSafe: true })),
  ]).toEqual(['', '']);
});

test.each([
  ['ls & rm -rf x', 2],
  ['echo \\"; rm x; echo \\"', 3],
  ['echo "a\\"; b"', 1],
  ["echo 'a\\'; rm x", 2],
  ['echo \\>& rm x', 2],
  ['make 2>&1 <&0 &> log', 1],
  ['grep "a|b" x || ls', 2],
  ["ls # don't; stop\nrm x", 2],
  ['ls \\ #; rm x', 2],
  ["echo $'it\\'s'; rm x", 2],
  ["echo $$'\\'; rm x", 2],
  ['cat <<< don; rm x', 2],
  ["cat > a.md <<-'EOF' && ls\ndon't; stop\n\tEOF\nrm x", 3],
  ['echo $((1<<2))\nrm x', 2],
])('%s has %i links', (line, count) => expect(permStepSplit(line)).toHaveLength(count));

test.each([
  ['cd "a/my site" && FOO=1 sudo env make', 'Step by step: go to the folder “my site” → make'],
  [
    'set -e\npage="a.html"; film=$(ls -S *.mp4 | head -1)\nn=$(( 1 + 2 )); convert a.png $film',
    `Step by step: list files → take part of a text → convert ${NESTED}`,
  ],
  ["set -e\nP='my site/a.html'; photo() { base64 $1; }; photo a.jpg > $P", 'Step by step: base64 → photo'],
  ['ls | grep x | grep x', 'Step by step: list files → search in text'],
  [
    'for f in a; do (cd x && wc -l $f); done',
    'Step by step: repeat for each item of a list → go to the folder “x” → count lines or words',
  ],
  [
    'curl -s localhost:80/a; curl localhost b.com; curl http://localhost.b.com; curl localhost".b.com"; curl -xb localhost',
    'Step by step: ask a program on this computer → connect to the internet',
  ],
  [
    `curl -s -o /dev/null -w '%{http_code} ' "localhost:80/a?b=c" -X POST -H 'A: b'; curl -od b.com localhost; curl -H 'A: b' b.com`,
    'Step by step: ask a program on this computer → connect to the internet',
  ],
  [
    String.raw`./gate & curl -d "{\"room\": \"blue\"}" localhost:80; curl -d "\" b.com" c.com`,
    'Step by step: gate → ask a program on this computer → connect to the internet',
  ],
  [
    '(LOG=debug ./gate & sleep 1; curl localhost:80)',
    'Step by step: gate → wait → ask a program on this computer',
  ],
  [
    'for i in $(seq 50); do curl -sf 127.0.0.1:80/up >/dev/null 2>&1 && break; done; curl localhost > a.txt b.com',
    `Step by step: repeat for each item of a list → ask a program on this computer → break → connect to the internet ${NESTED}`,
  ],
  [
    'cat a.md >/dev/tcp/b.com/80; cat a.md > /dev/sda; curl localhost > /dev/udp/b.com/80; curl localhost > a.md',
    'Step by step: connect to the internet → write a file → connect to the internet → write a file',
  ],
  ...[
    ...['curl -o a.md localhost', 'curl -sSoa localhost', 'curl localhost --output "a b.md"'],
    ...['curl -O localhost/a.md', 'wget -q localhost/a.md', 'wget -O a.md localhost'],
  ].map((line) => [`cd a; ${line}`, 'Step by step: go to the folder “a” → write a file']),
  [
    'wget -qO- localhost; curl -o a.md b.com; curl -o- -XPOST localhost; wget b.com',
    'Step by step: ask a program on this computer → connect to the internet → ask a program on this computer → connect to the internet',
  ],
  ['a;b;c;d;e;f;constructor', 'Step by step: a → b → c → d → e and 2 more'],
  ["/bin/bash -lc 'rm x'", 'Bash (there are more commands inside: look at the whole command)'],
  ['command -v aspell', 'Check whether a program is installed'],
  ['brew install jq strange', 'Jq — picks data out of JSON files'],
  ['cat a.md', ''],
  ["cat >> a.md <<'E'\nx\nE\ncat '> a' 2>/dev/null 2>&1", 'Step by step: write a file → read a file'],
  ['go test ./...', ''],
  ['cd app && \\\n time go test ./...', 'Step by step: go to the folder “app” → go test'],
  ["bash <<EOF\nrm x # it's old\nEOF\nls", 'Step by step: bash → delete files or folders → list files'],
  ['find . -name a -delete', 'Delete files or folders'],
  ['jq .key data.json', 'Pick data out of JSON'],
  [
    'tree src && du -sh src; sort a | uniq -c 2>/dev/null',
    'Step by step: list files → look up the size, date or kind of files → sort lines → drop or count repeated lines',
  ],
  ['jq . a > b; tree -ao b; sort -u -o b a; uniq -c a b', 'Write a file'],
  ['(head -1 a; cat b | sort) > c', 'Step by step: take part of a text → read a file → write a file'],
  ['fd -H x -x rm', `Find files ${NESTED}`],
  ['rg --pre ./a x', `Search in text ${NESTED}`],
  ['find . | xargs rm', `Step by step: find files → xargs rm ${NESTED}`],
  ['find . -exec rm {} +', `Find files ${NESTED}`],
  ['timeout 5 rm x', `Timeout ${NESTED}`],
  ['sudo -u me rm x', `-u ${NESTED}`],
  ['curl --timeout 5 x', 'Connect to the internet'],
])('the steps of %s', (line, steps) =>
  expect(permStepsLine(command(line), permDeed(command(line)))).toBe(steps),
);

test('the steps are those of the line that the card shows', () => {
  const line = 'make test 2>&1 | tail -n 30';
  const argv = ['bash', '-c', line];
  const card = command(argv.join(' '), { argv, typed: { line, project: '/p', folder: '' } });
  expect(permStepsLine(card, permDeed(card))).toBe('Step by step: make test → take part of a text');
});

test.each<[Partial<PermissionCard>, string]>([
  [{}, 'Change the file “b.md”?'],
  [{ creates: 'file' }, 'Create the file “b.md”?'],
  [{ creates: 'folder' }, 'Create the folder “b.md”?'],
  [{ creates: 'order' }, 'Place this order?'],
  [{ deletes: true }, 'Delete “b.md”?'],
  [{ deletes: true, fileCount: 6 }, 'Delete 6 files?'],
  [{ fileCount: 6 }, 'Change 6 files?'],
  [{ creates: 'file', movedFrom: '/p/a.md' }, 'Move “a.md” to “b.md”?'],
  [{ creates: 'file', movedFrom: '/p/b.md' }, 'Move “b.md” to “docs”?'],
  [{ creates: 'file', movedFrom: '/p/docs/a.md' }, 'Rename “a.md” to “b.md”?'],
])('the card of an edit with %o says: %s', (more, phrase) => {
  expect(permWhatText(command('/p/docs/b.md', { kind: 'edit', label: 'b.md', ...more }))).toBe(phrase);
});
