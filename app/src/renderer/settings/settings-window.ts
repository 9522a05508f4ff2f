/*
 * Keeps at most one settings window and turns it to the tab that is asked for. `openWindow` builds
 * the frame and returns the function that later openings reuse, until `onClose` forgets it. A
 * section is built when its tab is first shown and is then only hidden, so its fields keep their
 * contents between tabs. Builders get a `place`, through which they register cleanup and
 * refreshes, and closing goes through `mayClose`, which first saves typed keys.
 */
import '../look/studio-kit.css';
import './settings.css';
import { button } from '../base/buttons.ts';
import { openModal } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { stepFocus } from '../base/menu-pop.ts';
import { answerOf } from '../base/setting-row.ts';
import { sundrel } from '../base/sundrel.ts';
import type { SettingsOptions } from '../state/calls/settings.ts';
import { SETTINGS_TABS, type SettingsPlace, type SettingsTab, settingsTabs } from '../state/settings.ts';
import { saveTypedKeys } from './connections/typed-keys.ts';
import { slot } from './slot.ts';
import { tabIcon } from './tab-icons.ts';

/**
 * Id of the tab that is built from `admin-tab.ts` instead of a builder in `settingsTabs`.
 */
const ADMIN = 'skills';
type Tab = SettingsTab | typeof ADMIN;

/**
 * Set while a window is open, which is what keeps a second one from being built.
 */
let turnOpenWindow: ((options: SettingsOptions) => void) | undefined;

/** Opens the settings, or turns the open window to the tab asked for. */
export function showSettings(trigger: HTMLElement | null, options: SettingsOptions): void {
  // `trigger` counts only for the opening that builds the window; the options are applied every
  // time.
  turnOpenWindow ??= openWindow(trigger);
  turnOpenWindow(options);
}

function tabButton(id: Tab, show: (id: Tab) => void): HTMLElement {
  const tab = button('menu-row', () => show(id), tabIcon(id), el('span', 'cut', t(`appset.tab.${id}`)));
  tab.role = 'tab';
  tab.dataset.tab = id;
  return tab;
}

function tabList(tabs: readonly HTMLElement[]): HTMLElement {
  const list = el('div', 'settings-tabs', ...tabs);
  list.role = 'tablist';
  list.ariaOrientation = 'vertical';
  list.addEventListener('keydown', (event) => {
    const shown = tabs.filter((tab) => !tab.hidden);
    // The Tab key is left alone so that focus can leave the list. Hidden tabs are no stops for the
    // other keys.
    if (event.key !== 'Tab') stepFocus(shown, event);
  });
  return list;
}

function buildSection(id: Tab, place: SettingsPlace): HTMLElement {
  // Imported here so that the admin code is loaded only when its section is built.
  const buildAdmin = async () => (await import('./admin/admin-tab.ts')).buildAdminTab(place);
  const section = el(
    'section',
    'settings-section',
    slot(id === ADMIN ? buildAdmin : () => settingsTabs.get(id)?.(place)),
  );
  section.role = 'tabpanel';
  section.dataset.tab = id;
  return section;
}

function openWindow(trigger: HTMLElement | null): (options: SettingsOptions) => void {
  const stops: (() => void)[] = [];
  const refreshes: [Tab, () => void][] = [];
  const sections = new Map<Tab, HTMLElement>();
  let agent: string | undefined;
  const tabs = new Map<Tab, HTMLElement>(
    SETTINGS_TABS.filter((id) => settingsTabs.has(id)).map((id) => [id, tabButton(id, show)]),
  );
  const admin = Object.assign(tabButton(ADMIN, show), { hidden: true });
  admin.classList.add('settings-tab-admin');
  tabs.set(ADMIN, admin);
  const title = el('h1', 'settings-title', t('appset.title'));
  const content = el('div', 'settings-body');
  const back = button(
    'menu-row settings-side-back',
    () => dismiss(),
    tabIcon('back'),
    el('span', 'cut', t('appset.back')),
  );
  const side = el('nav', 'settings-side', back, tabList([...tabs.values()]));
  const panel = el('div', 'modal settings-modal', side, el('div', 'settings-main', title, content));
  const { overlay, close, dismiss } = openModal(panel, {
    labelledByEl: title,
    initialFocus: back,
    trigger,
    mayClose,
    onClose,
  });
  const place: SettingsPlace = {
    overlay,
    content,
    close: dismiss,
    saveTyped,
    show,
    // A builder that finishes after the window has gone would register too late for `onClose`, so
    // its cleanup runs at once.
    onClose: (stop) => (overlay.isConnected ? void stops.push(stop) : stop()),
    onShow: (tab, refresh) => void refreshes.push([tab, refresh]),
    // Hands the agent out once; a second call gets undefined until another opening names one.
    takeAgent() {
      const asked = agent;
      agent = undefined;
      return asked;
    },
  };

  function show(id: Tab): void {
    // Runs before the section is built, so what a builder registers for its own tab first runs the
    // next time that tab is shown.
    for (const [tab, refresh] of refreshes) if (tab === id) refresh();
    if (!sections.has(id)) sections.set(id, content.appendChild(buildSection(id, place)));
    for (const [other, section] of sections) section.hidden = other !== id;
    for (const [other, tab] of tabs) tab.setAttribute('aria-selected', String(other === id));
    title.replaceChildren(tabIcon(id), t(`appset.tab.${id}`));
    content.scrollTop = 0;
  }

  /** Whatever isn't a plain "owner" keeps the tab away. */
  async function askLevel(): Promise<void> {
    admin.hidden = (await answerOf(() => sundrel().adminLevel()))?.level !== 'owner';
    // If the admin section is in front when its tab disappears, the first tab takes its place. A
    // section that was never built gives undefined here and moves nothing.
    if (admin.hidden && sections.get(ADMIN)?.hidden === false) show([...tabs.keys()][0] ?? 'common');
  }

  /** Saves the keys that were typed. If one is refused, the settings stay with the reason until the next try. */
  function saveTyped(): Promise<boolean> | undefined {
    // Starts all the saves at once and remembers the tab of each.
    const typed = [...sections].flatMap(([id, section]) =>
      saveTypedKeys(section).map((saving) => ({ id, saving })),
    );
    if (!typed[0]) return undefined;
    // With keys pending in several tabs, the one that was opened first comes to the front.
    show(typed[0].id);
    return Promise.all(typed.map(({ saving }) => saving)).then((saved) => saved.every(Boolean));
  }

  // With nothing pending the window may close now. Otherwise this try is turned down, and `close`
  // follows once every key is stored. A refused key is no longer pending afterwards, so the next
  // try gets through.
  function mayClose(): boolean {
    const saving = saveTyped();
    void saving?.then((isSaved) => isSaved && close());
    return !saving;
  }

  function onClose(): void {
    turnOpenWindow = undefined;
    window.removeEventListener('varnolt-account', askLevel);
    // Each in a task of its own, so that one that throws leaves no microphone running.
    for (const stop of stops) queueMicrotask(stop);
  }

  window.addEventListener('varnolt-account', askLevel);
  void askLevel();
  return (options) => {
    // Must be set before `show`, because the section built there may take it.
    agent = options.agent;
    // An unknown or hidden tab gives undefined: a new window then starts at `common`, and an open
    // one stays where it is.
    const [asked] = [...tabs].find(([id, tab]) => id === options.tab && !tab.hidden) ?? [];
    // The shortcut names no tab, and leaves an open window as it is.
    if (asked || sections.size === 0) show(asked ?? 'common');
  };
}
