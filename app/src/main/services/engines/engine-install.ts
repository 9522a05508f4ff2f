import { type ChildProcess, spawn } from 'node:child_process';
import { tmpdir } from 'node:os';
import { isAbsolute } from 'node:path';
import { awakeLimit } from '../../core/awake-limit.ts';
import { findBin, findCodex } from '../../core/cli-paths.ts';
import { t } from '../../core/i18n.ts';
import { outsideService } from '../../core/outside-services.ts';
import { buildEnv } from '../../core/safe/index.ts';
import { CLAUDE_SCRIPT, CODEX_SCRIPT } from './install-scripts.ts';

const INSTALL_TIMEOUT_MS = 600_000;
const KILL_GRACE_MS = 5_000;
const TAIL_CHARS = 2000;
const ERROR_CHARS = 300;

type InstallResult = { ok: true } | { ok: false; error: string };

interface Machine {
  platform: string;
  arch: string;
  timeoutMs: number;
  isInstalled(agent: string): boolean;
}

const THIS_MACHINE: Machine = {
  platform: process.platform,
  arch: process.arch,
  timeoutMs: INSTALL_TIMEOUT_MS,
  isInstalled: (agent) => installed(agent),
};

interface Running {
  program: Program;
  result: Promise<InstallResult>;
  stop(): void;
}

type Program = 'claude' | 'codex';

let running: Running | undefined;

/** Whether the agent's program is on this machine; a provider reached over the network needs none. */
export function installed(agent: string): boolean {
  const program = programOf(agent);
  return program === undefined || isAbsolute(search(program));
}

/** The program's path, or an error in the person's words that it is not installed. */
export function engineBin(agent: string): string {
  const program = agent === 'claude' ? 'claude' : 'codex';
  const path = search(program);
  if (isAbsolute(path)) return path;
  throw Object.assign(new Error(t(`main.${program}.notInstalled`)), { notInstalled: true });
}

// From version 12 on npm runs a package's install script only with leave, and it is that of Claude that brings the program.
const PACKAGES = {
  claude: '@anthropic-ai/claude-code --allow-scripts=@anthropic-ai/claude-code',
  codex: '@openai/codex',
};

/** Where no installer is set, the line for a terminal: it needs no root and lands where the search looks. */
export function installLine(agent: string): string | undefined {
  const program = programOf(agent);
  const isSet = outsideService(`${program}Download`) && outsideService(`${program}Checksum`);
  if (!program || (process.platform === 'darwin' && isSet)) return undefined;
  return `npm install -g --prefix ~/.local ${PACKAGES[program]}`;
}

/** Installs a missing program without a terminal; never rejects. One installer runs at a time. */
export async function install(agent: string, machine: Machine = THIS_MACHINE): Promise<InstallResult> {
  if (machine.platform !== 'darwin') return { ok: false, error: 'macOS only' };
  const program = programOf(agent);
  if (!program) return { ok: false, error: 'unknown agent' };
  const download = outsideService(`${program}Download`);
  const checksum = outsideService(`${program}Checksum`);
  if (!download || !checksum) {
    return {
      ok: false,
      error: t('main.install.noAddress', { names: `${program}Download, ${program}Checksum` }),
    };
  }
  while (running && running.program !== program) await running.result;
  running ??= start(program, machine, {
    VN_DOWNLOAD_URL: download,
    VN_CHECKSUM_URL: checksum,
    VN_CODEX_NAME: `codex-${machine.arch === 'arm64' ? 'aarch64' : 'x86_64'}-apple-darwin`,
  });
  return running.result;
}

/** Ends a running installer with all it started. */
export const stopInstall = (): void => running?.stop();

const search = (program: Program) => (program === 'claude' ? findBin('claude') : findCodex());

function programOf(agent: string): Program | undefined {
  if (agent === 'claude') return 'claude';
  return agent === 'codex' || agent === 'gpt' ? 'codex' : undefined;
}

function start(program: Program, machine: Machine, settings: Record<string, string>): Running {
  const child = spawn('/bin/bash', ['-c', program === 'claude' ? CLAUDE_SCRIPT : CODEX_SCRIPT], {
    cwd: tmpdir(),
    env: { ...buildEnv(), ...settings },
    stdio: ['ignore', 'pipe', 'pipe'],
    // A group of its own, so that ending it ends the downloads too.
    detached: true,
  });
  let tail = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text: string) => {
      tail = (tail + text).slice(-TAIL_CHARS);
    });
  }
  let stop = () => {};
  const result = new Promise<InstallResult>((resolve) => {
    const settle = (outcome: InstallResult) => {
      clearTimeout(timer);
      if (running?.result === result) running = undefined;
      resolve(outcome);
    };
    stop = () => {
      endGroup(child);
      settle({ ok: false, error: 'timeout' });
    };
    const timer = awakeLimit(stop, machine.timeoutMs);
    child.on('error', (error) => settle({ ok: false, error: error.message }));
    child.on('close', (code) =>
      // The program search decides, not the exit code: it is what the next turn relies on.
      settle(
        machine.isInstalled(program) ? { ok: true } : { ok: false, error: lastWords(tail) || `exit ${code}` },
      ),
    );
  });
  return { program, result, stop };
}

const lastWords = (output: string) => output.trim().split('\n').slice(-3).join(' ').slice(0, ERROR_CHARS);

function endGroup({ pid }: ChildProcess): void {
  const signal = (name: NodeJS.Signals) => {
    try {
      if (pid) process.kill(-pid, name);
    } catch {
      // The group is gone.
    }
  };
  signal('SIGTERM');
  setTimeout(signal, KILL_GRACE_MS, 'SIGKILL').unref();
}
