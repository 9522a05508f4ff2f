import { EventEmitter } from 'node:events';
import { LONG_LINE, type MessageBox, type ToPage, type ToShell } from '../../../shared/page-protocol.ts';
import type { Cancellable, OpenAnswer, OpenRequest, Page } from '../../core/shell-types.ts';
import type { BigLines } from './big-lines.ts';
import { EMPTY, ORIGIN } from './origin.ts';
import type { Session } from './pipe.ts';
import { codec } from './values.ts';

/** The world beside the page in which the bridge lives. */
export const WORLD = 'varnolt';
/** A question about leaving the page belongs to the navigation that was asked for just before. */
const SAME_ACT_MS = 1_000;
const NOTHING_WANTED = { address: '', at: 0, loaderId: '' };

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

export type PageMessage = Extract<ToShell, { kind: 'invoke' | 'send' }>;

interface Wiring {
  lines: BigLines;
  fileAddress(address: string): string;
  /** Gives the page that loads next its immediate answers. */
  prepare(page: Contents, target: Target): void;
  /** A call on a channel. */
  call(page: Contents, message: PageMessage): void;
}

/** The page behind a window: `webContents` in Electron's words. */
export class Contents extends EventEmitter implements Page {
  readonly id: number;
  /** Marks the long lines of this page. */
  readonly key: string;
  /** The browser's page; another one after the browser has crashed. */
  target: Promise<Target> = new Promise(() => undefined);
  lastMenuSpot = { x: 0, y: 0 };
  readonly session = { setSpellCheckerLanguages: (_languages: string[]): void => undefined };
  openHandler: (details: OpenRequest) => OpenAnswer = () => ({ action: 'deny' });
  readonly #wiring: Wiring;
  #target: Target | undefined;
  #world: number | undefined;
  #address = '';
  /** False while the shell's own empty page takes its place. */
  #shown = false;
  #ended = false;
  /** Where a navigation of our own leads, until it has arrived: nobody is asked about it. */
  #loading: string | undefined;
  #arrival: { resolve(): void; reject(error: Error): void } | undefined;
  /** The last navigation that was asked for or begun, until it has arrived. */
  #wanted = NOTHING_WANTED;

  constructor(id: number, wiring: Wiring) {
    super();
    this.id = id;
    this.#wiring = wiring;
    this.key = wiring.lines.keyFor((line) => this.#receive(line));
  }

  isDestroyed(): boolean {
    return this.#ended;
  }

  isAlive(): boolean {
    return this.#world !== undefined;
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
    const line = JSON.stringify(message);
    const away = line.length > LONG_LINE;
    const call = {
      functionDeclaration: 'function (line, away) { __fromShell(line, away) }',
      arguments: [{ value: away ? this.#wiring.lines.offer(line) : line }, { value: away }],
      executionContextId: this.#world,
    };
    this.#target.session.send('Runtime.callFunctionOn', call).catch(() => undefined);
  }

  #receive(line: string): void {
    const message = JSON.parse(line) as ToShell;
    switch (message.kind) {
      case 'invoke':
      case 'send':
        this.#wiring.call(this, message);
        break;
      case 'path':
        void this.#pathOf(message.id).then((value) => this.push({ kind: 'answer', id: message.id, value }));
        break;
      case 'open':
        this.openHandler({ url: message.url, frameName: '' });
        break;
      case 'menu':
        this.lastMenuSpot = message;
        this.emit('context-menu', cancellable(), message);
        break;
      case 'menu-choice':
      case 'box-answer':
        this.emit(message.kind, message.index);
        break;
      default:
        this.emit('window-state', message.kind);
    }
  }

  /** Where the file lies that the bridge holds under this number. */
  async #pathOf(id: number): Promise<string> {
    try {
      const { session } = this.#target as Target;
      const act = { expression: `__takeFile(${id})`, contextId: this.#world as number };
      const { result } = await session.send('Runtime.evaluate', act);
      return (await session.send('DOM.getFileInfo', { objectId: result.objectId as string })).path;
    } catch {
      return '';
    }
  }

  /** Runs one of the browser's editing commands where the page's cursor stands. */
  edit(command: string): void {
    const key = { type: 'keyDown' as const, commands: [command] };
    this.#target?.session.send('Input.dispatchKeyEvent', key).catch(() => undefined);
  }

  /** What a dialog above this page takes over: its marks of theme and density, and its place. */
  async describe(): Promise<Pick<MessageBox, 'look' | 'above'>> {
    const expression = `({
      look: Object.fromEntries([...document.documentElement.attributes].map(({ name, value }) => [name, value])),
      above: { x: screenX, y: screenY, width: outerWidth, height: outerHeight },
    })`;
    return (await this.evaluate(expression)) as Pick<MessageBox, 'look' | 'above'>;
  }

  /** Runs an expression in the world beside the page, as if the person had just touched it. */
  async evaluate(expression: string): Promise<unknown> {
    if (!this.#target || this.#world === undefined) throw new Error('The window has no page');
    const act = {
      expression,
      contextId: this.#world,
      userGesture: true,
      awaitPromise: true,
      returnByValue: true,
    };
    const { result, exceptionDetails } = await this.#target.session.send('Runtime.evaluate', act);
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    return result.value;
  }

  async load(address: string): Promise<void> {
    if (!this.#target) throw new Error('The window has no page yet');
    const loaded = new Promise<void>((resolve, reject) => {
      this.#arrival = { resolve, reject };
    });
    this.#wiring.prepare(this, this.#target);
    this.#loading = address;
    if (!address.startsWith(EMPTY)) this.#address = address;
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
      if (executionContextId === this.#world) this.#receive(payload);
    });
    session.on('Page.frameRequestedNavigation', ({ frameId, url }) => {
      if (frameId === id) this.#wanted = { address: url, at: Date.now(), loaderId: '' };
    });
    session.on('Page.frameStartedNavigating', ({ frameId, url, loaderId, navigationType }) => {
      if (frameId !== id) return;
      const isSameDocument = /sameDocument/i.test(navigationType);
      if (!isSameDocument) this.#wanted = { address: url, at: Date.now(), loaderId };
      this.emit('did-start-navigation', { isSameDocument, isMainFrame: true });
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== id) return;
      if (frame.loaderId === this.#wanted.loaderId) this.#wanted = NOTHING_WANTED;
      if ((frame.unreachableUrl ?? frame.url) === this.#loading) this.#loading = undefined;
      this.#shown = frame.url.startsWith(`${ORIGIN}/`) && !frame.url.startsWith(EMPTY);
      if (this.#shown) this.#address = frame.url;
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      const accept = type === 'beforeunload' && this.#mayLeave();
      if (accept) this.#wiring.prepare(this, target);
      session.send('Page.handleJavaScriptDialog', { accept }).catch(() => undefined);
    });
    // What the window showed before may still finish while the next page is on its way.
    session.on('Page.loadEventFired', () => this.#loading === undefined && this.#loaded(session));
  }

  /** Answers the browser's question whether the page may be left: for another page, or because the window closes. */
  #mayLeave(): boolean {
    const { address, at } = this.#wanted;
    this.#wanted = NOTHING_WANTED;
    if (this.#loading !== undefined || Date.now() - at < SAME_ACT_MS) return this.mayNavigate(address);
    // It stays until the window's listeners have agreed, who may ask the person.
    setImmediate(() => this.emit('close-wanted'));
    return false;
  }

  mayNavigate(address: string): boolean {
    if (this.#loading !== undefined) return true;
    const event = cancellable();
    this.emit('will-navigate', event, this.#wiring.fileAddress(address));
    return !event.refused;
  }

  #loaded(session: Session): void {
    // The browser skips its question before closing unless the person has touched the page: this stands in for it.
    session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => undefined);
    this.#arrival?.resolve();
    if (this.#shown) this.emit('did-finish-load');
  }

  /** A page without a living process can open no window: a page of the shell takes its place until it is reloaded. */
  async revive(): Promise<void> {
    if (this.#world === undefined) await this.load(EMPTY);
  }

  crash(reason: string): void {
    this.#lose();
    this.emit('render-process-gone', cancellable(), { reason });
  }

  end(): void {
    this.#ended = true;
    this.#lose();
    this.#wiring.lines.forget(this.key);
    this.#target = undefined;
    this.emit('ended');
  }

  #lose(): void {
    this.#world = undefined;
    this.#loading = undefined;
    this.#arrival?.reject(new Error('The page is gone'));
  }
}
