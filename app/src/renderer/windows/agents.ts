const LABELS: Readonly<Record<string, string>> = { claude: 'Claude', codex: 'Codex' };

export const agentLabel = (agent: string): string => LABELS[agent] ?? agent;
