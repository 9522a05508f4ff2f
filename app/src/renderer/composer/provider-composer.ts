/*
 * Assembles the composer bar for agents reached through a provider. A media agent gets the mode
 * switch and stops there; the others get the plus menu, the access control and the model chip.
 * Their menus ask for the window's capabilities at each load, so a changed connection or model
 * shows up without wiring the bar again.
 */
import { t } from '../base/i18n.ts';
import { inputOf } from '../send/send-button.ts';
import { hasQueue, isMediaAgent } from '../state/agents.ts';
import { xInst } from '../state/windows.ts';
import { agentLabel } from '../windows/agents.ts';
import { setupImprove } from './improve.ts';
import { wireModeSwitch } from './mode-switch.ts';
import { wireModelMenu } from './model-menu.ts';
import { type PlusMenu, wirePlusMenu } from './plus-menu.ts';
import { providerModelChoice, windowCaps } from './provider-models.ts';
import { seedProviderCfg, setProviderWebSearch } from './provider-settings.ts';
import { addCtxRing } from './ring/window-rings.ts';
import { wireProviderAccess } from './window-access.ts';

/** The bar of any agent but Claude and Codex: it offers only what the provider can do. */
export function wireProviderComposer(col: HTMLElement): void {
  const { agent = '', instanceId = '' } = col.dataset;
  if (!agent || hasQueue(agent)) return;
  // Comes first because the plus menu reads this config and its web switch changes it.
  seedProviderCfg(instanceId, agent);
  if (agent !== 'elevenlabs') addCtxRing(col);
  setupImprove(col);
  if (isMediaAgent(agent)) {
    wireModeSwitch(col, agent);
    return;
  }
  wirePlusMenu(col, () => plusMenuOf(agent, instanceId));
  const access = wireProviderAccess(col, agent);
  const menu = wireModelMenu(col, {
    async load() {
      const { hasHands } = await windowCaps(agent, instanceId);
      // Runs at each load, so painting the chip, also on focus, brings the access control up to
      // date along with the model name.
      access.offer(hasHands);
      return { ...(await providerModelChoice(agent, instanceId)), ...(hasHands && { access }) };
    },
  });
  // The settings may have changed the connection, and a local server may have started, while the person was away.
  inputOf(col)?.addEventListener('focus', () => void menu?.paint());
}

async function plusMenuOf(agent: string, instanceId: string): Promise<PlusMenu> {
  const cfg = xInst(instanceId).cfg ?? {};
  const { vision, search, hasCommands } = await windowCaps(agent, instanceId);
  // Changes both the window's own copy and the stored value that the next window of this agent
  // starts with.
  const toggle = () => {
    cfg.webSearch = !cfg.webSearch;
    setProviderWebSearch(agent, cfg.webSearch);
  };
  const name = agentLabel(agent) || t('provider.thisModelGen');
  // `search` has four outcomes: 'always' gives a note and no switch, another truthy value gives
  // the switch, false gives a note that search is missing, and undefined gives neither.
  return {
    hasVision: vision,
    fileLabel: t(hasCommands ? 'plus.file' : 'plus.fileProvider'),
    web: search && search !== 'always' ? { isOn: () => Boolean(cfg.webSearch), toggle } : undefined,
    notes: [
      ...(vision ? [] : [t('provider.noVisionNote')]),
      ...(search === 'always' ? [t('provider.searchAlways')] : []),
      ...(search === false ? [t('provider.noSearchApi', { name })] : []),
    ],
  };
}
