import { addAgentToggles, openAgentWindow } from './open-window.ts';

/** The page begins with one window, Claude's. */
export function startWindows(): void {
  openAgentWindow('claude');
  addAgentToggles();
}
