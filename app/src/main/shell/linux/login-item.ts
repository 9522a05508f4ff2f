import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { configHome, execLine, writeDesktopEntry } from './desktop-entry.ts';

/** Starting with the person's session. `command`: the program and its arguments. */
export function createLoginItem(command: readonly string[]) {
  const file = () => join(configHome(), 'autostart', 'varnolt.desktop');
  return {
    getLoginItemSettings(): { openAtLogin: boolean } {
      try {
        // A desktop's own settings switch an entry off by hiding it.
        return {
          openAtLogin: !/^(Hidden=true|X-GNOME-Autostart-enabled=false)$/m.test(readFileSync(file(), 'utf8')),
        };
      } catch {
        return { openAtLogin: false };
      }
    },
    setLoginItemSettings({ openAtLogin }: { openAtLogin: boolean }): void {
      if (!openAtLogin) {
        rmSync(file(), { force: true });
        return;
      }
      writeDesktopEntry(file(), [execLine(command)]);
    },
  };
}
