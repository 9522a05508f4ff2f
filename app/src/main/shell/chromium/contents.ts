import { EventEmitter, once } from 'node:events';
import { LONG_LINE, type MessageBox, type ToPage, type ToShell } from '../../../shared/page-protocol.ts';
import type { UiLang } from '../../../shared/ui-lang.ts';
import type { EditCommand } from '../../core/device-types.ts';
import type { OpenAnswer, OpenRequest, Page } from '../../core/shell-types.ts';
import type { BigLines } from './big-lines.ts';
import { codec } from './codec.ts';
import { cancellable } from './events.ts';
import { Navigation } from './navigation.ts';
import { EMPTY } from './origin.ts';
import type { Target } from './pipe.ts';

/** The world beside the page in which the bridge lives. */
export const WORLD = 'varnolt';
export type PageMessage = Extract<ToShell, { kind: 'invoke' | 'send' }>;

interface Wiring {
  lines: BigLines;
  fileAddress(address: string): string;
  /** Gives the page that loads next its immediate answers. */
  prepare(page: Contents, target: Target): void;
  chooseSpelling(languages: readonly string[]): void;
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
  /** What the page that loads now will speak, once it has said so. */
  language: UiLang | undefined;
  readonly session: Page['session'];
  openHandler: (details: OpenRequest) => OpenAnswer = () => ({ action: 'deny' });
  readonly navigation: Navigation;
  readonly #wiring: Wiring;
  #target: Target | undefined;
  #world: number | undefined;
  /** Its process has died or its file was not there, and nothing has loaded since. */
  #broken = false;
  #ended = false;

  constructor(id: number, wiring: Wiring) {
    super();
    this.id = id;
    this.#wiring = wiring;
    this.session = { setSpellCheckerLanguages: wiring.chooseSpelling };
    this.navigation = new Navigation({
      events: this,
      fileAddress: wiring.fileAddress,
      prepare: (target) => wiring.prepare(this, target),
    });
    this.key = wiring.lines.keyFor((line) => this.#receive(line));
  }

  isDestroyed(): boolean {
    return this.#ended;
  }

  isAlive(): boolean {
    return this.#world !== undefined;
  }

  getURL(): string {
    return this.#wiring.fileAddress(this.navigation.address);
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
      case 'language':
        this.language = message.lang;
        break;
      case 'loaded':
        this.navigation.finish();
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
  async edit(command: EditCommand): Promise<void> {
    await this.#target?.session.send('Input.dispatchKeyEvent', { type: 'keyDown', commands: [command] });
  }

  /** A page that believes it has the focus is never slowed down. */
  setBackgroundThrottling(allowed: boolean): void {
    const enabled = !allowed;
    this.#target?.session.send('Emulation.setFocusEmulationEnabled', { enabled }).catch(() => undefined);
  }

  /** What a dialog above this page takes over: its marks of theme and density, its text size, and its place. */
  async describe(): Promise<Pick<MessageBox, 'look' | 'above'>> {
    // Nothing else of the page: a script of its own could rewrite the question that it wants a yes to.
    const expression = `(({ attributes, style }) => ({
      look: Object.fromEntries([
        ...[...attributes].filter(({ name }) => /^data-|^lang$/.test(name)).map(({ name, value }) => [name, value]),
        ['style', [...style].filter((name) => /accent|^--(focus|app-zoom)$/.test(name)).map((name) => name + ':' + style.getPropertyValue(name)).join(';')],
      ]),
      above: { x: screenX, y: screenY, width: outerWidth, height: outerHeight },
    }))(document.documentElement)`;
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

  reload(): void {
    // A crashed page can't reload itself, but another start of the same address gives it a new process.
    const { navigation } = this;
    navigation.load(navigation.address).catch(() => undefined);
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
      if (context.name !== WORLD || frameId !== id) return;
      this.#world = context.id;
      this.language = undefined;
      this.#broken = false;
      this.emit('alive');
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (this.#world === executionContextId) this.#world = undefined;
    });
    session.on('Runtime.bindingCalled', ({ payload, executionContextId }) => {
      if (executionContextId === this.#world) this.#receive(payload);
    });
    this.navigation.follow(target);
  }

  /** As `evaluate`, in whatever page stands here next when one is just on its way. */
  async evaluateSurely(expression: string, tries = 3): Promise<void> {
    // A page without a living process can run nothing: a page of the shell takes its place until it is reloaded.
    if (this.#broken) await this.navigation.load(EMPTY);
    else if (this.#world === undefined)
      await Promise.race(
        ['alive', 'render-process-gone', 'did-fail-load', 'ended'].map((event) => once(this, event)),
      );
    try {
      await this.evaluate(expression);
    } catch (error) {
      if (tries === 1 || this.#ended) throw error;
      await this.evaluateSurely(expression, tries - 1);
    }
  }

  fail(code: number, description: string): void {
    this.#broken = true;
    this.emit('did-fail-load', cancellable(), code, description, this.getURL(), true);
  }

  crash(reason: string): void {
    this.#broken = true;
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
    this.navigation.lose();
  }
}
