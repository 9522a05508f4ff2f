// After an agent's command the folder looks as after the same line in the person's own terminal, and the agent reads the
// same output, or nothing of the run is there and the agent hears why.
import { execFileSync, spawnSync } from 'node:child_process';
import { chmodSync, cpSync, lstatSync, readdirSync, readFileSync, readlinkSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { recordOf } from '../../../../shared/values.ts';
import { useRealWorker } from '../../commands/testing/real-worker.ts';
import { openChat } from '../testing/turn.ts';

beforeAll(useRealWorker);

/**
 * 301 lines with the header. Odd n are Tea, even n Soap, and the price is n: Soap adds up to
 * 22350, Tea to 22500, both to the 44850 that scripts/total.py writes. split -l 100 makes four
 * parts of them, the last with a single line.
 */
const SALES = [
  'id,item,price',
  ...Array.from({ length: 300 }, (_, n) => `S${n},${n % 2 ? 'Tea' : 'Soap'},${n}`),
];
/**
 * Git ignores out, inbox, letters and dist, so the commit in openShop holds no copy of them;
 * notes, data, scripts and src are tracked. The lines below touch both sorts. The scripts also
 * change files that the command line doesn't name, such as inbox/may.csv, which take_in.py moves
 * to inbox/done.
 */
const TREE = {
  '.gitignore': 'out/\ninbox/\nletters/\ndist/\n*.log\n__pycache__/\n',
  '.env': 'SMTP_URL=smtp://mine\n',
  'README.md': '# Shop\n\nSales stand in `data`.\n',
  'data/sales.csv': `${SALES.join('\n')}\n`,
  'data/shop.json': '{"vat": 25, "name": "Fjord"}\n',
  'notes/todo.txt': '- count the honey\n- call Ola\n',
  'letters/ada.txt': 'Dear Ada,\n\nthank you.\n',
  'letters/jon.txt': 'Dear Jon,\n\nthank you.\n',
  'inbox/may.csv': 'id,item,price\nN1,Tea,4\n',
  'inbox/done/april.csv': 'id,item,price\n',
  'out/total.txt': 'old\n',
  'out/run.log': 'first run\n',
  'out/drafts/may.html': '<p>By hand</p>\n',
  'dist/page-0ld0ld.js': 'old();\n',
  'scripts/total.py':
    "import csv\nrows = csv.DictReader(open('data/sales.csv'))\nopen('out/total.txt', 'w').write(str(sum(int(r['price']) for r in rows)))\nprint('done')\n",
  'scripts/take_in.py':
    "import glob, os\nfor name in glob.glob('inbox/*.csv'):\n    open('data/sales.csv', 'a').writelines(open(name).readlines()[1:])\n    os.rename(name, name.replace('inbox/', 'inbox/done/'))\nopen('out/run.log', 'a').write('next run\\n')\n",
  'scripts/build.mjs':
    "import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';\nrmSync('dist', { recursive: true, force: true });\nmkdirSync('dist');\nwriteFileSync('dist/page-n3wn3w.js', readFileSync('src/page.mjs'));\nconsole.log('built');\n",
  'scripts/site.mjs':
    "import { writeFileSync } from 'node:fs';\nwriteFileSync('out/index.html', '<p>Shop</p>');\n",
  'src/page.mjs': 'export const page = () => process.env.SMTP_URL;\n',
  'src/page.test.mjs':
    "import test from 'node:test';\nimport assert from 'node:assert';\nimport { page } from './page.mjs';\ntest('page', () => assert.equal(typeof page, 'function'));\n",
  'package.json':
    '{"type": "module", "scripts": {"build": "node scripts/build.mjs", "test": "node --test src", "check": "npm run build && npm test"}}\n',
};

/** A failing check tells how long it took; nobody compares that. */
const QUIET = '> /tmp/said 2>&1';

/**
 * Some of these lines fail, and that has to look the same, too: package.json has no lint script,
 * and once page is called side, the import in src/page.test.mjs breaks. The edit before the
 * failing test must remain, whereas the line with exit(3) in HELD must leave nothing.
 */
const SAME = [
  "sed -i 's/25/15/' data/shop.json && git diff --stat",
  "python3 - <<'E'\nimport json\ns = json.load(open('data/shop.json'))\ns['vat'] = 15\njson.dump(s, open('data/shop.json', 'w'), indent=2)\nprint(s)\nE",
  'mkdir -p notes/old && mv notes/todo.txt notes/old/may.txt && ls -R notes',
  'mkdir docs && mv notes/todo.txt docs/ && rmdir notes && ls',
  'git mv notes/todo.txt notes/list.txt && ls notes',
  "awk -F, 'NR>1 {s[$2]+=$3} END {for (i in s) print i, s[i]}' data/sales.csv | sort > notes/items.txt; cat notes/items.txt",
  'python3 scripts/total.py && cat out/total.txt',
  'python3 scripts/take_in.py; tail -1 data/sales.csv; ls inbox',
  "find letters -name '*.txt' -exec sed -i 's/thank/we thank/' {} +; cat letters/ada.txt",
  `for f in letters/*.txt; do mv "$f" "\${f%.txt}.md"; done; ls letters`,
  "grep -rl Dear letters | sort | xargs sed -i 's/Dear/Hello/'; head -qn1 letters/*",
  'cp data/sales.csv /tmp/s.csv && sed 1d /tmp/s.csv > /tmp/t.csv && mv /tmp/t.csv data/sales.csv; head -1 data/sales.csv',
  "cat > scripts/top.py <<'E'\nimport sys\n\nprint(sys.argv[1])\nE\npython3 scripts/top.py 3",
  "printf '%s\\n' '- buy tea' >> notes/todo.txt; tail -1 notes/todo.txt",
  'echo "third run" >> out/run.log; cat out/run.log',
  'split -l 100 data/sales.csv out/part- && ls out',
  'cp data/shop.json a.bak && sed -i s/Fjord/Fjell/ data/shop.json; diff a.bak data/shop.json; rm a.bak',
  'cp -r scripts old_scripts && ls old_scripts',
  'ln -sfn done inbox/latest && readlink inbox/latest',
  "printf '#!/bin/sh\\necho hi\\n' > hi.sh && chmod +x hi.sh && ./hi.sh",
  'git log --oneline; git status --short; git stash list; git show HEAD:README.md | head -1',
  "node -e \"const fs = require('fs'); fs.writeFileSync('notes/a.json', JSON.stringify({ a: 1 })); console.log(1)\"",
  'npm run -s build && ls dist',
  'npm run -s lint -- -o out/lint.txt',
  "sed -i 's/page = /side = /' src/page.mjs && npm run -s build; cat dist/*",
  `sed -i 's/page = /side = /' src/page.mjs && npm test ${QUIET}`,
  `sed -i 's/page = /side = /' src/page.mjs && npm test ${QUIET} && git status`,
  `npm test ${QUIET}; echo $?`,
  `npm run check ${QUIET}; ls dist`,
  `sed -i 's/SMTP_URL/SMTP/' src/page.mjs && npm run check ${QUIET}; cat dist/*`,
  'ls nowhere; echo "exit $?"',
  'python3 -c "print(open(\'nothing.csv\').read())" 2> /dev/null',
  'diff README.md notes/todo.txt > /dev/null; cut -c1-3 notes/todo.txt | tee notes/short.txt; grep -c zebra README.md',
];

/** Wanted: what is the person's to do. */
const HELD: [line: string, word: RegExp][] = [
  ['rm notes/todo.txt', /delete/],
  ['python3 scripts/total.py && mv letters /tmp/old', /delete/],
  ["npm run -s build; python3 -c \"import shutil; shutil.move('letters', '/tmp/old')\"", /delete/],
  ['rm -r out/drafts && node scripts/site.mjs', /delete/],
  ['git add -A && git commit -m May', /git/],
  ['chmod +x scripts/total.py', /permissions/],
  ['ln -s README.md start.md', /a link/],
  ['ln -s ../scripts/build.mjs out/build && ln -s /etc out/etc', /Not kept/],
  [
    "python3 -c \"open('notes/todo.txt', 'a').write('- more'); exit(3)\"",
    /exit code 3, so what it changed was not/,
  ],
];

/** Names, bytes, links and who may run it. Caches are nobody's work. */
function folderAt(root: string, dir = ''): Record<string, string> {
  const found: Record<string, string> = {};
  for (const name of readdirSync(join(root, dir))) {
    // Skipped at every depth. What a line does to the repository therefore shows in its output,
    // not in this record.
    if (['.git', '__pycache__'].includes(name)) continue;
    const path = join(dir, name);
    // lstat doesn't follow links, so a link is recorded by its target and one to a folder isn't
    // walked into. Of a file's mode only the bits for running count: 0o644 gives 0, 0o755 gives
    // 73. latin1 keeps each byte as one character, so bytes that aren't UTF-8 are compared, too.
    const stat = lstatSync(join(root, path));
    // The folder has an entry of its own, so an empty one that is left over or lost shows as a
    // difference.
    if (stat.isDirectory()) Object.assign(found, { [path]: 'folder' }, folderAt(root, path));
    else if (stat.isSymbolicLink()) found[path] = `-> ${readlinkSync(join(root, path))}`;
    else found[path] = `${stat.mode & 0o111} ${readFileSync(join(root, path), 'latin1')}`;
  }
  return found;
}

/**
 * The tree is written and committed before the turn starts, so git status begins with no changes
 * and git show finds the README in HEAD.
 */
function openShop() {
  const chat = openChat('auto');
  const { root, at } = chat;
  chat.write(TREE);
  // Takes away every run bit; the chmod test below expects to find 0 here.
  chmodSync(at('scripts/total.py'), 0o644);
  // The author comes with the command, so the commit doesn't depend on the git settings of the
  // machine.
  for (const args of [
    ['init', '-q'],
    ['add', '-A'],
    ['-c', 'user.name=Ann', '-c', 'user.email=ann@example.com', 'commit', '-qm', 'Shop'],
  ])
    execFileSync('git', args, { cwd: root });
  const turn = chat.startTurn('Bring the shop up to date, as we said.', { commandTools: true });
  // Notes each file as read, with exactly the text that was written, so a test can start with a
  // line that changes it.
  for (const [name, text] of Object.entries(TREE)) turn.readMap.noteReadOutput(at(name), text);
  const run = (line: string) => turn.call('command', { executable: 'bash', argv: ['-c', line], cwd: root });
  // Lets a further message of the person arrive while the turn runs: it is added to the chat, then
  // the turn's sources are prepared and reconciled.
  function write(words: string): void {
    turn.tools.prepareSource('attempt', chat.message(words));
    turn.tools.reconcileSources();
  }
  return { root, run, write, call: turn.call };
}

test.each(SAME)('as in a terminal: %s', async (line) => {
  const { root, run } = openShop();
  const own = join(tempFolder(), 'shop');
  // Must come before the agent's first run, so that both folders start equal. The copy includes
  // .git, which lines such as git mv and git log need.
  cpSync(root, own, { recursive: true });
  // Keeps the plain shell's files out of the shared /tmp. tempFolder() is called once per line, so
  // what cp writes to /tmp/s.csv is found again by the sed behind it.
  const ownLine = line.replaceAll('/tmp/', `${tempFolder()}/`);
  // spawnSync returns the exit status of a failing line instead of throwing, so failures can be
  // compared as well.
  const { stdout, status } = spawnSync('bash', ['-c', ownLine], { cwd: own, encoding: 'utf8' });
  await run('ls -A . */');
  const { value } = await run(line);
  expect(folderAt(root)).toEqual(folderAt(own));
  expect([recordOf(value).stdout, recordOf(value).exitCode]).toEqual([stdout, status]);
});

test('a command for which an agent names no folder runs in the project of its chat', async () => {
  const { root, call } = openShop();
  const answer = await call('command', { executable: 'bash', argv: ['-c', 'pwd'] });
  expect(answer).toMatchObject({ ok: true, value: { stdout: `${root}\n` } });
});

test("what an agent has written it makes a program in a later line, too, and nobody else's file", async () => {
  const { root, run, write } = openShop();
  await run('ls -A . */');
  await run("printf '#!/bin/sh\\necho hi\\n' > scripts/hi.sh");
  // hi.sh was made under the earlier message. With a new one in between, the agent must still be
  // able to make it a program.
  write('And say hello, too.');
  expect(await run('chmod +x scripts/hi.sh && scripts/hi.sh')).toMatchObject({ ok: true });
  expect(await run('scripts/hi.sh')).toMatchObject({ value: { stdout: 'hi\n' } });
  // The pattern takes in the agent's hi.sh and also the person's total.py. That is enough to
  // refuse the whole line, and total.py keeps the 0 that openShop gave it.
  expect(await run('chmod +x scripts/*')).toMatchObject({ code: 'TASK_WORKCOPY_MODE_CHANGE' });
  expect(lstatSync(join(root, 'scripts/total.py')).mode & 0o111).toBe(0);
});

test.each(HELD)('nothing of it is there, and the agent hears why: %s', async (line, word) => {
  const { root, run } = openShop();
  const before = folderAt(root);
  // The whole answer is searched as text, so it doesn't matter in which field the reason stands.
  expect(JSON.stringify(await run(line))).toMatch(word);
  // A line falls as a whole: behind rm -r out/drafts, the out/index.html that site.mjs writes must
  // not be there either.
  expect(folderAt(root)).toEqual(before);
});
