import { PROVIDERS } from '../services/providers/contract.ts';
import { createProviders } from '../services/providers/providers.ts';
import * as power from '../services/settings/power.ts';
import { configurePaidCalls } from '../services/task-policy/paid-call-facts.ts';
import type { Workspace } from './workspace.ts';

export function wireProviders({ registry }: Workspace) {
  configurePaidCalls(() => Object.values(PROVIDERS));
  const providers = createProviders({ power });
  providers.register(registry);
  return providers;
}

export type Providers = ReturnType<typeof wireProviders>;
