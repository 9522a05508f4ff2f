import { userDataDir } from '../core/user-data.ts';
import { createAdmin } from '../services/account/admin.ts';
import { publishUpdate, serverVersion } from '../services/updates/publish-update.ts';
import * as measureDir from '../services/usage/measure-dir.ts';
import { registerUsage } from '../services/usage/usage-channel.ts';
import type { Workspace } from './workspace.ts';

export function wireAccount({ shell: { app }, registry }: Workspace) {
  measureDir.init({ getUserDataDir: () => userDataDir() });
  registerUsage(registry, { getDocumentsDir: () => app.getPath('documents') });
  const { isOwner, ownerReadablePath, register } = createAdmin({
    env: process.env,
    app,
    serverVersion,
    publishUpdate,
  });
  register(registry);
  return { isOwner, ownerReadablePath };
}

export type Account = ReturnType<typeof wireAccount>;
