import { spawn, spawnSync } from 'node:child_process';
import { killed } from '../../../core/killed.ts';
import { isWithin } from '../../../core/safe/index.ts';
import { type SandboxJob, SYSTEM_BIN } from '../sandbox/job-types.ts';
import { argvOf, type CommandCage, commandEnv } from './command-cage.ts';

// By their real paths: the sandbox doesn't read through the link /etc.
const CA_FILE = '/private/etc/ssl/cert.pem';
const CA_ENV = {
  SSL_CERT_FILE: CA_FILE,
  CURL_CA_BUNDLE: CA_FILE,
  GIT_SSL_CAINFO: CA_FILE,
  OPENSSL_CONF: '/private/etc/ssl/openssl.cnf',
};
const LISTING_MAX_BYTES = 64 * 1024 * 1024;
const LISTING_MS = 5_000;

const quoted = (word: string) => `'${word.replaceAll("'", "'\\''")}'`;

export async function prepareMacosCage(job: SandboxJob, signal: AbortSignal): Promise<CommandCage> {
  const { SandboxManager: runtime } = await import('@anthropic-ai/sandbox-runtime');
  const { cwd } = job.command;
  let wrapped: string[];
  try {
    await runtime.initialize(job.config, job.networkOpen ? async () => true : undefined);
    // The runtime's own temporary folder is closed to the command.
    process.env.CLAUDE_CODE_TMPDIR = job.scratch ?? cwd;
    const line = [job.program, ...argvOf(job)].map(quoted).join(' ');
    wrapped = (await runtime.wrapWithSandboxArgv(line, '/bin/sh', undefined, signal, cwd)).argv;
  } catch (error) {
    await runtime.reset();
    throw error;
  }
  let hasStarted = false;
  return {
    start() {
      hasStarted = true;
      const [program = '', ...args] = wrapped;
      const env = { ...commandEnv(job), ...(job.networkOpen && CA_ENV) };
      const child = spawn(program, args, { cwd, env, detached: true, stdio: ['ignore', 'pipe', 'pipe'] });
      return { child, output: child, hasRun: () => true, kill: () => !child.pid || killed(-child.pid) };
    },
    async reset() {
      // Only in a copy: the person's own folders are never searched for processes.
      if (hasStarted && job.scratch) killStrays(job.config.filesystem.allowWrite);
      await runtime.reset();
    },
  };
}

/** A process with a session of its own has left the group; it is found by its working folder. */
function killStrays(places: readonly string[]): void {
  const { stdout } = spawnSync(
    '/usr/sbin/lsof',
    ['-w', '-a', '-d', 'cwd', '-Fpn', '-u', String(process.getuid?.())],
    {
      env: { PATH: SYSTEM_BIN.join(':') },
      encoding: 'utf8',
      maxBuffer: LISTING_MAX_BYTES,
      timeout: LISTING_MS,
    },
  );
  let pid = 0;
  for (const line of (stdout ?? '').split('\n')) {
    if (line.startsWith('p')) pid = Number(line.slice(1));
    const isOurs = line.startsWith('n') && places.some((place) => isWithin(line.slice(1), place));
    if (isOurs && pid > 0 && pid !== process.pid) killed(pid);
  }
}
