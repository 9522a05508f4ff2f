import { agentLabel } from './agents.ts';
import { focusInput } from './lookups.ts';
import { openAgentWindow } from './open-window.ts';
import { setLayout } from './screen-layout.ts';

export function wireTopBar(): void {
  for (const toggle of document.querySelectorAll<HTMLElement>('.agent-toggle')) {
    const { agent = '' } = toggle.dataset;
    toggle.title = agentLabel(agent);
    toggle.addEventListener('click', () => focusInput(openAgentWindow(agent)));
  }
  for (const square of document.querySelectorAll<HTMLElement>('.vt'))
    square.addEventListener('click', () => setLayout(Number(square.dataset.screens)));
}
