import { isLoginInUse } from './claude-creds-file.ts';
import { refreshAccessToken } from './claude-oauth.ts';
import { OAUTH } from './claude-oauth-protocol.ts';
import { loadClaudeBundle } from './claude-token.ts';

/** The login is renewed this long before a start of the program would do it. */
const LEAD_MS = 120_000;
const AGAIN_MS = 30_000;
const LONGEST_TIMER_MS = 2_147_483_647;

let timer: NodeJS.Timeout | undefined;

/** Renews the login of running programs in time: they can't do it, and without it the service refuses them. */
export function keepLoginFresh(pauseMs = 0): void {
  clearTimeout(timer);
  const login = isLoginInUse() ? loadClaudeBundle() : null;
  if (!login?.refreshToken) return;
  const left = login.expiresAt - OAUTH.REFRESH_SKEW_MS - LEAD_MS - Date.now();
  timer = setTimeout(() => void renew(), Math.min(Math.max(left, pauseMs), LONGEST_TIMER_MS)).unref();
}

async function renew(): Promise<void> {
  if (!isLoginInUse()) return;
  await refreshAccessToken();
  keepLoginFresh(AGAIN_MS);
}
