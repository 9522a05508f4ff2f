import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type LoopbackService, serve } from '../../../../../test/loopback-service.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { claudeStatus, fetchClaudeUsage, getClaudeCreds, resetUsageCache } from './claude-account.ts';
import { writeCredsFile } from './claude-creds-file.ts';
import { cancelClaudeOAuthLogin, startClaudeLoginOAuth, submitOAuthCode } from './claude-login.ts';
import { keepLoginFresh } from './claude-login-keeper.ts';
import {
  endRefusedLogin,
  fetchClaudeProfile,
  getValidAccessToken,
  noteGoodLogin,
  refreshAccessToken,
  refuseToken,
  resetAuthCache,
  setOnAuthChanged,
} from './claude-oauth.ts';
import { parseCallbackCode, parseTokenResponse } from './claude-oauth-protocol.ts';
import {
  claudeTokenMeta,
  deleteClaudeToken,
  loadClaudeBundle,
  readCredsFileToken,
  saveClaudeToken,
} from './claude-token.ts';

type Body = Record<string, string>;

/** A double of the login service: one answer for each path, and what it was asked. */
let service: LoopbackService;
let asked: { path: string; body: Body }[];
let answers: Record<string, { status?: number; body: unknown; before?: () => void }>;
let home: string;

const login = {
  access_token: 'access-1',
  refresh_token: 'refresh-1',
  expires_in: 3600,
  scope: 'user:profile user:inference',
  account: { email_address: 'me@example.com', uuid: 'u1' },
};

beforeEach(async () => {
  home = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', home);
  asked = [];
  answers = {
    '/v1/oauth/token': { body: login },
    '/api/oauth/profile': {
      body: { organization: { organization_type: 'claude_max', rate_limit_tier: 'five' } },
    },
    '/api/oauth/usage': { body: { limits: [{ kind: 'session', percent: 7 }] } },
  };
  service = await serve((request, response, body) => {
    const path = request.url ?? '';
    asked.push({ path, body: request.method === 'POST' ? (JSON.parse(body) as Body) : {} });
    const answer = answers[path];
    answer?.before?.();
    response.writeHead(answer?.status ?? 200).end(JSON.stringify(answer?.body));
  });
  const host = service.url;
  const hosts = { claudeConsentHost: host, claudePlatformHost: host, claudeApiHost: host };
  writeFileSync(join(home, 'services.json'), JSON.stringify({ ...hosts, claudeClientId: 'client-1' }));
});
afterEach(() => {
  cancelClaudeOAuthLogin();
  deleteClaudeToken();
  resetAuthCache();
  resetUsageCache();
  setOnAuthChanged(null);
  service.close();
  vi.unstubAllEnvs();
});

function page() {
  const heard: unknown[][] = [];
  const sender = { send: (...message: unknown[]) => void heard.push(message), isDestroyed: () => false };
  return { event: { sender }, heard };
}

/** Begins a login and answers with the address that the person's browser was sent to. */
async function begin(event = page().event): Promise<URLSearchParams> {
  const opened: string[] = [];
  const answer = await startClaudeLoginOAuth(event, async (url) => opened.push(url));
  expect(answer).toMatchObject({ ok: true, needsCode: true });
  return new URL(opened[0] ?? '').searchParams;
}

test('a login in the browser is stored and shown, and the limits can be read', async () => {
  const { event, heard } = page();
  const query = await begin(event);
  const back = `${query.get('redirect_uri')}?code=abc&state=`.replace('localhost', '127.0.0.1');
  expect((await fetch(`${back}wrong`)).status).toBe(400);
  const shown = await fetch(back + query.get('state'));
  expect([shown.status, await shown.text()]).toEqual([200, expect.stringContaining('Вход подтверждён')]);
  await expect.poll(() => heard).toEqual([['connections:changed'], ['connections:changed']]);

  expect(asked[0]?.body).toMatchObject({
    grant_type: 'authorization_code',
    code: 'abc',
    client_id: 'client-1',
  });
  expect(await claudeStatus()).toEqual({
    ok: true,
    detail: 'Подключено · me@example.com',
    method: 'oauth',
    email: 'me@example.com',
    plan: 'max',
  });
  const usage = { limits: [{ percent: 7 }], five_hour: null, plan: 'max', planTier: 'five' };
  expect([await fetchClaudeUsage(), await fetchClaudeUsage()]).toMatchObject([usage, usage]);
  expect(asked.filter(({ path }) => path.endsWith('usage'))).toHaveLength(1);
});

test('a pasted code belongs to the login that waits; a refused one may be pasted again', async () => {
  const old = await begin();
  const { event, heard } = page();
  const query = await begin(event);
  expect(await submitOAuthCode(`abc#${old.get('state')}`)).toMatchObject({ ok: false });
  answers['/v1/oauth/token'] = { status: 403, body: { secret: 'body' } };
  expect(await submitOAuthCode(`abc#${query.get('state')}`)).toMatchObject({
    error: expect.stringContaining('403'),
  });
  const error = { text: expect.stringContaining('403'), loginDead: false };
  expect(heard).toEqual([['claude:loginError', error]]);
  answers['/v1/oauth/token'] = { body: login };
  expect(await submitOAuthCode(`abc#${query.get('state')}`)).toEqual({ ok: true });
});

test('a login left during the exchange stores nothing', async () => {
  const query = await begin();
  answers['/v1/oauth/token'] = { body: login, before: cancelClaudeOAuthLogin };
  expect(await submitOAuthCode(`abc#${query.get('state')}`)).toMatchObject({ ok: false });
  expect(loadClaudeBundle()).toBeNull();
});

test('without the addresses of the service the login says what to do', async () => {
  rmSync(join(home, 'services.json'));
  const answer = await startClaudeLoginOAuth(page().event, async () => undefined);
  expect(answer).toMatchObject({ ok: false, error: expect.stringContaining('services.json') });
});

const expired = {
  ...{ accessToken: 'old', refreshToken: 'refresh-0', expiresAt: 1, refreshTokenExpiresAt: 0 },
  ...{ scopes: ['user:profile'], clientId: '', legacy: false },
};

test('an expired login is refreshed once for everybody', async () => {
  saveClaudeToken(expired);
  answers['/v1/oauth/token'] = { body: { access_token: 'new', expires_in: '3600' } };
  expect(await Promise.all([getValidAccessToken(), getValidAccessToken()])).toEqual(['new', 'new']);
  expect(asked).toHaveLength(1);
  expect(loadClaudeBundle()).toMatchObject({ refreshToken: 'refresh-0', scopes: ['user:profile'] });
});

test('a login that nears its end under a running program is renewed before the program does it', async () => {
  const soon = { ...expired, expiresAt: Date.now() + 400_000 };
  saveClaudeToken(soon);
  keepLoginFresh();
  writeCredsFile(soon);
  keepLoginFresh();
  await expect.poll(() => readCredsFileToken()).toBe('access-1');
  expect(loadClaudeBundle()).toMatchObject({ accessToken: 'access-1', refreshToken: 'refresh-1' });
  expect(asked).toHaveLength(1);
});

test('a login that the service refuses in a turn is renewed once for all turns that meet it', async () => {
  const good = { ...expired, accessToken: 'good', expiresAt: Date.now() + 3_600_000 };
  saveClaudeToken(good);
  writeCredsFile(good);
  expect(JSON.stringify(readFileSync(join(home, 'claude-home/.credentials.json'), 'utf8'))).not.toContain(
    'refresh-0',
  );
  expect([refuseToken('good'), refuseToken('good')]).toEqual([true, true]);
  expect(await Promise.all([getValidAccessToken(), getValidAccessToken()])).toEqual(['access-1', 'access-1']);
  // A slower turn had the old one still.
  expect([refuseToken('good'), await getValidAccessToken(), asked.length]).toEqual([true, 'access-1', 1]);
});

test.each([
  ['no answer is no refusal', 503, false, true],
  ['a refusal ends it, until a turn succeeds', 400, true, false],
])('a refused login that is not renewed: %s', async (_, status, isOver, isShown) => {
  saveClaudeToken({ ...expired, accessToken: 'good', expiresAt: Date.now() + 3_600_000 });
  answers['/v1/oauth/token'] = { status, body: {} };
  expect([refuseToken('good'), await getValidAccessToken()]).toEqual([true, '']);
  expect([endRefusedLogin('good'), (await claudeStatus()).ok]).toEqual([isOver, isShown]);
  noteGoodLogin();
  expect((await claudeStatus()).ok).toBe(true);
});

test('a logout during a refresh stays a logout', async () => {
  saveClaudeToken(expired);
  answers['/v1/oauth/token'] = { body: login, before: deleteClaudeToken };
  expect(await refreshAccessToken()).toEqual({ ok: false, reason: 'cancelled' });
  expect(loadClaudeBundle()).toBeNull();
});

test('a logout before the account was named leaves nothing of it behind', async () => {
  saveClaudeToken({ ...expired, expiresAt: Date.now() + 3_600_000 });
  answers['/api/oauth/profile'] = {
    body: { account: { email: 'me@example.com' } },
    before: deleteClaudeToken,
  };
  expect([await fetchClaudeProfile(), claudeTokenMeta()]).toEqual([undefined, null]);
});

test('a login that the service has ended is shown as such and never tried again', async () => {
  saveClaudeToken(expired, { email: 'me@example.com' });
  answers['/v1/oauth/token'] = { status: 401, body: {} };
  const changed = vi.fn();
  setOnAuthChanged(changed);
  expect(await getValidAccessToken()).toBe('');
  expect(await refreshAccessToken()).toEqual({ ok: false, reason: 'no_refresh' });
  expect([asked.length, changed.mock.calls.length, claudeTokenMeta()?.needsRelogin]).toEqual([1, 1, true]);
  expect(await claudeStatus()).toMatchObject({ ok: false, needsRelogin: true, email: 'me@example.com' });
  expect(await getClaudeCreds()).toBeNull();
});

test('a setup token is used as it is', async () => {
  saveClaudeToken('setup-token');
  expect([await getValidAccessToken(), asked.length]).toEqual(['setup-token', 0]);
  expect(await claudeStatus()).toMatchObject({ ok: true, method: 'token' });
});

test.each([
  ['code#state', 'code'],
  ['code', ''],
  ['#state', ''],
  ['code#other', ''],
  ['co de#state', ''],
])('the pasted text %j holds the code %j', (raw, code) => {
  expect(parseCallbackCode(raw, 'state')).toBe(code);
  expect(parseCallbackCode(raw, '')).toBe('');
});

test('a login without times ends at once and can be refreshed for thirty days', () => {
  expect(parseTokenResponse({ access_token: 'a' }, 5)?.bundle).toMatchObject({
    expiresAt: 5,
    refreshTokenExpiresAt: 5 + 2_592_000_000,
  });
  expect([parseTokenResponse('{'), parseTokenResponse('{"access_token":" "}')]).toEqual([
    undefined,
    undefined,
  ]);
});
