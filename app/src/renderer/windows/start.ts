import { initLayoutPersistence } from './layout.ts';
import { addAgentToggles, openAgentWindow } from './open-window.ts';

/** The page begins with one window, Claude's, or with those it had before a reload. */
export function startWindows(): void {
  openAgentWindow('claude');
  addAgentToggles();
  initLayoutPersistence();
}
