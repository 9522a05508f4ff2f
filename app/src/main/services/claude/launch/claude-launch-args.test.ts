/*
 * Checks which tools and arguments an agent's process gets at each of the three levels. The tests
 * in memory build a tool set, turn it into the argument list and look at the values behind a flag;
 * the last one hands such a list to the real program, connected to a service the test starts, and
 * reads back what the program offers the model. Tool servers and enabled folders are module state
 * set through the configure calls, so a test sets them before it builds a tool set, and the
 * cleanup resets both.
 */
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { installRealClaude, realClaudeMayRun } from '../../../../../test/doubles/claude-program.ts';
import { startClaudeService } from '../../../../../test/doubles/claude-service.ts';
import { tempFolder } from '../../../../../test/temp-folder.ts';
import { addItem } from '../../engines/customizations.ts';
import { configurePlaces } from '../../files/index.ts';
import {
  type ClaudeLaunch,
  claudeLaunchArgs,
  claudeToolSet,
  configureLaunch,
  PLAN_TOOLS,
  watchOwnServers,
  writeOwnServers,
} from './claude-launch-args.ts';
import { ensureClaudeSettings } from './claude-settings-file.ts';

/**
 * Fresh for each test, so an agent or skill added in one does not turn up in the next; expected
 * paths are built from it.
 */
let home: string;
beforeEach(() => {
  home = tempFolder();
  vi.stubEnv('VARNOLT_USER_DATA', home);
});
afterEach(() => {
  vi.unstubAllEnvs();
  configureLaunch({});
  configurePlaces({ getEnabledRoots: () => [] });
});

const own = (kind: 'agent' | 'skill', name: string) =>
  addItem('claude', { kind, name, description: 'When asked', text: 'Do it' });
/**
 * The server "db" is both named and left out: the tool set still lists mcp__db, while the left-out
 * list comes back from watchOwnServers.
 */
const connected = {
  mcp: {
    loadMcpConfig() {},
    serverNames: () => ['notes', 'db'],
    writeTempMcpConfig: () => '/tmp/servers.json',
    leftOut: () => ['db'],
    noteHanging: vi.fn(),
  },
  claudeBridge: () => ({ configPath: '/tmp/screen.json', toolNames: ['mcp__varnolt_computer__click'] }),
};

// Each row gives the level, the web option, the tools beyond the common ones and the gate. An
// undefined web counts as on, because false alone switches it off. For mid the gate is Agent|Task,
// no Bash, mcp__.*, then the reading and web tools in the gate's own order, so WebFetch precedes
// WebSearch there but follows it among the tools.
test.each([
  ['plan', false, [], 'Read|Glob|Grep'],
  ['plan', true, ['WebSearch', 'WebFetch'], 'Read|Glob|Grep|WebFetch|WebSearch'],
  [
    'mid',
    true,
    ['Edit', 'Write', 'MultiEdit', 'Task', 'WebSearch', 'WebFetch', 'mcp__notes', 'mcp__db'],
    'Agent|Task|mcp__.*|Read|Glob|Grep|WebFetch|WebSearch',
  ],
  [
    'full',
    undefined,
    [
      ...['Edit', 'Write', 'MultiEdit', 'Task', 'Bash', 'BashOutput', 'KillShell', 'WebSearch', 'WebFetch'],
      ...['mcp__notes', 'mcp__db'],
    ],
    'Agent|Task|Bash|mcp__.*|Read|Glob|Grep|WebFetch|WebSearch',
  ],
] as const)('the tools of %s with web %s', (claudeMode, web, more, gateMatcher) => {
  configureLaunch(connected);
  const set = claudeToolSet({ claudeMode, opts: { web } });
  const always: readonly string[] = ['Read', 'Glob', 'Grep', ...PLAN_TOOLS];
  expect(set.tools.filter((tool) => !always.includes(tool))).toEqual(more);
  // No agent or skill was added under the fresh folder, hence the null plug.
  expect(set).toMatchObject({ gateMatcher, permGated: claudeMode !== 'plan', userPlug: null });
});

/**
 * The tool set is built from empty options, so options in `launch` change the arguments but not
 * the tools. The spread comes last, and its fields win over the defaults.
 */
function args(claudeMode: 'plan' | 'mid' | 'full', launch: Partial<ClaudeLaunch> = {}): string[] {
  const toolSet = claudeToolSet({ claudeMode, opts: {} });
  return claudeLaunchArgs({
    toolSet,
    settingsPath: '/settings.json',
    ownServers: writeOwnServers(toolSet),
    opts: {},
    ...launch,
  });
}
/**
 * Takes the values whose left neighbour is the flag, so a repeated flag yields all its values in
 * order; of a flag followed by several values it yields the first.
 */
const valuesOf = (list: readonly string[], name: string) =>
  list.filter((_value, index) => list[index - 1] === name);

test('connections reach a working level only; the task host reaches every level', () => {
  configureLaunch(connected);
  const taskBridge = { configPath: '/tmp/task.json', toolNames: ['mcp__varnolt_task_1__varnolt_command'] };
  // At plan the servers' file and the screen bridge are both skipped although they are configured.
  // The task bridge is passed with the launch itself and depends on no level.
  expect(valuesOf(args('plan', { taskBridge }), '--mcp-config')).toEqual(['/tmp/task.json']);
  const mid = args('mid', { taskBridge });
  expect(valuesOf(mid, '--mcp-config')).toEqual(['/tmp/servers.json', '/tmp/screen.json', '/tmp/task.json']);
  expect(valuesOf(mid, '--tools')[0]).toContain(
    'mcp__varnolt_computer__click,mcp__varnolt_task_1__varnolt_command',
  );
  // Connected tools exist for the agent but are not allowed in advance: this list stays the
  // agent's own check-list.
  expect(valuesOf(mid, '--allowedTools')).toEqual([PLAN_TOOLS.join(',')]);
  expect([mid.includes('--disallowedTools'), args('full').includes('--disallowedTools')]).toEqual([
    false,
    true,
  ]);
});

test('only a server that held up the start counts as hanging', () => {
  // The clock must be faked before the watch begins, since the watch remembers its starting time.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  configureLaunch(connected);
  const { noteHanging } = connected.mcp;
  const watch = (claudeMode: 'plan' | 'mid') => watchOwnServers(claudeToolSet({ claudeMode, opts: {} }));
  const servers = watch('mid');
  servers?.failed(['notes']);
  // No time has passed yet, and 0 ms is not above the 15,000 ms limit, so the failure is not
  // noted. After the 30,000 ms below, the same failure is.
  expect([watch('plan'), servers?.leftOut, noteHanging.mock.calls]).toEqual([undefined, ['db'], []]);
  vi.advanceTimersByTime(30_000);
  servers?.failed(['notes']);
  expect(noteHanging.mock.calls).toEqual([[['notes']]]);
});

test('no option of a turn can pose as an argument', () => {
  // Each value fails its own check: the session id and the model begin with a dash, and the effort
  // is compared as a whole word, so "high" at its start does not help. Without a valid session the
  // fork flag goes too.
  const opts = {
    sessionId: '--evil',
    model: '--dangerously-skip-permissions',
    effort: 'high --evil',
    fork: true,
  };
  const list = args('full', { opts });
  expect(list.filter((value) => /evil|dangerous/.test(value))).toEqual([]);
  expect(list).not.toContain('--fork-session');
});

test('a chat goes on in its session, or in a fork of it, unless the run is forced to begin anew', () => {
  const opts = {
    sessionId: 'd27489d3-fb14-4c16',
    fork: true,
    model: 'claude-sonnet-4-5[1m]',
    effort: 'minimal',
  };
  const list = args('mid', { opts });
  expect(list.slice(list.indexOf('--resume'))).toEqual(
    expect.arrayContaining(['--resume', opts.sessionId, '--fork-session']),
  );
  // The bracketed variant stays part of the model id, and "minimal" is handed over as "low", the
  // lowest level the program knows.
  expect([...valuesOf(list, '--model'), ...valuesOf(list, '--effort')]).toEqual([opts.model, 'low']);
  // The session id is valid here, so it is the forced new beginning that drops it. The other two
  // flags are on by default and have to be switched off by name.
  const anew = args('mid', { opts, forceNoResume: true, replay: false, freshSystemPrompt: false });
  expect(anew.filter((value) => /resume|fork|replay|snapshot/.test(value))).toEqual([]);
});

test("the person's agents and skills go along, and a skill brings the tool that calls it", () => {
  own('agent', 'translator');
  // An agent alone brings the plugin folder but counts no skill, so the Skill tool stays out. The
  // plugin is read anew for each tool set, which is why the second call sees the added skill.
  const agents = args('plan');
  expect(valuesOf(agents, '--plugin-dir')).toEqual([join(home, 'claude-home/user-plugin')]);
  expect(valuesOf(agents, '--tools')[0]).not.toContain('Skill');
  own('skill', 'greet');
  expect(valuesOf(args('plan'), '--tools')[0]).toContain('Skill');
});

test('the agent sees the enabled folders and what is attached in its chat', () => {
  configurePlaces({ getEnabledRoots: () => [home] });
  const folders = valuesOf(args('plan', { opts: { chatId: 'c1' } }), '--add-dir');
  expect(folders).toEqual([home, join(home, 'uploads/claude/c1')]);
});

interface Offer {
  readonly tools: string[];
  readonly agents: string[];
  readonly skills: string[];
}

/** Starts the real program as a turn does and answers with what it offers to the model. */
async function offered(claudeMode: 'plan' | 'mid' | 'full'): Promise<Offer | undefined> {
  const service = await startClaudeService();
  const toolSet = claudeToolSet({ claudeMode, opts: {} });
  const settingsPath = ensureClaudeSettings(toolSet.gateMatcher) ?? '';
  const list = claudeLaunchArgs({
    toolSet,
    settingsPath,
    opts: { effort: 'high', model: 'claude-sonnet-4-5' },
  });
  // Built from scratch rather than copied, so nothing but the search path comes from the machine's
  // own environment.
  const env = { HOME: home, PATH: process.env.PATH, CLAUDE_CONFIG_DIR: join(home, 'claude-home') };
  const child = spawn(installRealClaude(home, service.url), [...list, '--append-system-prompt', 'Be kind.'], {
    cwd: home,
    env,
    stdio: ['pipe', 'pipe', 'inherit'],
  });
  try {
    const message = { role: 'user', content: [{ type: 'text', text: 'hello' }] };
    child.stdin.write(`${JSON.stringify({ type: 'user', message })}\n`);
    for await (const line of createInterface({ input: child.stdout })) {
      const frame = JSON.parse(line) as Offer & { subtype?: string };
      if (frame.subtype === 'init') return frame;
    }
    return undefined;
  } finally {
    // The service is closed after the program has ended, and the next start at another level waits
    // for that too, as all of them share one home folder.
    const closed = new Promise((resolve) => child.on('close', resolve));
    child.kill();
    await closed;
    service.close();
  }
}

test.skipIf(!realClaudeMayRun())(
  "the real program takes the arguments and offers each level's tools and the person's own agents and skills",
  async () => {
    own('agent', 'translator');
    own('skill', 'greet');
    const offers = [await offered('plan'), await offered('mid'), await offered('full')];
    // A program that ended without an init frame gives undefined, which becomes an empty list and
    // fails the comparison below instead of throwing here.
    const [plan = [], mid = [], full = []] = offers.map((offer) => offer?.tools);
    expect(offers[0]?.agents).toContain('my:translator');
    expect(offers[0]?.skills).toContain('my:greet');
    const hands = ['Edit', 'Write', 'Task', 'Bash'];
    const inEach = [plan, mid, full].map((tools) => hands.filter((tool) => tools.includes(tool)));
    expect(inEach).toEqual([[], ['Edit', 'Write', 'Task'], hands]);
    expect(plan).toEqual(expect.arrayContaining(['Read', 'Glob', 'Grep', 'TaskCreate', 'WebSearch']));
  },
);
