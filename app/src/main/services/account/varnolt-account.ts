// The sign-in through the browser, and the one channel by which windows reach the account.
import { hostname } from 'node:os';
import { type AccountAnswer, type AccountOp, accountBridge } from '../../../shared/channels/account.ts';
import { messageOf } from '../../../shared/errors.ts';
import { recordOf, textOf } from '../../../shared/values.ts';
import { warn } from '../../core/log.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { accountAddress, call } from './account-call.ts';
import { cabinet, logout, owner, state } from './account-routes.ts';
import { deviceId, isUnset, randomId, remember, storeToken, who } from './account-store.ts';

const SCHEME = 'varnolt';
const CHECK_AFTER_MS = 3000;

interface AccountDeps {
  /** Makes this copy the one that gets the scheme's links. */
  takeLinks(scheme: string): unknown;
  openExternal(address: string): Promise<void>;
  bringForward(): void;
  tellPage(channel: string): void;
  /** Settles when nothing that the account pays for is being made any more. */
  paidWorkEnds(): Promise<unknown>;
}

export function createAccount(deps: AccountDeps) {
  /** The nonce of the sign-in that was begun last. It is good once, and only in this process. */
  let wait = '';

  async function browser(request: unknown): Promise<AccountAnswer> {
    if (isUnset()) return { error: 'unset' };
    deps.takeLinks(SCHEME);
    wait = randomId();
    const query = new URLSearchParams({
      device: deviceId(),
      state: wait,
      name: hostname().slice(0, 80),
      lang: textOf(recordOf(request).lang).slice(0, 5) || 'en',
    });
    await deps.openExternal(accountAddress(`/login?${query}`));
    return { ok: true };
  }

  /** Any program of this machine can send a link. Answers whether it signed the person in. */
  async function deepLink(link: string): Promise<boolean> {
    const url = URL.canParse(link) && new URL(link);
    if (!url || url.protocol !== `${SCHEME}:` || url.host !== 'login') return false;
    // Also for a link that is refused: the service's page may open it a second time.
    deps.bringForward();
    if (!wait || url.searchParams.get('state') !== wait) return false;
    wait = '';
    const code = (url.searchParams.get('code') ?? '').slice(0, 64);
    const { status, body } = await call(['POST', '/v1/login/exchange'], {
      body: { code, device: deviceId() },
    });
    if (status !== 200 || !textOf(body.token)) return false;
    storeToken(textOf(body.token));
    // Until the service says who this is, the new session has none of the former one's rights.
    remember('', false);
    await state();
    return true;
  }

  /** No window has asked for this work, so the page is told when it changes who is signed in. */
  async function unasked(work: () => Promise<unknown>): Promise<void> {
    try {
      const before = JSON.stringify(who());
      await work();
      if (JSON.stringify(who()) !== before) deps.tellPage(accountBridge.onAccountChanged.channel);
    } catch (error) {
      warn('[account]', messageOf(error));
    }
  }

  const OPS: Readonly<Record<AccountOp, (request: unknown) => Promise<AccountAnswer>>> = {
    state,
    browser,
    owner,
    cabinet,
    logout: async () => logout(deps.paidWorkEnds),
    who: async () => ({ ...who() }),
    profile: () => cabinet({ do: 'get' }).then(OPS.who),
  };

  function register(registry: Registry): void {
    serve(registry, accountBridge, {
      async varnoltAccount(_event, op, request) {
        if (typeof op !== 'string' || !Object.hasOwn(OPS, op)) return { error: 'denied' };
        return OPS[op](request).catch((error) => {
          warn(`[account] ${op}:`, messageOf(error));
          return { error: 'failed' };
        });
      },
    });
  }

  return {
    register,
    openLink: (link: string) => unasked(() => deepLink(link)),
    /** Keeps the account line and the owner's level fresh without any pane being opened. */
    checkSoon: () => void setTimeout(() => void unasked(state), CHECK_AFTER_MS).unref(),
  };
}
