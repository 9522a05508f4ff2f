import { providerBridge } from '../send/provider-bridge.ts';
import { agentLabel } from './agents.ts';
import { focusInput } from './lookups.ts';
import { openAgentWindow } from './open-window.ts';
import { setLayout } from './screen-layout.ts';

/** These answer by themselves; the others only through a service that may be missing. */
const ALWAYS = new Set(['claude', 'codex', 'gpt']);

export function wireTopBar(): void {
  const canAsk = Boolean(providerBridge().providerAsk);
  for (const toggle of document.querySelectorAll<HTMLElement>('.agent-toggle')) {
    const { agent = '' } = toggle.dataset;
    toggle.title = agentLabel(agent);
    toggle.hidden = !(ALWAYS.has(agent) || canAsk);
    toggle.addEventListener('click', () => focusInput(openAgentWindow(agent)));
  }
  for (const square of document.querySelectorAll<HTMLElement>('.vt'))
    square.addEventListener('click', () => setLayout(Number(square.dataset.screens)));
}
