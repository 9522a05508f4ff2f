import {
  type ChildProcess,
  type SpawnOptions,
  type StdioOptions,
  spawn as spawnChild,
} from 'node:child_process';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { hasDiskDied, noticingDeadDisks } from '../../core/patient-looks.ts';
import { buildEnv, isWithin } from '../../core/safe/index.ts';
import { secretTemp } from '../../core/secret-temp.ts';
import { shownTemp } from '../../core/shown-temp.ts';
import { userDataDir } from '../../core/user-data.ts';
import { closedFolders, enabledRoots } from '../files/index.ts';
import { BLANK_SETTINGS, blankAttributes, blanksFor } from './blank-secrets.ts';
import { cageError } from './cage-error.ts';
import { BWRAP, bwrapArgs } from './cage-linux.ts';
import { SANDBOX_EXEC, sandboxExecArgs } from './cage-macos.ts';
import { type CageInput, cageRules, realFolder } from './cage-rules.ts';
import { engineReadRules } from './claude-cage.ts';
import { sealClaudeHome } from './engine-homes.ts';
import { signalProgramInside } from './polite-signal.ts';
import { projectSecrets, trackedSecrets } from './project-secrets.ts';

type Env = Readonly<Record<string, string | undefined>>;

export interface LaunchOptions {
  env: Env;
  cwd?: string;
  stdio?: StdioOptions;
  /** What is open to this chat alone: folders that a card's button opened, and the attached files. */
  chatReadRoots?: readonly string[];
  /** Secret files that this program is started with. */
  secretFiles?: readonly string[];
  /** Only for a turn with full access in the autonomous mode. */
  readAnywhere?: boolean;
}

interface EngineLaunch {
  executable: string;
  args: string[];
  options: Omit<LaunchOptions, 'chatReadRoots' | 'secretFiles' | 'readAnywhere'> & { shell: false };
}

type Spawn = (program: string, args: string[], options: SpawnOptions) => ChildProcess;

const PASSED_ON = [
  'PATH',
  'CODEX_HOME',
  'CLAUDE_CONFIG_DIR',
  'CLAUDE_CODE_AUTO_COMPACT_WINDOW',
  'CLAUDE_CODE_TASK_LIST_ID',
  'TMPDIR',
  'TMP',
  'TEMP',
  'XDG_CACHE_HOME',
  'npm_config_cache',
  'npm_config_update_notifier',
  'GOPROXY',
  'UV_CACHE_DIR',
  'PIP_CACHE_DIR',
  'COREPACK_HOME',
  'GIT_PAGER',
  'GIT_CONFIG_PARAMETERS',
  'CLAUDE_CODE_TMPDIR',
  'MCP_TIMEOUT',
];

/** Starts an engine program in its cage; it and all it starts stay there for life. */
export function spawnEngine(
  engine: string,
  executable: string,
  args: readonly string[],
  options: LaunchOptions,
  spawn: Spawn = spawnChild,
): ChildProcess {
  const launch = noticingDeadDisks(() => launchInTime(engine, executable, args, options));
  const { cwd, stdio = 'pipe', shell } = launch.options;
  const start = (launcherArgs: string[], streams: StdioOptions) =>
    spawn(launch.executable, launcherArgs, {
      ...(cwd === undefined ? {} : { cwd }),
      stdio: streams,
      shell,
      // A group of its own: see `killCage`.
      detached: launch.executable === BWRAP,
      env: launchEnv(launch.options.env),
    });
  if (launch.executable !== BWRAP) return start(launch.args, stdio);
  const programAt = -args.length - 1;
  return signalProgramInside(start, launch.args.slice(0, programAt), launch.args.slice(programAt), stdio);
}

/** A cage that was built while a disk died would lack a project, or hang on it. */
function launchInTime(...asked: Parameters<typeof engineLaunch>): EngineLaunch {
  try {
    const launch = engineLaunch(...asked);
    if (!hasDiskDied()) return launch;
  } catch (error) {
    if (!hasDiskDied()) throw error;
  }
  throw cageError('ENGINE_CAGE_DISK_SILENT');
}

/** For callers that start the process themselves: with `launchEnv(options.env)` as its whole environment. */
function engineLaunch(
  engine: string,
  executable: string,
  args: readonly string[],
  options: LaunchOptions,
): EngineLaunch {
  const data = realFolder(userDataDir());
  const home = options.env[engine === 'claude' ? 'CLAUDE_CONFIG_DIR' : 'CODEX_HOME'] ?? '';
  const work = engine === 'claude' ? join(data, 'claude-work') : join(home, 'tmp');
  const stateRoots = [home, work].map((folder) => stateFolder(folder, data));
  const sealed = engine === 'claude' ? sealClaudeHome(home) : [];
  const projectRoots = enabledRoots();
  const readRules = engineReadRules(projectRoots, options.chatReadRoots, options.readAnywhere === true);
  readRules.deny.push(...projectSecrets(projectRoots), ...closedFolders(), secretTemp());
  readRules.allow.push(shownTemp(), ...(options.secretFiles ?? []));
  const tracked = trackedSecrets(projectRoots);
  const env = {
    ...{ ...options.env, ...workEnv(work, engine) },
    GIT_CONFIG_PARAMETERS: gitSettings(tracked),
  };
  const launch = prepareLaunch(
    executable,
    args,
    { ...options, env },
    { stateRoots, projectRoots: [...projectRoots, ...sealed], readRules, blanks: blanksFor(tracked) },
  );
  if (!existsSync(launch.executable)) throw cageError('ENGINE_CAGE_LAUNCHER_MISSING');
  return launch;
}

/** Reads real paths and writes nothing. */
export function prepareLaunch(
  executable: string,
  args: readonly string[],
  options: LaunchOptions,
  cage: CageInput,
): EngineLaunch {
  const platform = cage.platform ?? process.platform;
  if (platform !== 'darwin' && platform !== 'linux') throw cageError('ENGINE_CAGE_PLATFORM_UNVERIFIED');
  const isArgument = (text: unknown) => typeof text === 'string' && !text.includes('\0');
  const argumentsFit = Array.isArray(args) && [executable, ...args].every(isArgument);
  if (!executable || !argumentsFit || !cage.stateRoots?.length) throw cageError('ENGINE_CAGE_INPUT');

  const rules = cageRules(cage);
  const { chatReadRoots: _, secretFiles: __, readAnywhere: ___, ...rest } = options;
  const [launcher, launcherArgs] =
    platform === 'darwin' ? [SANDBOX_EXEC, sandboxExecArgs(rules)] : [BWRAP, bwrapArgs(rules, options.cwd)];
  return {
    executable: launcher,
    args: [...launcherArgs, executable, ...args],
    options: { ...rest, shell: false },
  };
}

/** The whole environment of an engine process: of what a caller adds, only the listed names pass. */
export function launchEnv(input: Env): Record<string, string> {
  const env = buildEnv();
  for (const name of PASSED_ON) {
    const value = input[name];
    if (typeof value === 'string') env[name] = value;
  }
  return env;
}

function stateFolder(folder: string, data: string): string {
  if (!folder) throw cageError('ENGINE_CAGE_PATH');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const real = realFolder(folder);
  if (!isWithin(real, data)) throw cageError('ENGINE_CAGE_STATE_OUTSIDE_APP');
  return real;
}

/** Not by names such as GIT_CONFIG_KEY_0: an agent program may keep from its shell what is called a key. */
function gitSettings(tracked: readonly string[]): string {
  const attributes = join(shownTemp(), 'gitattributes');
  writeFileSync(attributes, blankAttributes(tracked));
  return Object.entries({ ...BLANK_SETTINGS, 'core.attributesFile': attributes })
    .map(([key, value]) => `'${key}=${value}'`)
    .join(' ');
}

const workEnv = (work: string, engine: string): Env => ({
  TMPDIR: work,
  TMP: work,
  TEMP: work,
  XDG_CACHE_HOME: join(work, 'cache'),
  npm_config_cache: join(work, 'npm-cache'),
  // Else `npm ls` asks the registry that a stranger's project names in its `.npmrc`.
  npm_config_update_notifier: 'false',
  // Else `go doc` asks the servers that a stranger's `go.mod` names.
  GOPROXY: 'off',
  // It stands before the program that a repository's own settings name.
  GIT_PAGER: 'cat',
  UV_CACHE_DIR: join(work, 'uv-cache'),
  PIP_CACHE_DIR: join(work, 'pip-cache'),
  // Not a cache that fills itself: without the network no `pnpm` or `yarn` would run.
  COREPACK_HOME: process.env.COREPACK_HOME || join(homedir(), '.cache/node/corepack'),
  ...(engine === 'claude' ? { CLAUDE_CODE_TMPDIR: work } : {}),
});
