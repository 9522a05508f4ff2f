// The connections that all turns of the models by key share. They live on between turns.
import { type Attempt, type Connection, connectOne } from './mcp-client.ts';
import type { McpServerConfig, McpServers } from './mcp-servers.ts';

export const CONNECT_TIMEOUT_MS = 15_000;
/** For a sign-in in the browser, or the first download of a package. Nobody waits for it. */
const LOGIN_WAIT_MS = 300_000;
/** The agent programs wait no longer for a server. */
const PROGRAM_WAIT_MS = 30_000;

interface Slot {
  readonly name: string;
  readonly server: McpServerConfig;
  attempt: Attempt;
  /** The attempt runs in the background. */
  isLate: boolean;
  /** What the attempt ended with. */
  outcome?: Connection | null;
}

export type McpPool = ReturnType<typeof createMcpPool>;

export function createMcpPool(connectMs = CONNECT_TIMEOUT_MS) {
  /** The slots of each set of servers that chats use. */
  const sets = new Map<string, Slot[]>();
  let isShut = false;
  /** Every attempt whose processes may still run. */
  const open = new Set<Attempt>();
  /** Servers that kept an agent waiting in vain, until they come up in the background; true while one is tried. */
  const hanging = new Map<string, boolean>();

  function begin(name: string, server: McpServerConfig, waitMs: number): Attempt {
    const attempt = connectOne(name, server, waitMs);
    open.add(attempt);
    return attempt;
  }

  const end = (attempt: Attempt) => attempt.close().then(() => void open.delete(attempt));

  async function tryHanging(name: string, server: McpServerConfig): Promise<void> {
    const key = JSON.stringify(server);
    if (isShut || hanging.get(key)) return;
    hanging.set(key, true);
    const begun = Date.now();
    const attempt = begin(name, server, LOGIN_WAIT_MS);
    const isUp = (await attempt.connection) !== null && Date.now() - begun < PROGRAM_WAIT_MS;
    if (isUp) hanging.delete(key);
    else if (hanging.has(key)) hanging.set(key, false);
    await end(attempt);
  }

  const hangs = (server: McpServerConfig) => hanging.has(JSON.stringify(server));

  function slotOf(name: string, server: McpServerConfig, isLate = hangs(server)): Slot {
    const slot: Slot = {
      name,
      server,
      isLate,
      attempt: begin(name, server, isLate ? LOGIN_WAIT_MS : connectMs),
    };
    void slot.attempt.connection.then((connection) => {
      slot.outcome = connection;
    });
    return slot;
  }

  /** A server that has died is started again and waited for; one that never came up must not delay every turn. */
  function renewed(slot: Slot): Slot {
    if (slot.outcome === undefined || slot.outcome?.isAlive()) return slot;
    void end(slot.attempt);
    return slotOf(slot.name, slot.server, slot.outcome === null);
  }

  return {
    /**
     * Those of the servers that are up, in their order. All connections of other sets are closed, but for those `inUse`:
     * a turn of another agent may be working with them.
     */
    async connectedServers(
      servers: McpServers | null,
      inUse: readonly (McpServers | null)[] = [],
    ): Promise<Connection[]> {
      if (isShut) return [];
      const key = JSON.stringify(servers);
      const kept = [key, ...inUse.map((set) => JSON.stringify(set))];
      for (const [other, slots] of sets) {
        if (kept.includes(other)) continue;
        sets.delete(other);
        for (const { attempt } of slots) void end(attempt);
      }
      const slots =
        sets.get(key)?.map(renewed) ??
        Object.entries(servers ?? {}).map(([name, server]) => slotOf(name, server));
      sets.set(key, slots);
      const connections = await Promise.all(
        slots.map((slot) => (slot.isLate ? slot.outcome : slot.attempt.connection)),
      );
      return connections.flatMap((connection) => connection ?? []);
    },

    /** No message waits for such a server. */
    hangs,
    /** An agent waited for it in vain, or had to do without it again. */
    tryHanging,
    /** The person changed it or switched it on again. */
    forgetHanging: (server: McpServerConfig): void => void hanging.delete(JSON.stringify(server)),

    /** Opens a server once, so that the person signs in now and not during a turn. The server keeps the sign-in. */
    async warmLogin(name: string, server: McpServerConfig): Promise<void> {
      if (isShut) return;
      const attempt = begin(name, server, LOGIN_WAIT_MS);
      await attempt.connection;
      await end(attempt);
    },

    /** For good: at a quit. */
    async closeAll(): Promise<void> {
      isShut = true;
      await Promise.all([...open].map(end));
    },
  };
}
