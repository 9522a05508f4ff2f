import { runsOnCodex } from '../state/agents.ts';
import { ctxRingBase, ringOf } from '../state/ctx-rings.ts';
import { type ComposerConfig, knownInst } from '../state/windows.ts';
import { claudeCfg, codexCfg, saveCodexCfg } from './defaults.ts';
import { repaintModelChip } from './model-menu.ts';
import { workingModelId } from './models.ts';

/** The model a window works with; empty for a service's own first choice. */
export function windowModelId(agent: string, instanceId: string): string {
  const cfg = knownInst(agent, instanceId)?.cfg ?? {};
  if (agent === 'claude' || agent === 'codex') return workingModelId(cfg);
  return runsOnCodex(agent) ? workingModelId(cfg, cfg.subModel || codexCfg.model) : (cfg.model ?? '');
}

/** A choice in a window of Claude, Codex or the GPT subscription counts for it and for those opened later. */
export function chooseInWindow(agent: string, instanceId: string, change: ComposerConfig): void {
  const { model, ...rest } = change;
  // The `model` of a GPT window is the one it uses by key.
  const own = agent === 'gpt' && model ? { ...rest, subModel: model } : change;
  Object.assign(knownInst(agent, instanceId)?.cfg ?? {}, own);
  Object.assign(agent === 'claude' ? claudeCfg : codexCfg, change);
  if (agent !== 'claude') saveCodexCfg();
  // The person has decided what an offer of the top model asks.
  if ('autoModel' in change) knownInst(agent, instanceId)?.offerHide?.();
  refreshComposerModel(agent, instanceId);
}

/** Names the working model at the send button. Another model voids the ring's scale, but never during a turn. */
export function refreshComposerModel(agent: string, instanceId: string): void {
  repaintModelChip(instanceId);
  const model = windowModelId(agent, instanceId);
  const prior = ctxRingBase.get(instanceId);
  if (prior && prior.model !== model && !knownInst(agent, instanceId)?.busy)
    ringOf(agent, instanceId)?.({ used: prior.used, window: 0, model, estimate: true });
}
