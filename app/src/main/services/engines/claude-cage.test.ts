/*
 * Checks which files an agent may read, edit or be granted, against a throwaway home folder on the
 * real disk. Before each test the home is built anew and HOME is pointed at it; the code under
 * test looks its places up on each call, so it sees the change. The data folder lies inside that
 * home but is not created at the start, so a test that needs it on disk makes it. Enabled roots
 * and chat grants live in module memory and outlast a test.
 */
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { cmdParse } from '../../../shared/cmd-parse.ts';
import { configurePlaces } from '../files/index.ts';
import * as cage from './claude-cage.ts';

let home: string;
let data: string;
const at = (name: string) => join(home, name);

beforeEach(() => {
  home = tempFolder();
  data = at('.local/share/varnolt');
  for (const name of ['.ssh', '.config', 'Documents/work', 'Downloads', 'Документы', 'src/app']) {
    mkdirSync(at(name), { recursive: true });
  }
  vi.stubEnv('HOME', home);
  vi.stubEnv('VARNOLT_USER_DATA', data);
});
afterEach(() => void vi.unstubAllEnvs());

test('the deny rules close both homes, key folders and secret names, each mask once and never as Write', () => {
  const rules = cage.buildSecretDenyRules();
  // The slash before the path makes the leading double slash by which these rules mark an absolute
  // path.
  expect(rules.slice(0, 2)).toEqual([`Read(/${data}/claude-home/**)`, `Edit(/${data}/claude-home/**)`]);
  // Filtering by mask alone catches a rule of any tool, so a Write rule or a second copy would
  // break the equality.
  for (const mask of [`/${at('.ssh')}`, `/${at('.ssh')}/**`, `/${data}/*.enc`, '**/.env', '**/.npmrc']) {
    expect(rules.filter((rule) => rule.endsWith(`(${mask})`))).toEqual([`Read(${mask})`, `Edit(${mask})`]);
  }
  expect(new Set(rules).size).toBe(rules.length);
  // The first goes through C:/Users/a and /c/Users/a; the last step turns any run of leading
  // slashes into exactly two.
  expect(['C:\\Users\\a', '/Users/a', '///a'].map(cage.denyAbs)).toEqual(['//c/Users/a', '//Users/a', '//a']);
});

test('a project among the settings of programs is open to its agent, and what lies around it is not', () => {
  for (const name of ['gh', 'nvim']) mkdirSync(at(`.config/${name}`));
  // A project below .config splits that closed place into its neighbours, while .ssh, being itself
  // the closed place, stays closed whole.
  configurePlaces({ getEnabledRoots: () => [at('.config/nvim'), at('.ssh')] });
  const rules = cage.buildSecretDenyRules();
  // The roots are module state and would leak into later tests; the rules above are already
  // computed.
  configurePlaces({ getEnabledRoots: () => [] });
  const closed = ['.ssh', '.config', '.config/gh', '.config/nvim'].map((name) =>
    rules.includes(`Read(/${at(name)}/**)`),
  );
  expect(closed).toEqual([true, false, true, false]);
});

test('projects, grants and reading anywhere open personal folders; keys stay closed, also behind a link', () => {
  mkdirSync(at('vault'));
  symlinkSync(at('vault'), at('.aws'));
  // The music entry names no folder below the home. Were it accepted, the whole home would count
  // as a personal folder and be closed.
  writeFileSync(
    at('.config/user-dirs.dirs'),
    'XDG_DOCUMENTS_DIR="$HOME/Документы"\nXDG_MUSIC_DIR="$HOME/"\n',
  );
  const inside = cage.engineReadRules([at('Documents/work')], [at('Downloads'), at('Documents/work')]);
  // Documents stays denied although a project lies in it: the project is reopened through the
  // allow list instead. The linked key folder appears under both its own path and its target.
  expect(inside.deny).toEqual(
    expect.arrayContaining([at('Documents'), at('Документы'), data, at('.aws'), at('vault')]),
  );
  expect(inside.deny).not.toContain(at('Downloads'));
  expect(inside.deny).not.toContain(home);
  // Documents/work was passed as project and as grant, and is listed once.
  expect(inside.allow).toEqual([at('Documents/work'), at('Downloads')]);

  expect(cage.engineReadRules([at('Documents')]).deny).not.toContain(at('Documents'));
  const anywhere = cage.engineReadRules([], [], true).deny;
  expect(anywhere).not.toContain(at('Documents'));
  expect(anywhere).toEqual(expect.arrayContaining([at('.ssh'), data]));
});

test('reading outside without a card stops at keys, secrets and what a link hides', () => {
  // The link may dangle for a moment; its target is made on the next line.
  symlinkSync(data, at('src/link'));
  mkdirSync(data, { recursive: true });
  const open = [at('src/app/a.md'), at('Documents/x'), at('src/*/a?.md'), '/proc/cpuinfo'];
  // The wildcard paths are refused because they could match a closed place: .s?h can expand to
  // .ssh. Under /proc a plain lowercase name such as cpuinfo passes, but process folders do not.
  const closed = [
    'src/a.md',
    at('.ssh/x'),
    at('.config/x'),
    at('src/.env'),
    at('src/link/x'),
    ...['/', '/proc', '/proc/self', '/proc/1/environ', '/proc/*/environ'],
    at('.s?h/x'),
    `${data.slice(0, -1)}*/claude-home/.c*`,
    at('src/a.md\0'),
    7,
  ];
  expect([...open, ...closed].filter(cage.outsideReadable)).toEqual(open);
});

test('Allow opens the asked folder, never one that is or holds keys, the home or the data folder', () => {
  writeFileSync(at('Documents/a.md'), '');
  mkdirSync(join(data, 'chats'), { recursive: true });
  // The folder must exist, or the refusal below would come from its absence and not from its name.
  mkdirSync(at('src/credentials'));
  const opened = { 'Documents/a.md': 'Documents', Documents: 'Documents', 'src/app/new.md': 'src/app' };
  for (const [asked, folder] of Object.entries(opened))
    expect(cage.computeGrantDir(at(asked))).toBe(at(folder));
  // A lone file in the home would open the home itself, and .local/share would open the data
  // folder below it.
  const refused = [
    'a.md',
    '.ssh/config',
    '.config/x/y',
    'src/.env',
    'src/credentials/x',
    'renamed/a.md',
    '.local/share',
    '.local',
  ];
  const paths = [
    ...refused.map(at),
    data,
    join(data, 'chats/x'),
    '/',
    '/x',
    home,
    join(home, '..'),
    'src/app',
    null,
  ];
  expect(paths.map((path) => cage.computeGrantDir(path))).toEqual(paths.map(() => ''));
});

test('each chat remembers its own folders', () => {
  cage.grantChatRoot('one', at('src/app/a'));
  // Both files lie in src/app, so the set keeps one folder.
  cage.grantChatRoot('one', at('src/app/b'));
  expect(cage.grantChatRoot('one', at('.ssh/x'))).toBe('');
  expect(cage.grantChatRoot('', at('src/app/a'))).toBe('');
  expect([cage.chatRoots('one'), cage.chatRoots('two')]).toEqual([[at('src/app')], []]);
});

// The first path outside the belt wins, so /belt/a is passed over for /out/b. A pattern is cut at
// its first wildcard and then back to the last slash: /out/a/Doc* gives /out/a/, while /Doc*
// leaves just the root and asks for nothing.
test.each<[string, Record<string, unknown>, string]>([
  ['Read', { file_path: '/out/a' }, '/out/a'],
  ['Read', { file_path: '/belt/a', path: '/out/b' }, '/out/b'],
  ['Glob', { pattern: '/out/a/Doc*' }, '/out/a/'],
  ['Glob', { pattern: '/Doc*' }, ''],
  ['Glob', { pattern: '*.md' }, ''],
  ['Bash', { command: 'cat /belt/a | grep x /out/b' }, '/out/b'],
  ['Bash', { command: 'cat /out/a > /out/b' }, ''],
  ['Bash', { command: 'rm /out/a' }, ''],
  ['Edit', { file_path: '/out/a' }, ''],
  ['mcp__disk__read', { path: '/out/a' }, ''],
])('%s %j asks for the folder of "%s"', (tool, input, path) => {
  const inBelt = (candidate: string) => candidate.startsWith('/belt/');
  expect(cage.outsideGrantPath(tool, input, { inBelt, parseCmd: cmdParse })).toBe(path);
  // Without a belt nothing counts as outside, whatever the tool.
  expect(cage.outsideGrantPath(tool, input, { parseCmd: cmdParse })).toBe('');
});
