/*
 * Builds the native menu shown at a right click. The builder gets a description of what lies under
 * the pointer and a send callback, and returns plain entries, so it needs no window. The installer
 * ties it to a page's context-menu event, routes the clicks back to that same page and opens the
 * result over its window.
 */
import { t } from '../../core/i18n.ts';
import type { MenuEntry, MenuRequest, Window } from '../../core/shell-types.ts';

export interface MenuMaker {
  buildFromTemplate(entries: MenuEntry[]): { popup(options: { window: Window }): void };
}

/** The page's menu at a right click, from what lies under the pointer. */
export function contextMenu(
  { isEditable, canPaste = isEditable, selectionText, x, y }: MenuRequest,
  send: (channel: string, payload: object) => void,
): MenuEntry[] {
  const text = selectionText;
  // A selection of blanks counts as none, yet the text goes out untrimmed: ' слово' arrives with
  // its leading space.
  const enabled = text.trim() !== '';
  const separator = { type: 'separator' } as const;
  // Spreading the empty list leaves no gap where an entry is dropped.
  const editing = (...entries: MenuEntry[]) => (isEditable ? entries : []);
  const fixWord = () => send('menu:fixword', { text });
  const translate = () => send('menu:translate', { text, x, y });
  return [
    ...editing({ label: t('main.app.menuCut'), role: 'cut', enabled }),
    { label: t('main.app.menuCopy'), role: 'copy', enabled },
    ...(canPaste ? [{ label: t('main.app.menuPaste'), role: 'paste' } as const] : []),
    // The browser can't select what a terminal shows.
    ...(canPaste && !isEditable
      ? []
      : [separator, { label: t('main.app.menuSelectAll'), role: 'selectAll' } as const]),
    ...(enabled
      ? [
          separator,
          ...editing({ label: t('main.app.menuFixWord'), click: fixWord }),
          { label: t('main.app.menuTranslate'), click: translate },
        ]
      : []),
  ];
}

export function installContextMenu(window: Window, Menu: MenuMaker): void {
  const page = window.webContents;
  page.on('context-menu', (_event, request) => {
    const entries = contextMenu(request, (channel, payload) => page.send(channel, payload));
    Menu.buildFromTemplate(entries).popup({ window });
  });
}
