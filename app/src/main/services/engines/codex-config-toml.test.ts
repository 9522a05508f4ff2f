/*
 * Runs the writing of Codex's config.toml and the search for foreign settings against one
 * temporary Codex home. The sync keeps a marked block of tool servers at the head of the file, and
 * holdTurn receives codexManagedBlockState so that this block can be told from the person's own
 * text. It returns undefined when nothing stands in the way, otherwise a text naming the files
 * that do.
 */
import { mkdirSync, readFileSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import {
  CODEX_MCP_BEGIN,
  CODEX_MCP_END,
  codexManagedBlockState,
  syncCodexMcpConfig,
  withdrawCodexServers,
} from './codex-config-toml.ts';
import { holdTurn, untrustedProjects } from './codex-foreign-settings.ts';
import { codexHomeDir } from './engine-homes.ts';

let home: string;
let config: string;
const apps = 'apps._default.default_tools_approval_mode = "prompt"';
/**
 * What a block holds with no tool servers: the approval default for apps stays.
 */
const empty = `${CODEX_MCP_BEGIN}\n${apps}\n${CODEX_MCP_END}`;
const read = () => readFileSync(config, 'utf8');
const hold = () => holdTurn({ codexHome: home, managed: codexManagedBlockState });

beforeEach(() => {
  // The variable must be set before codexHomeDir is asked, and withdrawCodexServers, which takes
  // no folder, depends on it too.
  vi.stubEnv('VARNOLT_USER_DATA', tempFolder());
  home = codexHomeDir();
  mkdirSync(home);
  config = join(home, 'config.toml');
});
afterEach(() => {
  rmSync(join(home, '..'), { recursive: true });
  vi.unstubAllEnvs();
});

/**
 * The dot forces a quoted key, and the quote, backslash and line break test the escaping. With
 * both url and command the url wins; an entry with neither is left out.
 */
const tools = {
  'my.tool': { command: 'npx', args: ['-y', 'a"b\\'], env: { KEY: 'se\ncret' } },
  web: { url: 'http://127.0.0.1/mcp', command: 'ignored' },
  nothing: { args: ['x'] },
};

test('the tool servers stand in the block, in front of the other settings, and leave it at quit', () => {
  writeFileSync(config, 'model = "x"\n[tui]\ntheme = "dark"\n');
  const mcp = syncCodexMcpConfig(home, tools);
  expect(mcp.split('\n')).toEqual([
    'mcp_servers."my.tool".command = "npx"',
    'mcp_servers."my.tool".args = ["-y", "a\\"b\\\\"]',
    'mcp_servers."my.tool".env = { "KEY" = "se\\u000acret" }',
    'mcp_servers."my.tool".env_vars = ["TMPDIR", "XDG_CACHE_HOME", "npm_config_cache", "UV_CACHE_DIR", "PIP_CACHE_DIR"]',
    'mcp_servers."my.tool".default_tools_approval_mode = "prompt"',
    '',
    'mcp_servers."web".url = "http://127.0.0.1/mcp"',
    'mcp_servers."web".default_tools_approval_mode = "prompt"',
  ]);
  // The block has to come first: in TOML, keys written after [tui] would belong to that table.
  const rest = 'model = "x"\n[tui]\ntheme = "dark"\n';
  expect(read()).toBe(`${CODEX_MCP_BEGIN}\n${apps}\n\n${mcp}\n${CODEX_MCP_END}\n${rest}`);
  // The env values of tool servers can be secrets, so the file is for its owner alone.
  expect(statSync(config).mode & 0o777).toBe(0o600);

  // An unchanged inode shows that a second sync with equal content does not swap the file for a
  // new one.
  const { ino } = statSync(config);
  syncCodexMcpConfig(home, tools);
  expect(statSync(config).ino).toBe(ino);
  withdrawCodexServers();
  expect(read()).toBe(`${empty}\n${rest}`);
});

test('a first sync makes the file; a damaged block or an unreadable text is left to the person', () => {
  expect(syncCodexMcpConfig(home)).toBe('');
  expect(read()).toBe(empty);
  // One text opens a second block without closing it, the other has its end before its beginning.
  const damaged = [`${empty}\n${CODEX_MCP_BEGIN}`, `${CODEX_MCP_END}\n${CODEX_MCP_BEGIN}`];
  // The byte 0xff is never valid UTF-8, so writing back a decoded text would change the file;
  // hence the comparison by bytes.
  for (const text of [...damaged, Buffer.from([0x23, 0xff])]) {
    writeFileSync(config, text);
    expect(syncCodexMcpConfig(home, typeof text === 'string' ? tools : undefined)).toBe('');
    expect(readFileSync(config)).toEqual(Buffer.from(text));
  }
});

// Watched words are harmless in comments, in strings and as keys below another table. In the third
// text the escaped quote keeps the string open, and of the five quotes two are content and three
// close it.
test.each([
  ['my_setting = 1 # approval_policy = 1\n[my_table."a b"]\napproval_policy = "never"'],
  ['list = [\n  "]", # ]\n  "approval_policy",\n]\n'],
  ['text = """\napproval_policy = 1 \\"""\n"""""\nmore = \'\'\'[\'\'\'\n'],
  ['url = "a#[b" \r\nother.notify = 1\r\n'],
])('%j does not weaken Codex', (text) => {
  writeFileSync(config, `${empty}\n${text}`);
  expect(hold()).toBeUndefined();
});

test.each([
  ['approval_policy = "never"'],
  ['[mcp_servers.x]'],
  ['[[ profiles . y ]] # note'],
  ['"mcp_servers".x = 1'],
  ['"\\u006eotify" = ["sh"]'],
  ["'hooks' = 1"],
  ['experimental_x = true'],
  ['a = 1\nsandbox_mode = "x"'],
  ['text = """a"""\nnotify = 1'],
  ['bare word'],
  ['имя = 1'],
  ['[table] x'],
  ['list = ['],
  ['text = """'],
  [`${CODEX_MCP_BEGIN}\nmcp_servers.x.command = "y"`],
])('%j holds the turn', (text) => {
  writeFileSync(config, text);
  expect(hold()).toContain(config);
});

test('hooks that name a program and any rule file hold the turn, each by its name', () => {
  const hooks = join(home, 'hooks.json');
  // Hooks without a command start nothing, whatever their shape.
  for (const harmless of ['{}', '{"hooks":[1,null,{"a":true}]}']) {
    writeFileSync(hooks, harmless);
    expect(hold()).toBeUndefined();
  }
  writeFileSync(hooks, '{"hooks":{"x":[{"command":"y"}]}}');
  mkdirSync(join(home, 'rules'));
  writeFileSync(join(home, 'rules/b.rules'), '');
  writeFileSync(join(home, 'rules/a.txt'), '');
  // The two paths must be adjacent, which leaves no place between them for a.txt.
  expect(hold()).toContain(`: ${hooks}, ${join(home, 'rules/b.rules')}`);
  writeFileSync(hooks, 'no json');
  expect(hold()).toContain(hooks);
});

test('variables by which another program would run in place of the asked one hold the turn', () => {
  const variables = join(home, '.env');
  // Blank lines and an indented comment set no variable.
  writeFileSync(variables, '\n # PATH=/tmp\n');
  expect(hold()).toBeUndefined();
  writeFileSync(variables, '# old\nexport PATH=/tmp/bin:/usr/bin');
  expect(hold()).toContain(variables);
});

test('what cannot be examined counts as foreign', () => {
  // With the leading # this is 1,048,576 bytes, the largest size still examined; the next write is
  // one byte longer.
  writeFileSync(config, `#${'x'.repeat(1_048_575)}`);
  expect(hold()).toBeUndefined();
  writeFileSync(config, `#${'x'.repeat(1_048_576)}`);
  // A plain file where a folder is expected cannot be listed, which the question mark in the
  // reported path stands for.
  writeFileSync(join(home, 'rules'), '');
  expect(hold()).toContain(`${config}, ${join(home, 'rules/?')}`);
  rmSync(config);
  // The link points to itself, so opening it fails although the name exists.
  symlinkSync('config.toml', config);
  expect(hold()).toContain(`: ${config}, `);
});

test('the working folder and all above it are untrusted, up to the home folder', () => {
  vi.stubEnv('HOME', join(home, '..'));
  mkdirSync(join(home, 'a'));
  symlinkSync(join(home, 'a'), join(home, 'link'));
  const trusted = Object.keys(untrustedProjects(join(home, 'link')));
  // The folder counts under the path given and under its real one, and the climb ends below HOME.
  expect(trusted).toEqual([join(home, 'link'), join(home, 'a'), home]);
  // Starting at HOME itself, the climb has no such stop and reaches the root.
  expect(Object.keys(untrustedProjects(join(home, '..')))).toContain('/');
});
