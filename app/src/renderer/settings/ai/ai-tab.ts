import './ai.css';
import { AGENT_NAMES } from '../../../shared/agent-names.ts';
import { el } from '../../base/el.ts';
import { t } from '../../base/i18n.ts';
import { buildLookPick } from '../../base/look-picks.ts';
import { isMediaAgent } from '../../state/agents.ts';
import type { SettingsPlace } from '../../state/settings.ts';
import { addAgentLogo, addConnRefresher } from '../connections/conn-kit.ts';
import { agentSectionsOf, personalRules } from './agent-page.ts';

/** WaveSpeed serves the studios and has no window of its own. */
const AGENTS = Object.keys(AGENT_NAMES).filter((agent) => agent !== 'wavespeed');

/** The page of one agent at a time. Rules that are typed and not yet saved last as long as the window. */
export function buildAiTab(place: SettingsPlace): HTMLElement {
  let shown = 'claude';
  const sections = el('div', 'agent-sections');
  const rules = el('div', 'set-slot');
  const typedRules = new Map<string, HTMLElement>();
  const fill = () => sections.replaceChildren(...agentSectionsOf(shown, place));
  const picker = buildLookPick(
    AGENTS.map((value) => ({ value, name: AGENT_NAMES[value] ?? value })),
    shown,
    (agent) => {
      shown = agent;
      fill();
      // Speech and pictures are made without any rules.
      if (!typedRules.has(agent) && !isMediaAgent(agent)) typedRules.set(agent, personalRules(agent, place));
      rules.replaceChildren(typedRules.get(agent) ?? '');
    },
  );
  picker.classList.add('agent-pick');
  picker.ariaLabel = t('agentset.pick');
  const buttons = [...picker.querySelectorAll('button')];
  for (const [at, pick] of buttons.entries()) addAgentLogo(pick, AGENTS[at] ?? '');

  function showAgain(): void {
    const asked = AGENTS.indexOf(place.takeAgent() ?? shown);
    buttons[asked < 0 ? AGENTS.indexOf(shown) : asked]?.click();
  }

  place.onShow('ai', showAgain);
  // Hidden, the page asks nothing: it is filled anew when it is shown.
  addConnRefresher(() => sections.closest('[hidden]') || fill(), place.overlay);
  showAgain();
  return el('div', 'set-slot', picker, sections, rules);
}
