import { el, icon } from '../base/el.ts';
import { appZoom, clampPopupToViewport } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { agentLabel } from './agents.ts';
import { focusInput, offeredAgents } from './lookups.ts';
import { openAgentWindow } from './open-window.ts';

const GAP = 6;

let open: { readonly anchor: HTMLElement; close(): void } | undefined;

const closeAgentMenu = (): void => open?.close();

/** The one way to a further window of an agent: it opens in the screen of the button. */
export function showAgentMenu(anchor: HTMLElement, screen: HTMLElement | null): void {
  const wasOpen = open?.anchor === anchor;
  closeAgentMenu();
  if (wasOpen) return;
  const header = el('div', 'plan-title', t('tabs.openAgentHeader'));
  header.ariaHidden = 'true';
  const menu = el('div', 'agent-menu', header);
  menu.role = 'menu';
  menu.ariaLabel = t('tabs.openAgentHeader');
  const choose = (agent: string) => {
    closeAgentMenu();
    const col = openAgentWindow(agent, screen, true);
    if (col) focusInput(col);
    else anchor.focus();
  };
  menu.append(...offeredAgents().map((agent) => menuItem(agent, choose)));
  (document.getElementById('popups') ?? document.body).append(menu);
  placeBelow(menu, anchor);

  const onPress = ({ target }: Event) => {
    if (!menu.contains(target as Node) && !anchor.contains(target as Node)) closeAgentMenu();
  };
  const onKey = (event: KeyboardEvent) => useKey(event, menu, anchor);
  document.addEventListener('pointerdown', onPress, true);
  document.addEventListener('keydown', onKey, true);
  anchor.ariaExpanded = 'true';
  const close = () => {
    open = undefined;
    menu.remove();
    anchor.ariaExpanded = 'false';
    document.removeEventListener('pointerdown', onPress, true);
    document.removeEventListener('keydown', onKey, true);
  };
  open = { anchor, close };
  focusItem(menu, 0);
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
  menu.style.left = `${Math.round(at.left / zoom)}px`;
  menu.style.top = `${Math.round(at.bottom / zoom) + GAP}px`;
  clampPopupToViewport(menu);
}

/** One item has the focus; Tab leaves the menu as a whole. */
function useKey(event: KeyboardEvent, menu: HTMLElement, anchor: HTMLElement): void {
  const items = [...menu.querySelectorAll<HTMLElement>('.menu-row')];
  const at = items.indexOf(document.activeElement as HTMLElement);
  const leave = () => {
    closeAgentMenu();
    anchor.focus();
  };
  const steps: Readonly<Record<string, () => void>> = {
    Enter: () => items[at]?.click(),
    ' ': () => items[at]?.click(),
    ArrowDown: () => focusItem(menu, (at + 1) % items.length),
    ArrowUp: () => focusItem(menu, (at || items.length) - 1),
    Home: () => focusItem(menu, 0),
    End: () => focusItem(menu, items.length - 1),
  };
  if (event.key === 'Escape') {
    event.stopPropagation();
    leave();
  } else if (at === -1) return;
  else if (event.key === 'Tab') leave();
  else if (steps[event.key]) {
    event.preventDefault();
    steps[event.key]?.();
  }
}

function focusItem(menu: HTMLElement, at: number): void {
  [...menu.querySelectorAll<HTMLElement>('.menu-row')].forEach((item, index) => {
    item.tabIndex = index === at ? 0 : -1;
    if (index === at) item.focus();
  });
}
