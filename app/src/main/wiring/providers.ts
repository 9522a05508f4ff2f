import { sealPayload } from '../services/brain/core-gateway.ts';
import { configureAnswerWire } from '../services/control/control-delivery-runtime.ts';
import { featureAvailability, PROVIDERS } from '../services/providers/contract.ts';
import { createProviders } from '../services/providers/providers.ts';
import * as power from '../services/settings/power.ts';
import { configurePaidCalls } from '../services/task-policy/paid-call-facts.ts';
import type { TaskRuntime } from '../services/tasks/task-runtime.ts';
import type { Brain } from './brain.ts';
import type { Workspace } from './workspace.ts';

/** Areas that add to a turn (tools, memory, media, design) hand their part to `connect` in their own wiring. */
export function wireProviders({ registry }: Workspace, { createTurnTools }: TaskRuntime, { checkOn }: Brain) {
  configurePaidCalls(() => Object.values(PROVIDERS));
  configureAnswerWire({ featureAvailability });
  const providers = createProviders({ power, seal: sealPayload, createTurnTools });
  providers.connect({ checkOn });
  providers.register(registry);
  return providers;
}

export type Providers = ReturnType<typeof wireProviders>;
