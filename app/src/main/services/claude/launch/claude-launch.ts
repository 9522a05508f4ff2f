import type { ChildProcess } from 'node:child_process';
import { basename, isAbsolute } from 'node:path';
import { codeOf, messageOf } from '../../../../shared/errors.ts';
import { t } from '../../../core/i18n.ts';
import { findBin } from '../../../core/safe/index.ts';
import { claudeModeFor } from '../../access/access-levels.ts';
import { autonomyRule, readAnywhereRule } from '../../access/conduct.ts';
import { cageReason } from '../../engines/cage-error.ts';
import { claudeSealedDir } from '../../engines/engine-homes.ts';
import { type LaunchOptions, spawnEngine } from '../../engines/engine-process-cage.ts';
import { chatReadRoots } from '../../engines/turn-belt.ts';
import { removeQuietly } from '../../files/durable.ts';
import { type LaunchedClaude, LaunchRefused, type TaskBridge, type TurnPrompt } from '../claude-core.ts';
import type { ClaudeTurnPayload } from '../claude-types.ts';
import { type ClaudeBundle, removeCredsFile } from '../login/claude-creds-file.ts';
import { keepLoginFresh } from '../login/claude-login-keeper.ts';
import { endRefusedLogin, noteGoodLogin, refuseToken } from '../login/claude-oauth.ts';
import { readCredsFileToken } from '../login/claude-token.ts';
import { flagWorks } from './claude-flags.ts';
import { claudeLaunchArgs, claudeToolSet, watchOwnServers, writeOwnServers } from './claude-launch-args.ts';
import { claudeRunEnv, claudeWorkDir } from './claude-run-env.ts';
import { cleanupStaleSettings, ensureClaudeRules, ensureClaudeSettings } from './claude-settings-file.ts';

interface LaunchDeps {
  loadClaudeBundle(): ClaudeBundle | null;
  /** The rules of conduct, after the core layer. */
  conduct(): string;
}

/**
 * On a busy machine the program gives up our own tools after half a minute, and the agent could do nothing in the whole
 * turn. Beside tool servers of the person that limit stays: one that hangs would hold up the turn for as long.
 */
const PATIENT = { MCP_TIMEOUT: '180000' };

/** The settings and rules of every living process: nobody may remove them under its hands. */
const settingsInUse = new Map<ChildProcess, readonly string[]>();

/** Starts the program in its cage; what stands in the way refuses the start before anything exists. */
export function launchClaude(
  deps: LaunchDeps,
  { opts }: ClaudeTurnPayload,
  prompt: TurnPrompt,
  forceNoResume: boolean,
  taskBridge?: TaskBridge,
): LaunchedClaude {
  const program = findBin('claude');
  if (!isAbsolute(program)) throw new LaunchRefused('notInstalled', t('main.claude.notInstalled'));

  const toolSet = claudeToolSet({ claudeMode: claudeModeFor(prompt.level), opts });
  const settingsPath = ensureClaudeSettings(toolSet.gateMatcher);
  if (!settingsPath) throw new LaunchRefused('settings', t('main.claude.settingsFail'));

  // With every right given, the cage opens the person's own folders for reading too.
  const readAnywhere = prompt.level === 'full' && prompt.policy.perm === 'auto';
  const rules = [
    opts.skills,
    deps.conduct(),
    prompt.level !== 'plan' && prompt.policy.perm !== 'ask' && autonomyRule(),
    readAnywhere && readAnywhereRule(),
  ];
  const rulesPath = ensureClaudeRules(rules.filter(Boolean).join('\n\n'));
  if (!rulesPath) throw new LaunchRefused('settings', t('main.claude.settingsFail'));
  const ownFiles = [basename(settingsPath), basename(rulesPath)];
  cleanupStaleSettings(claudeSealedDir(), [...settingsInUse.values(), ownFiles].flat());
  const ownServers = writeOwnServers(toolSet);
  const args = claudeLaunchArgs({
    toolSet,
    settingsPath,
    ownServers,
    opts,
    forceNoResume,
    taskBridge,
    replay: flagWorks('--replay-user-messages'),
    freshSystemPrompt: flagWorks('--system-prompt-snapshot'),
  });
  const child = startCaged(
    program,
    [...args, '--append-system-prompt-file', rulesPath],
    {
      cwd: claudeWorkDir(),
      env: { ...claudeRunEnv(opts.model, deps.loadClaudeBundle, opts.chatId), ...(!ownServers && PATIENT) },
      chatReadRoots: chatReadRoots('claude', opts.chatId ?? ''),
      secretFiles: args.filter((_, at) => args[at - 1] === '--mcp-config'),
      readAnywhere,
    },
    ownServers,
  );
  const token = readCredsFileToken();
  settingsInUse.set(child, ownFiles);
  keepLoginFresh();
  child.once('close', () => forget(ownServers, child));
  child.once('error', () => forget(ownServers, child));
  return {
    child,
    cwd: claudeWorkDir(),
    usedResume: args.includes('--resume'),
    usedReplayFlag: args.includes('--replay-user-messages'),
    ownServers: watchOwnServers(toolSet),
    ...(token && {
      login: {
        refused: () => refuseToken(token),
        isOver: () => endRefusedLogin(token),
        worked: noteGoodLogin,
      },
    }),
  };
}

function startCaged(
  program: string,
  args: readonly string[],
  options: LaunchOptions,
  ownServers: string | undefined,
): ChildProcess {
  try {
    return spawnEngine('claude', program, args, options);
  } catch (error) {
    forget(ownServers);
    if (codeOf(error) === 'ENGINE_CAGE_LAUNCHER_MISSING')
      throw new LaunchRefused('noCage', t('main.claude.noCage'));
    const reason = cageReason(error);
    const err = reason ? t(`queue.why.${reason}`) : messageOf(error);
    throw new LaunchRefused(reason ?? 'cage', t('main.claude.startFail', { err }));
  }
}

/** The keys of the person's servers leave the disk with their process, the login with the last one. */
function forget(ownServers: string | undefined, child?: ChildProcess): void {
  if (ownServers) removeQuietly(ownServers);
  if (child) settingsInUse.delete(child);
  if (settingsInUse.size === 0) removeCredsFile();
}
