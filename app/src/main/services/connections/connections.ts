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

export interface ConnectionsDeps {
  openExternal(url: string): Promise<unknown>;
  readonly installer: {
    installed(engine: ConnectionEngine): boolean;
    install(engine: ConnectionEngine): Promise<ConnectionAnswer>;
  };
  /** Ends every Claude process: they carry the login that is left. */
  killClaude(): unknown;
  /** Missing while there is no Codex engine: its rows then stand as not connected. */
  readonly codex?: CodexLoginPort;
  readonly openPty?: OpenPty;
  /** Which of the two Claude logins is used. */
  readonly claudeOAuth?: boolean;
}

let loginBusy = false;
let loginProcess: LoginProcess | undefined;

const refuse = (key: string): ConnectionAnswer => ({ ok: false, error: t(key) });
const failed = (error: unknown): ConnectionAnswer => ({
  ok: false,
  error: messageOf(error),
});
const isEngine = (engine: unknown): engine is ConnectionEngine =>
  engine === 'claude' || engine === 'codex' || engine === 'gpt';

/** Ends whatever login is under way: its late result is not stored and not reported. */
export function cancelLogins(): void {
  cancelClaudeOAuthLogin();
  const process = loginProcess;
  loginProcess = undefined;
  if (!process) return;
  process.cancelled = true;
  try {
    process.stop();
  } catch {}
}

function take(process: LoginProcess): void {
  loginProcess = process;
  void process.ended.then(() => {
    if (loginProcess === process) loginProcess = undefined;
  });
}

export function register<Event extends LoginEvent>(registry: Registry<Event>, deps: ConnectionsDeps): void {
  removeLeftovers();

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
      const result = await deps.installer.install(engine).catch(failed);
      tell(event, 'connections:changed');
      return result;
    }),
    login: forEngine(async (event, engine) => {
      if (loginBusy) return refuse('main.app.loginBusy');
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
        if (deps.codex) await stopServer(deps.codex);
        removeCodexLogin();
        tell(event, 'connections:changed');
      }
      return { ok: true };
    }),
    submitClaudeCode: caught<string>(async (_event, text) => submitCode(String(text ?? '').trim())),
  });
}

async function statusOfAll(deps: ConnectionsDeps): Promise<Record<ConnectionEngine, LoginStatus>> {
  const marked = (engine: ConnectionEngine, status: LoginStatus): LoginStatus =>
    deps.installer.installed(engine) ? status : { ...status, notInstalled: true };
  // One login serves Codex and GPT, and each question starts a program.
  const chatGpt = (await deps.codex?.codexLoginStatus('codex')) ?? { ok: false, detail: t('main.conn.off') };
  return {
    claude: marked('claude', await claudeStatus()),
    codex: marked('codex', chatGpt),
    gpt: marked('gpt', chatGpt),
  };
}

async function startLogin<Event extends LoginEvent>(
  deps: ConnectionsDeps,
  event: Event,
  engine: ConnectionEngine,
): Promise<ConnectionAnswer> {
  const { codex, openExternal, openPty } = deps;
  if (engine !== 'claude') {
    if (!codex) return refuse('main.app.unknownAgent');
    const changed = () => tell(event, 'connections:changed');
    const login = await startCodexLogin({ ...codex, openExternal, changed });
    take(login.process);
    return login.answer;
  }
  // Where the login service isn't set up, the program's own login still works.
  const inBrowser = (deps.claudeOAuth ?? CLAUDE_LOGIN_OAUTH) && isOAuthSet();
  if (inBrowser || !openPty) return startClaudeLoginOAuth(event, openExternal);
  const login = startClaudeLogin(event, openPty, findBin('claude'));
  take(login.process);
  return login.answer;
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
  const answer = submitOAuthCode(text);
  if (answer) return answer;
  if (!loginProcess?.write) return { ok: false, error: t('main.app.loginNotStarted'), loginDead: true };
  // Enter: with a line feed the program keeps the code in its field and waits on.
  loginProcess.write(`${text}\r`);
  return { ok: true };
}
