import { rmSync } from 'node:fs';
import { StringDecoder } from 'node:string_decoder';
import type { ConnectionAnswer } from '../../../../shared/channels/connections.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { attempt } from '../../../core/attempt.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import { t } from '../../../core/i18n.ts';
import { type OpenPty, openPtyToTheEnd, type Pty } from '../../../core/open-pty.ts';
import { buildEnv, redactSecrets } from '../../../core/safe/index.ts';
import { createTermScreen } from '../../../core/term-screen.ts';
import { freshLoginHome } from '../../engines/engine-homes.ts';
import { type LoginEvent, tell, tellLoginError } from './claude-login.ts';
import { findCodeRefusal, findLoginAddress } from './claude-setup-token.ts';
import {
  findSetupToken,
  findSetupTokenOnScreen,
  readCredsFileToken,
  saveClaudeToken,
} from './claude-token.ts';

const OUTPUT_MAX = 524_288;
const OUTPUT_KEPT = 262_144;
const SCREEN_POLL_MS = 500;
const LIFETIME_MS = 600_000;
const ADDRESS_WAIT_MS = 60_000;
const CODE_WAIT_MS = 60_000;
const ENTER_AFTER_MS = 300;
/** In the program's refusal of a code that never reached the service. */
const UNREACHED = /[Nn]etwork|[Tt]ime(?:d )?-?out|socket|ECONN|ENOTFOUND|ENET|EAI_AGAIN/;

/** A running login that a newer one or a logout may end; a cancelled one stores and reports nothing. */
export interface LoginProcess {
  cancelled: boolean;
  readonly ended: Promise<void>;
  stop(): void;
  /** After a failure, why the program gave up. */
  lastWords?(): string;
  /** Answers when the token is stored, or the login is over. */
  submit?(code: string): Promise<ConnectionAnswer>;
}

interface SetupLogin {
  readonly process: LoginProcess;
  readonly answer: Promise<ConnectionAnswer>;
}

/** Lets the program log in by its own command, and reads the long-lived token off its screen. */
export function startClaudeLogin(event: LoginEvent, openPty: OpenPty, program: string): SetupLogin {
  const home = freshLoginHome();
  let pty: Pty;
  try {
    const env = { ...buildEnv(), CLAUDE_CONFIG_DIR: home };
    pty = openPtyToTheEnd(openPty, program, ['setup-token'], { env, cwd: home, cols: 400, rows: 50 });
  } catch (error) {
    rmSync(home, { recursive: true, force: true });
    const err = messageOf(error);
    tellLoginError(event, t('main.app.claudeLoginStartFail', { err }));
    const process = { cancelled: true, ended: Promise.resolve(), stop() {} };
    return { process, answer: Promise.resolve({ ok: false, error: err }) };
  }

  const ended = new Promise<void>((resolve) => pty.onExit(() => resolve()));
  const process: LoginProcess = {
    cancelled: false,
    ended,
    stop: () => pty.stop(),
    submit,
  };
  const reader = createTokenReader();
  let handled = false;
  let stored = false;
  let storeError: string | undefined;
  let asked: { output: string; answer(answer: ConnectionAnswer): void } | undefined;

  function submit(code: string): Promise<ConnectionAnswer> {
    if (asked) return Promise.resolve({ ok: false, error: t('main.app.loginFinishingOrCanceled') });
    pty.write(code);
    // The program takes a long text for a paste, and an Enter that comes with it for a part of the code.
    setTimeout(() => attempt('[claude] login code', () => pty.write('\r')), ENTER_AFTER_MS).unref();
    const timer = awakeLimit(() => giveUp(t('main.app.codeNoAnswer')), CODE_WAIT_MS).unref();
    return new Promise<ConnectionAnswer>((answer) => {
      asked = { output: '', answer };
    }).finally(() => clearTimeout(timer));
  }

  function giveUp(error: string): void {
    asked?.answer({ ok: false, error: redactSecrets(error), loginDead: true });
    process.cancelled = true;
    pty.stop();
  }

  function watchCode(chunk: string | Uint8Array): void {
    if (!asked || handled || process.cancelled) return;
    asked.output = (asked.output + Buffer.from(chunk).toString()).slice(-OUTPUT_KEPT);
    const refusal = findCodeRefusal(asked.output);
    if (refusal)
      giveUp(
        UNREACHED.test(refusal) ? t('main.oauth.noConnection') : t('conn.codeRejected', { error: refusal }),
      );
  }

  function finishWithToken(token: string | undefined): void {
    if (!token?.trim() || handled || process.cancelled) return;
    handled = true;
    clearInterval(poll);
    try {
      saveClaudeToken(token, {});
      stored = true;
    } catch (error) {
      // The window has its answer already: the failure must not pass in silence.
      storeError = messageOf(error);
      tellLoginError(event, storeError);
    }
    asked?.answer(storeError ? { ok: false, error: storeError, loginDead: true } : { ok: true });
    tell(event, 'connections:changed');
    pty.stop();
  }

  const poll = setInterval(() => finishWithToken(reader.settledOnScreen()), SCREEN_POLL_MS).unref();
  const limit = setTimeout(() => pty.stop(), LIFETIME_MS).unref();
  const answer = new Promise<ConnectionAnswer>((resolve) => {
    const waits = { ok: true, needsCode: true, note: t('main.app.loginConfirmBrowserCatch') } as const;
    const patience = setTimeout(() => resolve(waits), ADDRESS_WAIT_MS).unref();
    let url: string | undefined;
    pty.onData((chunk) => {
      finishWithToken(reader.read(chunk));
      watchCode(chunk);
      url ??= reader.address();
      if (url) resolve({ ...waits, url });
    });
    void ended.then(() => {
      clearInterval(poll);
      clearTimeout(limit);
      clearTimeout(patience);
      finishWithToken(reader.last() ?? readCredsFileToken(home));
      rmSync(home, { recursive: true, force: true });
      const why = t(process.cancelled ? 'main.app.loginCanceled' : 'main.app.loginNoTokenRetry');
      if (asked) asked.answer({ ok: false, error: why, loginDead: true });
      else if (!stored && !storeError && !process.cancelled)
        tellLoginError(event, t('main.app.loginNoTokenBrowser'), true);
      resolve(stored ? { ok: true } : { ok: false, error: storeError ?? t('main.app.loginNoTokenRetry') });
    });
  });
  return { process, answer };
}

/** Looks for the token in the plain output first, then on the screen, where redrawn pieces come together. */
function createTokenReader() {
  const screen = createTermScreen();
  const decoder = new StringDecoder('utf8');
  let output = '';
  let seen: string | undefined;
  return {
    read(chunk: string | Uint8Array): string | undefined {
      output += typeof chunk === 'string' ? chunk : decoder.write(Buffer.from(chunk));
      const token = findSetupToken(output, false);
      if (token) return token;
      attempt('[claude] login screen', () => screen.feed(chunk));
      // The program draws its frame again and again: the newest one always holds the token.
      if (output.length > OUTPUT_MAX) output = output.slice(-OUTPUT_KEPT);
      return undefined;
    },
    /** A token that is still being drawn looks whole as well: it counts when it stayed as it was. */
    settledOnScreen(): string | undefined {
      const before = seen;
      seen = findSetupTokenOnScreen(screen);
      return seen === before ? seen : undefined;
    },
    address: () => findLoginAddress(output),
    last: () => findSetupToken(output, true) ?? findSetupTokenOnScreen(screen),
  };
}
