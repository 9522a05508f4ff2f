// Runs in a world of its own beside the page: holds the line to the shell where no page script can reach it.
import type { Table } from '../../shared/channels/contract.ts';
import { bridge } from '../../shared/channels/index.ts';
import type { PageSetup, ToPage, ToShell } from '../../shared/page-protocol.ts';
import { createCalls } from './calls.ts';
import { reportContextMenu, showMenu } from './context-menu.ts';
import { guardWindow, holdPage } from './guard-window.ts';
import { createReceiver, createSender } from './lines.ts';
import { showMessageBox } from './message-box.ts';
import { bridgeMethods } from './methods.ts';
import { pageLang } from './page-lang.ts';
import { LOADED, NO_ANSWER, OPEN, type PageAnswer, type PageCall } from './port.ts';
import type { Methods } from './wire.ts';

interface World {
  __setup?: PageSetup;
  /** Made by the shell for this world alone. */
  __toShell?: (line: string) => void;
  /**
   * With `away` set, the line is an address whose text is fetched first, and later lines wait for
   * it.
   */
  __fromShell?: (line: string, away: boolean) => void;
  /** The shell looks up where this file lies. */
  __takeFile?: (id: number) => File | undefined;
}
/**
 * Undefined when the line left at once; otherwise a promise that settles after the lines before it
 * and rejects if its own post fails.
 */
type Tell = (message: ToShell) => Promise<void> | undefined;

function start(setup: PageSetup, toShell: (line: string) => void): void {
  const sendLine = createSender(toShell, setup.road);
  const tell: Tell = (message) => sendLine(JSON.stringify(message));
  const calls = createCalls(tell, setup.now);
  (globalThis as World).__fromShell = createReceiver((line) => {
    const message = JSON.parse(line) as ToPage;
    if (message.kind === 'menu') {
      showMenu(message.lines, message.x, message.y, (index) => tell({ kind: 'menu-choice', index }));
    } else if (message.kind === 'ask') {
      showMessageBox(message.box, (index) => tell({ kind: 'box-answer', index }));
    } else if (message.kind === 'hold') holdPage(message.held, tell);
    else calls.receive(message);
  });
  (globalThis as World).__takeFile = calls.takeFile;
  guardWindow(tell, setup.bridge);
  reportContextMenu(tell);
  // What stands above runs on every page where `start` is called; only the bridge needs both the
  // flag and the expected origin.
  if (!setup.bridge || location.origin !== setup.origin) return;
  // Now, before the page asks for its texts.
  void tell({ kind: 'language', lang: pageLang() });

  const takePort = (event: Event) => {
    // Listeners still to run for this event are skipped, so they don't get its port.
    event.stopImmediatePropagation();
    const [port] = (event as MessageEvent).ports;
    if (port) servePage(port, bridgeMethods(bridge, calls), tell);
  };
  // `dispatchEvent` runs listeners before it returns, so this one must be in place before the
  // page's script sends its port. Only the first such event is served.
  addEventListener(setup.handover, takePort, { once: true });
}

/** Answers the page's calls by running the methods here. */
function servePage(port: MessagePort, methods: Methods, tell: Tell): void {
  // Keyed by the page's call number; each value is the function that ends that subscription.
  const subscriptions = new Map<number, () => void>();
  const answer = (...message: PageAnswer) => {
    if (message[0] !== NO_ANSWER) port.postMessage(message);
  };
  port.onmessage = async ({ data }: MessageEvent<PageCall>) => {
    const [call, name, args] = data;
    if (name === OPEN) return void tell({ kind: 'open', url: String(args[0]) });
    if (name === LOADED) return void tell({ kind: 'loaded' });
    // The page also sends this after an answered invoke: once call 7 has its answer, [7, '', []]
    // finds nothing in the map and does nothing.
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
      // Awaiting inside the `try` turns a throw, a rejection and an unknown name alike into an
      // error answer. A send carries call 0, so its result is dropped.
      answer(call, await method(...args));
    } catch (error) {
      answer(call, undefined, error);
    }
  };
}

const world = globalThis as World;
const { __setup: setup, __toShell: toShell } = world;
// Removed before anything starts, and also in a frame, where `start` is not called.
delete world.__setup;
delete world.__toShell;
if (window === window.top && setup && toShell) start(setup, toShell);
