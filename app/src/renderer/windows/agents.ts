const LABELS: Readonly<Record<string, string>> = {
  claude: 'Claude',
  codex: 'Codex',
  deepseek: 'DeepSeek',
  gpt: 'GPT',
  gemini: 'Gemini',
  perplexity: 'Perplexity',
  grok: 'Grok',
  ollama: 'Ollama',
  varnolt: 'VARNOLT',
};

export const agentLabel = (agent: string): string => LABELS[agent] ?? agent;
