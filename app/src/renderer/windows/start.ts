import { wireDrops } from './drop.ts';
import { initLayoutPersistence } from './layout.ts';
import { allGroups, winsInGroup } from './lookups.ts';
import { openAgentWindow } from './open-window.ts';
import { wireTabs } from './tab-actions.ts';
import { wireTopBar } from './top-bar.ts';

/** The page begins with one window, Claude's, or with those it had before a reload. */
export function startWindows(): void {
  const area = document.getElementById('agents');
  if (!area) return;
  wireTopBar();
  wireTabs(area);
  wireDrops(area);
  initLayoutPersistence();
  if (winsInGroup(allGroups()[0]).length === 0) openAgentWindow('claude');
}
