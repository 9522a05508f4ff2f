/*
 * Brings the signs of the agents and the squares for the number of screens to life. A press on a
 * sign brings forward a window that asks or has news, else gets one from openAgentWindow, then
 * uncovers and focuses it.
 */
import { calls } from '../state/calls/index.ts';
import { agentLabel } from './agents.ts';
import { openUnsent } from './layout.ts';
import { askingCardOf, focusInput, groupOf, openWindowsOf } from './lookups.ts';
import { openAgentWindow } from './open-window.ts';
import { setLayout } from './screen-layout.ts';
import { setActiveTab } from './tabs.ts';

export function wireTopBar(): void {
  for (const toggle of document.querySelectorAll<HTMLElement>('.agent-toggle')) {
    const { agent = '' } = toggle.dataset;
    toggle.title = agentLabel(agent);
    toggle.addEventListener('click', () => {
      const open = openWindowsOf(agent);
      // Read before a window is opened: afterwards the agent would have one, and openUnsent would
      // be passed over.
      const isFirst = open.length === 0;
      // The one that the sign's dot speaks of.
      const marked = open.find(askingCardOf) ?? open.find(({ classList }) => classList.contains('has-new'));
      if (marked) setActiveTab(groupOf(marked), marked.dataset.instanceId ?? '');
      const col = marked ?? openAgentWindow(agent);
      if (isFirst) openUnsent(col);
      calls.planUncover(col);
      focusInput(col);
    });
  }
  for (const square of document.querySelectorAll<HTMLElement>('.vt'))
    square.addEventListener('click', () => setLayout(Number(square.dataset.screens)));
}
