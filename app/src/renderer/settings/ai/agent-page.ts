/*
 * Assembles the settings page of one agent from section builders, and builds the separate block
 * for its personal rules. The account section comes first, then the limits section if the engine
 * has one, then the optional sections in the order of the list. An entry of that list is either
 * false or a builder, and `slot` turns a builder into its place on the page. The Ollama section
 * gets a callback that rebuilds the account section where it stands.
 */
import { button } from '../../base/buttons.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { setHint, setSection, textArea } from '../../base/setting-row.ts';
import { flashStatus } from '../../base/toast.ts';
import { getPersonal, refreshAllBrainWeights, setPersonal } from '../../brain/brain-selections.ts';
import { hasQueue, runsOnCodex } from '../../state/agents.ts';
import { agentSections, type SettingsPlace } from '../../state/settings.ts';
import { keepOverReload } from '../keep-over-reload.ts';
import { slot } from '../slot.ts';
import { buildAgentAccountLinks } from './account-links.ts';
import { buildAgentAccountSection } from './account-section.ts';
import { buildCustomItemsSection } from './custom-items.ts';
import { buildProviderReadFsSection } from './file-access.ts';
import { buildClaudeLimitsSection, buildCodexLimitsSection } from './limits-sections.ts';
import { buildAgentMoneySection } from './money-section.ts';
import { buildElevenMusicSection } from './music-length.ts';
import { buildOllamaSection } from './ollama-section.ts';
import { buildSkillsCatalogSection } from './skills-catalog.ts';

const WITHOUT_SKILLS = ['varnolt', 'elevenlabs', 'fal'];
const LIMITS: Readonly<Record<string, () => HTMLElement>> = {
  claude: buildClaudeLimitsSection,
  codex: buildCodexLimitsSection,
};

/** What an agent's page holds follows from what the agent can do. GPT by subscription is the Codex engine. */
export function agentSectionsOf(agent: string, place: SettingsPlace): HTMLElement[] {
  // An agent that runs on Codex shares the limits, account links, skills and MCP sections of
  // 'codex', while its account, money and file access stay under its own id.
  const engine = runsOnCodex(agent) ? 'codex' : agent;
  const hasSkills = !WITHOUT_SKILLS.includes(agent);
  let account = buildAgentAccountSection(agent, place);
  function askAgain(): void {
    // `account` has to move on to the new element, or a second call would try to replace one that
    // has already left the page.
    const before = account;
    account = buildAgentAccountSection(agent, place);
    before.replaceWith(account);
  }
  const limits = LIMITS[engine]?.();
  // The empty string stands in for a missing block of links, since `append(null)` would print the
  // word "null".
  (limits ?? account).append(buildAgentAccountLinks(engine) ?? '');
  const others = [
    () => buildAgentMoneySection(agent),
    agent === 'elevenlabs' && (() => agentSections.get('eleven')?.(agent, place)),
    agent === 'elevenlabs' && buildElevenMusicSection,
    agent === 'ollama' && (() => buildOllamaSection(askAgain)),
    !hasQueue(engine) && agent !== 'elevenlabs' && (() => buildProviderReadFsSection(agent)),
    hasSkills && (() => buildSkillsCatalogSection(engine)),
    hasQueue(agent) && (() => buildCustomItemsSection(agent, 'agent')),
    hasSkills && (() => buildCustomItemsSection(engine, 'skill')),
    agent !== 'varnolt' && (() => agentSections.get('mcp')?.(engine, place)),
  ];
  return [account, ...(limits ? [limits] : []), ...others.flatMap((build) => (build ? slot(build) : []))];
}

export function personalRules(agent: string, place: Pick<SettingsPlace, 'onClose'>): HTMLElement {
  const { field, input } = textArea(t('editor.personalRules'), t('agentset.placeholder'), 5);
  input.value = getPersonal(agent);
  keepOverReload(`rules:${agent}`, input, place);
  const save = () => {
    setPersonal(agent, input.value);
    refreshAllBrainWeights();
    flashStatus(t('common.savedCheck'));
  };
  // Only the field is emptied here; the stored rules stay as they are until Save is pressed.
  const empty = () => {
    input.value = '';
  };
  const buttons = [
    button('btn small', save, t('common.save')),
    button('btn small quiet', empty, t('editor.resetDefault')),
  ];
  return setSection(
    t('editor.personalRules'),
    setHint(t('agentset.hint')),
    field,
    el('div', 'set-acts', ...buttons),
  );
}
