import { NEW_CHAT_SENTINEL } from '../../shared/utils-text.ts';
import { el, icon } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { keepUnsent } from '../send/unsent-text.ts';
import { calls } from '../state/calls/index.ts';
import { chatDisplayTitle } from '../state/chat-record.ts';
import { knownInst } from '../state/windows.ts';
import { agentLabel } from './agents.ts';
import {
  allGroups,
  askingCardOf,
  colOfInstance,
  feedOf,
  groupOf,
  openWindowsOf,
  toggleOf,
  winsInGroup,
} from './lookups.ts';
import { byTabOrder, noteTabOrder } from './tab-order.ts';
import { barOf, mountTabsBar } from './tabs-bar.ts';

/** The window in front of each screen, by instance id. */
export const activeInGroup = new WeakMap<Element, string>();

export const frontOf = (screen: HTMLElement | undefined): HTMLElement | null =>
  (screen && colOfInstance(activeInGroup.get(screen))) ?? null;

export function renderAllTabs(): void {
  for (const screen of allGroups()) renderTabs(screen);
}

/** Draws the tabs of a screen, and puts all its windows but one behind them. */
export function renderTabs(screen: HTMLElement | null): void {
  if (!screen) return;
  const cols = winsInGroup(screen);
  const shown = cols.find((col) => col.dataset.instanceId === activeInGroup.get(screen)) ?? cols[0];
  const wasBehind = shown?.classList.contains('is-bg');
  activeInGroup.set(screen, shown?.dataset.instanceId ?? '');
  shown?.classList.remove('has-new');
  markToggle(shown?.dataset.agent ?? '');
  for (const col of cols) {
    col.classList.toggle('is-bg', col !== shown);
    noteTabOrder(col.dataset.instanceId);
  }
  const bar = barOf(screen);
  bar.classList.toggle('is-hidden', !shown);
  if (!bar.firstChild) bar.append(tabList(screen), addButton());
  const before =
    shown && pillOf(shown)?.matches('.active') && pillOf(shown)?.querySelector('.t-title')?.textContent;
  keepPills(bar.querySelector('.tabs') as HTMLElement, cols.sort(byTabOrder), shown);
  mountTabsBar(screen, shown);
  // A title that has grown may reach out of the row.
  if (!shown || before !== tabTitleFor(shown)) showActivePill(screen);
  if (wasBehind) scrollDown(feedOf(shown));
  keepUnsent();
  calls.refreshAgentTokens();
}

/** Brings one window of a screen to the front; the others wait behind it. */
export function setActiveTab(screen: HTMLElement | null, instanceId: string): void {
  if (!screen) return;
  activeInGroup.set(screen, instanceId);
  renderTabs(screen);
}

/** An answer arrived: the tab says so until the person looks. */
export function markTabActivity(instanceId: string): void {
  const col = colOfInstance(instanceId);
  if (!col?.classList.contains('is-bg')) return;
  col.classList.add('has-new');
  pillOf(col)?.classList.add('has-new');
  markToggle(col.dataset.agent ?? '');
}

const isAsking = (col: HTMLElement): boolean => askingCardOf(col) !== null;

const hasNews = (col: HTMLElement): boolean => col.classList.contains('has-new');

/** The studio may lie over all tabs, and a full row hides its last ones, but the top bar is always in sight. */
export function markToggle(agent: string): void {
  toggleOf(agent)?.classList.toggle('asks', openWindowsOf(agent).some(isAsking));
  toggleOf(agent)?.classList.toggle('has-new', openWindowsOf(agent).some(hasNews));
}

export function syncTabBusy(instanceId: string): void {
  const col = colOfInstance(instanceId);
  if (!col) return;
  markToggle(col.dataset.agent ?? '');
  const pill = pillOf(col);
  if (pill) paintWork(pill, col);
}

/** Whether the agent works or waits for the person, who may look at another tab, and whether the microphone is on there. */
function paintWork(pill: HTMLElement, col: HTMLElement): void {
  const asks = isAsking(col);
  pill.classList.toggle('busy', col.classList.contains('is-busy'));
  pill.classList.toggle('asks', asks);
  const hears = col.classList.contains('is-dictating');
  pill.classList.toggle('hears', hears);
  pill.title = [
    tabTitleFor(col),
    ...(asks ? [t('live.waitingAgent', { a: agentLabel(col.dataset.agent ?? '') })] : []),
    ...(hears ? [t('tabs.hears')] : []),
  ].join('\n');
}

/** What the window shows, or which one it is. */
export function tabTitleFor({ dataset: { agent = '', instanceId = '' } }: HTMLElement): string {
  const chat = knownInst(agent, instanceId)?.chat;
  const title = chat?.customTitle || chat?.title;
  if (chat && title && title !== NEW_CHAT_SENTINEL) return chatDisplayTitle(chat);
  return `${agentLabel(agent)} ${instanceId.split('-').at(-1) || 1}`;
}

export const focusActiveTab = (screen: HTMLElement | null): void =>
  screen?.querySelector<HTMLElement>('.tab.active')?.focus();

const pillOf = (col: HTMLElement): HTMLElement | null =>
  groupOf(col)?.querySelector<HTMLElement>(
    `.tab[data-instance-id="${CSS.escape(col.dataset.instanceId ?? '')}"]`,
  ) ?? null;

/** A row with more tabs than room is scrolled to the one in front. */
const showActivePill = (screen: HTMLElement): void =>
  screen.querySelector('.tab.active')?.scrollIntoView?.({ block: 'nearest', inline: 'nearest' });

function tabList(screen: HTMLElement): HTMLElement {
  const tabs = el('div', 'tabs');
  tabs.role = 'tablist';
  new ResizeObserver(() => showActivePill(screen)).observe(tabs);
  return tabs;
}

function addButton(): HTMLElement {
  const button = el('button', 'iconbtn g-add', icon('plus'));
  button.type = 'button';
  button.title = t('tabs.addAgentTitle');
  button.ariaHasPopup = 'menu';
  return button;
}

/** A tab that stays is only touched where it changed: it may have the focus, or be on its way to another screen. */
function keepPills(tabs: HTMLElement, cols: readonly HTMLElement[], shown: HTMLElement | undefined): void {
  const known = new Map([...tabs.children].map((pill) => [(pill as HTMLElement).dataset.instanceId, pill]));
  const pills = cols.map((col) => {
    const pill = (known.get(col.dataset.instanceId) as HTMLElement | undefined) ?? newPill(col);
    paintPill(pill, col, col === shown);
    return pill;
  });
  for (const pill of known.values()) if (!pills.includes(pill as HTMLElement)) pill.remove();
  pills.forEach((pill, at) => {
    if (tabs.children[at] !== pill) tabs.insertBefore(pill, tabs.children[at] ?? null);
  });
}

function newPill({ dataset: { agent = '', instanceId = '' } }: HTMLElement): HTMLElement {
  const logo = el('span', 'alogo', icon(agent, 'mark-agent'));
  logo.dataset.agent = agent;
  const marks = [icon('mic', 'ic t-mic'), el('i', 't-busy'), el('i', 't-new'), el('span', 't-x', '✕')];
  const pill = el('div', 'tab', logo, el('span', 't-title'), ...marks);
  pill.role = 'tab';
  pill.draggable = true;
  pill.dataset.instanceId = instanceId;
  return pill;
}

function paintPill(pill: HTMLElement, col: HTMLElement, isShown: boolean): void {
  const title = tabTitleFor(col);
  const label = pill.querySelector('.t-title');
  if (label && label.textContent !== title) label.textContent = title;
  paintWork(pill, col);
  pill.classList.toggle('active', isShown);
  pill.classList.toggle('has-new', hasNews(col));
  pill.ariaSelected = String(isShown);
  pill.tabIndex = isShown ? 0 : -1;
}
