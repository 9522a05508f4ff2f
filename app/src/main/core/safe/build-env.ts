import { homedir } from 'node:os';
import { join } from 'node:path';

// A list of what may pass: with a list of what may not, every new key would reach the children until somebody adds it.
const ENV_ALLOW = [
  'PATH',
  'HOME',
  'USER',
  'LOGNAME',
  'SHELL',
  'TMPDIR',
  'LANG',
  'TERM',
  'COLORTERM',
  'TZ',
  'SSH_AUTH_SOCK',
  'PLV_WHISPER_MODEL',
  'PLV_WHISPER_MODEL_NAME',
];

/** Where programs are installed that a workspace started from the desktop has not in its search path. */
export const EXTRA_PATHS: readonly string[] = [
  join(homedir(), '.local/bin'),
  '/opt/homebrew/bin',
  '/usr/local/bin',
  '/usr/bin',
];

/** The environment of every child process. A service whose child needs a secret adds it to its own copy. */
export function buildEnv(): Record<string, string> {
  const env: Record<string, string> = {};
  for (const [name, value] of Object.entries(process.env)) {
    if (value !== undefined && (ENV_ALLOW.includes(name) || name.startsWith('LC_'))) env[name] = value;
  }
  env.PATH = [...(env.PATH ? [env.PATH] : []), ...EXTRA_PATHS].join(':');
  env.CLAUDE_CODE_DISABLE_AUTO_MEMORY = '1';
  return env;
}
