import { textOf } from '../../../../shared/values.ts';
import { attempt } from '../../../core/attempt.ts';
import { log } from '../../../core/log.ts';
import { type ClaudeBundle, isLoginInUse, writeCredsFile } from './claude-creds-file.ts';
import {
  askForToken,
  asRecord,
  authHeaders,
  filled,
  httpJson,
  OAUTH,
  parseTokenResponse,
} from './claude-oauth-protocol.ts';
import {
  type ClaudeTokenMeta,
  claudeTokenMeta,
  loadClaudeBundle,
  saveTokenMeta,
  storeRefreshed,
} from './claude-token.ts';

type Refresh = { readonly ok: true } | { readonly ok: false; readonly reason: string };

let refreshing: Promise<Refresh> | undefined;
/** The access token that the service refused in a turn, whatever its expiry time says. */
let refused = '';
let askedForTier = false;
let onAuthChanged: (() => void) | undefined;

/** Called when the service ended a login that the windows still show as good. */
export function setOnAuthChanged(callback: unknown): void {
  onAuthChanged = typeof callback === 'function' ? (callback as () => void) : undefined;
}

/** After a logout nobody waits for a refresh of the login that was left. */
export function resetAuthCache(): void {
  refreshing = undefined;
  askedForTier = false;
}

export const isTokenExpired = (bundle: ClaudeBundle | null | undefined): boolean =>
  !bundle?.accessToken ||
  bundle.accessToken === refused ||
  Date.now() + OAUTH.REFRESH_SKEW_MS >= (Number(bundle.expiresAt) || 0);

/** The service refused this token in a turn. True when another one is there, or can be had. */
export function refuseToken(token: string): boolean {
  const bundle = loadClaudeBundle();
  if (bundle && bundle.accessToken === token) refused = token;
  return Boolean(bundle && (bundle.accessToken !== token || bundle.refreshToken));
}

/**
 * The token was refused once more, after a renewal. Where that got no answer, the login may still be good; else only the
 * person can sign in again. True when it is over.
 */
export function endRefusedLogin(token: string): boolean {
  const bundle = loadClaudeBundle();
  if (bundle?.refreshToken && token === refused) return false;
  if (bundle && !claudeTokenMeta()?.needsRelogin) setNeedsRelogin(true);
  return true;
}

/** A turn has worked with the login. */
export function noteGoodLogin(): void {
  if (claudeTokenMeta()?.needsRelogin) setNeedsRelogin(false);
}

function setNeedsRelogin(needsRelogin: boolean): void {
  saveTokenMeta({ needsRelogin });
  attempt('[claude] login change not announced', () => onAuthChanged?.());
}

/** A refresh token serves once: everybody who needs a refresh gets the same one. */
export function refreshAccessToken(): Promise<Refresh> {
  if (refreshing) return refreshing;
  const refresh = refreshOnce().finally(() => {
    if (refreshing === refresh) refreshing = undefined;
  });
  refreshing = refresh;
  return refresh;
}

async function refreshOnce(): Promise<Refresh> {
  const failed = (reason: string): Refresh => ({ ok: false, reason });
  const old = loadClaudeBundle();
  if (!old?.refreshToken) return failed('no_refresh');
  const answer = await askForToken({
    grant_type: 'refresh_token',
    refresh_token: old.refreshToken,
    client_id: old.clientId || OAUTH.CLIENT_ID,
    scope: old.scopes.join(' '),
  });
  // A logout or a new login came meanwhile: it must not be undone.
  if (loadClaudeBundle()?.refreshToken !== old.refreshToken) return failed('cancelled');
  if (!answer) return failed('network');
  if (answer.status === 400 || answer.status === 401) {
    endLogin(old);
    return failed('relogin');
  }
  if (answer.status !== 200) {
    log(`[claude] refresh answered with status ${answer.status}`);
    return failed(`http_${answer.status}`);
  }
  const fresh = parseTokenResponse(answer.text)?.bundle;
  if (!fresh) return failed('bad_response');
  const login = {
    ...fresh,
    refreshToken: fresh.refreshToken || old.refreshToken,
    scopes: fresh.scopes.length > 0 ? fresh.scopes : old.scopes,
  };
  storeRefreshed(login);
  // Running programs read it anew before theirs ends.
  if (isLoginInUse()) attempt('[claude] running programs keep their old login', () => writeCredsFile(login));
  saveTokenMeta({ needsRelogin: false });
  return { ok: true };
}

function endLogin(bundle: ClaudeBundle): void {
  storeRefreshed({ ...bundle, refreshToken: '' });
  setNeedsRelogin(true);
}

/** The token to use now; the empty text means that nobody is logged in. */
export async function getValidAccessToken(): Promise<string> {
  let bundle = loadClaudeBundle();
  if (bundle?.refreshToken && isTokenExpired(bundle)) {
    await refreshAccessToken();
    bundle = loadClaudeBundle();
  }
  return bundle && (bundle.legacy || !isTokenExpired(bundle)) ? bundle.accessToken : '';
}

/** Asks the service whose login it is, and keeps what it says. */
export async function fetchClaudeProfile(): Promise<ClaudeTokenMeta | undefined> {
  const bundle = loadClaudeBundle();
  if (!bundle?.refreshToken || !bundle.scopes.includes('user:profile')) return undefined;
  const token = await getValidAccessToken();
  const answer = token ? await httpJson('GET', OAUTH.PROFILE_URL, authHeaders(token)) : undefined;
  if (answer?.status !== 200) return undefined;
  // A logout or another login came meanwhile: these are not its facts.
  if (loadClaudeBundle()?.accessToken !== token) return undefined;
  const profile = asRecord(answer.text);
  const account = asRecord(profile.account);
  const organization = asRecord(profile.organization);
  const kind = /^claude_(.*)$/.exec(textOf(organization.organization_type))?.[1] ?? '';
  const meta = filled({
    email: textOf(account.email),
    accountUuid: String(account.uuid ?? ''),
    orgUuid: String(organization.uuid ?? ''),
    plan: textOf(profile.subscriptionType) || kind,
    planTier: textOf(organization.rate_limit_tier),
  });
  if (Object.keys(meta).length === 0) return undefined;
  saveTokenMeta(meta);
  return meta;
}

/** The tier only decorates the limits: it is asked for once in a run. */
export async function ensureClaudePlanTier(): Promise<void> {
  if (askedForTier || claudeTokenMeta()?.planTier) return;
  askedForTier = true;
  await fetchClaudeProfile().catch(() => undefined);
}
