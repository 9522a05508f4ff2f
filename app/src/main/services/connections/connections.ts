/*
 * Answers the page's requests to install an engine, log in, log out, pass on a code and tell the
 * status. Codex and GPT share one login, which runs as a program; Claude logs in through the
 * browser service or by its own command. A login that runs as a program is kept at module level,
 * so that a later login or a Claude logout can cancel it and the status can show it. Failures
 * reach the page as answers with an error, not as rejections.
 */
import {
  type ConnectionAnswer,
  type ConnectionEngine,
  connectionsBridge,
  type LoginStatus,
} from '../../../shared/channels/connections.ts';
import { messageOf } from '../../../shared/errors.ts';
import { findBin } from '../../core/cli-paths.ts';
import { t } from '../../core/i18n.ts';
import type { OpenPty } from '../../core/open-pty.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { claudeStatus, resetUsageCache } from '../claude/login/claude-account.ts';
import {
  cancelClaudeOAuthLogin,
  type LoginEvent,
  startClaudeLoginOAuth,
  submitOAuthCode,
  tell,
} from '../claude/login/claude-login.ts';
import { resetAuthCache } from '../claude/login/claude-oauth.ts';
import { isOAuthSet } from '../claude/login/claude-oauth-protocol.ts';
import { type LoginProcess, startClaudeLogin } from '../claude/login/claude-setup-login.ts';
import { deleteClaudeToken } from '../claude/login/claude-token.ts';
import { removeLeftovers } from '../engines/engine-homes.ts';
import { type CodexLoginPort, removeCodexLogin, startCodexLogin, stopServer } from './codex-login.ts';

/** The login in the browser; without it the program logs in by its own command, under a pseudo-terminal. */
const CLAUDE_LOGIN_OAUTH = true;

interface ConnectionsDeps {
  openExternal(url: string): Promise<unknown>;
  readonly installer: {
    installed(engine: ConnectionEngine): boolean;
    /** The line that the person runs, where the workspace has no installer. */
    installLine(engine: ConnectionEngine): string | undefined;
    install(engine: ConnectionEngine): Promise<ConnectionAnswer>;
  };
  /** Ends every Claude process: they carry the login that is left. */
  killClaude(): unknown;
  readonly codex: CodexLoginPort;
  readonly openPty?: OpenPty;
}

/**
 * Set only until a login has given its first answer. After that a new login isn't refused but
 * cancels the one still running.
 */
let loginBusy = false;
/**
 * Holds only logins that run as a program; the one through the browser service is cancelled by its
 * own function.
 */
let loginProcess: LoginProcess | undefined;
/** Why the last ChatGPT login came to nothing. */
let signInError = '';

const refuse = (key: string): ConnectionAnswer => ({ ok: false, error: t(key) });
const failed = (error: unknown): ConnectionAnswer => ({
  ok: false,
  error: messageOf(error),
});
/**
 * The type says nothing about what a page really sends, so the value is checked when it arrives.
 */
const isEngine = (engine: unknown): engine is ConnectionEngine =>
  engine === 'claude' || engine === 'codex' || engine === 'gpt';

/** Ends whatever login is under way: its late result is not stored and not reported. */
export function cancelLogins(): void {
  cancelClaudeOAuthLogin();
  const process = loginProcess;
  // Cleared before the stop, so that the handler in `take` no longer knows this process and its
  // last words don't become a sign-in error.
  loginProcess = undefined;
  if (!process) return;
  // Marked before the stop, because a program may still deliver a login while it ends.
  process.cancelled = true;
  try {
    process.stop();
  } catch {}
}

function take(process: LoginProcess): void {
  loginProcess = process;
  signInError = '';
  void process.ended.then(() => {
    // An old process may end after a new one has taken its place. If A is cancelled, B is taken
    // and then A ends, B must stay the current login and A's last words must not be shown.
    if (loginProcess !== process) return;
    loginProcess = undefined;
    signInError = process.lastWords?.() ?? '';
  });
}

export function register<Event extends LoginEvent>(registry: Registry<Event>, deps: ConnectionsDeps): void {
  removeLeftovers();

  // `catch` sees only rejections, so `work` has to be async: then a throw on its first line
  // becomes an answer, too.
  const caught =
    <Argument>(work: (event: Event, argument: Argument) => Promise<ConnectionAnswer>) =>
    (event: Event, argument: Argument) =>
      work(event, argument).catch(failed);
  const forEngine = (work: (event: Event, engine: ConnectionEngine) => Promise<ConnectionAnswer>) =>
    caught<ConnectionEngine>(async (event, engine) =>
      isEngine(engine) ? work(event, engine) : refuse('main.app.unknownAgent'),
    );

  serve(registry, connectionsBridge, {
    connectionsStatus: () => statusOfAll(deps),
    installEngine: forEngine(async (event, engine) => {
      // Caught here as well, so that the page is told to look again even after a failed install.
      const result = await deps.installer.install(engine).catch(failed);
      tell(event, 'connections:changed');
      return result;
    }),
    login: forEngine(async (event, engine) => {
      // No await stands between this check and the next line, so two requests can't both get
      // through.
      if (loginBusy) return { ok: false, error: t('main.app.loginBusy'), busy: true };
      loginBusy = true;
      try {
        cancelLogins();
        return await startLogin(deps, event, engine);
      } finally {
        loginBusy = false;
      }
    }),
    logout: forEngine(async (event, engine) => {
      if (engine === 'claude') logoutClaude(deps);
      else {
        // The server goes before the file, since it holds the login in memory and would go on with
        // it.
        await stopServer(deps.codex);
        removeCodexLogin();
        tell(event, 'connections:changed');
      }
      return { ok: true };
    }),
    submitClaudeCode: caught<string>(async (_event, text) => submitCode(String(text ?? '').trim())),
  });
}

async function statusOfAll(deps: ConnectionsDeps): Promise<Record<ConnectionEngine, LoginStatus>> {
  const marked = (engine: ConnectionEngine, status: LoginStatus): LoginStatus => {
    if (deps.installer.installed(engine)) return status;
    const installLine = deps.installer.installLine(engine);
    return { ...status, notInstalled: true, ...(installLine && { installLine }) };
  };
  // One login serves Codex and GPT, and each question starts a program.
  const login = await deps.codex.codexLoginStatus('codex');
  const claude = await claudeStatus();
  // Renewal is offered only for a login by token, and only where the browser login is set up.
  const canRenew = claude.method === 'token' && logsInByBrowser();
  // A process without `submit` takes no code, which is the case for a Codex login. Without this
  // test a Claude login under way would show as one of ChatGPT.
  const isSigningIn = loginProcess && !loginProcess.submit;
  const chatGpt = {
    ...login,
    ...(isSigningIn && { signingIn: true as const }),
    ...(signInError && { signInError }),
  };
  return {
    claude: marked('claude', canRenew ? { ...claude, canRenew } : claude),
    codex: marked('codex', chatGpt),
    gpt: marked('gpt', chatGpt),
  };
}

/** Where the login service isn't set up, the program's own login still works. */
const logsInByBrowser = () => CLAUDE_LOGIN_OAUTH && isOAuthSet();

async function startLogin<Event extends LoginEvent>(
  deps: ConnectionsDeps,
  event: Event,
  engine: ConnectionEngine,
): Promise<ConnectionAnswer> {
  const { codex, openExternal, openPty } = deps;
  if (engine !== 'claude') {
    const changed = () => tell(event, 'connections:changed');
    const login = await startCodexLogin({ ...codex, openExternal, changed });
    // Taken before the answer is there, which may need a minute, so that the login can be
    // cancelled meanwhile.
    take(login.process);
    return login.answer;
  }
  // Without a pseudo-terminal the program's own login can't run, so the browser way is used even
  // where it isn't set up.
  if (logsInByBrowser() || !openPty) return startClaudeLoginOAuth(event, openExternal);
  const login = startClaudeLogin(event, openPty, findBin('claude'));
  take(login.process);
  const answer = await login.answer;
  // On macOS the program opens it; elsewhere it is given no screen.
  if (answer.ok && answer.url && process.platform !== 'darwin')
    void openExternal(answer.url).catch(() => undefined);
  return answer;
}

/** First whatever could still store a login, then the login itself, then those who work with it. */
function logoutClaude({ killClaude }: { killClaude(): unknown }): void {
  cancelLogins();
  deleteClaudeToken();
  resetAuthCache();
  resetUsageCache();
  killClaude();
}

async function submitCode(text: string): Promise<ConnectionAnswer> {
  if (!text) return refuse('main.app.emptyCode');
  // The browser login is asked first; without an answer from it the code goes to the program.
  const answer = submitOAuthCode(text);
  if (answer) return answer;
  // Also reached while a Codex login runs, since that one has no `submit`.
  if (!loginProcess?.submit) return { ok: false, error: t('main.app.loginNotStarted'), loginDead: true };
  return loginProcess.submit(text);
}
