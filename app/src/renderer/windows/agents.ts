import { AGENT_NAMES } from '../../shared/agent-names.ts';

export const agentLabel = (agent: string): string => AGENT_NAMES[agent] ?? agent;
