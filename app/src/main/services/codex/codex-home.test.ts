import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { codexHome, configureCodexHome } from './codex-home.ts';
import { derivePolicy, type PolicyStores } from './codex-policy.ts';

let data: string;
const before = process.env.VARNOLT_USER_DATA;
beforeEach(() => {
  data = mkdtempSync(join(tmpdir(), 'varnolt-codex-'));
  process.env.VARNOLT_USER_DATA = data;
});
afterEach(() => {
  configureCodexHome({ enabledServers: () => undefined });
  process.env.VARNOLT_USER_DATA = before;
  rmSync(data, { recursive: true, force: true });
});

test('the home keeps an earlier login, drops old rules and holds the tool connections', () => {
  const home = join(data, 'codex-home-codex');
  for (const folder of [home, join(data, 'codex-home')]) mkdirSync(folder);
  writeFileSync(join(data, 'codex-home/auth.json'), 'login');
  writeFileSync(join(home, 'AGENTS.md'), 'old rules');
  configureCodexHome({ enabledServers: () => ({ notes: { url: 'http://127.0.0.1:9' } }) });
  expect(codexHome()).toBe(home);
  expect(readFileSync(join(home, 'auth.json'), 'utf8')).toBe('login');
  expect(statSync(join(home, 'auth.json')).mode & 0o777).toBe(0o600);
  expect([existsSync(join(data, 'codex-home/auth.json')), existsSync(join(home, 'AGENTS.md'))]).toEqual([
    false,
    false,
  ]);
  expect(readFileSync(join(home, 'config.toml'), 'utf8')).toContain('mcp_servers."notes".url');
});

const stores = (ceiling: string, mode: string) =>
  ({ getSandbox: () => ceiling, getPolicy: () => mode }) as PolicyStores;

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
