// Runs in a world of its own beside the page: holds the channel to the host where no page script can reach it.
import type { Table } from '../../shared/channels/contract.ts';
import { bridge } from '../../shared/channels/index.ts';
import type { PageSetup, ToPage, ToShell } from '../../shared/page-protocol.ts';
import { createCodec } from '../../shared/wire-codec.ts';
import { guardWindow } from './guard-window.ts';
import { bridgeMethods } from './methods.ts';
import type { PageAnswer, PageCall } from './port.ts';

interface World {
  __setup?: PageSetup;
  /** Made by the host for this world alone. */
  __toShell?: (line: string) => void;
  __fromShell?: (line: string) => void;
}

interface Bytes extends Uint8Array {
  toBase64(): string;
}

const { pack, unpack } = createCodec({
  encode: (bytes) => (bytes as Bytes).toBase64(),
  decode: (text) => (Uint8Array as unknown as { fromBase64(text: string): Uint8Array }).fromBase64(text),
});

function start({ origin, handover, bridge: bridged, now }: PageSetup, toShell: (line: string) => void): void {
  const tell = (message: ToShell) => toShell(JSON.stringify(message));
  guardWindow(tell, bridged);
  if (!bridged || location.origin !== origin) return;

  const answers = new Map<number, (value: unknown, error?: unknown) => void>();
  const listeners = new Map<string, Set<(payload: unknown) => void>>();
  let last = 0;

  (globalThis as World).__fromShell = (line) => {
    const message = JSON.parse(line) as ToPage;
    if (message.kind === 'event') {
      const payload = unpack(message.payload);
      for (const listener of listeners.get(message.channel) ?? []) listener(payload);
      return;
    }
    answers.get(message.id)?.(unpack(message.value), message.error && unpack(message.error));
    answers.delete(message.id);
  };

  const methods = bridgeMethods(bridge, {
    invoke: (channel, ...args) =>
      new Promise((resolve, reject) => {
        const id = ++last;
        tell({ kind: 'invoke', id, channel, args: pack(args) });
        answers.set(id, (value, error) => (error ? reject(error) : resolve(value)));
      }),
    send: (channel, ...args) => tell({ kind: 'send', channel, args: pack(args) }),
    now: (channel) => JSON.parse(now[channel] ?? 'null'),
    on(channel, listener) {
      const known = listeners.get(channel) ?? new Set();
      listeners.set(channel, known.add(listener));
      return () => known.delete(listener);
    },
  });

  const takePort = (event: Event) => {
    event.stopImmediatePropagation();
    const [port] = (event as MessageEvent).ports;
    if (port) servePage(port, methods);
  };
  addEventListener(handover, takePort, { once: true });
}

/** Answers the page's calls by running the methods here. */
function servePage(port: MessagePort, methods: ReturnType<typeof bridgeMethods>): void {
  const subscriptions = new Map<number, () => void>();
  const answer = (...message: PageAnswer) => port.postMessage(message);
  port.onmessage = async ({ data }: MessageEvent<PageCall>) => {
    const [call, name, args] = data;
    if (name === '') {
      subscriptions.get(call)?.();
      subscriptions.delete(call);
      return;
    }
    const method = methods[name] as (...args: unknown[]) => unknown;
    if ((bridge as Table)[name]?.kind === 'event') {
      subscriptions.set(call, method((payload: unknown) => answer(call, payload)) as () => void);
      return;
    }
    try {
      answer(call, await method(...args));
    } catch (error) {
      answer(call, undefined, error);
    }
  };
}

const world = globalThis as World;
const { __setup: setup, __toShell: toShell } = world;
delete world.__setup;
delete world.__toShell;
if (window === window.top && setup && toShell) start(setup, toShell);
