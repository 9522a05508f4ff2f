import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../test/temp-folder.ts';
import { setUiLang } from '../../core/i18n.ts';
import { isSecretFile } from '../../core/safe/index.ts';
import { removeSecretTemp } from '../../core/secret-temp.ts';
import type { MessageBoxOptions } from '../../core/shell-types.ts';
import { box } from '../settings/secret-box.ts';
import { createMcp } from './mcp.ts';
import { FS_SERVER_PKG } from './mcp-servers.ts';

const data = tempFolder();
// Set anew for each test, since the last one removes all stubbed variables. Several expectations
// match English texts.
beforeEach(() => {
  vi.stubEnv('VARNOLT_USER_DATA', data);
  setUiLang('en');
});

/**
 * The stray spaces in `args` are deliberate: `serverOf` splits at whitespace and drops empty
 * words, which gives the arguments of `TOOL`. Fields in `more` win.
 */
const command = (name: string, more: object = {}) => ({
  id: name,
  name,
  enabled: true,
  type: 'command',
  command: 'npx',
  args: ' -y  tool@1 ',
  ...more,
});
const address = (name: string, url: string) => command(name, { type: 'url', url });
const TOOL = { command: 'npx', args: ['-y', 'tool@1'] };

/**
 * The box answers 0, the Allow button, unless a test says otherwise. The stub pool knows servers
 * by their JSON, as the real one does, but a hanging server stays so until it is forgotten.
 */
function openMcp(folder = tempFolder(), secrets = box) {
  const showBox = vi.fn(async (_box: MessageBoxOptions) => ({ response: 0 }));
  const warmLogin = vi.fn();
  const hanging = new Set<string>();
  const pool = {
    warmLogin,
    hangs: (server: object) => hanging.has(JSON.stringify(server)),
    tryHanging: async (_key: string, server: object) => void hanging.add(JSON.stringify(server)),
    forgetHanging: (server: object) => void hanging.delete(JSON.stringify(server)),
  };
  // Empties the record of calls, so each use reports only the questions since the last. The first
  // line of the detail is cut off, which leaves the command line or address and any warning after
  // it.
  const asked = () =>
    showBox.mock.calls.splice(0).map(([{ detail }]) => detail?.split('\n').slice(1).join('\n'));
  return { ...createMcp({ folder, box: secrets, showBox, pool }), folder, showBox, warmLogin, asked };
}

test('each name gets a key of its own, and none looks like a server of the workspace', async () => {
  const mcp = openMcp();
  const names = [
    'My Notes',
    'my-notes',
    'Заметки',
    'varnolt_computer',
    'VARNOLT',
    'workspace',
    '__proto__',
    'constructor',
  ];
  // A name without Latin letters or digits becomes `server`. The entry with the empty command
  // isn't listed but still takes that key, so «Заметки» gets `server_`. Likewise `my-notes` yields
  // to `My Notes`, and `workspace` is reserved.
  await mcp.save([null, command('Сломан', { command: '' }), ...names.map((name) => command(name))]);
  expect(mcp.serverNames()).toEqual([
    'my_notes',
    'my_notes_',
    'server_',
    'my_varnolt_computer',
    'my_varnolt',
    'workspace_',
    'proto',
    'constructor',
  ]);
  // `toString` is no server, though every plain object inherits a member of that name. The label
  // of a tool is then empty, while `serverLabel` gives back the key.
  expect([mcp.toolLabel('server_', 'find'), mcp.toolLabel('toString', 'find')]).toEqual([
    'Заметки: find',
    '',
  ]);
  expect(['server_', 'toString'].map(mcp.serverLabel)).toEqual(['Заметки', 'toString']);
  // The note tells the model which name belongs to which key; `constructor`, whose key equals its
  // name, needs no mention.
  expect(mcp.connectionsNote()).toContain('«my-notes» = server "my_notes_", «Заметки» = server "server_"');
  expect(mcp.connectionsNote()).not.toContain('constructor');
});

test('a command line or an address is asked once; what is refused or unsafe is left out', async () => {
  const mcp = openMcp();
  const list = [
    command('a', { envKey: 'KEY', envVal: 'one' }),
    address('b', 'https://example.com/mcp'),
    address('open', 'http://example.com/mcp'),
    address('file', 'file:///etc/passwd'),
    address('c', 'http://[::1]:9/mcp'),
    command('d', { type: 'folder', path: '/notes' }),
    command('option', { type: 'folder', path: '--help' }),
  ];
  await mcp.save(list);
  expect(mcp.showBox.mock.calls[0]?.[0]).toMatchObject({
    buttons: ['Allow', 'Cancel'],
    defaultId: 1,
    cancelId: 1,
  });
  // The folder `d` runs without a question. Plain http is accepted for a loopback address only,
  // `file:` not at all, and `--help` is no absolute path, so it can't reach `npx` as an option.
  expect(mcp.asked()).toEqual(['npx -y tool@1', 'https://example.com/mcp', 'http://[::1]:9/mcp']);
  expect(mcp.enabledServers('claude')).toEqual({
    a: { ...TOOL, env: { KEY: 'one' } },
    b: { type: 'http', url: 'https://example.com/mcp' },
    c: { type: 'http', url: 'http://[::1]:9/mcp' },
    d: { command: 'npx', args: ['-y', FS_SERVER_PKG, '/notes'] },
  });
  const reads = [
    mcp.isReadOnlyTool('d', 'read_text_file'),
    mcp.isReadOnlyTool('d', 'write_file'),
    mcp.isReadOnlyTool('a', 'read_text_file'),
  ];
  // The same tool name counts as a read for the folder server but not for `a`, whose own word
  // about its tools proves nothing.
  expect(reads).toEqual([true, false, false]);
  expect(mcp.serverNames().filter((key) => mcp.isRemoteTool(`mcp__${key}__read_file`))).toEqual(['b']);

  const again = openMcp(mcp.folder);
  // 1 is Cancel, so what still runs in this instance was allowed before the restart.
  again.showBox.mockResolvedValue({ response: 1 });
  const changed = [
    command('a', { envKey: 'KEY', envVal: 'two' }),
    command('more', { args: '-y tool@2' }),
    command('own', { command: '/tmp/npx' }),
  ];
  expect(await again.save(changed)).toEqual({ ok: true });
  // `a` isn't asked about again, because the new key is no part of its fingerprint. `/tmp/npx`
  // gets the extra warning, since only the bare name `npx` is a known launcher.
  expect(again.asked()).toEqual(['npx -y tool@2', expect.stringContaining('This is another program')]);
  expect(again.enabledServers('claude')).toEqual({ a: { ...TOOL, env: { KEY: 'two' } } });
});

test('a key outlives a restart and a time switched off, never passes to a namesake, and goes with its entry', async () => {
  const { folder, save } = openMcp();
  // Both names lead to the key `server`, so whichever entry is enabled first in the list gets it.
  const [first, second] = [command('Первый', { envKey: 'KEY' }), command('Второй', { envKey: 'KEY' })];
  writeFileSync(join(folder, 'mcp.json'), '{}');
  await save([{ ...first, envVal: 'first-secret' }, second]);
  const file = join(folder, 'mcp.json.enc');
  // The plain `mcp.json` written above is gone: each save removes it, whatever becomes of the
  // encrypted file.
  expect([readdirSync(folder), statSync(file).mode & 0o777]).toEqual([['mcp.json.enc'], 0o600]);
  expect(readFileSync(file, 'latin1')).not.toContain('first-secret');

  async function afterRestart(...list: object[]) {
    const mcp = openMcp(folder);
    await mcp.save(list);
    return mcp.enabledServers('claude');
  }
  // The second entry now has the server key that the first had, yet no `env`: a stored key belongs
  // to its entry, not to the server key.
  expect(await afterRestart({ ...first, enabled: false }, second)).toEqual({ server: TOOL });
  // No server is enabled, but the file must survive this save, because it still holds the key of
  // the first entry. The next line gets that key back without sending it.
  expect(await afterRestart({ ...first, enabled: false })).toBeNull();
  expect(await afterRestart(first)).toEqual({ server: { ...TOOL, env: { KEY: 'first-secret' } } });
  // With neither servers nor keys left, the file itself is removed.
  expect([await afterRestart(), existsSync(file)]).toEqual([null, false]);
});

test('a list that the disk does not take is told, and serves until the next start', async () => {
  const mcp = openMcp();
  // Has to come before the folder is made. `readMcpFile` would find something unreadable at that
  // path and rename it away, and the save would then succeed.
  expect(mcp.serverNames()).toEqual([]);
  // No file can take the place of a folder, whoever runs the test.
  mkdirSync(join(mcp.folder, 'mcp.json.enc', 'full'), { recursive: true });
  expect([await mcp.save([command('a')]), mcp.serverNames()]).toMatchObject([
    { ok: false, error: expect.stringMatching(/^The connections work/) },
    ['a'],
  ]);
});

test('no agent program is started with a server that hangs, until the person switches it on again', async () => {
  const mcp = openMcp();
  const list = [command('Fine'), command('Stuck', { command: 'slow' })];
  await mcp.save(list);
  // `nobody` is no server, and naming it must do no harm.
  mcp.noteHanging(['stuck', 'nobody']);
  // Saving the same list again doesn't count as switching a server on, so `stuck` remains left
  // out.
  await mcp.save(list);
  const offered = () => [Object.keys(mcp.startedServers('claude') ?? {}), mcp.leftOut('codex')];
  expect(offered()).toEqual([['fine'], ['stuck']]);
  // A save without the entry and another with it amount to switching it off and on, which forgets
  // that it hung.
  await mcp.save([command('Fine')]);
  await mcp.save(list);
  expect(offered()).toEqual([['fine', 'stuck'], []]);
});

test('saves run in order, and an open question changes nothing yet', async () => {
  const mcp = openMcp();
  let answer = (_box: { response: number }) => {};
  // Keeps the first question open until the test answers it.
  mcp.showBox.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)));
  const saves = [
    mcp.save([command('early')]),
    mcp.save([command('late', { type: 'folder', path: '/notes' })]),
  ];
  await vi.waitFor(() => expect(mcp.showBox).toHaveBeenCalled());
  // The folder in the second save needs no question, yet it waits its turn behind the open one.
  // Otherwise the earlier list, allowed later, would replace the newer.
  expect(mcp.serverNames()).toEqual([]);
  answer({ response: 0 });
  await Promise.all(saves);
  expect(mcp.serverNames()).toEqual(['late']);
  // A box that fails counts as a failed save: the error is told, and the earlier list stays in
  // force.
  mcp.showBox.mockRejectedValueOnce(new Error('no window'));
  expect([await mcp.save([address('new', 'https://example.com')]), mcp.serverNames()]).toEqual([
    { ok: false, error: 'no window' },
    ['late'],
  ]);
});

test('only a new server without a key of its own starts a sign-in', async () => {
  const mcp = openMcp();
  const remote = '-y mcp-remote@0.15.1 https://example.com/mcp';
  const list = [
    command('login', { args: remote }),
    command('keyed', { args: `${remote} --header A:B` }),
    command('other'),
  ];
  await mcp.save(list);
  // The second save holds nothing new, so it must not open the browser again.
  await mcp.save(list);
  expect(mcp.warmLogin.mock.calls.map(([key]) => key)).toEqual(['login']);
  // `--header` shows that `keyed` brings its own key, which rules out the sign-in. Both still work
  // on another machine, as the https address after `mcp-remote` tells.
  expect(mcp.serverNames().filter((key) => mcp.isRemoteTool(`mcp__${key}__a`))).toEqual(['login', 'keyed']);
});

test('a damaged store is set aside; without encryption the servers live in memory alone', async () => {
  const folder = tempFolder();
  writeFileSync(join(folder, 'mcp.json.enc'), 'damaged');
  const mcp = openMcp(folder, { ...box, isEncryptionAvailable: () => false });
  expect([await mcp.save([command('a')]), mcp.serverNames()]).toEqual([{ ok: true }, ['a']]);
  // The set-aside file is the only one: without encryption the save writes nothing.
  expect(readdirSync(folder)).toEqual([expect.stringMatching(/^mcp\.damaged-\d+\.json\.enc$/)]);
});

test("Claude's file holds its servers alone, and goes with the workspace", async () => {
  const mcp = openMcp();
  const temp = tempFolder();
  vi.stubEnv('TMPDIR', temp);
  // The names in `off` are matched exactly: `Claude` doesn't switch off `claude`, so `a` stays.
  // For `codex` both are off, hence null below instead of a file.
  await mcp.save([command('a', { off: ['Claude', 'codex'] }), command('b', { off: ['claude', 'codex'] })]);
  const files = [mcp.writeTempMcpConfig(), mcp.writeTempMcpConfig()].map(String);
  expect([mcp.writeTempMcpConfig('codex'), files.map(isSecretFile)]).toEqual([null, [true, true]]);
  for (const file of files)
    expect([JSON.parse(readFileSync(file, 'utf8')), statSync(file).mode & 0o777]).toEqual([
      { mcpServers: { a: TOOL } },
      0o600,
    ]);
  // The folder around the files is closed to other users as well, and `removeSecretTemp` takes it
  // away with them.
  expect(statSync(dirname(files[0] ?? '')).mode & 0o777).toBe(0o700);
  removeSecretTemp();
  expect(readdirSync(temp)).toEqual([]);
  vi.unstubAllEnvs();
});
