/*
 * Wires the composer of a Claude or Codex window: settings, usage ring, plus menu, improve button,
 * access chip and model menu. Seeding comes first, because wireBar picks up the window's config
 * object and the model menu reads from it. Changes made in that menu go back through
 * chooseInWindow.
 */
import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { t } from '../base/i18n.ts';
import { calls } from '../state/calls/index.ts';
import { type ComposerConfig, cInst, instOf, xInst } from '../state/windows.ts';
import { claudeWeb, seedClaudeCfg, seedCodexCfg } from './defaults.ts';
import { setupImprove } from './improve.ts';
import { type ModelMenu, type Switch, wireModelMenu } from './model-menu.ts';
import { efforts, modelsOf, workingModelId } from './models.ts';
import { wirePlusMenu } from './plus-menu.ts';
import { addClaudeRing, addCtxRing } from './ring/window-rings.ts';
import { wireAccess } from './window-access.ts';
import { chooseInWindow } from './window-model.ts';

export function wireClaudeComposer(col: HTMLElement): void {
  seedClaudeCfg(col.dataset.instanceId ?? '');
  addClaudeRing(col);
  wireBar(col, 'claude');
}

export function wireCodexComposer(col: HTMLElement): void {
  // A column of any other agent is left untouched: neither seeded nor wired.
  if (col.dataset.agent !== 'codex') return;
  seedCodexCfg(col.dataset.instanceId ?? '');
  addCtxRing(col);
  wireBar(col, 'codex');
}

function wireBar(col: HTMLElement, agent: OutboxAgent): void {
  const { instanceId = '' } = col.dataset;
  const cfg = instOf(agent, instanceId).cfg as ComposerConfig;
  const web = webSwitch(agent, instanceId);
  wirePlusMenu(col, () => ({ hasVision: true, fileLabel: t('plus.file'), web }));
  setupImprove(col);
  const access = wireAccess(col, agent);
  const set = (change: ComposerConfig) => chooseInWindow(agent, instanceId, change);
  wireModelMenu(col, {
    // Builds the menu data anew on each load, so models, efforts and the current choice are up to
    // date.
    load() {
      access.paint();
      return { ...menuOf(agent, cfg, set), access };
    },
  });
}

function webSwitch(agent: OutboxAgent, instanceId: string): Switch {
  const isOn = () => Boolean(agent === 'claude' ? cInst(instanceId).web : xInst(instanceId).cfg?.web);
  const toggle = () => {
    const web = !isOn();
    // Claude's switch also sets the start value for the next window. For Codex the setting is part
    // of the config.
    if (agent === 'claude') cInst(instanceId).web = claudeWeb.on = web;
    else chooseInWindow(agent, instanceId, { web });
    // What waits in the queue was written under the other setting: the queue has to know at once.
    void calls.outboxAttachChat(agent, instanceId);
  };
  return { isOn, toggle };
}

function menuOf(agent: OutboxAgent, cfg: ComposerConfig, set: (change: ComposerConfig) => void): ModelMenu {
  const isClaude = agent === 'claude';
  const flip = (key: 'autoModel' | 'autoEffort', more: () => ComposerConfig = () => ({})): Switch => ({
    isOn: () => Boolean(cfg[key]),
    toggle: () => set({ [key]: !cfg[key], ...more() }),
  });
  // Runs while the old state still holds, so a false autoEffort means it is being turned on. With
  // effort 'low' and lastAutoEffort 'high', the change is autoEffort true and effort 'high'.
  // Turning it off adds nothing.
  const lastEffort = () => (!cfg.autoEffort && cfg.lastAutoEffort ? { effort: cfg.lastAutoEffort } : {});
  return {
    models: modelsOf(agent),
    current: workingModelId(cfg),
    // A pick by hand ends the automatic choice in the same change.
    pick: (model) => set({ model, autoModel: false }),
    autoModel: flip('autoModel'),
    efforts: efforts(),
    effort: (cfg.autoEffort && cfg.lastAutoEffort) || cfg.effort || '',
    pickEffort: (effort) => set({ effort, autoEffort: false }),
    autoEffort: flip('autoEffort', lastEffort),
    recommended: isClaude ? 'high' : 'medium',
    ...(isClaude && { note: t('composer.claudeNote') }),
  };
}
