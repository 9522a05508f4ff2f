// The one owner of the person's tool servers. The window sends its whole list; every agent gets its share of it.
import { type McpSaved, mcpBridge } from '../../../shared/channels/mcp.ts';
import { messageOf } from '../../../shared/errors.ts';
import { isRecord, listOf, textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { warn } from '../../core/log.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { writeSecretTemp } from '../../core/secret-temp.ts';
import { type Registry, serve, withArguments } from '../../core/serve.ts';
import type { SecretBox } from '../settings/secret-box.ts';
import { askCommandConfirm, buildCommandConfirm, buildUrlConfirm, type ShowBox } from './mcp-confirm.ts';
import { type McpStore, readMcpFile, writeMcpFile } from './mcp-file.ts';
import type { McpPool } from './mcp-pool.ts';
import {
  type Entry,
  fingerprintOf,
  isElsewhere,
  isKnownRead,
  type McpServerConfig,
  type McpServers,
  mcpKey,
  RESERVED_KEYS,
  serverOf,
  signsInByBrowser,
} from './mcp-servers.ts';

const LABEL_MAX_LEN = 60;
const AGENT_ID = /^[a-z0-9_-]{1,24}$/;
const OFF_MAX = 32;

interface McpDeps {
  readonly folder: string;
  readonly box: SecretBox;
  readonly showBox: ShowBox;
  readonly pool: Pick<McpPool, 'warmLogin' | 'hangs' | 'tryHanging' | 'forgetHanging'>;
}

export type Mcp = ReturnType<typeof createMcp>;

/** A key is kept under its entry. A server key won't do: it passes to a namesake when the entry is switched off. */
const keySlotOf = ({ id, name, envKey }: Entry) => JSON.stringify([id, name, envKey]);
const ownOf = <Value>(map: Readonly<Record<string, Value>>, key: string) =>
  Object.hasOwn(map, key) ? map[key] : undefined;

export function createMcp({ folder, box, showBox, pool }: McpDeps) {
  let store: McpStore | undefined;
  let lastSave: Promise<unknown> = Promise.resolve();

  function loadMcpConfig(): McpStore {
    store ??= readMcpFile(folder, box);
    return store;
  }

  async function isAllowed(entry: Entry, server: McpServerConfig): Promise<boolean> {
    const { confirmed } = loadMcpConfig();
    const fingerprint = fingerprintOf(server);
    if (entry.type === 'folder' || confirmed[fingerprint]) return true;
    const name = textOf(entry.name);
    const question =
      'url' in server ? buildUrlConfirm({ name, ...server }) : buildCommandConfirm({ name, ...server });
    if (!(await askCommandConfirm(question, showBox))) return false;
    confirmed[fingerprint] = true;
    return true;
  }

  /** The window stores no key, so after a restart it names only the variable. */
  function keysOf(entries: readonly Entry[]): Record<string, string> {
    const { keys } = loadMcpConfig();
    const pairs = entries
      .filter(({ type, envKey }) => type === 'command' && textOf(envKey))
      .map((entry) => [keySlotOf(entry), textOf(entry.envVal) || keys[keySlotOf(entry)]]);
    return Object.fromEntries(pairs.filter(([, value]) => value));
  }

  async function storeFrom(entries: readonly Entry[]): Promise<McpStore> {
    const keys = keysOf(entries);
    const mcpServers: Record<string, McpServerConfig> = {};
    const labels: Record<string, string> = {};
    const off: Record<string, string[]> = {};
    const taken = new Set(RESERVED_KEYS);
    for (const entry of entries.filter(({ enabled }) => enabled)) {
      let key = mcpKey(entry.name);
      while (taken.has(key)) key += '_';
      taken.add(key);
      const server = serverOf(entry);
      if (!server || !(await isAllowed(entry, server))) continue;
      const secret = keys[keySlotOf(entry)];
      mcpServers[key] = secret ? { ...server, env: { [textOf(entry.envKey)]: secret } } : server;
      const label = textOf(entry.name).trim().slice(0, LABEL_MAX_LEN);
      if (label) labels[key] = label;
      const agents = listOf(entry.off).map(textOf);
      off[key] = agents.filter((id) => AGENT_ID.test(id)).slice(0, OFF_MAX);
    }
    return { mcpServers, labels, off, keys, confirmed: loadMcpConfig().confirmed };
  }

  /** Also on a full disk the servers serve: the window keeps its list, and only the keys may go. */
  function write(next: McpStore): McpSaved {
    try {
      writeMcpFile(folder, box, next);
      return { ok: true };
    } catch (error) {
      return { ok: false, error: t('main.mcp.unsaved', { why: whyNotSaved(error) }) };
    }
  }

  /** Until the last question is answered, everybody reads the servers of before. */
  async function saveNow(list: unknown): Promise<McpSaved> {
    try {
      const before = new Set(Object.values(loadMcpConfig().mcpServers).map(fingerprintOf));
      store = await storeFrom(listOf(list).filter(isRecord));
      for (const [key, server] of Object.entries(store.mcpServers)) {
        if (before.has(fingerprintOf(server))) continue;
        pool.forgetHanging(server);
        if (signsInByBrowser(server)) void pool.warmLogin(key, server);
      }
      return write(store);
    } catch (error) {
      return { ok: false, error: whyNotSaved(error) };
    }
  }

  /** One after the other: the window doesn't wait while a question is open. */
  function save(list: unknown): Promise<McpSaved> {
    const saved = lastSave.then(() => saveNow(list));
    lastSave = saved;
    return saved;
  }

  function enabledServers(agent: string): McpServers | null {
    const { mcpServers, off } = loadMcpConfig();
    const servers = Object.entries(mcpServers).filter(([key]) => !ownOf(off, key)?.includes(agent));
    return servers.length > 0 ? Object.fromEntries(servers) : null;
  }

  /** Those that an agent program is started with: it would wait for a hanging one at each message. */
  function startedServers(agent: string): McpServers | null {
    const servers = Object.entries(enabledServers(agent) ?? {}).filter(([, server]) => !pool.hangs(server));
    return servers.length > 0 ? Object.fromEntries(servers) : null;
  }

  const serverNames = (agent = 'claude'): string[] => Object.keys(enabledServers(agent) ?? {});
  const labelOf = (key: string) => ownOf(loadMcpConfig().labels, key);

  return {
    ...{ loadMcpConfig, enabledServers, startedServers, serverNames, save },

    /** Those that an agent program is started without. Each such start is the occasion to try them again. */
    leftOut(agent: string): string[] {
      const servers = Object.entries(enabledServers(agent) ?? {}).filter(([, server]) => pool.hangs(server));
      for (const [key, server] of servers) void pool.tryHanging(key, server);
      return servers.map(([key]) => key);
    },

    /** An agent program waited for these, and they did not come up. */
    noteHanging(keys: readonly string[]): void {
      for (const key of keys) {
        const server = ownOf(loadMcpConfig().mcpServers, key);
        if (server) void pool.tryHanging(key, server);
      }
    },

    /** The name that the person gave it. */
    serverLabel: (key: string): string => labelOf(key) ?? key,
    connectionName: labelOf,
    register: <Event>(registry: Registry<Event>): void =>
      serve(registry, mcpBridge, { saveMcp: withArguments(save) }),

    writeTempMcpConfig(agent = 'claude'): string | null {
      const servers = startedServers(agent);
      try {
        return servers && writeSecretTemp({ mcpServers: servers });
      } catch (error) {
        warn('mcp temp:', messageOf(error));
        return null;
      }
    },

    /** Tells a model which server the person means by which name. */
    connectionsNote(agent = 'codex'): string {
      const pairs = serverNames(agent)
        .filter((key) => (labelOf(key) ?? key) !== key)
        .map((key) => `«${labelOf(key)}» = server "${key}"`);
      if (pairs.length === 0) return '';
      return `[App: connections] The user's own connections (MCP servers) by the names the user uses: ${pairs.join(', ')}. When the user names one, use that server's tools (load them with tool search if they are not listed).`;
    },

    isReadOnlyTool(key: string, tool: string): boolean {
      const server = ownOf(loadMcpConfig().mcpServers, key);
      return server !== undefined && isKnownRead(server, tool);
    },

    /** By the name under which an agent calls the tool. */
    isRemoteTool(callName: string): boolean {
      const servers = Object.entries(loadMcpConfig().mcpServers).filter(([key]) =>
        callName.startsWith(`mcp__${key}__`),
      );
      return servers.length > 0 && servers.every(([, server]) => isElsewhere(server));
    },

    toolLabel(key: string, tool: string): string {
      const name = labelOf(key);
      return name ? t('main.mcp.step', { name, tool }) : '';
    },
  };
}
