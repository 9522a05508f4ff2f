/*
 * Settles which model a request uses and what it is capable of. A provider with a default model is
 * answered from its record alone; one without is asked over the network for its installed models
 * and then for the live window.
 */
import { ollamaBaseUrl } from '../../../shared/ollama-url.ts';
import { t } from '../../core/i18n.ts';
import { type Capabilities, modelCapabilities, PROVIDERS, type ProviderRecord } from './contract.ts';
import { ollamaContextLength, ollamaDownError, ollamaTags } from './ollama-service.ts';

type ModelChoice =
  | { readonly ok: true; readonly model: string; readonly capabilities: Capabilities }
  | { readonly ok: false; readonly error: string };

/** A window's model is a wish: only one that is listed, or installed, ever reaches a provider. */
export async function resolveProviderModel(
  record: ProviderRecord,
  fetchImpl: typeof fetch = fetch,
  wish: { readonly model?: unknown; readonly serverUrl?: unknown } = {},
): Promise<ModelChoice> {
  // Found by identity, so the record has to be the very object from PROVIDERS: a copy would leave
  // the id undefined.
  const providerId = Object.entries(PROVIDERS).find(([, known]) => known === record)?.[0];
  const settled = (model: string, liveWindow = 0): ModelChoice => {
    const passport = modelCapabilities(providerId, model, record.shape);
    // With a window of 0 this is false, and spreading false adds nothing; 8192 would replace the
    // passport's window.
    const live = liveWindow > 0 && ({ contextWindow: liveWindow, confidence: 'exact' } as const);
    return { ok: true, model, capabilities: { ...passport, ...live } };
  };
  if (record.model) return settled(record.models?.find(({ id }) => id === wish.model)?.id ?? record.model);
  const base = ollamaBaseUrl(wish.serverUrl);
  const installed = await ollamaTags(fetchImpl, base);
  if (!installed.ok) return { ok: false, error: ollamaDownError() };
  // An unknown wish falls back to the first installed model.
  const model = installed.models.find((name) => name === wish.model) ?? installed.models[0];
  if (!model) return { ok: false, error: t('main.prov.ollamaRunningNoModels') };
  return settled(model, await ollamaContextLength(fetchImpl, base, model));
}
