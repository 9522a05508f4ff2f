import type { AccessLevel } from '../../../../shared/channels/access.ts';
import { resolveSafe, SAFE_ARG } from '../../../core/safe/index.ts';
import { claudePluginInfo } from '../../engines/customizations.ts';
import { chatUploadsDir, enabledRoots } from '../../files/index.ts';
import type { OwnServers } from '../claude-core.ts';
import { fullModeDisallowed } from './claude-settings-file.ts';

type ClaudeMode = AccessLevel['claudeMode'];

interface LaunchOpts {
  readonly chatId?: string | undefined;
  readonly model?: string | undefined;
  readonly effort?: string | undefined;
  readonly sessionId?: string | undefined;
  readonly fork?: boolean | undefined;
  readonly web?: boolean | undefined;
}

/** A start without a hanging server takes a second or two. */
const LONG_START_MS = 15_000;

const SAFE_EFFORT: ReadonlySet<string> = new Set(['minimal', 'low', 'medium', 'high', 'xhigh', 'max']);

/** The agent's own check-list: it touches no file. Old builds of the program know the first, newer ones the others. */
export const PLAN_TOOLS: readonly string[] = ['TodoWrite', 'TaskCreate', 'TaskUpdate', 'TaskList', 'TaskGet'];

/** All that an agent with hands may do without a question. */
export const PERM_SAFE_TOOLS: ReadonlySet<string> = new Set(PLAN_TOOLS);

const READ_TOOLS = ['Read', 'Glob', 'Grep'];
const HANDS = [...READ_TOOLS, 'Edit', 'Write', 'MultiEdit', ...PLAN_TOOLS, 'Task'];
const BASE_TOOLS: Readonly<Record<ClaudeMode, readonly string[]>> = {
  plan: [...READ_TOOLS, ...PLAN_TOOLS],
  mid: HANDS,
  full: [...HANDS, 'Bash', 'BashOutput', 'KillShell'],
};

// A model id may hold a variant in brackets; it never begins like an option.
const SAFE_MODEL = /^[A-Za-z0-9][\w.:/@[\]-]{0,127}$/;

/** A local tool server of the workspace: its connection file, and its tools as the program names them. */
interface ToolBridge {
  readonly configPath: string;
  readonly toolNames: readonly string[];
}

/** What the person has connected: tool servers and computer control. */
interface LaunchNeighbours {
  readonly mcp?: {
    loadMcpConfig(): unknown;
    serverNames(): readonly string[];
    writeTempMcpConfig(engine: 'claude'): string | null;
    leftOut(engine: 'claude'): readonly string[];
    noteHanging(servers: readonly string[]): void;
  };
  claudeBridge?(): ToolBridge | null;
}

let neighbours: LaunchNeighbours = {};

export function configureLaunch(deps: LaunchNeighbours): void {
  neighbours = deps;
}

interface ClaudeToolSet {
  /** All that exists for the agent in this turn: a question can never add a tool. */
  readonly tools: readonly string[];
  /** The person's own agents and skills. */
  readonly userPlug: ReturnType<typeof claudePluginInfo>;
  /** Edits, commands, sub-agents and outside tools come back as questions. */
  readonly permGated: boolean;
  /** The tools that the gate hook sends back before they run, at every level. */
  readonly gateMatcher: string;
}

export function claudeToolSet(turn: {
  readonly claudeMode: ClaudeMode;
  readonly opts: Pick<LaunchOpts, 'web'>;
}): ClaudeToolSet {
  const permGated = turn.claudeMode !== 'plan';
  const tools = [...BASE_TOOLS[turn.claudeMode]];
  if (turn.opts.web !== false) tools.push('WebSearch', 'WebFetch');
  // A tool server can write files: a planning agent gets none.
  if (permGated && neighbours.mcp) {
    neighbours.mcp.loadMcpConfig();
    tools.push(...neighbours.mcp.serverNames().map((server) => `mcp__${server}`));
  }
  const userPlug = claudePluginInfo();
  if (userPlug && userPlug.skills > 0) tools.push('Skill');

  const gateMatcher = [
    // The program calls the sub-agent tool by both names.
    tools.includes('Task') && 'Agent|Task',
    tools.includes('Bash') && 'Bash',
    permGated && 'mcp__.*',
    ...['Read', 'Glob', 'Grep', 'WebFetch', 'WebSearch'].filter((tool) => tools.includes(tool)),
  ];
  return { tools, userPlug, permGated, gateMatcher: gateMatcher.filter(Boolean).join('|') };
}

/** The file with the person's servers and their keys. Whoever asks for it removes it. */
export const writeOwnServers = ({ permGated }: ClaudeToolSet): string | undefined =>
  (permGated && neighbours.mcp?.writeTempMcpConfig('claude')) || undefined;

/** What becomes of the person's servers in a process that is started now. */
export function watchOwnServers({ permGated }: ClaudeToolSet): OwnServers | undefined {
  const { mcp } = neighbours;
  if (!permGated || !mcp) return undefined;
  const begun = Date.now();
  return {
    leftOut: mcp.leftOut('claude'),
    // One that fails at once costs no time, and may be there at the next message.
    failed: (servers) => Date.now() - begun > LONG_START_MS && mcp.noteHanging(servers),
  };
}

export interface ClaudeLaunch {
  readonly toolSet: ClaudeToolSet;
  readonly settingsPath: string;
  readonly ownServers?: string | undefined;
  readonly opts: LaunchOpts;
  readonly forceNoResume?: boolean;
  readonly taskBridge?: ToolBridge | null | undefined;
  /** Flags that an older program refuses; it is started again without the one it named. */
  readonly replay?: boolean;
  readonly freshSystemPrompt?: boolean;
}

/** Every argument of one turn's process but the system prompt, which the run adds last. */
export function claudeLaunchArgs(launch: ClaudeLaunch): string[] {
  const { toolSet, ownServers, opts, replay = true, freshSystemPrompt = true } = launch;
  const bridges = [toolSet.permGated && neighbours.claudeBridge?.(), launch.taskBridge].filter(isBridge);
  const mcpFiles = [...(ownServers ? [ownServers] : []), ...bridges.map(({ configPath }) => configPath)];
  const tools = [...toolSet.tools, ...bridges.flatMap(({ toolNames }) => toolNames)];
  const { model = '', effort = '', chatId } = opts;
  const folders = [...enabledRoots().map(resolveSafe), ...(chatId ? [chatUploadsDir('claude', chatId)] : [])];
  return [
    '-p',
    ...['--input-format', 'stream-json', '--output-format', 'stream-json'],
    ...['--include-partial-messages', '--verbose'],
    // Not in the program's help, but without it every question is silently answered with no.
    ...['--permission-prompt-tool', 'stdio'],
    ...(replay ? ['--replay-user-messages'] : []),
    // Else a resumed conversation keeps the rules of its first day.
    ...(freshSystemPrompt ? ['--system-prompt-snapshot', 'off'] : []),
    ...(launch.forceNoResume ? [] : resumeArgs(opts)),
    ...['--settings', launch.settingsPath, '--setting-sources', '', '--strict-mcp-config'],
    ...(toolSet.userPlug ? ['--plugin-dir', toolSet.userPlug.dir] : []),
    ...mcpFiles.flatMap((file) => ['--mcp-config', file]),
    ...['--tools', tools.join(',')],
    ...['--allowedTools', [...PERM_SAFE_TOOLS].join(',')],
    ...(toolSet.tools.includes('Bash') ? ['--disallowedTools', ...fullModeDisallowed()] : []),
    ...folders.flatMap((folder) => ['--add-dir', folder]),
    ...(SAFE_MODEL.test(model) ? ['--model', model] : []),
    ...(SAFE_EFFORT.has(effort) ? ['--effort', programEffort(effort)] : []),
  ];
}

const isBridge = (bridge: ToolBridge | null | false | undefined): bridge is ToolBridge => Boolean(bridge);

function resumeArgs({ sessionId, fork }: LaunchOpts): string[] {
  if (!sessionId || !SAFE_ARG.test(sessionId)) return [];
  return ['--resume', sessionId, ...(fork ? ['--fork-session'] : [])];
}

// The program's lowest level is "low": an unknown word would silently mean its default.
const programEffort = (effort: string) => (effort === 'minimal' ? 'low' : effort);
