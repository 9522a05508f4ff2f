// The person's connections. The page stores them without their keys; the main process keeps those encrypted.
import type { McpServerEntry } from '../../shared/channels/mcp.ts';
import { isRecord, listOf, textOf } from '../../shared/values.ts';
import { ask } from '../base/ask.ts';
import { readStoredList, writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';
import { flashStatus } from '../base/toast.ts';

export const MCP_KEY = 'sundrel.mcp';

/** In the order in which they were added. Never replaced. */
export const mcpServers: McpServerEntry[] = [];

export function loadMcpServers(): void {
  const stored = readStoredList(MCP_KEY).filter(isRecord);
  const entries = stored.map((entry) => ({ ...entry, name: textOf(entry.name), off: listOf(entry.off) }));
  mcpServers.splice(0, mcpServers.length, ...(entries as McpServerEntry[]));
}

/** Hands the main process the whole list. The answer may wait for the person. */
export const sendMcpServers = () => ask(() => sundrel().saveMcp(mcpServers));

/** After every change. The person hears when it is not on disk: a key would be gone at the next start. */
export function persistMcp(): void {
  const stored = mcpServers.map(({ envVal, ...entry }) => (envVal ? { ...entry, hasToken: true } : entry));
  writeStored(MCP_KEY, JSON.stringify(stored));
  void sendMcpServers().then((saved) => saved.ok || flashStatus(saved.error));
}

export const newEntry = (
  name: string,
  server: Omit<McpServerEntry, 'id' | 'name' | 'enabled'>,
): McpServerEntry => ({
  id: `m${Date.now()}`,
  name,
  enabled: true,
  ...server,
});
