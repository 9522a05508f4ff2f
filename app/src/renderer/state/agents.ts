import { CHAT_AGENTS } from '../../shared/agent-names.ts';
import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { readStored, writeStored } from '../base/stored.ts';

/** Whether the agent's messages go through the queue of the main process. */
export const hasQueue = (agent: string): agent is OutboxAgent => agent === 'claude' || agent === 'codex';

/** Agents whose chats the window keeps itself. */
export const PROVIDER_CHAT_AGENTS: readonly string[] = CHAT_AGENTS.filter((agent) => !hasQueue(agent));

export const isProviderChatAgent = (agent: string): boolean => PROVIDER_CHAT_AGENTS.includes(agent);

/** Agents that answer with sound or pictures, and keep no chat. */
export const isMediaAgent = (agent: string): agent is 'elevenlabs' | 'fal' =>
  agent === 'elevenlabs' || agent === 'fal';

/** The service behind each agent by key. */
export const AGENT_PROVIDER: Readonly<Record<string, string>> = {
  ...Object.fromEntries(PROVIDER_CHAT_AGENTS.map((agent) => [agent, agent])),
  gpt: 'openai',
};

type LoginMode = 'key' | 'sub';
const GPT_MODE = 'gpt:loginMode';

/** GPT answers by its own key, or by the subscription that it shares with Codex. */
export const agentLoginMode = (agent: string): LoginMode =>
  agent === 'gpt' && readStored(GPT_MODE) !== 'key' ? 'sub' : 'key';

export function setAgentLoginMode(agent: string, mode: LoginMode): void {
  if (agent === 'gpt') writeStored(GPT_MODE, mode);
}

/** Whether the Codex engine runs the agent's turns. */
export const runsOnCodex = (agent: string): boolean => agent === 'codex' || agentLoginMode(agent) === 'sub';
