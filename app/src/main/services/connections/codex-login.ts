import { type ChildProcess, spawn } from 'node:child_process';
import { existsSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { ConnectionAnswer } from '../../../shared/channels/connections.ts';
import { findCodex } from '../../core/cli-paths.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { buildEnv, redactSecrets } from '../../core/safe/index.ts';
import type { LoginProcess } from '../claude/claude-setup-login.ts';
import { codexHomeDir } from '../engines/engine-homes.ts';

const LIFETIME_MS = 180_000;
const ADDRESS_WAIT_MS = 2_500;
const POLL_MS = 2_500;
const MAX_POLLS = 72;
const OUTPUT_MAX = 65_536;
// The login reaches the disk a moment after the program has ended.
const SETTLE_MS = 800;

/** What a login needs of the Codex engine. */
export interface CodexLoginPort {
  codexLoginStatus(engine: 'codex' | 'gpt'): Promise<{ readonly ok: boolean; readonly detail: string }>;
  /** Ends the shared server: it holds the old login in memory. */
  stopAppServerForAuth(): unknown;
  codexEnv(engine: 'codex' | 'gpt'): Record<string, string>;
}

const loginFile = () => join(codexHomeDir(), 'auth.json');
const asideFile = () => join(codexHomeDir(), 'auth.json.aside');

/** The old login waits aside while a new one is tried, and comes back when none came. */
function putAside(): void {
  if (existsSync(loginFile())) renameSync(loginFile(), asideFile());
}

export function bringBackCodexLogin(): void {
  if (!existsSync(asideFile())) return;
  if (existsSync(loginFile())) rmSync(asideFile(), { force: true });
  else renameSync(asideFile(), loginFile());
}

export function removeCodexLogin(): void {
  for (const file of [loginFile(), asideFile()]) rmSync(file, { force: true });
}

export interface CodexLogin {
  readonly process: LoginProcess;
  readonly answer: Promise<ConnectionAnswer>;
}

export interface CodexLoginDeps extends CodexLoginPort {
  openExternal(url: string): Promise<unknown>;
  changed(): void;
}

// The login that the file aside belongs to: an older one that ends late must not bring it back.
let latest: LoginProcess | undefined;

/** Runs the program's own login, which prints an address, and watches for the login to arrive. */
export async function startCodexLogin(engine: 'codex' | 'gpt', deps: CodexLoginDeps): Promise<CodexLogin> {
  await stopServer(deps);
  bringBackCodexLogin();
  putAside();
  const child = spawn(findCodex(), ['login'], {
    cwd: tmpdir(),
    env: { ...buildEnv(), ...deps.codexEnv(engine) },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const ended = new Promise<void>((resolve) => {
    child.on('error', () => resolve());
    child.on('close', () => resolve());
  });
  const process: LoginProcess = { cancelled: false, ended, stop: () => void child.kill() };
  latest = process;

  const limit = setTimeout(process.stop, LIFETIME_MS).unref();
  pollForLogin(engine, process, deps);
  void ended.then(async () => {
    clearTimeout(limit);
    await wait(SETTLE_MS, undefined, { ref: false });
    if (latest === process) bringBackCodexLogin();
    deps.changed();
  });
  return { process, answer: openAddress(child, deps) };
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

/** The login command may hang after the browser step: the login itself is asked for as well. */
function pollForLogin(engine: 'codex' | 'gpt', process: LoginProcess, deps: CodexLoginDeps): void {
  let polls = 0;
  const poll = setInterval(async () => {
    polls += 1;
    if (process.cancelled || polls >= MAX_POLLS) clearInterval(poll);
    const status = await deps.codexLoginStatus(engine).catch(() => undefined);
    if (!status?.ok || process.cancelled || polls > MAX_POLLS) return;
    polls = MAX_POLLS + 1;
    clearInterval(poll);
    deps.changed();
  }, POLL_MS).unref();
}

async function openAddress(child: ChildProcess, deps: CodexLoginDeps): Promise<ConnectionAnswer> {
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream?.setEncoding('utf8').on('data', (text: string) => {
      if (output.length < OUTPUT_MAX) output += text;
    });
  }
  await wait(ADDRESS_WAIT_MS);
  const url = /https?:\/\/[^\s"']+/.exec(output)?.[0] ?? '';
  if (url) void deps.openExternal(url).catch(() => undefined);
  return { ok: true, url, note: t('main.app.chatgptBrowserNote') };
}
