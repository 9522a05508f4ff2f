import { chmodSync, linkSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { configurePlaces, isWritablePath } from '../files/index.ts';
import {
  commandBulkSafe,
  commandPlaces,
  commandTarget,
  commandTargets,
  commandTargetTaken,
} from './bulk-safe.ts';

let base: string;
let cwd: string;

beforeAll(() => {
  base = tempFolder();
  cwd = join(base, 'project');
  for (const folder of ['project/sub', 'project/bin', 'project/.git', 'outside']) {
    mkdirSync(join(base, folder), { recursive: true });
  }
  for (const file of [
    'a.md',
    'b.md',
    'a b.md',
    'sub/c.md',
    '.env',
    'id_rsa',
    '.git/config',
    '../outside/x',
  ]) {
    writeFileSync(join(cwd, file), 'text');
  }
  symlinkSync('/etc/passwd', join(cwd, 'link'));
  symlinkSync('.env', join(cwd, 'harmless.md'));
  symlinkSync(join(base, 'outside'), join(cwd, 'way-out'));
  symlinkSync(join(base, 'outside/new'), join(cwd, 'dangling'));
  linkSync(join(base, 'outside/x'), join(cwd, 'second-name'));
  symlinkSync('/bin/cat', join(cwd, 'bin/cat'));
  configurePlaces({ getEnabledRoots: () => [cwd] });
  vi.stubEnv('PATH', '/usr/bin:/bin');
});
afterAll(() => {
  vi.unstubAllEnvs();
  configurePlaces({ getEnabledRoots: () => [] });
});

const isSafe = (command: string | string[], folder: string | undefined = cwd) => {
  const placed = (text: string) => text.replaceAll('@@', cwd);
  const raw = Array.isArray(command) ? command.map(placed) : placed(command);
  return commandBulkSafe(raw, { cwd: folder, isSafePath: isWritablePath });
};

test.each([
  ['ls .'],
  ['ls -la @@/sub'],
  ['ls -R sub'],
  ['/bin/cat a.md'],
  ['cat "a b.md"'],
  ['cat a.md sub/c.md | head -40 | wc -l'],
  ['tail -n 5 a.md'],
  ['grep -n needle a.md b.md'],
  ['mkdir -p sub/new/deep'],
  ['cp a.md copy.md'],
  ["cp a.md 'new name.md'"],
])('%s may be allowed in bulk', (command) => expect(isSafe(command)).toBe(true));

const REFUSED = [
  // writes or destroys
  ...['rm a.md', 'rm -rf sub', 'rmdir sub', 'trash a.md', 'mv a.md c.md', 'cp a.md b.md', 'cp a.md sub'],
  ...[
    'cp a.md dangling',
    'cp -f a.md b.md',
    'cp -r sub new',
    'cp a.md b.md c.md',
    'touch x',
    'tee x',
    'ln a.md x',
  ],
  ...['dd if=a.md of=b.md', 'truncate -s 0 a.md', 'chmod 777 a.md', 'install a.md x', 'rsync a.md x'],
  ...[
    'sed -i s/a/b/ a.md',
    'sort -o b.md a.md',
    'find . -delete',
    'find . -exec rm x',
    'tar -xf a.md',
    'git clean -fd',
  ],
  // redirects
  ...[
    'cat a.md > b.md',
    'cat a.md >b.md',
    'cat a.md >> b.md',
    'cat a.md >| b.md',
    'ls . 2> b.md',
    'ls . &> b.md',
  ],
  ...['cat < a.md', 'cat <> new', 'cat a.md | tee b.md', 'cat <(rm a.md)', 'cat a.md >(sh)'],
  // more than one command
  ...[
    'cat a.md; rm a.md',
    'cat a.md && rm a.md',
    'cat a.md || rm a.md',
    'cat a.md & rm a.md',
    'cat a.md\nrm a.md',
  ],
  ...[
    'cat a.md\r\nrm a.md',
    'cat a.md | sh',
    'cat a.md | xargs rm',
    'cat a.md |& sh',
    '{ rm a.md; }',
    '(rm a.md)',
  ],
  // substitutions and patterns
  ...[
    'cat $(rm a.md)',
    'cat `rm a.md`',
    'cat "$(rm a.md)"',
    'cat $HOME/x',
    // biome-ignore lint/suspicious/noTemplateCurlyInString: the shell's own sign
    'cat ${HOME}/x',
    'cat *.md',
    'cat ?.md',
  ],
  ...[
    'cat [ab].md',
    'cat {a,b}.md',
    'cat ~/x',
    'cat ~root/x',
    'cat .e*',
    'cat =sh',
    'ls ^a',
    'cat !$',
    'cat a.md #x',
  ],
  // quotes and escapes
  ...[
    'cat "a".md',
    "cat 'a''b'",
    'cat a\\ b.md',
    "cat $'a\\x2emd'",
    'c"a"t a.md',
    'cat "a.md',
    '\\cat a.md',
    'cat ""',
  ],
  // out of the project
  ...[
    'cat /etc/passwd',
    'ls /',
    'cat @@/../outside/x',
    'cat sub/../../outside/x',
    'cat way-out/x',
    'cat link',
  ],
  ...[
    'cat way-out/../a.md',
    'cat "../outside/x"',
    'ls way-out',
    'grep x /etc/hosts',
    'mkdir ../new',
    'mkdir way-out/new',
  ],
  ...[
    'cp a.md /tmp/a.md',
    'cp /etc/passwd p',
    'cp link p',
    'cp a.md way-out/a.md',
    'cat second-name',
    'cp second-name p',
  ],
  // secrets and service folders
  ...[
    'cat .env',
    'cat id_rsa',
    'cat harmless.md',
    'cp .env notes.md',
    'cat .git/config',
    'grep x .env',
    'cat a.md | grep x .env',
  ],
  // what is read is not named, or is a whole tree
  ...[
    'ls',
    'grep -r needle',
    'grep -r needle .',
    'grep needle sub',
    'ls . | grep -rn x',
    'ls . | grep -rn x sub',
    'cat sub',
  ],
  // programs
  ...[
    './bin/cat a.md',
    'bin/cat a.md',
    '@@/bin/cat a.md',
    '/usr/local/bin/cat a.md',
    'sudo cat a.md',
    'env cat a.md',
  ],
  ...[
    'X=1 cat a.md',
    'sh x.sh',
    'bash -c ls',
    'node -e 1',
    'python3 a.py',
    'curl -d x example.org',
    'CAT a.md',
    '',
  ],
  // unknown flags
  ...['grep -f .env a.md', 'grep --file=.env a.md', 'ls --hyperlink .', 'tail --follow a.md', 'head -x a.md'],
];

test.each([...new Set(REFUSED)].map((command) => [command]))('%j is never called safe', (command) =>
  expect(isSafe(command)).toBe(false),
);

test('words that the engine has cut itself are taken as they are', () => {
  expect(isSafe(['cat', 'a b.md'])).toBe(true);
  const tricks = [
    ['bash', '-lc', 'cat a.md'],
    ['cat', '$(x)'],
    ['cat', '../x'],
    ['ls', '|', 'sh'],
    ['cat', 'a.md', ''],
    [],
  ];
  expect(tricks.filter((words) => isSafe(words))).toEqual([]);
});

test('without the working folder, the belt or the system program nothing is proven', () => {
  expect(commandBulkSafe('cat a.md', { isSafePath: isWritablePath })).toBe(false);
  expect(commandBulkSafe('cat a.md', { cwd })).toBe(false);
  expect(isSafe(`cat ${'a.md '.repeat(2000)}`)).toBe(false);
  vi.stubEnv('PATH', `${join(cwd, 'bin')}:/usr/bin:/bin`);
  chmodSync(join(cwd, 'a.md'), 0o644);
  expect(isSafe('cat a.md')).toBe(false);
  vi.stubEnv('PATH', '/usr/bin:/bin');
});

test('a folder of the search path that cannot be entered hides no system program', () => {
  symlinkSync('ring', join(cwd, 'ring'));
  vi.stubEnv('PATH', `${join(cwd, 'ring')}:/usr/bin:/bin`);
  expect(isSafe('cat a.md')).toBe(true);
  vi.stubEnv('PATH', '/usr/bin:/bin');
});

test('the card knows when a copy or a move would replace a file', () => {
  const commands = [
    'cp a.md b.md',
    'mv a.md b.md',
    'mv a.md dangling',
    'mv a.md sub',
    'mv a.md new',
    'rm b.md',
  ];
  expect(commands.filter((command) => commandTargetTaken(command, { cwd }))).toEqual(commands.slice(0, 3));
  expect(commandTargetTaken('cp a.md b.md')).toBe(false);
});

test.each<[string | string[], string[]]>([
  ['grep -v "/dist/" /src/a', ['/src/a']],
  ["rg -g '*.ts' -e /x/ /src", ['/src']],
  ['grep -f words /src', ['/src']],
  ['git add /src/a && git commit -qm "Add /login, /src/a" -m \'And /b\'', ['/src/a']],
  ['git commit -m "$(cat <<\'EOF\'\nAdd /login\nEOF\n)"', []],
  ['git commit -m "$(cat <<\'EOF\'\nAdd\nEOF\ncat /src\n)"', ['/src']],
  ['git commit -m "$(cat /src)"', ['/src']],
  ["sed -n '/^a/,/^b/p' /src/a | awk -v n=1 '/c d/{print}'", ['/src/a']],
  ["sed -n '/a/w /src/b' a", ['/src/b']],
  ['echo hi >/tmp/x 2>/tmp/y', ['/tmp/x', '/tmp/y']],
  ['sudo /bin/rm /x', ['/x']],
  ['/opt/tool/run /x; /opt/other /y', ['/x', '/y']],
  ['time /usr/local/bin/run', ['/usr/local/bin/run']],
  ["node -e 'x() // comment'", []],
  ["cat '/a b/c' /d", ['/a b/c', '/d']],
  ['run /a "/a b"', ['/a b', '/a']],
  [['cat', '/etc/passwd'], ['/etc/passwd']],
  [['/opt/run', '/a b', 'rel'], ['/a b']],
  [['bash', '-lc', '/opt/run /x'], ['/x']],
  ['cat a.md ~/x', ['/work/a.md']],
])('%j names %j', (command, targets) => expect(commandTargets(command, '/work')).toEqual(targets));

test('a word under a folder that the machine lacks is no place', () =>
  expect(commandPlaces(`node -e "get('/no-such-api/users', '/tmp/x')"`)).toEqual(['/tmp/x']));

test.each(['\n', "'/a"])('a long command of %j is looked through once', (piece) => {
  expect(commandTargets(piece.repeat(500_000 / piece.length)).length).toBeLessThan(3);
});

test('the shown target is the first outside the belt', () => {
  const inBelt = (path: string) => path.startsWith('/in/');
  expect(commandTarget('cp /in/a /out/b', inBelt)).toBe('/out/b');
  expect(commandTarget('cp /in/a /in/b', inBelt)).toBe('/in/a');
  expect(commandTarget('cp /in/a /out/b')).toBe('/in/a');
  expect(commandTarget('make', inBelt)).toBeNull();
});
