import { join } from 'node:path';
import { t } from '../core/i18n.ts';
import { userDataDir } from '../core/user-data.ts';
import { installGlobalErrorNet } from '../services/window/error-net.ts';
import type { Engines } from './engines.ts';
import type { Providers } from './providers.ts';
import type { Workspace } from './workspace.ts';

export function wireErrorNet({ shell }: Workspace, { claude, codex }: Engines, providers: Providers): void {
  installGlobalErrorNet({
    reportDir: () => join(userDataDir(), 'crash-reports'),
    onCrash: () => {
      void claude.killClaude();
      // Unlike at a quit each turn gets its end: the person may go on.
      codex.restartAppServer();
      providers.abortAll();
    },
    relaunch: () => {
      shell.app.relaunch();
      shell.app.quit();
    },
    async showDialog(title, message) {
      const buttons = [t('main.errnet.restart'), t('main.errnet.continue')];
      const { response } = await shell.dialog.showMessageBox({
        type: 'error',
        title,
        message,
        buttons,
        defaultId: 0,
        cancelId: 1,
      });
      return response === 0;
    },
  });
}
