import type { EventEmitter } from 'node:events';
import { cancellable } from './events.ts';
import { EMPTY, ORIGIN } from './origin.ts';
import type { Target } from './pipe.ts';

const ABORTED = 'net::ERR_ABORTED';
const NOTHING_WANTED = { address: '', loaderId: '' };

interface NavigationParts {
  /** The page, whose listeners hear of it all and may refuse. */
  events: EventEmitter;
  fileAddress(address: string): string;
  /** Called before a page loads. */
  prepare(target: Target): void;
}

/** Follows where one page goes. It leaves only where its listeners let it, and its window closes only after them. */
export class Navigation {
  readonly #parts: NavigationParts;
  #target: Target | undefined;
  /** The workspace's page, also while an empty one of the shell stands in its place. */
  address = '';
  #shown = false;
  /** Where a navigation of our own leads, until it has arrived: nobody is asked about it. */
  #loading: string | undefined;
  #arrival: { resolve(): void; reject(error: Error): void } | undefined;
  /** The navigation to which the browser's next question belongs, whether the page may be left. */
  #wanted = NOTHING_WANTED;
  /** Where the page itself wants to go. The browser asks about that before the navigation begins, and only once. */
  #askedBefore: string | undefined;

  constructor(parts: NavigationParts) {
    this.#parts = parts;
  }

  async load(address: string): Promise<void> {
    const target = this.#target;
    if (!target) throw new Error('The window has no page yet');
    const loaded = new Promise<void>((resolve, reject) => {
      this.#arrival = { resolve, reject };
    });
    // Its failure counts only where we wait for it.
    loaded.catch(() => undefined);
    this.#parts.prepare(target);
    this.#loading = address;
    if (!address.startsWith(EMPTY)) this.address = address;
    const { errorText } = await target.session.send('Page.navigate', { url: address });
    if (errorText === ABORTED) this.#loading = undefined;
    // A failure too ends in a page: the browser's own, which says what went wrong.
    else await loaded;
    if (errorText) throw new Error(errorText);
  }

  /** Asks the page's listeners, unless it is our own navigation. */
  allows(address: string): boolean {
    if (this.#loading !== undefined) return true;
    const event = cancellable();
    this.#parts.events.emit('will-navigate', event, this.#parts.fileAddress(address));
    return !event.refused;
  }

  follow(target: Target): void {
    this.#target = target;
    const { session, id } = target;
    const { events, fileAddress, prepare } = this.#parts;
    session.on('Page.frameRequestedNavigation', ({ frameId, url, disposition }) => {
      if (frameId !== id || disposition !== 'currentTab') return;
      this.#wanted = { address: url, loaderId: '' };
      this.#askedBefore = url;
    });
    session.on('Page.frameStartedNavigating', ({ frameId, url, loaderId, navigationType }) => {
      if (frameId !== id) return;
      const isSameDocument = /sameDocument/i.test(navigationType);
      if (!isSameDocument) {
        this.#wanted = url === this.#askedBefore ? NOTHING_WANTED : { address: url, loaderId };
        this.#askedBefore = undefined;
      }
      events.emit('did-start-navigation', { url: fileAddress(url), isSameDocument, isMainFrame: true });
    });
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== id) return;
      if (frame.loaderId === this.#wanted.loaderId) this.#wanted = NOTHING_WANTED;
      if ((frame.unreachableUrl ?? frame.url) === this.#loading) this.#loading = undefined;
      this.#shown = frame.url.startsWith(`${ORIGIN}/`) && !frame.url.startsWith(EMPTY);
      if (this.#shown) this.address = frame.url;
    });
    session.on('Page.javascriptDialogOpening', ({ type }) => {
      const accept = type === 'beforeunload' && this.#mayLeave();
      if (accept) prepare(target);
      session.send('Page.handleJavaScriptDialog', { accept }).catch(() => undefined);
    });
    session.on('Page.loadEventFired', () => {
      // What the window showed before may still finish while the next page is on its way.
      if (this.#loading !== undefined) return;
      // The browser skips its question before closing unless the person has touched the page: this stands in for it.
      session.send('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => undefined);
      this.#arrival?.resolve();
    });
  }

  /** The workspace's page is there, and listens. */
  finish(): void {
    if (this.#loading === undefined && this.#shown) this.#parts.events.emit('did-finish-load');
  }

  /** Answers the browser's question whether the page may be left: for another page, or because the window closes. */
  #mayLeave(): boolean {
    const wanted = this.#wanted;
    this.#wanted = NOTHING_WANTED;
    if (this.#loading !== undefined || wanted !== NOTHING_WANTED) {
      const allowed = this.allows(wanted.address);
      if (!allowed) this.#askedBefore = undefined;
      return allowed;
    }
    // It stays until the window's listeners have agreed, who may ask the person.
    setImmediate(() => this.#parts.events.emit('close-wanted'));
    return false;
  }

  /** The page is gone: nothing that was on its way arrives. */
  lose(): void {
    this.#loading = undefined;
    this.#arrival?.reject(new Error('The page is gone'));
  }
}
