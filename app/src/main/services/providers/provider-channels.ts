/*
 * Answers a window's questions about providers: it saves keys and tells their status, lists what
 * each provider can do, and runs Ollama downloads. Questions are answered by return value, while a
 * download reports through events that carry the id of its request. That id also keys the abort
 * controller in the shared stream registry, where a stop finds it.
 */
import {
  type ProviderCaps,
  type PullEvent,
  type PullRequest,
  providersBridge,
} from '../../../shared/channels/providers.ts';
import { ollamaBaseUrl } from '../../../shared/ollama-url.ts';
import { providerAgent } from '../../../shared/provider-agent.ts';
import { textOf } from '../../../shared/values.ts';
import { t } from '../../core/i18n.ts';
import { whyNotSaved } from '../../core/not-saved.ts';
import { type Registry, serve } from '../../core/serve.ts';
import type { PageHandle } from '../../core/shell-types.ts';
import { modelPrices } from '../usage/pricing.ts';
import { PROVIDERS, type ProviderRecord, providerOf } from './contract.ts';
import { ollamaPull, ollamaTags } from './ollama-service.ts';
import { keyStatusPayload, loadProviderKey, saveProviderKey } from './provider-keys.ts';
import type { PageEvent } from './provider-ports.ts';
import type { StreamRegistry } from './stream-registry.ts';
import { pictureSizes } from './turn/provider-turn-prep.ts';

/** What the settings and the composers ask about providers. */
export function registerProviderChannels<Event extends PageEvent>(
  registry: Registry<Event>,
  streams: StreamRegistry,
): void {
  serve(registry, providersBridge, {
    saveProviderKey(_event, id, key) {
      // Checked first, because the name of the key file is made from the id.
      if (!providerOf(id)) return { ok: false, error: t('main.prov.unknownProvider') };
      try {
        // A missing key becomes the empty text, not the word "null", and so removes the stored
        // one.
        saveProviderKey(id, String(key ?? '').trim());
        return { ok: true };
      } catch (error) {
        return { ok: false, error: whyNotSaved(error) };
      }
    },
    providerKeyStatus(_event, id) {
      const key = providerOf(id) ? loadProviderKey(id) : '';
      // Not even a mask of the account's session leaves.
      return id === 'varnolt' && key ? { ok: true } : keyStatusPayload(key);
    },
    providerCaps: () =>
      Object.fromEntries(Object.entries(PROVIDERS).map(([id, record]) => [id, capsOf(id, record)])),
    pictureSizes: (_event, paths) => pictureSizes(paths),
    async ollamaStatus(_event, serverUrl) {
      const tags = await ollamaTags(fetch, ollamaBaseUrl(serverUrl));
      return tags.ok ? { ...tags, count: tags.models.length } : tags;
    },
    // Without an id the events could not be told apart and no stop could name the download, so
    // none is started.
    ollamaPull: ({ sender }, request) => (textOf(request?.id) ? pull(streams, sender, request) : undefined),
    ollamaPullStop: (_event, id) => streams.ollamaPullAbort.get(id)?.controller.abort(),
  });
}

function capsOf(id: string, record: ProviderRecord): ProviderCaps {
  // The defaults turn what a record leaves out into a definite "no"; search alone stays absent
  // when it isn't set.
  const { vision = false, models = [], model = null, tools = false, write, search } = record;
  const prices = modelPrices(
    providerAgent(id),
    models.map((row) => row.id),
  );
  return {
    vision,
    models,
    model,
    tools,
    write: write === true,
    ...(search !== undefined && { search }),
    prices,
  };
}

async function pull(
  streams: StreamRegistry,
  page: PageHandle,
  { id, model, serverUrl }: PullRequest,
): Promise<void> {
  const controller = new AbortController();
  // Asked anew for each event, since a download can outlast its window.
  const tell = (news: PullEvent) =>
    page.isDestroyed() || page.send(providersBridge.onOllamaPull.channel, news);
  // Registered before the first await, so that a stop sent right after the start finds the
  // controller.
  streams.holdAbort(streams.ollamaPullAbort, id, controller, page);
  try {
    const result = await ollamaPull(
      fetch,
      ollamaBaseUrl(serverUrl),
      String(model ?? ''),
      (progress) => tell({ id, type: 'progress', ...progress }),
      controller.signal,
    );
    // The result is spread last: its canceled: true replaces the false, which stays for the other
    // ends.
    tell({ id, type: 'done', canceled: false, ...result });
  } finally {
    streams.releaseAbort(streams.ollamaPullAbort, id, controller);
  }
}
