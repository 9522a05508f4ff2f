import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';

/** Starting with the person's session. `command`: the program and its arguments. */
export function createLoginItem(command: readonly string[]) {
  const file = () =>
    join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'autostart', 'varnolt.desktop');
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
      mkdirSync(dirname(file()), { recursive: true });
      const entry = [
        '[Desktop Entry]',
        'Type=Application',
        'Name=VARNOLT',
        `Exec=${command.map(quote).join(' ')}`,
      ];
      writeFileSync(file(), `${entry.join('\n')}\n`);
    },
  };
}

/** Quoted for the command line, then once more for the file; a percent sign would begin a field code. */
function quote(word: string): string {
  const quoted = `"${word.replace(/["`$\\]/g, '\\$&')}"`;
  return quoted.replaceAll('\\', '\\\\').replaceAll('%', '%%');
}
