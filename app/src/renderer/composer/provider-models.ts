// What the model of a window by key can do, and which others it may choose. Read anew at each use.
import { t } from '../base/i18n.ts';
import { sundrel } from '../base/sundrel.ts';
import { AGENT_PROVIDER, runsOnCodex } from '../state/agents.ts';
import { fileSwitchOn } from '../state/file-switches.ts';
import { getOllamaServer } from '../state/ollama-server.ts';
import { enabledPaths, projectOfWindow } from '../state/projects.ts';
import { getProviderCaps } from '../state/provider-caps.ts';
import { codexInstances } from '../state/windows.ts';
import { safestLevel } from './access-list.ts';
import type { ModelMenu } from './model-menu.ts';
import { modelsOf } from './models.ts';
import { getAgentLevel, setProviderModel } from './provider-settings.ts';
import { chooseInWindow, refreshComposerModel, windowModelId } from './window-model.ts';

/**
 * Capabilities are kept by provider; an agent without an entry in the table is looked up under its
 * own name. The result may be undefined, which callers must allow for.
 */
const capsOf = async (agent: string) => (await getProviderCaps())[AGENT_PROVIDER[agent] ?? agent];

export async function windowCaps(agent: string, instanceId: string) {
  // The subscription runs on the Codex engine, which has its own search and its own access.
  if (runsOnCodex(agent)) return { vision: true, search: undefined, hasHands: false, hasCommands: false };
  const caps = await capsOf(agent);
  // Stays undefined when the window's model isn't listed; the provider's general values then
  // apply.
  const row = caps?.models.find(({ id }) => id === windowModelId(agent, instanceId));
  // A model's own value wins even when it is false: with `row.vision` false and `caps.vision`
  // true, the window has no vision. Commands need more than tools: the provider must allow writing
  // and mayChange must agree.
  return {
    vision: Boolean(row?.vision ?? caps?.vision),
    search: caps?.search,
    hasHands: agent === 'ollama' || (agent !== 'varnolt' && caps?.write === true),
    hasCommands: caps?.write === true && (row?.tools ?? caps.tools) === true && mayChange(agent, instanceId),
  };
}

/** Neither in the mode that only reads nor without a project. */
function mayChange(agent: string, instanceId: string): boolean {
  const project = projectOfWindow({ dataset: { agent, instanceId } });
  // A window's project decides by its own `enabled`; only where that gives no answer does one
  // enabled path anywhere suffice.
  return (
    getAgentLevel(agent) !== safestLevel() &&
    fileSwitchOn(agent, 'read') &&
    fileSwitchOn(agent, 'write') &&
    (project?.enabled ?? enabledPaths().length > 0)
  );
}

export async function providerModelChoice(agent: string, instanceId: string): Promise<ModelMenu> {
  if (runsOnCodex(agent)) return subscriptionChoice(agent, instanceId);
  // `fallback` is taken out here because it only helps to find `current` and isn't part of the
  // menu.
  const { fallback, ...list } = await (agent === 'ollama' ? installedModels() : listedModels(agent));
  const chosen = windowModelId(agent, instanceId);
  return {
    ...list,
    current: list.models.some(({ id }) => id === chosen) ? chosen : fallback,
    // Changes the window's own config, then the stored start value for later windows, then
    // refreshes the composer. If the instance no longer has a config, the assignment lands on a
    // throwaway object and only the stored value changes.
    pick(model) {
      Object.assign(codexInstances.get(instanceId)?.cfg ?? {}, { model });
      setProviderModel(agent, model);
      refreshComposerModel(agent, instanceId);
    },
  };
}

function subscriptionChoice(agent: string, instanceId: string): ModelMenu {
  // Read at each call, so the toggle flips the present state and not the one from when the menu
  // was loaded.
  const isOn = () => Boolean(codexInstances.get(instanceId)?.cfg?.autoModel);
  return {
    models: modelsOf('codex'),
    current: windowModelId(agent, instanceId),
    // A pick by hand also switches the automatic choice off, since workingModelId prefers the last
    // automatic model while `autoModel` is on.
    pick: (model) => chooseInWindow(agent, instanceId, { model, autoModel: false }),
    autoModel: { isOn, toggle: () => chooseInWindow(agent, instanceId, { autoModel: !isOn() }) },
    note: t('provider.gptSubModelNote'),
  };
}

/** `fallback`: what the main process takes when the window names no model that it knows. */
type ModelList = Pick<ModelMenu, 'models' | 'note'> & { readonly fallback: string };

async function installedModels(): Promise<ModelList> {
  // A failed request is treated like a server that isn't ready: both end in the empty list below.
  const status = await sundrel()
    .ollamaStatus(getOllamaServer())
    .catch(() => undefined);
  const rows = status?.ok ? status.models.map((name) => ({ id: name, name })) : [];
  // The default row is left out too, so the menu shows its own line about unavailable models
  // together with this note.
  if (rows.length === 0) return { models: [], fallback: '', note: t('provider.ollamaNoServer') };
  const models = [{ id: '', name: t('provider.ollamaDefault') }, ...rows];
  return { models, fallback: '', note: t('provider.ollamaModelNote') };
}

async function listedModels(agent: string): Promise<ModelList> {
  const caps = await capsOf(agent);
  const models = (caps?.models ?? []).map(({ id, name, ru, lim }) => {
    // A pair of input and output price: [3, 15] becomes "$3" and "$15" in the text. Without a pair
    // the text is empty and the menu draws no price.
    const price = caps?.prices[id];
    return {
      ...{ id, name, ru: ru && t(ru), lim: lim && t(lim) },
      price: price ? t('provider.priceShort', { in: `$${price[0]}`, out: `$${price[1]}` }) : '',
    };
  });
  return { models, fallback: caps?.model ?? '', note: t('provider.modelNote') };
}
