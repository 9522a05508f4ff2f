// The entrance to settings, look, language, help, GitHub and versions. The menu stays in the page while it is closed:
// the rooms of GitHub and of versions paint their rows, `#github-row` and `#versions-row`, whenever they learn something.
import { getTheme, setTheme } from '../base/appearance.ts';
import { button, firstPress } from '../base/buttons.ts';
import { el, icon } from '../base/el.ts';
import { t, uiLang } from '../base/i18n.ts';
import { buildSizePick } from '../base/look-picks.ts';
import { menuRow, menuSep, menuTitle, stepFocus } from '../base/menu-pop.ts';
import { isMac, isShortcut, shortcutLabel } from '../base/shortcuts.ts';
import { calls } from '../state/calls/index.ts';
import { loadAccountProfile, refreshAccountName } from './account-line.ts';
import { openHelpWindow } from './help-window.ts';
import { switchUiLang, UI_LANGS } from './switch-ui-lang.ts';

/**
 * Built anew for each use, so the check mark follows the theme of that moment.
 */
const lookItems = (): HTMLElement[] => [
  ...(['dark', 'light'] as const).map((theme) =>
    menuRow(null, t(`appset.theme.${theme}`), () => setTheme(theme), { checked: theme === getTheme() }),
  ),
  menuRow(null, t('acct.lookMore'), () => calls.openAppSettings(null, { tab: 'appearance' })),
];

/**
 * The language rows stand before the size pick, and `refreshHints` takes the first checked item,
 * so the hint names the language.
 */
const langItems = (): HTMLElement[] => [
  menuTitle('acct.lang'),
  ...UI_LANGS.map((lang) =>
    menuRow(null, t(`settings.lang.${lang}`), () => switchUiLang(lang, false), {
      checked: lang === uiLang(),
    }),
  ),
  menuTitle('acct.textSize'),
  buildSizePick(true, { isInMenu: true }),
];

/** A row that holds more than a button may: its own menu. */
function holderRow(sign: string, label: string): HTMLElement {
  // A div, unlike a button, may contain the buttons of its submenu. It also gets no click from
  // Enter or Space, which is why `onKey` opens it. The `small` stays empty until `refreshHints`
  // fills it.
  const row = el('div', 'menu-row', icon(sign), el('span', 'cut', label), el('small', ''), icon('right'));
  row.role = 'menuitem';
  row.tabIndex = 0;
  row.setAttribute('aria-haspopup', 'menu');
  return row;
}

/**
 * Maps each holder row to the function that builds its items. The items are not kept, so a submenu
 * exists only while it is open.
 */
function createSubmenus() {
  const rows = new Map([
    [holderRow('look', t('appset.tab.appearance')), lookItems],
    [holderRow('language', t('acct.lang')), langItems],
  ]);
  return {
    rows,
    /** Opens this row's submenu, built from the state of the moment, and closes the other. */
    show(wanted: Element | null): void {
      // At most one submenu stays open, and null closes both. One that is already open is left as
      // it is, so repeated pointer moves over its row neither rebuild it nor take the focus out of
      // it.
      for (const [row, items] of rows) {
        const open = row.querySelector('.submenu');
        row.setAttribute('aria-expanded', String(row === wanted));
        // Removing the element that has the focus would lose it to the page, so the row takes it
        // first.
        if (row !== wanted && open?.contains(document.activeElement)) row.focus();
        if (row !== wanted) open?.remove();
        else if (!open) row.append(Object.assign(el('div', 'submenu', ...items()), { role: 'menu' }));
      }
    },
    refreshHints(): void {
      for (const [row, items] of rows) {
        const chosen = items().find((item) => item.getAttribute('aria-checked') === 'true');
        // Only the part after the last dash is shown: "One — Two" gives "Two", while a label
        // without a dash stays whole. With nothing checked the hint is empty.
        row.querySelector('small')?.replaceChildren(chosen?.textContent?.split(' — ').at(-1) ?? '');
      }
    },
  };
}

function buildMenu(line: HTMLElement, submenuRows: Iterable<HTMLElement>): HTMLElement {
  const settings = menuRow(icon('settings'), t('topbar.settings'), () => calls.openAppSettings());
  settings.classList.add('settings-btn');
  settings.append(el('kbd', '', shortcutLabel('settings')));
  const github = menuRow(icon('branch'), 'GitHub', () => calls.openGithubPanel(line));
  github.id = 'github-row';
  github.append(el('i', 'dot'));
  // Looks like a holder row but is not in the submenu map, so `show` never fills it. It stays
  // hidden until the room of versions has something to show.
  const versions = Object.assign(holderRow('clock', ''), { id: 'versions-row', hidden: true });
  const who = el('span', 'cut', el('b', 'acct-name'), el('div', 'acct-email cut'));
  const menu = el(
    'div',
    'acct-menu',
    el('div', 'acct-head', el('span', 'avatar'), who),
    settings,
    menuRow(icon('user'), t('files.cabinet'), () => calls.openAppSettings(null, { tab: 'cabinet' })),
    ...submenuRows,
    menuRow(icon('help'), t('acct.help'), () => openHelpWindow(line)),
    menuSep(),
    github,
    versions,
  );
  menu.dataset.focusReturn = '.acct-line';
  return Object.assign(menu, { role: 'menu', hidden: true });
}

export function wireAccountMenu(drawer: HTMLElement): void {
  const face = [el('span', 'avatar'), el('span', 'acct-name cut'), icon('down')];
  const line = button(
    'acct-line',
    firstPress(() => setOpen(Boolean(menu.hidden))),
    ...face,
  );
  line.setAttribute('aria-label', t('acct.menu'));
  line.setAttribute('aria-haspopup', 'menu');
  const submenus = createSubmenus();
  const menu = buildMenu(line, submenus.rows.keys());
  // Accepts only rows directly in the menu, so a target inside a submenu gives the holder row
  // around it.
  const rowOf = (target: EventTarget | null) =>
    (target as Element).closest<HTMLElement>('.acct-menu > .menu-row');

  // The line is left out because its own click toggles the menu: closing on the pointer press
  // would make the click that follows open it again.
  function closeFromOutside({ target }: Event): void {
    if (!menu.contains(target as Node) && !line.contains(target as Node)) setOpen(false);
  }

  // Submenus close in both directions, so the menu starts folded each time. The focus goes back to
  // the line before the menu is hidden, since a hidden element cannot keep it. The outside
  // listeners live only as long as the menu is open, and adding or removing the same function
  // twice does no harm.
  function setOpen(isOpen: boolean): void {
    submenus.show(null);
    if (!isOpen && menu.contains(document.activeElement)) line.focus();
    menu.hidden = !isOpen;
    line.setAttribute('aria-expanded', String(isOpen));
    // The focus too: a dialog that a row opens must not leave the menu standing behind it.
    for (const type of ['pointerdown', 'focusin'])
      document[isOpen ? 'addEventListener' : 'removeEventListener'](type, closeFromOutside, true);
    if (!isOpen) return;
    void refreshAccountName();
    submenus.refreshHints();
    menu.querySelector('button')?.focus();
  }

  // Escape closes the whole menu, even from within a submenu, while the left arrow closes the
  // submenu alone and returns to its row. Keys that a control has already handled are left alone.
  function onKey(event: KeyboardEvent): void {
    const target = event.target as HTMLElement;
    const row = rowOf(target);
    const submenu = target.closest('.submenu');
    if (event.defaultPrevented) return;
    if (event.key === 'Escape') {
      event.stopPropagation();
      setOpen(false);
    } else if (submenus.rows.has(target) && ['Enter', ' ', 'ArrowRight'].includes(event.key)) {
      // Otherwise the same Enter could go on to press the submenu button that gets the focus
      // below.
      event.preventDefault();
      submenus.show(target);
      target.querySelector('button')?.focus();
    } else if (submenu && event.key === 'ArrowLeft') {
      row?.focus();
      submenus.show(null);
    } else {
      // Inside a submenu the steps go through its buttons, elsewhere through the visible top rows,
      // so the hidden versions row is passed over.
      const controls =
        submenu?.querySelectorAll('button') ??
        menu.querySelectorAll<HTMLElement>(':scope > .menu-row:not([hidden])');
      stepFocus([...controls], event);
    }
  }

  menu.addEventListener('click', ({ target }) => {
    const pressed = target as Element;
    const row = rowOf(pressed);
    // A holder row opens its submenu. The versions row and the size pick leave the menu standing,
    // and any other press, a choice in a submenu included, closes it.
    if (row && submenus.rows.has(row) && !pressed.closest('.submenu')) submenus.show(row);
    else if (row?.id !== 'versions-row' && !pressed.closest('.pick')) setOpen(false);
  });
  menu.addEventListener('pointermove', ({ target }) => {
    // Moving onto a plain row closes an open submenu. The head and the separator are not rows, so
    // crossing them changes nothing.
    if (rowOf(target)) submenus.show(rowOf(target));
  });
  menu.addEventListener('keydown', onKey);
  drawer.append(line);
  document.getElementById('popups')?.append(menu);
  // Gives the line and the holder rows their first `aria-expanded`.
  setOpen(false);
  window.addEventListener('varnolt-account', () => void refreshAccountName());
  // After every room has started, the account's too.
  queueMicrotask(() => void loadAccountProfile());
}

export function onSettingsShortcut(event: KeyboardEvent): void {
  // Shift rules the shortcut out, and the modifier must be Command on a Mac and Ctrl elsewhere.
  if (!isShortcut(event, 'settings') || event.shiftKey || !(isMac() ? event.metaKey : event.ctrlKey)) return;
  event.preventDefault();
  // With the settings already in the page, the key is still consumed but opens nothing more.
  if (!document.querySelector('.settings-title'))
    calls.openAppSettings({ currentTarget: document.activeElement });
}
