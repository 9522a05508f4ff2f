import { providerBridge } from '../send/provider-bridge.ts';
import { drawAgentWindow } from './agent-window.ts';
import { agentLabel } from './agents.ts';
import { el, icon } from './el.ts';
import { allGroups, colOf, gbodyOf, groupOf, openWindowsOf, toggleOf } from './lookups.ts';
import { setActiveTab } from './tabs.ts';

/** Agents with a button in the top bar, in its order. Those by key have none while nothing can answer for them. */
const shownAgents = (): string[] => [
  'claude',
  'codex',
  'gpt',
  ...(providerBridge().providerAsk ? ['deepseek', 'gemini', 'perplexity', 'grok', 'ollama'] : []),
];

/** Brings the agent's window to the front and answers it; its first one is drawn when it is first needed. */
export function openAgentWindow(agent: string): HTMLElement {
  const col = openWindowsOf(agent)[0] ?? colOf(agent) ?? drawFirst(agent);
  col.classList.remove('is-closed');
  toggleOf(agent)?.classList.add('is-on');
  setActiveTab(groupOf(col), col.dataset.instanceId ?? '');
  return col;
}

function drawFirst(agent: string): HTMLElement {
  const col = drawAgentWindow(agent, `${agent}-1`);
  gbodyOf(allGroups()[0])?.append(col);
  return col;
}

export function addAgentToggles(): void {
  const toggles = shownAgents().map((agent) => {
    const toggle = el('button', 'agent-toggle', icon(agent, 'mark-agent'));
    toggle.type = 'button';
    toggle.title = agentLabel(agent);
    toggle.dataset.agent = agent;
    toggle.classList.toggle('is-on', openWindowsOf(agent).length > 0);
    toggle.addEventListener('click', () => openAgentWindow(agent));
    return toggle;
  });
  document.querySelector('.topbar .topbar-gap')?.before(el('span', 'topbar-line'), ...toggles);
}
