import { botSocketPath } from '../core/bot-socket.ts';
import { log } from '../core/log.ts';
import { writeFileAtomic } from '../services/files/index.ts';
import * as appMenu from '../services/settings/app-menu.ts';
import * as appSettings from '../services/settings/app-settings.ts';
import * as power from '../services/settings/power.ts';
import * as secretBox from '../services/settings/secret-box.ts';
import type { Workspace } from './workspace.ts';

export function wireSettings({ shell, registry }: Workspace) {
  // Now, for the browser engine reads its switches before the shell is ready.
  secretBox.avoidKeychainIfMigrated(shell.app);
  secretBox.configure(shell);
  power.configure(shell);
  appSettings.register(registry, { app: shell.app, trashItem: shell.trashItem, botSocketPath });
  return {
    installMenu: () => appMenu.install({ menu: shell.Menu }),
    migrateSecrets: () => log('[secret-box]', JSON.stringify(secretBox.migrateLegacy(writeFileAtomic))),
    /** The listeners run when the machine wakes from sleep. */
    watchWake(...listeners: (() => void)[]): void {
      for (const listener of listeners) power.onResume(listener);
      power.watchResume();
    },
  };
}
