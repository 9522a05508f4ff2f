import { textOf } from '../../shared/values.ts';
import { resolveSafe } from '../core/safe/index.ts';
import type { Page } from '../core/shell-types.ts';
import { setBusy } from '../services/settings/power.ts';
import { createTerminal } from '../services/terminal/terminal.ts';
import type { Workspace } from './workspace.ts';

export function wireTerminal({ registry, tellPage, getEnabledRoots, getMainWindow }: Workspace) {
  const terminal = createTerminal<Page>({
    getProjectDir(shown) {
      const real = resolveSafe(textOf(shown));
      return getEnabledRoots().find((root) => root === real) ?? getEnabledRoots()[0];
    },
    tellPage,
    setBusy,
    onPageGone(page, listener) {
      page.on('did-start-navigation', ({ isMainFrame, isSameDocument }) => {
        if (isMainFrame && !isSameDocument) listener();
      });
      page.on('render-process-gone', listener);
      getMainWindow()?.on('closed', listener);
    },
  });
  terminal.register(registry);
  return { killAll: terminal.killAll };
}
