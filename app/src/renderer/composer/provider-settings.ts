import { readStored, writeStored } from '../base/stored.ts';
import { xInst } from '../state/windows.ts';
import { levelFromSaved } from './access-list.ts';
import { codexCfg } from './defaults.ts';
import { modelsOf } from './models.ts';

// What the next window of an agent by key starts with. Each window then keeps its own copy.

export function seedProviderCfg(instanceId: string, agent: string): void {
  const model = readStored(`${agent}:model`);
  const { autoModel = true, lastAutoModel } = codexCfg;
  xInst(instanceId).cfg = {
    ...(model && { model }),
    webSearch: getProviderWebSearch(agent),
    ...(agent === 'gpt' && { subModel: '', autoModel, ...(lastAutoModel && { lastAutoModel }) }),
  };
}

/** No model means the service's own first choice. */
export const setProviderModel = (agent: string, id: string | null): void =>
  writeStored(`${agent}:model`, id ?? '');

/** Off until the person switches it on: searches are paid. */
const getProviderWebSearch = (agent: string): boolean => readStored(`${agent}:webSearch`) === '1';
export const setProviderWebSearch = (agent: string, on: boolean): void =>
  writeStored(`${agent}:webSearch`, on ? '1' : null);

/** One level for all windows of the agent. */
export const getAgentLevel = (agent: string): string => levelFromSaved(readStored(`${agent}:level`));
export const setAgentLevel = (agent: string, id: string): void => writeStored(`${agent}:level`, id);

/** The name of a model of Claude or Codex; an unknown one is called by its id. */
export const getModelName = (id: string): string =>
  [...modelsOf('claude'), ...modelsOf('codex')].find((model) => model.id === id)?.name ?? id;
