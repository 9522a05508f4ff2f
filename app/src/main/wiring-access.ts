/*
 * Connects the access services to the page's channels. The confirmation helper gets its dialog and
 * window lookup first, and its confirmDangerous then goes to both policy services. Every
 * registration here is handed validateSender, and the last channel answers with the imported list
 * of levels.
 */
import { accessBridge } from '../shared/channels/access.ts';
import { serve } from '../shared/channels/contract.ts';
import { forOwnPage } from './core/own-page.ts';
import { LEVELS } from './services/access/access-levels.ts';
import * as nativeConfirm from './services/access/native-confirm.ts';
import * as permPolicy from './services/access/perm-policy.ts';
import * as codexSandboxPolicy from './services/engines/codex-sandbox-policy.ts';
import * as customizations from './services/engines/customizations.ts';
import type { Shell } from './shell/index.ts';
import type { Workspace } from './wiring.ts';

export function wireAccess({ ipcMain, dialog }: Shell, { validateSender, getMainWindow }: Workspace): void {
  // Compares by identity, so a page other than the main window's own gets undefined. Without a
  // main window the answer is undefined too, whatever page was passed.
  const windowOf = (page: unknown) => {
    const window = getMainWindow();
    return window?.webContents === page ? window : undefined;
  };
  nativeConfirm.init({ dialog, windowOf });
  const { confirmDangerous } = nativeConfirm;
  permPolicy.register(ipcMain, { validateSender, confirmDangerous });
  codexSandboxPolicy.register(ipcMain, { validateSender, confirmDangerous });
  customizations.register(ipcMain, { validateSender });
  serve(ipcMain, accessBridge, {
    accessLevels: forOwnPage(validateSender)(() => ({ ok: true, levels: LEVELS }) as const),
  });
}
