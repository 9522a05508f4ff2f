import { sealPayload } from '../services/brain/core-gateway.ts';
import { configureAnswerWire } from '../services/control/control-delivery-runtime.ts';
import { featureAvailability, PROVIDERS } from '../services/providers/contract.ts';
import type { ProviderPorts } from '../services/providers/provider-ports.ts';
import { createProviders } from '../services/providers/providers.ts';
import * as power from '../services/settings/power.ts';
import { configurePaidCalls } from '../services/task-policy/paid-call-facts.ts';
import type { TaskRuntime } from '../services/tasks/task-runtime.ts';
import type { Brain } from './brain.ts';
import type { Tools } from './mcp.ts';
import type { Workspace } from './workspace.ts';

/** Areas that add to a turn (memory, media, design) hand their part to `connect` in their own wiring. */
export function wireProviders(
  { registry, isQuitting }: Workspace,
  { createTurnTools }: TaskRuntime,
  { checkOn }: Brain,
  { outsideTools }: Tools,
) {
  configurePaidCalls(() => Object.values(PROVIDERS));
  configureAnswerWire({ featureAvailability });
  // A model by key gets the person's memory at the end of its system text, so the rules come without it.
  const seal: ProviderPorts['seal'] = (...turn) => sealPayload(...turn, { withMemory: false });
  const providers = createProviders({ power, seal, createTurnTools, isQuitting });
  providers.connect({ checkOn, outsideTools });
  providers.register(registry);
  return providers;
}

export type Providers = ReturnType<typeof wireProviders>;
