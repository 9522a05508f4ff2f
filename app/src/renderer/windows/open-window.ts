import { updateCodexLimitBanner } from '../limits/codex-limit-banner.ts';
import { drawAgentWindow } from './agent-window.ts';
import { allGroups, colOf, gbodyOf, groupOf, openWindowsOf, toggleOf } from './lookups.ts';
import { updateLayout } from './screens.ts';
import { setActiveTab } from './tabs.ts';

export const MAX_WINDOWS_PER_AGENT = 6;

type Screen = HTMLElement | null | undefined;

/** The agent's window in front, wherever it is open already; its first one opens in the given screen. */
export function openAgentWindow(agent: string, screen?: Screen): HTMLElement;
/** With `allowNew` a further window, or nothing when the agent has enough. One from before a reload keeps its id. */
export function openAgentWindow(
  agent: string,
  screen: Screen,
  allowNew: boolean,
  formerId?: string,
): HTMLElement | null;
export function openAgentWindow(
  agent: string,
  screen?: Screen,
  allowNew = false,
  formerId?: string,
): HTMLElement | null {
  const open = openWindowsOf(agent);
  if (allowNew && open.length >= MAX_WINDOWS_PER_AGENT) {
    shakeToggle(agent);
    return null;
  }
  const known = allowNew ? undefined : open[0];
  const isNumbered = formerId !== undefined || open.length > 0;
  const col =
    known ?? (isNumbered ? drawAgentWindow(agent, newInstanceId(agent, formerId)) : drawPrimary(agent));
  if (!known) {
    gbodyOf(screen ?? allGroups()[0])?.append(col);
    toggleOf(agent)?.classList.add('is-on');
  }
  setActiveTab(groupOf(col), col.dataset.instanceId ?? '');
  if (!known) updateLayout();
  if (agent === 'codex') void updateCodexLimitBanner();
  return col;
}

/** The last number given to a window of each agent: none comes back while the page lives. */
const instanceCounters = new Map<string, number>();

function newInstanceId(agent: string, formerId = ''): string {
  const last = instanceCounters.get(agent) ?? 1;
  const number = Number(formerId.split('-').at(-1)) || last + 1;
  instanceCounters.set(agent, Math.max(last, number));
  return `${agent}-${number}`;
}

/** The first window is found by its agent, also while it is closed. */
function drawPrimary(agent: string): HTMLElement {
  colOf(agent)?.remove();
  return drawAgentWindow(agent, `${agent}-1`);
}

/** The agent has as many windows as it may have. */
export function shakeToggle(agent: string): void {
  const toggle = toggleOf(agent);
  toggle?.classList.remove('limit-hit');
  // Without a layout in between the motion would not begin anew.
  void toggle?.offsetWidth;
  toggle?.classList.add('limit-hit');
}
