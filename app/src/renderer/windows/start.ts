import { hasUnsent } from '../send/unsent-text.ts';
import { behindThePerson } from './behind.ts';
import { wireDrops } from './drop.ts';
import { initLayoutPersistence, openUnsent } from './layout.ts';
import { allGroups, focusInput, offeredAgents, winsInGroup } from './lookups.ts';
import { openAgentWindow } from './open-window.ts';
import { wireTabs } from './tab-actions.ts';
import { frontOf } from './tabs.ts';
import { wireTopBar } from './top-bar.ts';
import './windows.css';

/** The page begins with Claude's window and those in which words wait to be sent, or with those it had before a reload. */
export function startWindows(): void {
  const area = document.getElementById('agents');
  if (!area) return;
  wireTopBar();
  wireTabs(area);
  wireDrops(area);
  initLayoutPersistence();
  const [first] = allGroups();
  if (winsInGroup(first).length === 0) {
    openUnsent(openAgentWindow('claude'));
    for (const agent of offeredAgents().filter(hasUnsent))
      openUnsent(behindThePerson((screen) => openAgentWindow(agent, screen)));
  }
  if (document.activeElement === document.body) focusInput(frontOf(first));
}
