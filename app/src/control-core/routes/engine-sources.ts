// The engines with hands, by the provider id with which the doors ask. Their answers, changes and steps
// travel over the same transport, so the routes of all three doors read this one table.
import type { RouteSource } from './route-types.ts';

export type EngineRow = Readonly<{ routeName: string; source: RouteSource }>;

export const PROVIDER_EDIT_ADAPTER = 'ADAPTER-PROVIDER-EDIT-PROPOSAL-V1';

export const keyedEngine = (routeName: string, engineId: string, transport: string): EngineRow => ({
  routeName,
  source: {
    producerKind: 'ENGINE',
    engineId,
    transportRef: `TRANSPORT-${transport}-V1`,
    transportBoundary: 'CROSSES_EXTERNAL',
    adapterRef: PROVIDER_EDIT_ADAPTER,
  },
});

// What an agent program reaches for can't be seen from here, so its boundary is never taken as local.
const terminalEngine = (
  routeName: string,
  engineId: string,
  transport: string,
  adapter: string,
): EngineRow => ({
  routeName,
  source: {
    ...keyedEngine(routeName, engineId, transport).source,
    transportBoundary: 'UNKNOWN',
    adapterRef: `ADAPTER-${adapter}-TERMINAL-V1`,
  },
});

export const KEYED_ENGINES = {
  openai: keyedEngine('GPT-API', 'gpt', 'OPENAI-CHAT-COMPLETIONS-SSE'),
  deepseek: keyedEngine('DEEPSEEK', 'deepseek', 'DEEPSEEK-CHAT-COMPLETIONS-SSE'),
  gemini: keyedEngine('GEMINI', 'gemini', 'GEMINI-OPENAI-COMPAT-SSE'),
  grok: keyedEngine('GROK', 'grok', 'XAI-CHAT-COMPLETIONS-SSE'),
  varnolt: keyedEngine('VARNOLT', 'varnolt', 'VARNOLT-ACCOUNT-CHAT-COMPLETIONS-SSE'),
} as const;

export const TERMINAL_ENGINES = {
  claude: terminalEngine('CLAUDE-CLI', 'claude', 'CLAUDE-CLI-STREAM-JSON', 'CLAUDE'),
  codex: terminalEngine('CODEX-APP-SERVER', 'codex', 'CODEX-APP-SERVER-JSONRPC', 'CODEX'),
  gpt: terminalEngine('GPT-SUBSCRIPTION', 'gpt', 'CODEX-APP-SERVER-JSONRPC', 'CODEX'),
} as const;
