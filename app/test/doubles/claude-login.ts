// The login service behind Claude, as strict as the real one: a refresh token serves once, a spent one ends the login.
import type { IncomingMessage, ServerResponse } from 'node:http';
import { addServices } from '../loopback-service.ts';

export function createClaudeLogins() {
  const good = new Set<string>();
  /** Of each refresh token whether it is spent. */
  const refreshTokens = new Map<string, boolean>();
  let isEnded = false;
  let count = 0;
  const hooks: { onRenewal?: (() => void) | undefined } = {};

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
    /** Answers a request of the login service; false for any other one. */
    answer(request: IncomingMessage, response: ServerResponse, text: string): boolean {
      const say = (status: number, body: object) =>
        response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body));
      const token = /^Bearer (access-\d+)$/.exec(request.headers.authorization ?? '')?.[1];
      if (request.url === '/v1/oauth/token') {
        const login = tokenFor(JSON.parse(text));
        say(login ? 200 : 400, login ?? { error: 'invalid_grant' });
      } else if (token !== undefined && !good.has(token))
        say(401, {
          type: 'error',
          error: { type: 'authentication_error', message: 'OAuth token has expired.' },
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
