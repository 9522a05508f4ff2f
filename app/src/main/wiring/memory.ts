import { join } from 'node:path';
import { userDataDir } from '../core/user-data.ts';
import * as gateway from '../services/brain/core-gateway.ts';
import { createMemory } from '../services/memory/memory.ts';
import type { Providers } from './providers.ts';
import type { Workspace } from './workspace.ts';

export function wireMemory({ registry }: Workspace, providers: Providers) {
  const memory = createMemory(join(userDataDir(), 'memory'));
  memory.register(registry, gateway);
  gateway.configure({ memory: memory.forPrompt });
  providers.connect({ memory: memory.forPrompt });
  return memory;
}

export type Memory = ReturnType<typeof wireMemory>;
