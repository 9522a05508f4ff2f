import { type ChildProcess, spawn } from 'node:child_process';
import { mkdirSync, readFileSync, renameSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { ConnectionAnswer } from '../../../shared/channels/connections.ts';
import { findCodex } from '../../core/cli-paths.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { buildEnv, redactSecrets } from '../../core/safe/index.ts';
import { tieGroup } from '../../core/tied-to-parent.ts';
import type { LoginProcess } from '../claude/login/claude-setup-login.ts';
import { codexHomeDir, freshLoginHome } from '../engines/engine-homes.ts';

const LIFETIME_MS = 180_000;
const ADDRESS_WAIT_MS = 60_000;
const POLL_MS = 2_500;
const OUTPUT_MAX = 65_536;
// The login reaches the disk a moment after the program has ended.
const SETTLE_MS = 800;

/** What a login needs of the Codex engine. */
export interface CodexLoginPort {
  codexLoginStatus(engine: 'codex' | 'gpt'): Promise<{ readonly ok: boolean; readonly detail: string }>;
  /** Ends the shared server: it holds the old login in memory. */
  stopAppServerForAuth(): unknown;
}

const loginFile = () => join(codexHomeDir(), 'auth.json');

export function removeCodexLogin(): void {
  rmSync(loginFile(), { force: true });
}

interface CodexLogin {
  readonly process: LoginProcess;
  readonly answer: Promise<ConnectionAnswer>;
}

interface CodexLoginDeps extends CodexLoginPort {
  openExternal(url: string): Promise<unknown>;
  changed(): void;
}

/**
 * Runs the program's own login, which prints an address, and takes over the login when it has arrived. Until then the
 * old one stays.
 */
export async function startCodexLogin(deps: CodexLoginDeps): Promise<CodexLogin> {
  await stopServer(deps);
  const home = freshLoginHome();
  const child = spawn(findCodex(), ['login'], {
    cwd: home,
    env: { ...buildEnv(), CODEX_HOME: home },
    stdio: ['ignore', 'pipe', 'pipe'],
    detached: true,
  });
  tieGroup(child);
  const ended = new Promise<void>((resolve) => {
    child.on('error', () => resolve());
    child.on('close', () => resolve());
  });
  const output = readOutput(child);
  const process: LoginProcess = {
    cancelled: false,
    ended,
    stop: () => void child.kill(),
    lastWords: () => (child.exitCode ? lastLineOf(output.text) : ''),
  };
  const arrived = async () => {
    if (process.cancelled || !isWhole(join(home, 'auth.json'))) return;
    // It holds the old login in memory.
    await stopServer(deps);
    mkdirSync(codexHomeDir(), { recursive: true, mode: 0o700 });
    if (!process.cancelled) renameSync(join(home, 'auth.json'), loginFile());
    deps.changed();
  };

  // The login command may hang after the browser step.
  const poll = setInterval(() => void arrived().catch(complain), POLL_MS).unref();
  const limit = setTimeout(process.stop, LIFETIME_MS).unref();
  void ended.then(async () => {
    clearInterval(poll);
    clearTimeout(limit);
    await wait(SETTLE_MS, undefined, { ref: false });
    await arrived().catch(complain);
    rmSync(home, { recursive: true, force: true });
    deps.changed();
  });
  return { process, answer: openAddress(child, output, ended, deps) };
}

const complain = (error: unknown) => warn('[codex] login not taken over:', redactSecrets(String(error)));

function isWhole(file: string): boolean {
  try {
    JSON.parse(readFileSync(file, 'utf8'));
    return true;
  } catch {
    return false;
  }
}

export async function stopServer({
  stopAppServerForAuth,
}: Pick<CodexLoginPort, 'stopAppServerForAuth'>): Promise<void> {
  try {
    await stopAppServerForAuth();
  } catch (error) {
    warn('[codex] server not stopped for the login:', redactSecrets(String(error)));
  }
}

/** What the program prints, and the first address in it. */
interface Output {
  text: string;
  readonly printed: Promise<void>;
}

// Before it stands the address of the program's own server on this machine, which is plain http.
const addressIn = (text: string): string => /https:\/\/[^\s"']+(?=[\s"'])/.exec(text)?.[0] ?? '';
const lastLineOf = (text: string): string => redactSecrets(text.trim().split('\n').at(-1) ?? '').trim();

function readOutput(child: ChildProcess): Output {
  let tellPrinted = () => {};
  const printed = new Promise<void>((resolve) => {
    tellPrinted = resolve;
  });
  const output: Output = { text: '', printed };
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (text: string) => {
      // The beginning holds the address, the end the reason of a failure.
      output.text = (output.text + text).slice(-OUTPUT_MAX);
      if (addressIn(output.text)) tellPrinted();
    });
  }
  return output;
}

async function openAddress(
  child: ChildProcess,
  output: Output,
  ended: Promise<void>,
  deps: CodexLoginDeps,
): Promise<ConnectionAnswer> {
  await Promise.race([output.printed, ended, wait(ADDRESS_WAIT_MS, undefined, { ref: false })]);
  if (child.pid === undefined) return { ok: false, error: t('main.codex.notInstalled') };
  const url = addressIn(output.text);
  if (!url && child.exitCode)
    return { ok: false, error: lastLineOf(output.text) || t('main.app.loginNoTokenRetry') };
  if (url) void deps.openExternal(url).catch(() => undefined);
  return { ok: true, url, note: t('main.app.chatgptBrowserNote') };
}
