import type { MenuEntry } from '../../core/shell-types.ts';
import type { Contents } from './contents.ts';
import type { ChromiumWindow } from './window.ts';

/** The browser's own editing commands; they work wherever the page's cursor stands. */
const COMMANDS = ['cut', 'copy', 'paste', 'selectAll'] as const;

/** A menu drawn above the page by the world beside it. */
export class Menu {
  readonly #entries: readonly MenuEntry[];

  private constructor(entries: readonly MenuEntry[]) {
    this.#entries = entries;
  }

  static buildFromTemplate(entries: MenuEntry[]): Menu {
    return new Menu(entries);
  }

  /** A menu bar exists on macOS alone. */
  static setApplicationMenu(_menu: Menu | null): void {}

  popup({ window }: { window: ChromiumWindow }): void {
    const page = window.webContents;
    const lines = this.#entries.map(({ type, label = '', enabled = true }) =>
      type === 'separator' ? null : { label, enabled },
    );
    const { x, y } = page.lastMenuSpot;
    page.push({ kind: 'menu', lines, x, y });
    page.removeAllListeners('menu-choice');
    page.once('menu-choice', (index: number) => choose(page, this.#entries[index]));
  }
}

function choose(page: Contents, entry: MenuEntry | undefined): void {
  entry?.click?.();
  const command = COMMANDS.find((role) => role === entry?.role);
  if (command) page.edit(command).catch(() => undefined);
}
