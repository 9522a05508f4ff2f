import type { ChildProcess } from 'node:child_process';
import type { Readable } from 'node:stream';
import { UTF8_LOCALE } from '../../../core/text.ts';
import type { SandboxJob } from '../sandbox/job-types.ts';

export interface CagedCommand {
  readonly child: ChildProcess;
  readonly output: Readonly<Record<'stdout' | 'stderr', Readable>>;
  /** Ends the command and all that it started. False when that can't be confirmed. */
  kill(): boolean;
  /** Once the child has closed: false when the cage failed, and the command never ran. */
  hasRun(): boolean;
}

/** A sandbox that is ready for its one command. */
export interface CommandCage {
  start(): CagedCommand;
  /** Takes down whatever the preparation or the command left. */
  reset(): Promise<void>;
}

// The project belongs to the person, whoever the cage says that is; its history is read-only, and asks no monitor.
const GIT_SETTINGS = { 'safe.directory': '*', 'core.fsmonitor': 'false' };
const GIT_ENV = Object.fromEntries([
  ['GIT_OPTIONAL_LOCKS', '0'],
  ['GIT_CONFIG_COUNT', `${Object.keys(GIT_SETTINGS).length}`],
  ...Object.entries(GIT_SETTINGS).flatMap(([key, value], index) => [
    [`GIT_CONFIG_KEY_${index}`, key],
    [`GIT_CONFIG_VALUE_${index}`, value],
  ]),
]);

/** By themselves these would ask again and again for a network that the command lacks: npm for minutes. */
const FAILS_AT_ONCE = {
  npm_config_fetch_retries: '0',
  pnpm_config_fetch_retries: '0',
  YARN_HTTP_RETRY: '0',
  PIP_RETRIES: '0',
  CARGO_NET_RETRY: '0',
};

/** The arguments as the program gets them. */
export const argvOf = ({ command: { argv }, shellLine }: SandboxJob): readonly string[] =>
  shellLine === null ? argv : [...argv.slice(0, -1), shellLine];

/** From nothing. Without a view of its own a test gets its home in the scratch folder, for the package tools' caches. */
export function commandEnv({
  env,
  run,
  scratch,
  command,
  view,
  networkOpen,
}: SandboxJob): Record<string, string> {
  return {
    ...env,
    LANG: 'C',
    // Else "sed 's/^..//'" cuts one letter of a Russian text instead of two, and nobody notices.
    LC_CTYPE: UTF8_LOCALE,
    // Once a package.json has changed, pnpm installs before each script, and for minutes where it has no network.
    pnpm_config_verify_deps_before_run: 'false',
    ...(!networkOpen && FAILS_AT_ONCE),
    TMPDIR: scratch ?? command.cwd,
    ...(run && scratch && { HOME: scratch }),
    ...(view && { HOME: view.home, TMPDIR: '/tmp', ...GIT_ENV }),
  };
}
