/*
 * Makes one page of the browser behave as a window of the application. Commands wait for the
 * page's target and go out over its session; reports come back as events of the page's contents,
 * to which the constructor listens. Focus and the minimized state are remembered from them, so
 * both can be asked without waiting. A file loads only after the first sizing has been tried, and
 * closing asks the listeners before the page is closed.
 */
import { randomBytes } from 'node:crypto';
import { EventEmitter } from 'node:events';
import type { ToShell } from '../../../shared/page-protocol.ts';
import type { Rectangle, Window, WindowOptions } from '../../core/shell-types.ts';
import { inSight } from '../in-sight.ts';
import { raiseWindow, windowByTitle } from '../linux/raise.ts';
import type { Contents } from './contents.ts';
import { cancellable } from './events.ts';
import type { Host } from './host.ts';
import { EMPTY, type Origin } from './origin.ts';
import type { Target } from './pipe.ts';

/** The free area of the screen on which the page stands. */
const SCREEN =
  '({ x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight })';

export class ChromiumWindow extends EventEmitter implements Window {
  readonly id: number;
  readonly webContents: Contents;
  readonly #host: Host;
  readonly #origin: Origin;
  readonly #sized: Promise<void>;
  #focused = false;
  #minimized = false;
  /**
   * The search for the window on the screen, shared by later calls of `moveTop`.
   */
  #onScreen: Promise<string> | undefined;
  #dialog: ChromiumWindow | undefined;
  /** Settled when the last `moveTop` has had its effect: what opens then comes above. */
  raised: Promise<void> = Promise.resolve();

  constructor(contents: Contents, host: Host, origin: Origin, options: WindowOptions) {
    super();
    this.id = contents.id;
    this.webContents = contents;
    this.#host = host;
    this.#origin = origin;
    // The browser's own question was answered with no before this comes, so the page is still
    // there while the listeners decide.
    contents.on('close-wanted', () => this.close());
    contents.on('window-state', (kind: ToShell['kind']) => void this.#note(kind).catch(() => undefined));
    contents.on('ended', () => this.emit('closed'));
    // A failure is swallowed here, or `loadFile` would fail with it.
    this.#sized = contents.target.then((open) => this.#size(open, options)).catch(() => undefined);
    // The browser takes a while to tell on which screen a window has come to stand.
    if (options.x !== undefined)
      contents.once('did-finish-load', () => this.#with(() => this.#comeInSight()));
  }

  async loadFile(path: string): Promise<void> {
    const { navigation } = this.webContents;
    const address = this.#origin.addressOf(path);
    // Already known to a reload when the browser crashes before it gets that far.
    navigation.address = address;
    await this.webContents.target;
    // The starting bounds must stand before the page loads, because `#comeInSight` measures them
    // once it has.
    await this.#sized;
    await navigation.load(address);
  }

  async loadEmpty(): Promise<void> {
    await this.webContents.target;
    // Navigation doesn't remember this address, so the workspace's page stays known for a reload.
    await this.webContents.navigation.load(EMPTY);
  }

  /** Keeps the page from taking input while a dialog stands above it, until the answered function is called. */
  hold(dialog?: ChromiumWindow): () => void {
    // A press on the held page brings the dialog forward instead.
    const press = (kind: string) => kind === 'held-press' && dialog?.focus();
    // From here on `focus` and `moveTop` bring the dialog along.
    this.#dialog = dialog;
    this.webContents.on('window-state', press);
    this.webContents.push({ kind: 'hold', held: true });
    return () => {
      this.#dialog = undefined;
      this.webContents.off('window-state', press);
      this.webContents.push({ kind: 'hold', held: false });
    };
  }

  close(): void {
    if (this.isDestroyed()) return;
    const event = cancellable();
    // Listeners run during the emit and must refuse within it: a refusal after a wait comes too
    // late.
    this.emit('close', event);
    if (!event.refused) this.destroy();
  }

  destroy(): void {
    // Asks nobody. `closed` follows only when the contents report their end.
    this.webContents.target.then((target) => this.#host.closePage(target)).catch(() => undefined);
  }

  isDestroyed(): boolean {
    return this.webContents.isDestroyed();
  }

  isFocused(): boolean {
    return this.#focused;
  }

  isMinimized(): boolean {
    return this.#minimized;
  }

  isVisible(): boolean {
    // A window that others cover still counts as visible.
    return !this.isDestroyed() && !this.#minimized;
  }

  async getNormalBounds(): Promise<Rectangle> {
    const { session } = await this.webContents.target;
    const {
      left: x = 0,
      top: y = 0,
      width = 0,
      height = 0,
    } = (await session.send('Browser.getWindowForTarget')).bounds;
    return { x, y, width, height };
  }

  focus(): void {
    this.#with(async ({ session }) => {
      // The dialog comes last, so that it ends up above this window.
      if (this.#minimized) await this.#setState('normal');
      await session.send('Page.bringToFront');
      this.#dialog?.focus();
    });
  }

  /** The browser can raise a window only together with the focus, so the screen's own tool does it, where there is one. */
  moveTop(): void {
    this.#onScreen ??= this.#findOnScreen();
    this.raised = this.#onScreen
      .then(raiseWindow)
      .then(() => this.#dialog?.focus())
      .catch(() => {
        // Forgets the failed search, so the next call tries again. `raised` is fulfilled even so,
        // and whoever waits for it goes on.
        this.#onScreen = undefined;
      });
  }

  async #findOnScreen(): Promise<string> {
    // The title is the only thing to search by, and others may have the same one, so the window
    // gets a random one for a moment.
    const mark = `varnolt-${randomBytes(8).toString('hex')}`;
    const title = await this.webContents.evaluate(
      `(() => { const { title } = document; document.title = '${mark}'; return title })()`,
    );
    try {
      return await windowByTitle(mark);
    } finally {
      // Runs also when the search fails. `JSON.stringify` turns the title into a string literal,
      // whatever quotes it contains.
      await this.webContents.evaluate(`document.title = ${JSON.stringify(title)}`);
    }
  }

  minimize(): void {
    this.#with(() => this.#setState('minimized'));
  }

  restore(): void {
    this.#with(() => this.#setState('normal'));
  }

  #with(act: (target: Target) => Promise<unknown>): void {
    // The callers don't wait for the result, so a page that is gone must not leave an unhandled
    // rejection.
    this.webContents.target.then(act).catch(() => undefined);
  }

  async #setState(windowState: 'normal' | 'minimized'): Promise<void> {
    const { session } = await this.webContents.target;
    const { windowId } = await session.send('Browser.getWindowForTarget');
    await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
    // Noted at once, without waiting for the page to report the change.
    this.#nowMinimized(windowState === 'minimized');
  }

  async #size({ session }: Target, options: WindowOptions): Promise<void> {
    const { x, y, minWidth = 0, minHeight = 0 } = options;
    // A width of 300 with a minimum of 480 becomes 480. Without a width the result is undefined,
    // and the minimum isn't applied.
    const width = options.width && Math.max(options.width, minWidth);
    const height = options.height && Math.max(options.height, minHeight);
    const wanted = Object.fromEntries(
      Object.entries({ x, y, width, height }).filter(([, at]) => at !== undefined),
    );
    if (Object.keys(wanted).length === 0) return;
    // What wasn't asked for stays as the browser has it: a width of 900 for a window of 1200 by
    // 800 gives 900 by 800.
    const bounds = { ...(await this.getNormalBounds()), ...wanted };
    // With a given place the screen isn't known yet, so the bounds are set unchecked and corrected
    // after the page has loaded.
    if (x !== undefined) return this.#moveTo(bounds);
    const { result } = await session.send('Runtime.evaluate', { expression: SCREEN, returnByValue: true });
    await this.#moveTo(inSight(bounds, result.value as Rectangle));
  }

  /** The screen on which it stood may be gone. */
  async #comeInSight(): Promise<void> {
    const screen = (await this.webContents.evaluate(SCREEN)) as Rectangle;
    await this.#moveTo(inSight(await this.getNormalBounds(), screen));
  }

  async #moveTo({ x: left, y: top, width, height }: Rectangle): Promise<void> {
    const { session } = await this.webContents.target;
    const { windowId } = await session.send('Browser.getWindowForTarget');
    await session.send('Browser.setWindowBounds', { windowId, bounds: { left, top, width, height } });
  }

  async #note(kind: ToShell['kind']): Promise<void> {
    // Says nothing about the window's state; the listener in `hold` takes care of it.
    if (kind === 'held-press') return;
    if (kind === 'focus' || kind === 'blur') {
      this.#focused = kind === 'focus';
      this.emit(kind);
      return;
    }
    // The other kinds are only a hint that something changed, so the browser is asked for the
    // state itself.
    const { session } = await this.webContents.target;
    const { bounds } = await session.send('Browser.getWindowForTarget');
    this.#nowMinimized(bounds.windowState === 'minimized');
  }

  #nowMinimized(minimized: boolean): void {
    // Both `#setState` and `#note` can tell of the same change; listeners hear of it once.
    if (minimized === this.#minimized) return;
    this.#minimized = minimized;
    this.emit(minimized ? 'minimize' : 'restore');
  }
}
