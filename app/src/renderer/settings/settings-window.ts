import '../look/studio-kit.css';
import './settings.css';
import { button } from '../base/buttons.ts';
import { openModal } from '../base/dialog.ts';
import { el } from '../base/el.ts';
import { t } from '../base/i18n.ts';
import { stepFocus } from '../base/menu-pop.ts';
import type { SettingsOptions } from '../state/calls/settings.ts';
import { SETTINGS_TABS, type SettingsPlace, type SettingsTab, settingsTabs } from '../state/settings.ts';
import { slot } from './slot.ts';
import { tabIcon } from './tab-icons.ts';

let turnOpenWindow: ((options: SettingsOptions) => void) | undefined;

/** Opens the settings, or turns the open window to the tab asked for. */
export function showSettings(trigger: HTMLElement | null, options: SettingsOptions): void {
  turnOpenWindow ??= openWindow(trigger);
  turnOpenWindow(options);
}

function openWindow(trigger: HTMLElement | null): (options: SettingsOptions) => void {
  const stops: (() => void)[] = [];
  const sections = new Map<SettingsTab, HTMLElement>();
  const title = el('h1', 'settings-title', t('appset.title'));
  const content = el('div', 'settings-body');
  const tabs = new Map(SETTINGS_TABS.filter((id) => settingsTabs.has(id)).map((id) => [id, tabButton(id)]));
  const list = el('div', 'settings-tabs', ...tabs.values());
  list.role = 'tablist';
  list.ariaOrientation = 'vertical';
  list.addEventListener('keydown', (event) => {
    if (event.key !== 'Tab')
      stepFocus(
        [...tabs.values()].filter((tab) => !tab.hidden),
        event,
      );
  });
  const back = button(
    'menu-row settings-side-back',
    () => close(),
    tabIcon('back'),
    el('span', 'cut', t('appset.back')),
  );
  const side = el('nav', 'settings-side', back, list);
  const panel = el('div', 'modal settings-modal', side, el('div', 'settings-main', title, content));
  const { overlay, close } = openModal(panel, { labelledByEl: title, initialFocus: back, trigger, onClose });
  const place: SettingsPlace = { overlay, content, close, show, onClose: (stop) => void stops.push(stop) };

  function tabButton(id: SettingsTab): HTMLElement {
    const tab = button('menu-row', () => show(id), tabIcon(id), el('span', 'cut', t(`appset.tab.${id}`)));
    tab.role = 'tab';
    tab.dataset.tab = id;
    return tab;
  }

  function show(id: SettingsTab): void {
    if (!sections.has(id)) {
      const section = el(
        'section',
        'settings-section',
        slot(() => settingsTabs.get(id)?.(place)),
      );
      section.role = 'tabpanel';
      section.dataset.tab = id;
      sections.set(id, content.appendChild(section));
    }
    for (const [other, section] of sections) section.hidden = other !== id;
    for (const [other, tab] of tabs) tab.setAttribute('aria-selected', String(other === id));
    title.replaceChildren(tabIcon(id), t(`appset.tab.${id}`));
    content.scrollTop = 0;
  }

  function onClose(): void {
    turnOpenWindow = undefined;
    // Each in a task of its own, so that one that throws leaves no microphone running.
    for (const stop of stops) queueMicrotask(stop);
  }

  return ({ tab }) => show([...tabs.keys()].find((id) => id === tab) ?? 'common');
}
