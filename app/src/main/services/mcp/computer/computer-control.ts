// Lets agents work in the workspace's own window. The person's switch is the consent: no call raises a card.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { type ComputerStatus, mcpBridge } from '../../../../shared/channels/mcp.ts';
import { messageOf } from '../../../../shared/errors.ts';
import { attempt } from '../../../core/attempt.ts';
import { t } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { type Registry, serve, withArguments } from '../../../core/serve.ts';
import { COMPUTER_SERVER } from '../../engines/tool-labels.ts';
import { recordFile } from '../../files/index.ts';
import type { OutsideContext, ToolInput, TurnHands } from '../../providers/tools/tool-types.ts';
import { resultOf } from '../tool-result.ts';
import { type ComputerHost, startHost } from './computer-host.ts';
import { COMPUTER_TOOLS, createComputerTools, type Screen, toolList } from './computer-tools.ts';
import { readShot, shotEvent } from './saved-shots.ts';

const STATE_FILE = 'computer-control.json';
const PROVIDER_PREFIX = 'computer_';
const KEY_LABEL_MAX = 40;
/**
 * The names under which Claude sees the tools, such as `mcp__varnolt_computer__click`.
 */
const TOOL_NAMES = COMPUTER_TOOLS.map((tool) => `mcp__${COMPUTER_SERVER}__${tool}`);

export const isOwnServer = (server: string): boolean => server === COMPUTER_SERVER;

/** Null for any other server's tool. What is typed stays out of the feed. */
export function stepLabel(server: string, tool: string, { keys }: ToolInput): string | null {
  if (!isOwnServer(server) || !COMPUTER_TOOLS.includes(tool)) return null;
  const label = t(`main.tool.computer.${tool}`);
  return tool === 'key' && typeof keys === 'string' ? `${label}: ${keys.slice(0, KEY_LABEL_MAX)}` : label;
}

/**
 * `register` has to run first: until it has read the saved switch, `on` is false. Provider turns
 * and the host share one `callTool`, and with it one queue and one last screenshot.
 */
export function createComputerControl(folder: string, screen: Screen, platform: string = process.platform) {
  const statePath = join(folder, STATE_FILE);
  const stateFile = recordFile(() => statePath, { damaged: 'replace' });
  const available = platform === 'darwin' || platform === 'linux';
  let on = false;
  let host: ComputerHost | undefined;
  let starting: Promise<void> | undefined;
  // The switch goes in as a function, so that each call sees its present value and not the false
  // of this moment.
  const callTool = createComputerTools(screen, () => on, platform);
  const status = (): ComputerStatus => ({ ok: true, on, available });

  /** When the switch goes on, so that no turn waits for it. It then stays: a call while off is refused in words. */
  function ensureHost(): Promise<void> {
    // Switching on twice in a row shares this one promise, so a second host never starts beside
    // the first.
    starting ??= startHost(callTool).then(
      (started) => {
        host = started;
      },
      (error) => {
        warn('computer host:', messageOf(error));
        // Cleared so that the next switch-on tries again. The promise still resolves, so `set`
        // answers either way.
        starting = undefined;
      },
    );
    return starting;
  }

  async function set(wanted: unknown): Promise<ComputerStatus> {
    // Set before the disk is touched, so that calls are refused from here on even if the file
    // can't be removed.
    on = available && wanted === true;
    // Without a file it is off, and that a full disk keeps, too.
    attempt('computer switch', () => (on ? stateFile.write({ on }) : rmSync(statePath, { force: true })));
    if (on) await ensureHost();
    return status();
  }

  function providerTools({ send }: Pick<OutsideContext, 'send'>): TurnHands | null {
    if (!on) return null;
    const toolOf = (name: string) => name.slice(PROVIDER_PREFIX.length);
    return {
      specs: toolList().map(({ name, description, inputSchema: parameters }) => ({
        type: 'function',
        function: { name: PROVIDER_PREFIX + name, description, parameters },
      })),
      // `toolOf` cuts nine characters off any name, so the prefix has to be checked as well.
      handles: (name) => name.startsWith(PROVIDER_PREFIX) && COMPUTER_TOOLS.includes(toolOf(name)),
      label: (name, input) => stepLabel(COMPUTER_SERVER, toolOf(name), input) ?? name,
      screen: () => true,
      async run(name, input) {
        const answer = await callTool(toolOf(name), input);
        // The picture goes to the chat as an event of its own before the answer is returned. A
        // refusal holds no picture and sends none.
        const shot = shotEvent(answer.content);
        if (shot) send(shot);
        return resultOf(answer, true);
      },
    };
  }

  return {
    providerTools,
    register<Event>(registry: Registry<Event>): void {
      on = available && stateFile.read().on === true;
      // Not awaited: until the host listens, the two configurations below are given as if the
      // switch were off.
      if (on) void ensureHost();
      serve(registry, mcpBridge, {
        computerGet: status,
        computerSet: withArguments(set),
        computerShot: withArguments(readShot),
      });
    },
    claudeBridge: () => (on && host ? { configPath: host.configPath, toolNames: TOOL_NAMES } : null),
    codexConfig: (): Record<string, unknown> =>
      on && host ? { [`mcp_servers.${COMPUTER_SERVER}`]: { url: host.url, http_headers: host.headers } } : {},
    async close(): Promise<void> {
      on = false;
      // A host still starting would otherwise come up after the close and be left with its file on
      // disk.
      await starting;
      host?.close();
    },
  };
}
