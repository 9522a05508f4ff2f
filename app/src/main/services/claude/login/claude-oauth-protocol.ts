import { createHash, randomBytes } from 'node:crypto';
import { parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { log } from '../../../core/log.ts';
import { fetchWithTimeout } from '../../../core/net.ts';
import { outsideAddress, outsideService } from '../../../core/outside-services.ts';
import type { ClaudeBundle } from './claude-creds-file.ts';
import type { ClaudeTokenMeta } from './claude-token.ts';

/** Everything that follows the service and the program's version. Hosts and client id stand in the person's settings. */
export const OAUTH = {
  get CLIENT_ID() {
    return outsideService('claudeClientId');
  },
  get AUTHORIZE_URL() {
    return {
      claudeai: outsideAddress('claudeConsentHost', '/cai/oauth/authorize'),
      console: outsideAddress('claudePlatformHost', '/oauth/authorize'),
    };
  },
  get TOKEN_URL() {
    return outsideAddress('claudePlatformHost', '/v1/oauth/token');
  },
  get MANUAL_REDIRECT_URL() {
    return outsideAddress('claudePlatformHost', '/oauth/code/callback');
  },
  get PROFILE_URL() {
    return outsideAddress('claudeApiHost', '/api/oauth/profile');
  },
  get USAGE_URL() {
    return outsideAddress('claudeApiHost', '/api/oauth/usage');
  },
  // Sent whole: without the third one the service refuses every turn of a newer account, though the login looks fine.
  SCOPE: 'user:profile user:inference user:sessions:claude_code user:mcp_servers',
  BETA_HEADER: 'oauth-2025-04-20',
  USER_AGENT: 'claude-cli/2.1.183',
  REFRESH_SKEW_MS: 300_000,
  DEFAULT_REFRESH_TTL_MS: 2_592_000_000,
  HTTP_TIMEOUT_MS: 10_000,
};

export const isOAuthSet = (): boolean =>
  Boolean(OAUTH.CLIENT_ID && OAUTH.AUTHORIZE_URL.claudeai && OAUTH.TOKEN_URL);

const random = () => randomBytes(32).toString('base64url');
export const pkceVerifier = random;
export const oauthState = random;
const pkceChallenge = (verifier: string): string => createHash('sha256').update(verifier).digest('base64url');

interface AuthRequest {
  readonly verifier: string;
  readonly state: string;
  readonly redirectUri: string;
}

export function buildAuthUrl({
  verifier,
  state,
  redirectUri,
  mode,
}: AuthRequest & { readonly mode?: string }): string {
  const query = new URLSearchParams({
    code: 'true',
    client_id: OAUTH.CLIENT_ID,
    response_type: 'code',
    redirect_uri: redirectUri,
    scope: OAUTH.SCOPE,
    code_challenge: pkceChallenge(verifier),
    code_challenge_method: 'S256',
    state,
  });
  return `${OAUTH.AUTHORIZE_URL[mode === 'console' ? 'console' : 'claudeai']}?${query}`;
}

/** The bare code of `code#state`, when the state is the expected one; else the empty text. */
export function parseCallbackCode(raw: unknown, expectedState: string): string {
  const [, code = '', state] = /^([^#]+)#(.*)$/s.exec(String(raw ?? '').trim()) ?? [];
  return expectedState && state === expectedState && /^[!-~]+$/.test(code) ? code : '';
}

interface TokenAnswer {
  readonly bundle: ClaudeBundle;
  readonly meta: ClaudeTokenMeta;
}

export function parseTokenResponse(answer: unknown, now = Date.now()): TokenAnswer | undefined {
  const fields = asRecord(answer);
  const accessToken = textOf(fields.access_token).trim();
  if (!accessToken) return undefined;
  const ends = (seconds: unknown, otherwise: number) => {
    const life = Number(seconds);
    return now + (Number.isFinite(life) && life > 0 ? life * 1000 : otherwise);
  };
  const account = asRecord(fields.account);
  const organization = asRecord(fields.organization);
  return {
    bundle: {
      accessToken,
      refreshToken: textOf(fields.refresh_token),
      expiresAt: ends(fields.expires_in, 0),
      refreshTokenExpiresAt: ends(fields.refresh_token_expires_in, OAUTH.DEFAULT_REFRESH_TTL_MS),
      scopes: textOf(fields.scope).split(/\s+/).filter(Boolean),
      clientId: OAUTH.CLIENT_ID,
      legacy: false,
    },
    meta: {
      needsRelogin: false,
      ...filled({
        email: textOf(account.email_address),
        accountUuid: String(account.uuid ?? ''),
        orgName: textOf(organization.name),
        orgUuid: String(organization.uuid ?? ''),
      }),
    },
  };
}

/** The object itself or the one its text holds; an empty one for anything else. */
export const asRecord = (value: unknown): Readonly<Record<string, unknown>> =>
  recordOf(typeof value === 'string' ? parseRecord(value) : value);

/** Only the fields that say something. */
export const filled = <Fields extends Record<string, string>>(fields: Fields): Partial<Fields> =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== '')) as Partial<Fields>;

export const authHeaders = (token: string): Record<string, string> => ({
  Authorization: `Bearer ${token}`,
  'anthropic-beta': OAUTH.BETA_HEADER,
  'Content-Type': 'application/json',
  'Cache-Control': 'no-cache',
  'User-Agent': OAUTH.USER_AGENT,
});

interface HttpAnswer {
  readonly status: number;
  readonly text: string;
}

/** One request and its whole answer; nothing when there is no answer, whatever the reason. */
export async function httpJson(
  method: string,
  url: string,
  headers: Record<string, string>,
  body?: unknown,
): Promise<HttpAnswer | undefined> {
  try {
    const content = body === undefined ? {} : { body: JSON.stringify(body) };
    const options: RequestInit = { method, headers, redirect: 'manual', ...content };
    const response = await fetchWithTimeout(url, options, OAUTH.HTTP_TIMEOUT_MS);
    return { status: response.status, text: await response.text() };
  } catch {
    return undefined;
  }
}

/** The token service takes JSON, not a form. */
export const askForToken = (fields: Record<string, string>): Promise<HttpAnswer | undefined> => {
  const headers = { 'Content-Type': 'application/json', 'User-Agent': OAUTH.USER_AGENT };
  return httpJson('POST', OAUTH.TOKEN_URL, headers, fields);
};

type Exchange = ({ readonly ok: true } & TokenAnswer) | { readonly ok: false; readonly error: string };

/** Trades a code for a login. Whether the login is kept is the caller's decision. */
export async function exchangeCode(request: AuthRequest & { readonly code: string }): Promise<Exchange> {
  const answer = await askForToken({
    grant_type: 'authorization_code',
    code: request.code,
    redirect_uri: request.redirectUri,
    client_id: OAUTH.CLIENT_ID,
    code_verifier: request.verifier,
    state: request.state,
  });
  if (!answer) return { ok: false, error: t('main.oauth.noConnection') };
  if (answer.status !== 200) {
    log(`[claude] login refused with status ${answer.status}`);
    return { ok: false, error: t('main.oauth.serverRejected', { status: answer.status }) };
  }
  const login = parseTokenResponse(answer.text);
  return login ? { ok: true, ...login } : { ok: false, error: t('main.oauth.badResponse') };
}
