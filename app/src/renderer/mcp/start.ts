/*
 * Loads the MCP servers, sends them on without waiting, and registers an agent settings section
 * whose code is imported only when it is built.
 */
import { addAgentSection } from '../state/settings.ts';
import { loadMcpServers, sendMcpServers } from './mcp-list.ts';

export function startMcp(): void {
  loadMcpServers();
  void sendMcpServers();
  addAgentSection('mcp', async (agent) => (await import('./agent-section.ts')).buildAgentMcpSection(agent));
}
