// The person's connections. The page stores them without their keys; the main process keeps those encrypted.
import type { McpServerEntry } from '../../shared/channels/mcp.ts';
import { isRecord, listOf, textOf } from '../../shared/values.ts';
import { readStoredList, writeStored } from '../base/stored.ts';
import { sundrel } from '../base/sundrel.ts';

export const MCP_KEY = 'sundrel.mcp';

/** In the order in which they were added. Never replaced. */
export const mcpServers: McpServerEntry[] = [];

export function loadMcpServers(): void {
  const stored = readStoredList(MCP_KEY).filter(isRecord);
  const entries = stored.map((entry) => ({ ...entry, name: textOf(entry.name), off: listOf(entry.off) }));
  mcpServers.splice(0, mcpServers.length, ...(entries as McpServerEntry[]));
}

/** After every change, and once at the start. */
export function persistMcp(): void {
  const stored = mcpServers.map(({ envVal, ...entry }) => (envVal ? { ...entry, hasToken: true } : entry));
  writeStored(MCP_KEY, JSON.stringify(stored));
  // The answer may wait for the person; a list that did not arrive goes again with the next change.
  sundrel()
    ?.saveMcp?.(mcpServers)
    .catch(() => undefined);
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
