// The login service behind Claude, as strict as the real one: a refresh token serves once, a spent one ends the login.
import type { IncomingMessage, ServerResponse } from 'node:http';
import { addServices } from '../loopback-service.ts';

const SESSION_MS = 5_000_000;

const tokenOf = (request: IncomingMessage): string | undefined =>
  /^Bearer (access-\d+)$/.exec(request.headers.authorization ?? '')?.[1];

export function createClaudeLogins() {
  const good = new Set<string>();
  /** Of each refresh token whether it is spent. */
  const refreshTokens = new Map<string, boolean>();
  let isEnded = false;
  let count = 0;
  const hooks: { onRenewal?: (() => void) | undefined } = {};
  let session = { percent: 0, resetsAt: Date.now() + SESSION_MS };

  function newLogin() {
    count += 1;
    good.add(`access-${count}`);
    refreshTokens.set(`refresh-${count}`, false);
    return {
      access_token: `access-${count}`,
      refresh_token: `refresh-${count}`,
      expires_in: 28_800,
      scope: 'user:profile user:inference',
      account: { email_address: 'me@example.com', uuid: 'u1' },
    };
  }

  function tokenFor({ grant_type, refresh_token = '' }: Record<string, string>) {
    if (grant_type === 'authorization_code') {
      isEnded = false;
      return newLogin();
    }
    const isSpent = refreshTokens.get(refresh_token) ?? true;
    refreshTokens.set(refresh_token, true);
    hooks.onRenewal?.();
    if (isSpent) good.clear();
    return isEnded || isSpent ? undefined : newLogin();
  }

  return {
    /** Called before a renewal is answered. */
    hooks,
    /** The number of tokens given out. */
    given: () => count,
    /** The service takes no access token any more that it has given out so far. */
    refuseAll: () => good.clear(),
    /** It ends the login for good: only the person can sign in again. */
    end(): void {
      isEnded = true;
      good.clear();
    },
    /** The account begins a new session of its subscription, and has used so much of it. */
    use(percent: number): void {
      session = { percent, resetsAt: Date.now() + SESSION_MS };
    },
    isUsedUp: (request: IncomingMessage): boolean => tokenOf(request) !== undefined && session.percent >= 100,
    /** What each answer to an account tells of its limit. One who comes with a key has none. */
    limitHeaders(request: IncomingMessage): Record<string, string> {
      if (tokenOf(request) === undefined) return {};
      const { percent, resetsAt } = session;
      const status = percent >= 100 ? 'rejected' : percent >= 80 ? 'allowed_warning' : 'allowed';
      const told = {
        status,
        reset: Math.floor(resetsAt / 1000),
        'representative-claim': 'five_hour',
        '5h-status': status,
        '5h-reset': Math.floor(resetsAt / 1000),
        '5h-utilization': percent / 100,
        // The program warns only when it hears which mark was passed.
        ...(percent >= 80 && { '5h-surpassed-threshold': 0.8 }),
      };
      return Object.fromEntries(
        Object.entries(told).map(([name, value]) => [`anthropic-ratelimit-unified-${name}`, String(value)]),
      );
    },
    /** Answers a request of the login service; false for any other one. */
    answer(request: IncomingMessage, response: ServerResponse, text: string): boolean {
      const say = (status: number, body: object) =>
        response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
      const token = tokenOf(request);
      if (request.url === '/v1/oauth/token') {
        const login = tokenFor(JSON.parse(text));
        say(login ? 200 : 400, login ?? { error: 'invalid_grant' });
      } else if (token !== undefined && !good.has(token))
        say(401, {
          type: 'error',
          error: { type: 'authentication_error', message: 'OAuth token has expired.' },
        });
      else if (request.url === '/api/oauth/usage')
        say(200, {
          limits: [
            {
              kind: 'session',
              percent: session.percent,
              resets_at: new Date(session.resetsAt).toISOString(),
            },
          ],
        });
      else if (request.url?.startsWith('/api/oauth/')) say(200, {});
      else return false;
      return true;
    },
  };
}

/** Points the workspace's Claude login at a double. */
export const pointClaudeLoginAt = (data: string, url: string): void =>
  addServices(data, {
    ...{ claudeConsentHost: url, claudePlatformHost: url, claudeApiHost: url },
    claudeClientId: 'client-1',
  });
