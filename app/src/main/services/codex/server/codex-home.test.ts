/*
 * Checks how the Codex home is prepared on a real temporary folder, and how a turn's sandbox
 * policy is derived. Each test gets its own data folder through an environment variable, which
 * must be set before a home path is asked for. The home tests put awkward files in place first,
 * then call `codexHome` and look at what is left on disk.
 */
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { currentAccountFp, recordThreadAcct } from '../../engines/codex-thread-accts.ts';
import { codexModelCatalog, noteCodexContextWindow } from '../../engines/codex-thread-config.ts';
import { derivePolicy, type PolicyStores } from '../turn/codex-policy.ts';
import { holdCodexTurn } from './codex-hold.ts';
import { codexHome, configureCodexHome } from './codex-home.ts';

let data: string;
beforeEach(() => {
  data = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', data);
});
// The server list lives in a module variable of codex-home.ts, so a test that sets it would pass
// it on to the next one.
afterEach(() => {
  configureCodexHome({ enabledServers: () => undefined });
  vi.unstubAllEnvs();
});

test('the home keeps an earlier login, drops old rules and holds the tool connections', () => {
  const home = join(data, 'codex-home-codex');
  // Both folders exist but only the earlier one has a login, which is the case in which
  // `codexHome` moves it over.
  for (const folder of [home, join(data, 'codex-home')]) mkdirSync(folder);
  writeFileSync(join(data, 'codex-home/auth.json'), 'login');
  const rules = ['AGENTS.md', 'AGENTS.override.md'].map((name) => join(home, name));
  for (const file of rules) writeFileSync(file, 'old rules');
  configureCodexHome({ enabledServers: () => ({ notes: { url: 'http://127.0.0.1:9' } }) });
  expect(codexHome()).toBe(home);
  expect(readFileSync(join(home, 'auth.json'), 'utf8')).toBe('login');
  // The login was written with default permissions, so 0o600 shows that they were narrowed after
  // the move. The mask cuts off the file type bits.
  expect(statSync(join(home, 'auth.json')).mode & 0o777).toBe(0o600);
  // The filter keeps the paths that still exist. An empty list shows that the login was moved, not
  // copied, and that both rule files are gone.
  expect([join(data, 'codex-home/auth.json'), ...rules].filter(existsSync)).toEqual([]);
  expect(readFileSync(join(home, 'config.toml'), 'utf8')).toContain('mcp_servers."notes".url');
});

test('a link that an agent left in its home brings none of the keys into it', () => {
  const home = join(data, 'codex-home-codex');
  mkdirSync(home);
  // The mode differs from the 0o600 given to private files, so a change of permissions made
  // through a link would show in the check on 0o755 below.
  writeFileSync(join(data, 'key'), '{"auths":"SECRET"}', { mode: 0o755 });
  for (const name of ['config.toml', 'auth.json', '.thread-accts.json', 'observed-context-window.json'])
    symlinkSync(join(data, 'key'), join(home, name));
  codexHome();
  recordThreadAcct('thread', 'account');
  noteCodexContextWindow(1000);
  // A symbolic link doesn't count as a file here, so what remains are real files that took a
  // link's place.
  const own = readdirSync(home, { withFileTypes: true }).filter((entry) => entry.isFile());
  // Without this the loop below could pass on an empty list.
  expect(own.map(({ name }) => name)).toContain('.thread-accts.json');
  for (const { name } of own) expect(readFileSync(join(home, name), 'utf8')).not.toContain('SECRET');
  expect(statSync(join(data, 'key')).mode & 0o777).toBe(0o755);
  expect(holdCodexTurn()).toContain('config.toml');
});

// Opening a pipe for reading normally blocks until somebody writes to it, so a plain read of any
// of these files would hang the test.
test('a named pipe in the home does not hold the workspace', () => {
  const home = join(data, 'codex-home-codex');
  mkdirSync(home);
  for (const name of ['config.toml', 'auth.json', 'models_cache.json'])
    execFileSync('mkfifo', [join(home, name)]);
  expect(codexHome()).toBe(home);
  expect(currentAccountFp()).toBe('');
  expect(codexModelCatalog().length).toBeGreaterThan(0);
});

/**
 * Just the two getters these cases need; the cast stands for the rest of the type.
 */
const stores = (ceiling: string, mode: string) =>
  ({ getSandbox: () => ceiling, getPolicy: () => mode }) as PolicyStores;

// The ceiling caps the sandbox but not the level: in the second row full access falls to
// workspace-write while the level stays 'full'. An unknown value such as 42 gives read-only and
// 'plan'. The GPT row repeats the first row's wishes, yet gets read-only and isn't autonomous.
test.each([
  ['codex', 'full', 'danger-full-access', 'auto', 'danger-full-access', true, 'full'],
  ['codex', 'danger-full-access', 'sandboxed', 'edits', 'workspace-write', false, 'full'],
  ['codex', 'mid', 'danger-full-access', 'ask', 'workspace-write', false, 'folder'],
  ['codex', 42, 'danger-full-access', 'auto', 'read-only', true, 'plan'],
  ['gpt', 'full', 'danger-full-access', 'auto', 'read-only', false, 'full'],
] as const)('%s under %j', (agent, asked, ceiling, mode, sandbox, autonomous, level) => {
  const policy = derivePolicy(stores(ceiling, mode), agent, { sandbox: asked });
  expect(policy).toEqual({ sandbox, autonomous, level, approval: 'untrusted' });
});
