import type { OutboxAgent } from '../../shared/outbox-events.ts';
import { t } from '../base/i18n.ts';
import { offer } from '../state/calls/index.ts';
import { type ComposerConfig, instOf } from '../state/windows.ts';
import { accessLevelsList } from './access-list.ts';
import { claudeCfg, codexCfg, loadDefaults, saveCodexCfg, seedClaudeCfg, seedCodexCfg } from './defaults.ts';
import { type ModelMenu, type Switch, wireModelMenu } from './model-menu.ts';
import { efforts, modelsOf, workingModelId } from './models.ts';
import { loadPermCache } from './perm-mode.ts';
import { seedProviderCfg } from './provider-settings.ts';
import { renderQuote } from './quote-chips.ts';
import { claudeSendChoice, codexSendChoice } from './send-choice.ts';
import { wireAccess } from './window-access.ts';
import './composer.css';

/** The composer's settings: what a window's next message goes with. */
export function startComposer(): void {
  loadDefaults();
  void accessLevelsList();
  void loadPermCache();
  offer({
    claudeSendChoice,
    codexSendChoice,
    renderQuote,
    wireClaudeComposer,
    wireCodexComposer,
    wireProviderComposer,
  });
}

function wireClaudeComposer(col: HTMLElement): void {
  seedClaudeCfg(col.dataset.instanceId ?? '');
  wireSettings(col, 'claude');
}

function wireCodexComposer(col: HTMLElement): void {
  if (col.dataset.agent !== 'codex') return;
  seedCodexCfg(col.dataset.instanceId ?? '');
  wireSettings(col, 'codex');
}

function wireProviderComposer(col: HTMLElement): void {
  const { agent = '', instanceId = '' } = col.dataset;
  seedProviderCfg(instanceId, agent);
}

function wireSettings(col: HTMLElement, agent: OutboxAgent): void {
  const access = wireAccess(col, agent);
  const cfg = instOf(agent, col.dataset.instanceId ?? '').cfg as ComposerConfig;
  wireModelMenu(col, { load: () => menuOf(agent, cfg, access) });
}

/** A choice counts for this window and for those opened later. */
function menuOf(agent: OutboxAgent, cfg: ComposerConfig, access: ModelMenu['access']): ModelMenu {
  const isClaude = agent === 'claude';
  const set = (change: ComposerConfig) => {
    Object.assign(cfg, change);
    Object.assign(isClaude ? claudeCfg : codexCfg, change);
    if (!isClaude) saveCodexCfg();
  };
  const flip = (key: 'autoModel' | 'autoEffort', more: () => ComposerConfig = () => ({})): Switch => ({
    isOn: () => Boolean(cfg[key]),
    toggle: () => set({ [key]: !cfg[key], ...more() }),
  });
  const lastEffort = () => (!cfg.autoEffort && cfg.lastAutoEffort ? { effort: cfg.lastAutoEffort } : {});
  return {
    models: modelsOf(agent),
    current: workingModelId(cfg),
    pick: (model) => set({ model, autoModel: false }),
    autoModel: flip('autoModel'),
    efforts: efforts(),
    effort: (cfg.autoEffort && cfg.lastAutoEffort) || cfg.effort || '',
    pickEffort: (effort) => set({ effort, autoEffort: false }),
    autoEffort: flip('autoEffort', lastEffort),
    recommended: isClaude ? 'high' : 'medium',
    ...(access && { access }),
    ...(isClaude && { note: t('composer.claudeNote') }),
  };
}
