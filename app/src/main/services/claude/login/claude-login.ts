import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { ConnectionAnswer, LateLoginError } from '../../../../shared/channels/connections.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { t } from '../../../core/i18n.ts';
import { SERVICES_FILE } from '../../../core/outside-services.ts';
import { encryptionTrusted, redactSecrets } from '../../../core/safe/index.ts';
import type { PageHandle } from '../../../core/shell-types.ts';
import { box } from '../../settings/secret-box.ts';
import { resetUsageCache } from './claude-account.ts';
import { fetchClaudeProfile } from './claude-oauth.ts';
import {
  buildAuthUrl,
  exchangeCode,
  isOAuthSet,
  OAUTH,
  oauthState,
  parseCallbackCode,
  pkceVerifier,
} from './claude-oauth-protocol.ts';
import { saveClaudeToken } from './claude-token.ts';

const LIFETIME_MS = 300_000;
const CALLBACK_PATH = '/callback';

/** The window that asked for the login: only it hears how the login goes on. */
export interface LoginEvent {
  readonly sender: PageHandle;
}

type OpenExternal = (url: string) => Promise<unknown>;

interface Session {
  readonly verifier: string;
  readonly state: string;
  readonly event: LoginEvent;
  redirectUri: string;
  server: Server | undefined;
  timer: NodeJS.Timeout | undefined;
  exchanging: boolean;
}

// A session that no longer stands here was left: a late code or answer changes nothing.
let current: Session | undefined;
const isCurrent = (session: Session) => current === session;

export function tell({ sender }: LoginEvent, channel: string): void {
  if (!sender.isDestroyed()) sender.send(channel);
}

export function tellLoginError({ sender }: LoginEvent, text: string, loginDead = false): void {
  const error: LateLoginError = { text: redactSecrets(text), loginDead };
  if (!sender.isDestroyed()) sender.send('claude:loginError', error);
}

export function cancelClaudeOAuthLogin(): void {
  clearTimeout(current?.timer);
  closeServer(current?.server);
  current = undefined;
}

function loginCancelledResult(server?: Server): ConnectionAnswer {
  closeServer(server);
  return { ok: false, error: t('main.oauth.cancelled') };
}

function closeServer(server: Server | undefined): void {
  try {
    server?.close();
  } catch {}
}

/** Sends the person to the browser and waits there for the code; without a local port the person pastes it. */
export async function startClaudeLoginOAuth(
  event: LoginEvent,
  openExternal: OpenExternal,
): Promise<ConnectionAnswer> {
  if (!encryptionTrusted(box)) return { ok: false, error: t('main.app.osEncFailLogin') };
  if (!isOAuthSet()) return { ok: false, error: t('main.oauth.notSet', { file: SERVICES_FILE }) };
  cancelClaudeOAuthLogin();
  const session: Session = {
    verifier: pkceVerifier(),
    state: oauthState(),
    event,
    redirectUri: OAUTH.MANUAL_REDIRECT_URL,
    server: undefined,
    timer: undefined,
    exchanging: false,
  };
  current = session;
  session.timer = setTimeout(() => {
    if (!isCurrent(session)) return;
    cancelClaudeOAuthLogin();
    tellLoginError(event, t('main.app.loginTimedOut'), true);
  }, LIFETIME_MS).unref();

  const server = await listen((request, response) => answerCallback(session, request, response));
  if (!isCurrent(session)) return loginCancelledResult(server);
  if (server) {
    session.server = server;
    session.redirectUri = `http://localhost:${(server.address() as AddressInfo).port}${CALLBACK_PATH}`;
  }
  // The answer doesn't wait for the browser: the window shows the field for the code at once.
  openExternal(buildAuthUrl({ ...session, mode: 'claudeai' })).catch(() =>
    tellLoginError(event, t('main.app.loginOpenBrowserFail')),
  );
  return { ok: true, needsCode: true, note: t('main.app.loginConfirmBrowserCatch') };
}

type Answer = (request: IncomingMessage, response: ServerResponse) => void;

/** A server on a free port of this machine only; nothing when there can't be one. */
function listen(answer: Answer): Promise<Server | undefined> {
  return new Promise((resolve) => {
    const server = createServer(answer);
    server.on('error', () => {
      closeServer(server);
      resolve(undefined);
    });
    server.listen(0, '127.0.0.1', () => resolve(server));
  });
}

function answerCallback(session: Session, request: IncomingMessage, response: ServerResponse): void {
  const target = `http://localhost${request.url ?? ''}`;
  if (!URL.canParse(target)) return void response.writeHead(400).end();
  const { pathname, searchParams } = new URL(target);
  if (pathname !== CALLBACK_PATH) return void response.writeHead(404).end('Not found');
  const given = searchParams.get('code') ?? '';
  const raw = given.includes('#') ? given : `${given}#${searchParams.get('state') ?? ''}`;
  const code = isCurrent(session) ? parseCallbackCode(raw, session.state) : '';
  const text = t(code ? 'main.app.callbackOk' : 'main.app.callbackFail');
  response.writeHead(code ? 200 : 400, { 'Content-Type': 'text/html; charset=utf-8', Connection: 'close' });
  response.end(`<!doctype html><meta charset="utf-8"><title>VARNOLT</title><p>${text}</p>`);
  if (code) void finishExchange(session, code);
}

/** Takes a pasted code to the waiting session; nothing when no session waits. */
export function submitOAuthCode(text: string): Promise<ConnectionAnswer> | undefined {
  if (!current) return undefined;
  const code = parseCallbackCode(text, current.state);
  if (!code) return Promise.resolve({ ok: false, error: t('main.app.codeMismatch') });
  return finishExchange(current, code);
}

async function finishExchange(session: Session, code: string): Promise<ConnectionAnswer> {
  if (session.exchanging || !isCurrent(session))
    return { ok: false, error: t('main.app.loginFinishingOrCanceled') };
  session.exchanging = true;
  const login = await exchangeCode({ ...session, code });
  if (!isCurrent(session)) return { ok: false, error: t('main.app.loginCanceled') };
  const error = login.ok ? store(login) : login.error;
  if (error !== undefined) {
    session.exchanging = false;
    tellLoginError(session.event, error);
    return { ok: false, error };
  }
  cancelClaudeOAuthLogin();
  resetUsageCache();
  tell(session.event, 'connections:changed');
  void fetchClaudeProfile().then(
    (meta) => meta && tell(session.event, 'connections:changed'),
    () => undefined,
  );
  return { ok: true };
}

function store({
  bundle,
  meta,
}: Extract<Awaited<ReturnType<typeof exchangeCode>>, { ok: true }>): string | undefined {
  try {
    saveClaudeToken(bundle, meta);
    return undefined;
  } catch (error) {
    return messageOf(error);
  }
}
