// The right drawer with its two modes, and which project is the open one.
import { firstPress, iconButton } from '../base/buttons.ts';
import { el } from '../base/el.ts';
import { isCovered } from '../base/elements.ts';
import { t } from '../base/i18n.ts';
import { readStored, readStoredList, writeStored } from '../base/stored.ts';
import {
  enabledPaths,
  type ProjectEntry,
  projectAt,
  projectOfWindow,
  projectTitle,
} from '../state/projects.ts';

const MODES = ['folders', 'agents'] as const;
type Mode = (typeof MODES)[number] | '';

interface Section {
  readonly project: ProjectEntry;
  /** The project's item in the left drawer. */
  readonly item: HTMLElement;
  readonly tree: HTMLElement;
  /** Reads the project's folder, unless its tree is open already. */
  open(): void;
}

const COLLAPSED_KEY = 'ui:proj-collapsed';

const sections = new Map<string, Section>();
const modeListeners = new Set<(mode: Mode) => void>();
const projectListeners = new Set<() => void>();
let mode: Mode = '';
let selected: string | undefined;

const byId = (id: string) => document.getElementById(id);

export const rightDrawerMode = (): Mode => mode;
export const onRightDrawerMode = (listener: (mode: Mode) => void): void => void modeListeners.add(listener);
export const currentFoldersProject = (): string => selected ?? readStored('ui:folders-project') ?? '';

/** The project that the person sees as the open one, unless it is closed to agents. */
export function openProject(): string | undefined {
  const enabled = enabledPaths();
  return enabled.find((path) => path === currentFoldersProject()) ?? enabled[0];
}

export const onFoldersProject = (listener: () => void): void => void projectListeners.add(listener);

/** Any word but the two modes closes the drawer. */
export function setRightDrawer(wanted: string | null): void {
  mode = MODES.find((each) => each === wanted) ?? '';
  byId('app')?.classList.toggle('right-open', mode !== '');
  byId('right-drawer')?.toggleAttribute('hidden', mode === '');
  byId('right-drawer')?.classList.add('is-front');
  for (const each of MODES) {
    byId(`${each}-pane`)?.toggleAttribute('hidden', each !== mode);
    byId(`toggle-${each}`)?.setAttribute('aria-pressed', String(each === mode));
  }
  writeStored('ui:folders-open', mode ? '1' : '0');
  if (mode) writeStored('ui:right-mode', mode);
  showFoldersProject();
  for (const listener of modeListeners) listener(mode);
}

/** A tree is read from the disk only while the drawer shows it. */
function showFoldersProject(): void {
  const current = sections.get(currentFoldersProject());
  for (const section of sections.values()) section.item.classList.toggle('is-current', section === current);
  byId('folders-project')?.replaceChildren(projectTitle(current?.project));
  const area = byId('folder-tree');
  for (const child of area?.children ?? [])
    child.toggleAttribute('hidden', child !== current?.tree.parentElement);
  area?.querySelector(':scope > .drawer-note')?.remove();
  if (!current) area?.append(el('div', 'drawer-note', t('folders.empty')));
  else if (mode === 'folders') current.open();
}

/** Windows whose chat has no project yet, and the one that the person means it for. */
const meantFor = new Map<Element, string>();

const unplacedWindows = () =>
  [...document.querySelectorAll<HTMLElement>('.agent-col:not(.is-closed)')].filter(
    (col) => !projectOfWindow(col),
  );
const isBegun = (col: Element) => !!col.querySelector<HTMLTextAreaElement>('.composer .input')?.value.trim();

function openFoldersOf(path: string): void {
  const before = currentFoldersProject();
  // Half a message stays with the project in which it was begun.
  for (const col of path === before ? [] : unplacedWindows())
    if (isBegun(col) && !meantFor.has(col)) meantFor.set(col, before);
  selected = path;
  writeStored('ui:folders-project', path);
  showFoldersProject();
  for (const listener of projectListeners) listener();
}

/** Makes it the open project, without opening the drawer. */
export function selectFoldersProject(path: string): void {
  forgetChoice();
  openFoldersOf(path);
}

/** The person has found the project's folder in another place: what was open, or meant for it, is so still. */
export function followOpenProject(from: string, to: string): void {
  for (const [col, path] of meantFor) if (path === from) meantFor.set(col, to);
  if (currentFoldersProject() !== from) return;
  selected = to;
  writeStored('ui:folders-project', to);
}

/** Who chooses a project writes there next, and may look into another window on the way. */
export function chooseProject(path: string): void {
  selectFoldersProject(path);
  for (const col of unplacedWindows()) meantFor.set(col, path);
}

/** The person has written elsewhere, or gone to another project. */
export function forgetChoice(): void {
  for (const col of meantFor.keys()) if (!isBegun(col)) meantFor.delete(col);
}

export function pickProject(path: string): void {
  chooseProject(path);
  const item = sections.get(path)?.item;
  if (item?.classList.contains('is-collapsed')) item.querySelector<HTMLElement>('.proj-arrow')?.click();
  setRightDrawer('folders');
}

export function resetFoldersTree(): void {
  sections.clear();
  byId('folder-tree')?.replaceChildren();
}

export function mountProjectTree(section: Section): void {
  const element = el('div', 'folders-section', section.tree);
  element.dataset.path = section.project.path;
  byId('folder-tree')?.append(element);
  sections.set(section.project.path, section);
}

/** After the list was drawn anew: the same project if it is still there, else the first. */
export function syncFoldersProject(): void {
  const [first] = sections.keys();
  if (first && !sections.has(currentFoldersProject())) selectFoldersProject(first);
  else showFoldersProject();
}

const collapsedPaths = () => readStoredList(COLLAPSED_KEY).filter((path) => typeof path === 'string');

/** The arrow that folds a project's chats away. */
export function projChatsArrow({ path }: ProjectEntry, item: HTMLElement): HTMLElement {
  const show = (isCollapsed: boolean) => {
    item.classList.toggle('is-collapsed', isCollapsed);
    arrow.setAttribute('aria-expanded', String(!isCollapsed));
  };
  const flip = () => {
    const isCollapsed = !item.classList.contains('is-collapsed');
    const others = collapsedPaths().filter((each) => each !== path);
    writeStored(COLLAPSED_KEY, JSON.stringify(isCollapsed ? [...others, path] : others));
    show(isCollapsed);
  };
  const arrow = iconButton('down', t('proj.toggleChats'), firstPress(flip), 'row-btn proj-arrow');
  show(collapsedPaths().includes(path));
  return arrow;
}

/** A press on the tabs or their plus, which stand in the window in front, is the way to another one. */
function followWindowInUse({ target }: Pick<Event, 'target'>): void {
  const place = target instanceof Element && !target.closest('.tabs, .g-add') ? target : null;
  const col = place?.closest<HTMLElement>('.agent-col');
  if (!col) return;
  const own = projectOfWindow(col);
  if (own) meantFor.delete(col);
  const meant = projectAt(meantFor.get(col));
  const project = own ?? (meant?.enabled && meant);
  if (project && project.path !== currentFoldersProject()) openFoldersOf(project.path);
}

/** The window that has the keyboard has got its chat, or had the keyboard before anyone listened. */
export const followFocus = (): void => followWindowInUse({ target: document.activeElement });

/** In a narrow window the drawer may lie over answers, the cards' buttons and the file beside the chat. */
export function uncover(place: Element): void {
  const drawer = byId('right-drawer');
  // The studio's window lies over the drawer, and so does the composer that stands in it.
  if (!mode || !drawer || place.closest('.plan-stage, .plan-composer-out')) return;
  if (drawer.getBoundingClientRect().left < place.getBoundingClientRect().right) setRightDrawer('');
}

/** Beside a docked file the drawer lies over every file. */
const COVERED = '.agent-history, .perm-card, body:has(.viewer-docked) .file-viewer';

/** Whoever presses there wants to see them. */
function uncoverPressed({ target }: Event): void {
  const pressed = target instanceof Element && target.closest(COVERED);
  if (pressed) uncover(pressed);
}

/** A card that comes, also by a change to its tab, is to be read before it is answered. */
export const uncoverWhenShown = (card: Element): void =>
  new ResizeObserver(() => uncover(card)).observe(card);

export function initSideDrawers(): void {
  for (const each of MODES)
    byId(`toggle-${each}`)?.addEventListener(
      'click',
      firstPress(() => setRightDrawer(mode === each && !isCovered(byId('right-drawer')) ? '' : each)),
    );
  document.addEventListener('pointerdown', followWindowInUse, true);
  document.addEventListener('focusin', followWindowInUse);
  document.addEventListener('pointerdown', uncoverPressed, true);
  setRightDrawer(readStored('ui:folders-open') === '1' ? (readStored('ui:right-mode') ?? 'folders') : '');
  followFocus();
}
