import { existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { createTermScreen } from '../../../core/term-screen.ts';

type Store = typeof import('./claude-token.ts');

let home: string;
let store: Store;
beforeEach(async () => {
  home = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', home);
  vi.resetModules();
  store = await import('./claude-token.ts');
});
afterEach(() => void vi.unstubAllEnvs());

const login = {
  accessToken: 'access-1',
  refreshToken: 'refresh-1',
  expiresAt: 5,
  refreshTokenExpiresAt: 6,
  scopes: ['user:profile'],
  clientId: 'client',
  legacy: false,
};
const tokenFile = () => join(home, 'claude-oauth.token.enc');

test('a login is stored sealed and comes back whole; its facts are kept beside it', () => {
  expect([store.loadClaudeBundle(), store.claudeTokenMeta()]).toEqual([null, null]);
  store.saveClaudeToken(login, { email: 'a@b.c' });
  store.saveTokenMeta({ needsRelogin: true });
  expect(store.loadClaudeBundle()).toEqual(login);
  expect(store.claudeTokenMeta()).toEqual({ email: 'a@b.c', needsRelogin: true });
  expect(readFileSync(tokenFile(), 'latin1')).not.toContain('access-1');
  expect(statSync(tokenFile()).mode & 0o777).toBe(0o600);
  expect(() => store.saveClaudeToken({ ...login, accessToken: ' ' })).toThrow('Пустой токен');
});

test.each([
  ['  ', null],
  ['{broken', null],
  ['{"accessToken":" "}', null],
  ['bare-token\n', { accessToken: 'bare-token', legacy: true, scopes: ['user:inference'], expiresAt: 0 }],
  ['{"accessToken":"a","scopes":["x","",5],"expiresAt":"7"}', { scopes: ['x'], expiresAt: 7, legacy: false }],
  ['{"accessToken":"a","scopes":"x"}', { scopes: [], refreshToken: '' }],
])('the stored text %j', (text, bundle) => {
  if (bundle) expect(store.normalizeBundle(text)).toMatchObject(bundle);
  else expect(store.normalizeBundle(text)).toBeNull();
});

test('without a store that encrypts nothing is written', () => {
  writeFileSync(join(home, 'secret-box.key'), 'damaged');
  expect(() => store.saveClaudeToken(login)).toThrow('не шифрует');
  expect(existsSync(tokenFile())).toBe(false);
});

test('a refreshed login that the disk refuses serves from memory and is stored later', async () => {
  const key = join(home, 'secret-box.key');
  writeFileSync(key, 'damaged');
  store.storeRefreshed(login);
  expect([store.loadClaudeBundle(), existsSync(tokenFile())]).toEqual([login, false]);
  rmSync(key);
  expect(store.loadClaudeBundle()).toEqual(login);
  vi.resetModules();
  expect((await import('./claude-token.ts')).loadClaudeBundle()).toEqual(login);
});

test('logging out removes the login and its tails, and nothing else', () => {
  store.saveClaudeToken(login, {});
  store.writeCredsFile(login);
  expect(store.readCredsFileToken()).toBe('access-1');
  const name = 'claude-oauth.token.enc';
  const kept = [`${name}.0123456789a.tmp`, `${name}.0123456789AB.tmp`, 'other.tmp'];
  for (const file of [`${name}.tmp`, `${name}.0123456789ab.tmp`, ...kept])
    writeFileSync(join(home, file), '');
  store.deleteClaudeToken();
  expect(readdirSync(home).sort()).toEqual(['claude-home', 'secret-box.key', ...kept].sort());
  expect([store.loadClaudeBundle(), store.readCredsFileToken()]).toEqual([null, '']);
});

test('a printed token is taken only when it is whole', () => {
  const token = `pre-01-${'aB3_'.repeat(10)}`;
  expect(store.findSetupToken(`${token}\n`, false)).toBeUndefined();
  writeFileSync(join(home, 'services.json'), '{"claudeTokenPrefix":"pre-01-"}');
  expect(store.findSetupToken(token, false)).toBeUndefined();
  expect(store.findSetupToken(token, true)).toBe(token);
  expect(store.findSetupToken(`\x1b[33m${token}\x1b[39m\r\n`, false)).toBe(token);

  const screen = createTermScreen();
  const at = 40;
  const drawn = [
    `${'.'.repeat(at)}${token[at]}\r`,
    token.slice(0, at),
    `\x1b[${at + 2}G`,
    token.slice(at + 1),
    '\r\n',
  ];
  for (const piece of drawn) screen.feed(piece);
  expect(store.findSetupToken(drawn.join(''), true)).toBeUndefined();
  expect(store.findSetupTokenOnScreen(screen)).toBe(token);
});
