import { addAgentSection } from '../state/settings.ts';
import { loadMcpServers, persistMcp } from './mcp-list.ts';

export function startMcp(): void {
  loadMcpServers();
  persistMcp();
  addAgentSection('mcp', async (agent) => (await import('./agent-section.ts')).buildAgentMcpSection(agent));
}
