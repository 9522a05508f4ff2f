import * as updater from '../services/updates/updater.ts';
import type { Workspace } from './workspace.ts';

export const wireUpdates = ({ shell, registry, getMainWindow }: Workspace) =>
  updater.register(registry, { app: shell.app, getMainWindow });
