// The providers reached by key. A new one is one record here: the turn serves them all through one channel.
import listed from '../../../../data/provider-models.json' with { type: 'json' };
import type { ProviderModelRow, SearchWay, ToolUse, Vision } from '../../../shared/channels/providers.ts';
import { OLLAMA_CHAT_PATH, OLLAMA_SERVER_DEFAULT, ollamaBaseUrl } from '../../../shared/ollama-url.ts';
import { outsideAddress, outsideService } from '../../core/outside-services.ts';

export interface ProviderRecord {
  readonly name: string;
  readonly shape: 'openai-chat' | 'elevenlabs-tts' | 'fal-media' | 'media-tasks';
  /** Like every address of a record it is read from the settings when asked, and is empty while its host is unset or unsafe. */
  readonly apiUrl?: string;
  readonly model?: string;
  readonly models?: readonly ProviderModelRow[];
  readonly vision?: Vision;
  /** The kinds of picture that it takes, where they aren't the usual ones. */
  readonly pictures?: readonly string[];
  readonly tools?: ToolUse;
  /** Its function calls are proven, so it may get the tools that change files. */
  readonly write?: boolean;
  readonly search?: SearchWay;
  readonly searchModel?: string;
  readonly searchApiBase?: string;
  readonly searchApiUrl?: string;
  readonly agentApiUrl?: string;
  readonly agentModel?: string;
  /** For a model without a passport. */
  readonly contextWindow?: number;
  readonly persona?: string;
  /** A media service's word on each of its modes. */
  readonly features?: Readonly<Record<string, 'AVAILABLE' | 'UNAVAILABLE'>>;
  /** Needs no key and costs nothing. */
  readonly local?: true;
}

interface Passport {
  readonly contextWindow: number;
  readonly maxOutputTokens?: number;
  readonly verifiedAt?: string;
}

type Listed = {
  readonly source: string;
  readonly models: readonly (ProviderModelRow & { passport: Passport })[];
};

const OLLAMA_TAGS_PATH = '/api/tags';
const OLLAMA_PULL_PATH = '/api/pull';
export const OLLAMA_LOADED_PATH = '/api/ps';
const PASSPORT_VERIFIED_AT = '2026-08-29';
const OLLAMA_ESTIMATE = { contextWindow: 4096, source: 'https://docs.ollama.com/context-length' };
const MODEL_PASSPORTS = new Map(Object.entries(listed as Record<string, Listed>));

const USUAL_PICTURES = ['png', 'jpeg', 'gif', 'webp'];

/** A service refuses the whole request for a picture of another kind. */
export const takesPicture = (
  { pictures = USUAL_PICTURES }: Pick<ProviderRecord, 'pictures'>,
  mime: string,
): boolean => pictures.some((kind) => mime === `image/${kind}`);

export const pictureKinds = ({ pictures = USUAL_PICTURES }: Pick<ProviderRecord, 'pictures'>): string =>
  pictures.join(', ').toUpperCase();

/** Adds the addresses as getters, so that a changed host counts from the next request on. */
function hosted<const Fields extends ProviderRecord, Name extends string>(
  setting: string,
  paths: Record<Name, string>,
  fields: Fields,
): Fields & Readonly<Record<Name, string>> {
  for (const [name, path] of Object.entries<string>(paths))
    Object.defineProperty(fields, name, { enumerable: true, get: () => outsideAddress(setting, path) });
  return Object.freeze(fields) as Fields & Record<Name, string>;
}

const persona = (who: string): string =>
  `You are ${who}, working in VARNOLT, a desktop workspace where one person runs AI agents on their own projects.`;

/** The first listed model is the default: cheap by default, powerful by choice. */
function chat(id: keyof typeof listed, name: string, who: string) {
  const models = (MODEL_PASSPORTS.get(id)?.models ?? []).map(({ passport: _, ...row }) => row);
  const model = listed[id].models[0]?.id ?? '';
  return {
    name,
    shape: 'openai-chat',
    models,
    model,
    contextWindow: 128_000,
    persona: persona(who),
  } as const;
}

const records = {
  openai: hosted(
    'openaiHost',
    { apiUrl: '/v1/chat/completions' },
    {
      ...chat('openai', 'GPT', 'GPT, a model by OpenAI'),
      vision: true,
      tools: true,
      write: true,
      search: 'search-model',
      searchModel: 'gpt-5-search-api',
    },
  ),
  deepseek: hosted(
    'deepseekHost',
    { apiUrl: '/chat/completions' },
    {
      ...chat('deepseek', 'DeepSeek', 'DeepSeek'),
      vision: false,
      tools: true,
      write: true,
      search: false,
    },
  ),
  gemini: hosted(
    'geminiHost',
    { apiUrl: '/v1beta/openai/chat/completions', searchApiBase: '/v1beta/models/' },
    {
      ...chat('gemini', 'Gemini', 'Gemini, a model by Google'),
      vision: true,
      tools: true,
      write: true,
      search: 'google_search',
    },
  ),
  grok: hosted(
    'xaiHost',
    { apiUrl: '/v1/chat/completions', searchApiUrl: '/v1/responses' },
    {
      ...chat('grok', 'Grok', 'Grok, a model by xAI'),
      vision: true,
      pictures: ['png', 'jpeg'],
      tools: true,
      write: true,
      search: 'xai_search',
    },
  ),
  perplexity: hosted(
    'perplexityHost',
    { apiUrl: '/chat/completions', agentApiUrl: '/v1/responses' },
    {
      ...chat(
        'perplexity',
        'Perplexity',
        'Perplexity, an assistant that searches the web and cites its sources',
      ),
      vision: true,
      tools: 'agent',
      search: 'always',
      agentModel: 'perplexity/sonar',
    },
  ),
  varnolt: hosted(
    'accountHost',
    { apiUrl: '/v1/assistant/chat/completions' },
    {
      ...chat('varnolt', 'VARNOLT', "the workspace's own assistant"),
      vision: false,
      tools: true,
      search: false,
    },
  ),
  ollama: {
    name: 'Ollama',
    shape: 'openai-chat',
    local: true,
    vision: 'dynamic',
    tools: 'dynamic',
    contextWindow: OLLAMA_ESTIMATE.contextWindow,
    persona: persona("a model that runs on the user's own computer"),
    chatPath: OLLAMA_CHAT_PATH,
    tagsPath: OLLAMA_TAGS_PATH,
    pullPath: OLLAMA_PULL_PATH,
    get serverUrlDefault(): string {
      return ollamaBaseUrl(outsideService('ollamaHost')) ?? OLLAMA_SERVER_DEFAULT;
    },
    get apiUrl(): string {
      return this.serverUrlDefault + OLLAMA_CHAT_PATH;
    },
    get modelsUrl(): string {
      return this.serverUrlDefault + OLLAMA_TAGS_PATH;
    },
  },
  elevenlabs: hosted(
    'elevenlabsHost',
    { apiUrl: '/v1/text-to-speech', voicesUrl: '/v2/voices', musicUrl: '/v1/music' },
    {
      name: 'ElevenLabs',
      shape: 'elevenlabs-tts',
      model: 'eleven_multilingual_v2',
      musicModel: 'music_v1',
      outputFormat: 'mp3_44100_128',
    },
  ),
  fal: hosted(
    'falHost',
    { syncUrl: '/' },
    {
      name: 'fal',
      shape: 'fal-media',
      imageModel: 'fal-ai/flux/schnell',
      imageModels: [{ id: 'fal-ai/flux/schnell', name: 'FLUX.1 schnell' }],
      features: { image: 'AVAILABLE', video: 'UNAVAILABLE' },
    },
  ),
  wavespeed: hosted('wavespeedHost', { apiUrl: '/api/v3/' }, { name: 'WaveSpeed', shape: 'media-tasks' }),
  apimart: hosted('apimartHost', { apiUrl: '/v1/' }, { name: 'APIMart', shape: 'media-tasks' }),
  // Nothing but the key of this one is kept.
  kie: { name: 'Kie.ai', shape: 'media-tasks' },
} as const;

export const PROVIDERS = Object.freeze(records);

/** The record of an id that came from outside; nothing for one that the registry lacks. */
export const providerOf = (id: unknown): ProviderRecord | undefined =>
  typeof id === 'string' && Object.hasOwn(PROVIDERS, id)
    ? PROVIDERS[id as keyof typeof PROVIDERS]
    : undefined;

export const featureAvailability = (providerId: string, mode: string): string | undefined =>
  providerOf(providerId)?.features?.[mode];

export interface Capabilities {
  readonly providerId: string;
  readonly transport: unknown;
  readonly modelId: string;
  readonly vision: Vision | undefined;
  readonly tools: ToolUse | undefined;
  readonly contextWindow: number;
  readonly maxOutputTokens?: number;
  readonly confidence: 'exact' | 'estimate';
  readonly source: string;
  readonly verifiedAt: string;
}

/** What the provider's documentation promises. A model without a passport gets the provider's cautious number. */
export function modelCapabilities(provider: unknown, model: unknown, transport?: unknown): Capabilities {
  const [providerId, modelId] = [String(provider ?? ''), String(model ?? '')];
  const record = providerOf(providerId);
  const { source = '', models = [] } = MODEL_PASSPORTS.get(providerId) ?? {};
  const row = models.find(({ id }) => id === modelId);
  const base = {
    providerId,
    transport,
    modelId,
    vision: row?.vision ?? record?.vision,
    tools: row?.tools ?? record?.tools,
  };
  const verifiedAt = PASSPORT_VERIFIED_AT;
  if (record?.local) return { ...base, ...OLLAMA_ESTIMATE, confidence: 'estimate', verifiedAt };
  if (row) return { ...base, source, verifiedAt, ...row.passport, confidence: 'exact' };
  return {
    ...base,
    contextWindow: record?.contextWindow ?? 0,
    confidence: 'estimate',
    source: '',
    verifiedAt: '',
  };
}

const PERSONA_FS_READ =
  "You can READ the user's enabled project folders through tools: list_files(dir) — files and folders, read_file(path) — the contents of a text file. When a question concerns files or the project, look at the real files with these tools first and answer from their contents; invent nothing.";

/** What a model is told of the person's files, by the turn's file mode. */
export const PERSONA_FS = Object.freeze({
  read: `${PERSONA_FS_READ} You cannot change, create or delete files — only read them.`,
  write: `${PERSONA_FS_READ} You can CHANGE text files only through the application's task tools in your tool list (varnolt_file_edit — one exact replacement, varnolt_file_create — a new file, varnolt_file_move — another name or place, varnolt_file_mkdir — a new folder): the application judges every change by its guards and asks the user on a card only when the step needs it; the file is written by the application, not by you. A change is applied only when the tool result says so. You cannot delete files.`,
  fallback:
    "Below, in the section «Files of the enabled folders», is the list of the user's project files (paths only, no contents). You cannot open a file yourself: if you need its contents, ask the user to attach the file with «+».",
  none: "You have NO access to the files and folders on the user's computer — you are a plain chat. If asked about files, folders or the project, say honestly that you cannot see them in this mode, and invent nothing.",
});

export type FileMode = keyof typeof PERSONA_FS;
