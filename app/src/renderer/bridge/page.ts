// Runs in the page before its own scripts and leaves one frozen object there. The line to the shell stays in a world apart.
import type { Method } from '../../shared/channels/contract.ts';
import { bridge } from '../../shared/channels/index.ts';
import type { PageSetup } from '../../shared/page-protocol.ts';
import { LOADED, NO_ANSWER, OPEN, type PageAnswer } from './port.ts';

type Settle = (value: unknown, error: unknown) => void;

function start({ origin, handover, now }: PageSetup): void {
  if (window !== window.top || location.origin !== origin) return;
  // Taken now: a page script that replaces these later sees nothing of what passes.
  const { apply } = Reflect;
  const parse = JSON.parse;
  const PromiseOf = Promise;
  const post = MessagePort.prototype.postMessage;
  const dataOf = Object.getOwnPropertyDescriptor(MessageEvent.prototype, 'data')?.get as () => PageAnswer;
  const waiting: Record<number, Settle> = Object.create(null);
  let last = NO_ANSWER;

  const { port1: port, port2 } = new MessageChannel();
  dispatchEvent(new MessageEvent(handover, { ports: [port2] }));
  port.onmessage = (event) => {
    const [call, value, error] = apply(dataOf, event, []);
    waiting[call]?.(value, error);
  };

  const tell = (call: number, method: string, args: unknown[]) => apply(post, port, [[call, method, args]]);
  const ask = (method: string, args: unknown[], settle: Settle): (() => void) => {
    const call = ++last;
    tell(call, method, args);
    waiting[call] = settle;
    return () => delete waiting[call] && tell(call, '', []);
  };
  const methodOf = (name: string, { kind, channel }: Method) => {
    if (kind === 'now') return () => parse(now[channel] ?? 'null');
    if (kind === 'send') return (...args: unknown[]) => tell(NO_ANSWER, name, args);
    if (kind === 'event')
      return (listener: (payload: unknown) => void) => ask(name, [], (value) => listener(value));
    return (...args: unknown[]) =>
      new PromiseOf((resolve, reject) => {
        const end = ask(name, args, (value, error) => {
          end();
          if (error === undefined) resolve(value);
          else reject(error);
        });
      });
  };
  const methods = Object.entries(bridge).map(([name, method]) => [name, methodOf(name, method)]);
  const value = Object.freeze(Object.fromEntries(methods));
  Object.defineProperty(window, 'sundrel', { value, enumerable: true });
  // On the same road as the subscriptions that the page has made meanwhile, and so behind them.
  addEventListener('load', () => tell(NO_ANSWER, LOADED, []));
  sendOutside((address) => tell(NO_ANSWER, OPEN, [address]));
}

/** Only an empty page may become a window. Any other address goes to the shell, and the page gets no window of it. */
function sendOutside(tell: (address: string) => void): void {
  const { open } = window;
  window.open = (address = '', name, features) => {
    if (address === '' || address === 'about:blank') return open.call(window, address, name, features);
    tell(new URL(address, location.href).href);
    return null;
  };
}

const place = globalThis as { __setup?: PageSetup };
const setup = place.__setup;
delete place.__setup;
if (setup) start(setup);
