import type { BrainState } from '../brain-state.ts';
import { BARE_NO, event, invoke, send } from './contract.ts';
import type { Refusal } from './files.ts';
import type { SentAttachment } from './outbox.ts';

/** The most pictures of one request, those of earlier messages included. */
export const PROVIDER_IMG_MAX = 8;
/** For one picture and for all of a request: as base64 that stays under the 20 MB which every provider takes. */
export const PROVIDER_IMG_MAX_BYTES = 10 * 1024 * 1024;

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

type OllamaStatus =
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

/** An earlier message as the model reads it. */
export interface SentEntry {
  readonly role: 'user' | 'assistant';
  readonly content: string;
  /** The stored message whose pictures belong to the entry. */
  readonly messageRef?: string;
}

/** The window's choices for one turn. */
export interface ProviderAskOptions {
  readonly model?: string;
  readonly webSearch?: boolean;
  /** Both are on unless they are false. Writing works only together with reading. */
  readonly readFs?: boolean;
  readonly writeFs?: boolean;
  /** The agent's access level. */
  readonly level?: string;
  /** Ollama's address from the agent's settings. */
  readonly serverUrl?: string | null;
  /** The stored message that the turn answers. */
  readonly userSource?: unknown;
  readonly brainState?: BrainState | undefined;
  /** Speech, music and pictures only. */
  readonly music?: boolean;
  readonly musicLengthMs?: number;
  readonly voiceId?: string;
  readonly voiceName?: string;
  readonly mode?: string;
  readonly imageSize?: string;
}

/** One message to a provider. Its answer comes as events of `onCodexStream` under `id`. */
export interface ProviderAsk {
  readonly id: string;
  readonly providerId: string;
  readonly prompt: string;
  readonly instanceId: string;
  readonly chatId: string;
  readonly history: readonly SentEntry[];
  /** Pictures only: attached texts are part of the prompt. */
  readonly attachments: readonly SentAttachment[];
  readonly opts: ProviderAskOptions;
}

export const providersBridge = {
  providerAsk: send<[request: ProviderAsk]>('provider:ask'),
  /** The bytes of attached pictures by path. One that can't be read has none. */
  pictureSizes: invoke<[paths: readonly string[]], Readonly<Record<string, number>>>(
    'provider:pictureSizes',
    { foreign: {} },
  ),
  stopProvider: send<[id: string]>('provider:stop'),
  /** Stops whatever an agent window has running, also what it no longer knows of. */
  stopProviderWin: send<[window: { readonly instanceId: string }]>('provider:stopWin'),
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
