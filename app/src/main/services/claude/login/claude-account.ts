import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import type { LoginStatus } from '../../../../shared/channels/connections.ts';
import type { ClaudeUsageAnswer } from '../../../../shared/claude-limits.ts';
import { textOf } from '../../../../shared/values.ts';
import { t } from '../../../core/i18n.ts';
import { buildEnv } from '../../../core/safe/index.ts';
import type { ClaudeBundle } from './claude-creds-file.ts';
import { ensureClaudePlanTier, getValidAccessToken } from './claude-oauth.ts';
import { asRecord, authHeaders, filled, httpJson, OAUTH } from './claude-oauth-protocol.ts';
import { type ClaudeTokenMeta, claudeTokenMeta, loadClaudeBundle } from './claude-token.ts';

// The service answers 429 when it is asked more often.
const USAGE_THROTTLE_MS = 180_000;
const KEYCHAIN_TIMEOUT_MS = 5_000;

/** What a window may know of the login: never a token. */
function claudeStatusPayload(bundle: ClaudeBundle | null, meta?: ClaudeTokenMeta | null): LoginStatus {
  if (!bundle?.accessToken) return { ok: false, detail: t('main.conn.off') };
  const facts = asRecord(meta);
  const email = textOf(facts.email);
  const line = (key: string) => t(key) + (email && ` · ${email}`);
  if (facts.needsRelogin)
    return { ok: false, needsRelogin: true, detail: line('main.conn.stale'), ...filled({ email }) };
  return {
    ok: true,
    detail: line('main.conn.on'),
    method: bundle.legacy ? 'token' : 'oauth',
    ...filled({ email, orgName: textOf(facts.orgName), plan: textOf(facts.plan) }),
  };
}

export const claudeStatus = async (): Promise<LoginStatus> =>
  claudeStatusPayload(loadClaudeBundle(), claudeTokenMeta());

interface UsageCredentials {
  readonly token: string;
  readonly plan: string | null;
  readonly planTier: string | null;
}

export async function getClaudeCreds(): Promise<UsageCredentials | null> {
  const bundle = loadClaudeBundle();
  if (!bundle) return null;
  if (bundle.legacy) return keychainCredentials();
  // The keychain's login may be another account's: its limits are not shown for this one.
  if (!bundle.refreshToken || !bundle.scopes.includes('user:profile')) return null;
  const token = await getValidAccessToken();
  if (!token) return null;
  await ensureClaudePlanTier();
  const { plan, planTier } = claudeTokenMeta() ?? {};
  return { token, plan: plan ?? null, planTier: planTier ?? null };
}

/** Read only: a setup token may run turns but not ask for the limits, the program's own login may. */
async function keychainCredentials(): Promise<UsageCredentials | null> {
  try {
    const question = ['find-generic-password', '-s', 'Claude Code-credentials', '-w'];
    const options = { timeout: KEYCHAIN_TIMEOUT_MS, env: buildEnv() };
    const { stdout } = await promisify(execFile)('security', question, options);
    const { accessToken, subscriptionType } = asRecord(asRecord(stdout.trim()).claudeAiOauth);
    const token = textOf(accessToken);
    return token ? { token, plan: textOf(subscriptionType) || null, planTier: null } : null;
  } catch {
    return null;
  }
}

let cache: { at: number; value: ClaudeUsageAnswer | null } = { at: 0, value: null };

/** After a change of the login the limits of the other account are never shown. */
export function resetUsageCache(): void {
  cache = { at: 0, value: null };
}

export async function fetchClaudeUsage(): Promise<ClaudeUsageAnswer | null> {
  if (Date.now() - cache.at < USAGE_THROTTLE_MS) return cache.value;
  const asked = cache;
  const credentials = await getClaudeCreds();
  if (!credentials) return null;
  const answer = await httpJson('GET', OAUTH.USAGE_URL, authHeaders(credentials.token));
  const value = answer?.status === 200 ? usageOf(answer.text, credentials) : null;
  // Another account logged in while the answer was on its way.
  if (cache !== asked) return cache.value;
  cache = { at: Date.now(), value };
  return value;
}

function usageOf(text: string, { plan, planTier }: UsageCredentials): ClaudeUsageAnswer | null {
  const usage = asRecord(text) as ClaudeUsageAnswer;
  if (Object.keys(usage).length === 0) return null;
  return {
    limits: Array.isArray(usage.limits) ? usage.limits : null,
    five_hour: usage.five_hour ?? null,
    seven_day: usage.seven_day ?? null,
    seven_day_sonnet: usage.seven_day_sonnet ?? null,
    seven_day_opus: usage.seven_day_opus ?? null,
    plan,
    planTier,
  };
}
