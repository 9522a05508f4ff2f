import { BARE_NO, event, invoke, send } from './contract.ts';
import type { Refusal } from './files.ts';

/** "dynamic": only the installed model of a local server knows. */
export type Vision = boolean | 'dynamic';
/** "agent": by Perplexity's own agent address. "fallback": no tools, only the list of paths. */
export type ToolUse = true | 'dynamic' | 'agent' | 'fallback';
/** "always": the provider searches by itself. False: it can't. */
export type SearchWay = 'google_search' | 'search-model' | 'xai_search' | 'always' | false;

/** One model that a person may choose; `ru` and `lim` are the dictionary keys of its two menu lines. */
export interface ProviderModelRow {
  readonly id: string;
  readonly name: string;
  readonly ru: string;
  readonly lim: string;
  /** These two override the provider's own. */
  readonly vision?: Vision;
  readonly tools?: ToolUse;
}

export interface ProviderCaps {
  readonly vision: Vision;
  readonly models: readonly ProviderModelRow[];
  readonly model: string | null;
  readonly tools: ToolUse | false;
  readonly write: boolean;
  readonly search?: SearchWay;
  /** Dollars for a million tokens, by model. */
  readonly prices: Readonly<Record<string, readonly [input: number, output: number]>>;
}

export type KeyStatus = { readonly ok: true; readonly mask?: string } | { readonly ok: false };

export type OllamaStatus =
  { readonly ok: true; readonly count: number; readonly models: readonly string[] } | { readonly ok: false };

export interface PullRequest {
  readonly id: string;
  readonly model: string;
  readonly serverUrl?: string | null;
}

/** The counts are bytes of the part that is being downloaded. */
export interface PullProgress {
  readonly status: string;
  readonly total: number;
  readonly completed: number;
}

export type PullEvent = { readonly id: string } & (
  | ({ readonly type: 'progress' } & PullProgress)
  | { readonly type: 'done'; readonly ok: boolean; readonly canceled: boolean; readonly error?: string }
);

export const providersBridge = {
  /** An empty key removes the stored one. */
  saveProviderKey: invoke<[providerId: string, key: string], { readonly ok: true } | Refusal>(
    'provider:saveKey',
    {
      foreign: (t) => ({ ok: false, error: t('main.prov.noAccess') }),
    },
  ),
  providerKeyStatus: invoke<[providerId: string], KeyStatus>('provider:keyStatus', BARE_NO),
  providerCaps: invoke<[], Readonly<Record<string, ProviderCaps | undefined>>>('provider:caps', {
    foreign: {},
  }),
  ollamaStatus: invoke<[serverUrl?: string | null], OllamaStatus>('ollama:status', BARE_NO),
  ollamaPull: send<[request: PullRequest]>('ollama:pull'),
  ollamaPullStop: send<[id: string]>('ollama:pull-stop'),
  onOllamaPull: event<[news: PullEvent]>('ollama:pull'),
};
