import { keyActivate } from '../base/elements.ts';
import { calls } from '../state/calls.ts';
import { knownInst } from '../state/windows.ts';
import { agentLabel } from './agents.ts';
import { el, icon } from './el.ts';
import { groupOf, winsInGroup } from './lookups.ts';

/** Draws the tabs of a screen into the header of the window that it shows. */
export function renderTabs(screen: HTMLElement | null): void {
  const bar = screen?.querySelector('.gbar');
  const cols = winsInGroup(screen);
  const shown = cols.find((col) => !col.classList.contains('is-bg'));
  if (!bar || !shown) return;
  const tabs = el('div', 'tabs', ...cols.map((col) => tabOf(col, col === shown)));
  tabs.role = 'tablist';
  bar.replaceChildren(tabs);
  if (bar.parentElement !== shown.querySelector('.agent-head'))
    shown.querySelector('.agent-head')?.append(bar);
}

/** Brings one window of a screen to the front; the others wait behind it. */
export function setActiveTab(screen: HTMLElement | null, instanceId: string): void {
  for (const col of winsInGroup(screen)) col.classList.toggle('is-bg', col.dataset.instanceId !== instanceId);
  renderTabs(screen);
}

export function syncTabBusy(col: HTMLElement): void {
  const id = CSS.escape(col.dataset.instanceId ?? '');
  document
    .querySelector(`.tab[data-instance-id="${id}"]`)
    ?.classList.toggle('busy', col.classList.contains('is-busy'));
}

function tabOf(col: HTMLElement, isShown: boolean): HTMLElement {
  const { agent = '', instanceId = '' } = col.dataset;
  const chat = knownInst(agent, instanceId)?.chat;
  const title = (chat && calls.chatDisplayTitle?.(chat)) || agentLabel(agent);
  const mark = el('span', 'alogo', icon(agent, 'mark-agent'));
  mark.dataset.agent = agent;
  const tab = el('div', 'tab', mark, el('span', 't-title', title), el('i', 't-busy'), el('i', 't-new'));
  tab.classList.toggle('active', isShown);
  tab.classList.toggle('busy', col.classList.contains('is-busy'));
  tab.ariaSelected = String(isShown);
  tab.title = title;
  tab.dataset.instanceId = instanceId;
  const show = () => setActiveTab(groupOf(col), instanceId);
  tab.addEventListener('click', show);
  keyActivate(tab, show, 'tab');
  return tab;
}
