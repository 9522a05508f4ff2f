// Runs in the page before its own scripts and leaves one frozen object there. The channel itself stays in the isolated world.
import type { Method } from '../../shared/channels/contract.ts';
import { bridge } from '../../shared/channels/index.ts';
import type { PageSetup } from '../../shared/page-protocol.ts';
import type { PageAnswer } from './port.ts';

interface Call {
  settle(value: unknown, error: unknown): void;
}

function start({ origin, handover, now }: PageSetup): void {
  if (window !== window.top || location.origin !== origin) return;
  const { port1: port, port2 } = new MessageChannel();
  // Taken now: a page script that replaces these later sees nothing of what passes.
  const { apply } = Reflect;
  const { post, parse, PromiseOf } = {
    post: MessagePort.prototype.postMessage,
    parse: JSON.parse,
    PromiseOf: Promise,
  };
  const dataOf = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'data')?.get as () => PageAnswer;
  const calls: Record<number, Call> = Object.create(null);
  let last = 0;

  dispatchEvent(new MessageEvent(handover, { ports: [port2] }));
  port.onmessage = (event) => {
    const [call, value, error] = apply(dataOf, event, []);
    calls[call]?.settle(value, error);
  };

  const ask = (method: string, args: unknown[], call: Call): number => {
    const id = ++last;
    calls[id] = call;
    apply(post, port, [[id, method, args]]);
    return id;
  };
  const asking = (name: string, { kind, channel }: Method) => {
    if (kind === 'now') return () => parse(now[channel] ?? 'null');
    if (kind === 'event')
      return (listener: (payload: unknown) => void) => {
        const id = ask(name, [], { settle: (payload) => listener(payload) });
        return () => {
          delete calls[id];
          apply(post, port, [[id, '', []]]);
        };
      };
    return (...args: unknown[]) => {
      if (kind === 'send') return void ask(name, args, { settle: () => undefined });
      return new PromiseOf((resolve, reject) => {
        const id = ask(name, args, {
          settle(value, error) {
            delete calls[id];
            if (error === undefined) resolve(value);
            else reject(error);
          },
        });
      });
    };
  };
  const methods = Object.entries(bridge).map(([name, method]) => [name, asking(name, method)]);
  Object.defineProperty(window, 'sundrel', {
    value: Object.freeze(Object.fromEntries(methods)),
    enumerable: true,
  });
}

const place = globalThis as { __setup?: PageSetup };
const setup = place.__setup;
delete place.__setup;
if (setup) start(setup);
