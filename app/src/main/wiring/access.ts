/*
 * Connects the access services to the registry. The confirmation helper is initialised first, both
 * policy services then receive the seal module, and only after that are their channels registered
 * with confirmDangerous.
 */
import { accessBridge } from '../../shared/channels/access.ts';
import { serve } from '../core/serve.ts';
import { LEVELS } from '../services/access/access-levels.ts';
import * as nativeConfirm from '../services/access/native-confirm.ts';
import * as permPolicy from '../services/access/perm-policy.ts';
import * as seal from '../services/control/control-file-seal.ts';
import * as codexSandboxPolicy from '../services/engines/codex-sandbox-policy.ts';
import type { Workspace } from './workspace.ts';

export function wireAccess({ shell, registry, getMainWindow }: Workspace): void {
  // Gives the main window only to its own page. Any other page, or a missing window, gives
  // undefined.
  const windowOf = (page: unknown) => {
    const window = getMainWindow();
    return window?.webContents === page ? window : undefined;
  };
  nativeConfirm.init({ dialog: shell.dialog, windowOf });
  const { confirmDangerous } = nativeConfirm;
  permPolicy.init({ seal });
  codexSandboxPolicy.init({ seal });
  permPolicy.register(registry, { confirmDangerous });
  codexSandboxPolicy.register(registry, { confirmDangerous });
  serve(registry, accessBridge, { accessLevels: () => ({ ok: true, levels: LEVELS }) as const });
}
