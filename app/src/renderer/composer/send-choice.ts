import type { SendChoice } from '../state/calls/composer.ts';
import { instOf, type Quote } from '../state/windows.ts';
import { codexCfg } from './defaults.ts';
import { autoEffortFor, complexityOf } from './effort-rules.ts';
import { autoModelFor } from './models.ts';
import { offerTopModel } from './top-offer.ts';
import { refreshComposerModel } from './window-model.ts';

/** Model and effort of one message, settled at the moment it is sent. */
export function claudeSendChoice(
  instanceId: string,
  text: string,
  atts: readonly unknown[],
  quotes: readonly Quote[],
): SendChoice {
  return choose('claude', instanceId, text, atts, quotes);
}

/** `agent` is Codex or the GPT subscription, which has no effort of its own. */
export function codexSendChoice(
  instanceId: string,
  agent: string,
  text: string,
  atts: readonly unknown[],
  quotes: readonly Quote[],
): SendChoice {
  return choose(agent, instanceId, text, atts, quotes);
}

function choose(
  agent: string,
  instanceId: string,
  text: string,
  atts: readonly unknown[],
  quotes: readonly Quote[],
): SendChoice {
  const { cfg, offerHide } = instOf(agent, instanceId);
  if (!cfg) return {};
  // What the person picked stays: switching the automatic choice off returns to it.
  if (cfg.autoEffort && agent !== 'gpt') cfg.effort = cfg.lastAutoEffort = autoEffortFor(text, atts, quotes);
  let model = agent === 'gpt' ? cfg.subModel || codexCfg.model : cfg.model;
  if (cfg.autoModel) {
    const complexity = complexityOf(text, atts, quotes);
    model = autoModelFor(complexity, agent === 'claude' ? 'claude' : 'codex');
    // An offer that still stands names the model of an earlier message.
    if (model !== cfg.lastAutoModel) offerHide?.();
    cfg.lastAutoModel = model;
    offerTopModel(agent, instanceId, complexity, model);
  }
  refreshComposerModel(agent, instanceId);
  return { ...(model && { model }), ...(cfg.effort && { effort: cfg.effort }) };
}
