import { EventEmitter } from 'node:events';
import type { ToPage, ToShell } from '../../../shared/page-protocol.ts';
import type { Cancellable, OpenAnswer, OpenRequest, Page } from '../../core/shell-types.ts';
import type { Session } from './pipe.ts';
import { codec } from './values.ts';

/** The world beside the page in which the bridge lives. */
export const WORLD = 'varnolt';
/** A question about leaving the page belongs to the navigation that was asked for just before. */
const SAME_ACT_MS = 1_000;

export interface Target {
  readonly session: Session;
  /** Also the id of the page's top frame. */
  readonly id: string;
}

/** An event that its listeners may refuse. */
export function cancellable(): Cancellable & { refused: boolean } {
  return {
    refused: false,
    preventDefault() {
      this.refused = true;
    },
  };
}

interface Wiring {
  fileAddress(address: string): string;
  receive(page: Contents, message: ToShell): void;
}

/** The page behind a window: `webContents` in Electron's words. */
export class Contents extends EventEmitter implements Page {
  readonly id: number;
  readonly session = { setSpellCheckerLanguages: (_languages: string[]): void => undefined };
  openHandler: (details: OpenRequest) => OpenAnswer = () => ({ action: 'deny' });
  readonly #wiring: Wiring;
  #target: Target | undefined;
  #world: number | undefined;
  #address = '';
  #ended = false;
  /** A navigation of our own: nobody is asked. */
  #navigating = false;
  #wanted = { address: '', at: 0 };

  constructor(id: number, wiring: Wiring) {
    super();
    this.id = id;
    this.#wiring = wiring;
  }

  isDestroyed(): boolean {
    return this.#ended;
  }

  getURL(): string {
    return this.#wiring.fileAddress(this.#address);
  }

  setWindowOpenHandler(handler: (details: OpenRequest) => OpenAnswer): void {
    this.openHandler = handler;
  }

  send(channel: string, payload?: unknown): void {
    this.push({ kind: 'event', channel, payload: codec.pack(payload) });
  }

  push(message: ToPage): void {
    if (!this.#target || this.#world === undefined) return;
    const call = {
      functionDeclaration: 'function (line) { __fromShell(line) }',
      arguments: [{ value: JSON.stringify(message) }],
      executionContextId: this.#world,
    };
    this.#target.session.send('Runtime.callFunctionOn', call).catch(() => undefined);
  }

  async load(address: string): Promise<void> {
    if (!this.#target) throw new Error('The window has no page yet');
    const loaded = new Promise<void>((resolve) => this.once('did-stop-loading', resolve));
    this.#navigating = true;
    this.#address = address;
    const { errorText } = await this.#target.session.send('Page.navigate', { url: address });
    if (errorText) throw new Error(errorText);
    await loaded;
  }

  reload(): void {
    // A crashed page can't reload itself, but another start of the same address gives it a new process.
    this.load(this.#address).catch(() => undefined);
  }

  async printToPDF(options: { printBackground?: boolean; preferCSSPageSize?: boolean }): Promise<Buffer> {
    if (!this.#target) throw new Error('The window has no page');
    const { data } = await this.#target.session.send('Page.printToPDF', options);
    return Buffer.from(data, 'base64');
  }

  attach(target: Target): void {
    this.#target = target;
    const { session, id } = target;
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId } = (context.auxData ?? {}) as { frameId?: string };
      if (context.name === WORLD && frameId === id) this.#world = context.id;
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (this.#world === executionContextId) this.#world = undefined;
    });
    session.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
      if (executionContextId === this.#world) this.#wiring.receive(this, JSON.parse(payload) as ToShell);
    });
    session.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
      if (frameId === id) this.#wanted = { address: url, at: Date.now() };
    });
    session.on('Page.frameStartedNavigating', ({ frameId, url, navigationType }) => {
      if (frameId !== id) return;
      const isSameDocument = /sameDocument/i.test(navigationType);
      if (!isSameDocument) this.#wanted = { address: url, at: Date.now() };
      this.emit('did-start-navigation', { isSameDocument, isMainFrame: true });
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === id && !frame.unreachableUrl) this.#address = frame.url;
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      const accept = type === 'beforeunload' ? this.#mayLeave() : false;
      session.send('Page.handleJavaScriptDialog', { accept }).catch(() => undefined);
    });
    session.on('Page.loadEventFired', () => this.#loaded(session));
  }

  /** Answers the browser's question whether the page may be left: for another page, or because the window closes. */
  #mayLeave(): boolean {
    if (this.#navigating) return true;
    if (Date.now() - this.#wanted.at > SAME_ACT_MS) {
      this.emit('close-wanted');
      return false;
    }
    return this.mayNavigate(this.#wanted.address);
  }

  mayNavigate(address: string): boolean {
    if (this.#navigating) return true;
    const event = cancellable();
    this.emit('will-navigate', event, this.#wiring.fileAddress(address));
    return !event.refused;
  }

  #loaded(session: Session): void {
    this.#navigating = false;
    this.#wanted.at = 0;
    // The browser skips its question before closing unless the person has touched the page: this stands in for it.
    session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => undefined);
    this.emit('did-stop-loading');
    this.emit('did-finish-load');
  }

  crash(reason: string): void {
    this.#world = undefined;
    this.emit('render-process-gone', cancellable(), { reason });
  }

  end(): void {
    this.#ended = true;
    this.#world = undefined;
    this.#target = undefined;
    this.emit('ended');
  }
}
