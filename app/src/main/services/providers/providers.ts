// Every provider reached by key answers through one channel; its record in the registry says how.
import { type ProviderAsk, providersBridge } from '../../../shared/channels/providers.ts';
import { textOf } from '../../../shared/values.ts';
import { crashHold } from '../../core/crash-hold.ts';
import { t } from '../../core/i18n.ts';
import { type Registry, serve } from '../../core/serve.ts';
import { providerOf } from './contract.ts';
import { registerProviderChannels } from './provider-channels.ts';
import type { PageEvent, ProviderAdditions, ProviderPorts } from './provider-ports.ts';
import { askIid, createStreamRegistry } from './stream-registry.ts';
import { runProviderChat } from './turn/provider-chat.ts';
import { refuseTurn } from './turn/provider-turn.ts';

export { runDeepseekOnce } from './deepseek/deepseek-once.ts';
export { loadProviderKey } from './provider-keys.ts';

/**
 * The given ports are copied, so `connect` can add to them later without changing the caller's
 * object. Chats get this same copy and media is read from it at each request, so an addition
 * counts from the next turn on.
 */
export function createProviders(given: ProviderPorts) {
  const ports = { ...given };
  const streams = createStreamRegistry(ports.power);
  const { abortAll, busyForWc, stopTurnsForWc } = streams;

  function ask(event: PageEvent, request: ProviderAsk): unknown {
    // Events find their turn by its id; a request without one is dropped without a word.
    if (!textOf(request?.id)) return undefined;
    // This comes before the routing, so during a hold neither media nor a chat gets started.
    if (crashHold()) return refuseTurn(event.sender, request.id, t('main.errnet.hold'));
    const shape = providerOf(request.providerId)?.shape;
    const { media } = ports;
    // Until `connect` has brought `media`, these shapes go on to `runProviderChat` like any other.
    if (media && shape === 'fal-media') return media.fal(event, request, streams);
    if (media && shape === 'elevenlabs-tts')
      return (request.opts?.music === true ? media.music : media.speech)(event, request, streams);
    return runProviderChat(ports, streams, event, request);
  }

  function register<Event extends PageEvent>(registry: Registry<Event>): void {
    registerProviderChannels(registry, streams);
    serve(registry, providersBridge, {
      // The window's call settles only once the turn has ended, and its result is dropped.
      providerAsk: async (event, request) => void (await ask(event, request)),
      stopProvider: (_event, id) => streams.abortDeepseek(id),
      stopProviderWin(_event, window) {
        // Without this check an undefined id would equal that of every request held for no window,
        // and stop them all.
        const instanceId = askIid(window);
        if (instanceId) streams.stopStreamsForInstance(instanceId);
      },
    });
  }

  const connect = (additions: Partial<ProviderAdditions>): void => void Object.assign(ports, additions);
  return { register, connect, streams, abortAll, busyForWc, stopTurnsForWc };
}
