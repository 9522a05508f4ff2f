import { el } from '../base/el.ts';
import { scrollDown } from '../base/stick-to-bottom.ts';
import { writeStored } from '../base/stored.ts';
import { wireDivider } from './dividers.ts';
import { allGroups, colOfInstance, feedOf, gbodyOf, groupOf, winsInGroup } from './lookups.ts';
import { activeInGroup, renderAllTabs, setActiveTab } from './tabs.ts';
import { returnTabsBar } from './tabs-bar.ts';

export const MAX_GROUPS = 3;

/** A new empty screen beside the others, or nothing when there are enough. */
export function addGroup(): HTMLElement | null {
  const screens = allGroups();
  if (screens.length >= MAX_GROUPS) return null;
  const screen = el('section', 'group', el('div', 'gbar is-hidden'), el('div', 'gbody'));
  screen.dataset.group = String(screens.length);
  screens.at(-1)?.after(wireDivider(el('div', 'divider')), screen);
  return screen;
}

/** The window moves as it is: with its chat, its queue and the turn that runs in it. */
export function moveToGroup(instanceId: string, target: HTMLElement | null): void {
  const col = colOfInstance(instanceId);
  const source = groupOf(col);
  const body = gbodyOf(target);
  if (!col || !body || source === target) return;
  moveInto(body, col);
  setActiveTab(target, instanceId);
  tidyScreens(source);
}

/** A screen that lost its last window goes, and the others take its place. */
export function tidyScreens(left: HTMLElement | null): void {
  const isSplit = allGroups().length > 1;
  if (!left || winsInGroup(left).length > 0 || !isSplit) updateLayout();
  else if (left === allGroups()[0]) collapseToOneScreen();
  else dropGroup(left);
}

function dropGroup(screen: HTMLElement | null): void {
  const [first] = allGroups();
  if (!screen || !first || screen === first) return;
  removeScreen(screen, first);
  updateLayout();
}

/** The screens behind one that stays go, and their windows move into it. */
export function mergeGroupsInto(keepIndex: number): void {
  const kept = allGroups()[keepIndex];
  if (!kept) return;
  for (const screen of allGroups().slice(keepIndex + 1)) removeScreen(screen, kept);
  updateLayout();
}

const collapseToOneScreen = (): void => mergeGroupsInto(0);

function removeScreen(screen: HTMLElement, heir: HTMLElement): void {
  const body = gbodyOf(heir);
  if (winsInGroup(heir).length === 0) activeInGroup.set(heir, activeInGroup.get(screen) ?? '');
  for (const col of [...(gbodyOf(screen)?.children ?? [])]) if (body) moveInto(body, col as HTMLElement);
  screen.previousElementSibling?.remove();
  screen.remove();
}

/** An element that moves forgets how far it was scrolled. */
function moveInto(body: HTMLElement, col: HTMLElement): void {
  const feed = feedOf(col);
  const top = feed?.scrollTop ?? 0;
  body.append(returnTabsBar(col));
  if (feed) feed.scrollTop = top;
  scrollDown(feed);
}

/** After every change of the open windows or of the screens. */
export function updateLayout(): void {
  const screens = allGroups();
  const [first] = screens;
  if (screens.length === 1 && first) first.style.flexGrow = '';
  renderAllTabs();
  const isEmpty = screens.every((screen) => winsInGroup(screen).length === 0);
  document.getElementById('app')?.classList.toggle('agents-empty', isEmpty);
  for (const square of document.querySelectorAll<HTMLElement>('.vt'))
    square.ariaPressed = String(square.dataset.screens === String(screens.length));
  writeStored('tabs:viewMode', screens.length > 1 ? 'split' : 'tabs');
}
