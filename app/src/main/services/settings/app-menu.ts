/*
 * Builds the application menu on macOS and puts it up again whenever the interface language
 * changes. `install` hands a fresh template to the `menu` it was given, and its result tells
 * whether there is a menu at all.
 */
import { setOnLangChange, t } from '../../core/i18n.ts';
import type { MenuEntry, MenuRole } from '../../core/shell-types.ts';

interface AppMenuDeps<Built> {
  readonly menu: {
    buildFromTemplate(template: MenuEntry[]): Built;
    setApplicationMenu(menu: Built): void;
  };
  readonly platform?: string;
}

const SEPARATOR: MenuEntry = { type: 'separator' };

/** Only macOS has a menu of the application; it follows the interface language. */
export function install<Built>(deps: AppMenuDeps<Built>): boolean {
  const { menu, platform = process.platform } = deps;
  // Returning here also leaves the language listener unset, so nothing is built later on other
  // platforms.
  if (platform !== 'darwin') return false;
  // The template is made anew on each call because its labels are translated while it is built; a
  // stored one would keep the old language.
  const build = () => menu.setApplicationMenu(menu.buildFromTemplate(menuTemplate()));
  build();
  setOnLangChange(build);
  return true;
}

function menuTemplate(): MenuEntry[] {
  const name = 'VARNOLT';
  // The text is looked up by role unless another key is given: `item('unhide', 'showAll')` keeps
  // the role `unhide` but takes its label from `menu.showAll`.
  const item = (role: MenuRole, key: string = role): MenuEntry => ({
    role,
    label: t(`menu.${key}`, { name }),
  });
  return [
    {
      label: name,
      submenu: [
        item('about'),
        SEPARATOR,
        item('services'),
        SEPARATOR,
        item('hide'),
        item('hideOthers'),
        item('unhide', 'showAll'),
        SEPARATOR,
        item('quit'),
      ],
    },
    {
      label: t('menu.edit'),
      submenu: [
        item('undo'),
        item('redo'),
        SEPARATOR,
        item('cut'),
        item('copy'),
        item('paste'),
        item('pasteAndMatchStyle', 'pasteMatch'),
        item('delete'),
        item('selectAll'),
      ],
    },
    {
      label: t('menu.view'),
      submenu: [
        item('reload'),
        item('forceReload'),
        item('toggleDevTools', 'devTools'),
        SEPARATOR,
        item('resetZoom'),
        item('zoomIn'),
        item('zoomOut'),
        SEPARATOR,
        item('togglefullscreen', 'fullscreen'),
      ],
    },
    {
      label: t('menu.window'),
      submenu: [item('minimize'), item('zoom'), SEPARATOR, item('front'), SEPARATOR, item('close')],
    },
  ];
}
