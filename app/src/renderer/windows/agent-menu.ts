/*
 * Shows a popup menu of the agents on offer below a button, and opens a window for the one chosen.
 * The popup helper calls back to draw the menu, to place and focus it, and to hand over its keys.
 * Keys choose by clicking the focused row, so mouse and keyboard take the same path. The current
 * row is not stored anywhere: it is read from the focus of the page.
 */
import { el, icon } from '../base/el.ts';
import { appZoom, clampPopupToViewport } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { writes } from '../base/menu-pop.ts';
import { closePopup, togglePopup } from '../base/popup.ts';
import { flashStatus } from '../base/toast.ts';
import { bringUnsentBack } from '../send/unsent-text.ts';
import { agentLabel } from './agents.ts';
import { focusInput, offeredAgents } from './lookups.ts';
import { openAgentWindow } from './open-window.ts';

const GAP = 6;

/** The one way to a further window of an agent: it opens in the screen of the button. */
export function showAgentMenu(anchor: HTMLElement, screen: HTMLElement | null): void {
  togglePopup(anchor, {
    draw: () => drawMenu(anchor, screen),
    show(menu) {
      placeBelow(menu, anchor);
      focusItem(menu, 0);
    },
    onKey: (event, menu) => useKey(event, menu, anchor),
  });
}

function drawMenu(anchor: HTMLElement, screen: HTMLElement | null): HTMLElement {
  const header = el('div', 'plan-title', t('tabs.openAgentHeader'));
  header.ariaHidden = 'true';
  const menu = el('div', 'agent-menu', header);
  menu.role = 'menu';
  menu.ariaLabel = t('tabs.openAgentHeader');
  const choose = (agent: string) => {
    closePopup();
    const col = openAgentWindow(agent, screen, true);
    // No window comes back when the agent has as many as it may; the focus then returns to the
    // button, as the menu is already closed.
    if (!col) {
      flashStatus(t('tabs.maxWindows', { agent: agentLabel(agent) }));
      return anchor.focus();
    }
    bringUnsentBack(col);
    focusInput(col);
  };
  menu.append(...offeredAgents().map((agent) => menuItem(agent, choose)));
  return menu;
}

function menuItem(agent: string, choose: (agent: string) => void): HTMLElement {
  const item = el('button', 'menu-row', icon(agent, 'mark-agent'), el('span', '', agentLabel(agent)));
  item.type = 'button';
  item.role = 'menuitem';
  item.dataset.agent = agent;
  item.addEventListener('click', () => choose(agent));
  return item;
}

function placeBelow(menu: HTMLElement, anchor: HTMLElement): void {
  const zoom = appZoom();
  const at = anchor.getBoundingClientRect();
  // The rectangle is measured with the zoom applied, while styles are set before it, hence the
  // division. At a zoom of 1.25 a bottom edge at 50 gives 40, and 46px with the gap.
  menu.style.left = `${Math.round(at.left / zoom)}px`;
  menu.style.top = `${Math.round(at.bottom / zoom) + GAP}px`;
  clampPopupToViewport(menu);
}

/** One item has the focus; Tab leaves the menu as a whole. */
function useKey(event: KeyboardEvent, menu: HTMLElement, anchor: HTMLElement): void {
  const items = [...menu.querySelectorAll<HTMLElement>('.menu-row')];
  const at = items.indexOf(document.activeElement as HTMLElement);
  const leave = () => {
    closePopup();
    anchor.focus();
  };
  const steps: Readonly<Record<string, () => void>> = {
    Enter: () => items[at]?.click(),
    ' ': () => items[at]?.click(),
    ArrowDown: () => focusItem(menu, (at + 1) % items.length),
    // From the first row 0 falls back to the length, which leads to the last row; from row 2 it
    // leads to row 1.
    ArrowUp: () => focusItem(menu, (at || items.length) - 1),
    Home: () => focusItem(menu, 0),
    End: () => focusItem(menu, items.length - 1),
  };
  // Without a focused row there is nothing to click or to count from.
  if (at === -1) return;
  // The default action is kept, so the browser moves on from the button, which has the focus by
  // then.
  if (event.key === 'Tab') leave();
  // The first letter goes on into the field of the window that it opens.
  else if (writes(event)) items[at]?.click();
  else if (steps[event.key]) {
    // Otherwise Enter would also click by itself, and the arrows could scroll.
    event.preventDefault();
    steps[event.key]?.();
  }
}

/**
 * Only the current row can be reached by Tab; the rest get -1.
 */
function focusItem(menu: HTMLElement, at: number): void {
  [...menu.querySelectorAll<HTMLElement>('.menu-row')].forEach((item, index) => {
    item.tabIndex = index === at ? 0 : -1;
    if (index === at) item.focus();
  });
}
