/** The two engines and the seven providers whose windows keep chats. A phone knows them in this order. */
export const CHAT_AGENTS = Object.freeze([
  'claude',
  'codex',
  'gpt',
  'deepseek',
  'gemini',
  'perplexity',
  'grok',
  'varnolt',
  'ollama',
] as const);

/** What each agent is called, by its id. */
export const AGENT_NAMES: Readonly<Record<string, string>> = {
  claude: 'Claude',
  codex: 'Codex',
  gpt: 'GPT',
  deepseek: 'DeepSeek',
  gemini: 'Gemini',
  grok: 'Grok',
  perplexity: 'Perplexity',
  varnolt: 'VARNOLT',
  ollama: 'Ollama',
  elevenlabs: 'ElevenLabs',
  fal: 'fal',
  wavespeed: 'WaveSpeed',
};
