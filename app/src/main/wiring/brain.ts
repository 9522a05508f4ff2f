/*
 * Opens the specialist library once and shares that one instance between the admin channels and
 * the caller. It also registers the brain channels with their model runner and gives the tool
 * labels the function that names a specialist's step.
 */
import * as brainChannels from '../services/brain/brain-channels.ts';
import * as libraryAdmin from '../services/brain/library-admin.ts';
import { openLibrary, stepLabel } from '../services/brain/specialists.ts';
import { configureToolLabels } from '../services/engines/tool-labels.ts';
import { runDeepseekOnce } from '../services/providers/providers.ts';
import type { Account } from './account.ts';
import type { Workspace } from './workspace.ts';

export function wireBrain({ registry }: Workspace, { isOwner }: Account) {
  const library = openLibrary();
  brainChannels.register(registry, { runVerifyModel: runDeepseekOnce });
  libraryAdmin.register(registry, { isOwner, library });
  configureToolLabels({ specialistLabel: stepLabel });
  return { library, checkOn: libraryAdmin.checkOn };
}

export type Brain = ReturnType<typeof wireBrain>;
