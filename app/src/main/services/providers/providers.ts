import type { Registry } from '../../core/serve.ts';
import { type PageEvent, registerProviderChannels } from './provider-channels.ts';
import { type BusyReport, createStreamRegistry } from './stream-registry.ts';

export { loadProviderKey } from './provider-keys.ts';

export function createProviders(deps: { readonly power: BusyReport }) {
  const streams = createStreamRegistry(deps.power);
  const { abortAll, busyForWc, stopTurnsForWc } = streams;
  return {
    streams,
    abortAll,
    busyForWc,
    stopTurnsForWc,
    register: <Event extends PageEvent>(registry: Registry<Event>) =>
      registerProviderChannels(registry, streams),
  };
}
