import { randomBytes } from 'node:crypto';
import { awakeLimit } from '../../core/awake-limit.ts';
import type { OpenRequest, WindowOptions } from '../../core/shell-types.ts';
import type { Browser } from './browser.ts';
import type { Contents } from './contents.ts';
import type { Injection } from './injection.ts';
import { MEDIA } from './media.ts';
import { type Answer, EMPTY, ORIGIN, type Origin } from './origin.ts';
import type { Pipe, Target } from './pipe.ts';

/** What the workspace's own page may do without a question of the browser. */
const PERMISSIONS = [
  'loopback-network',
  'local-network-access',
  'clipboard-read',
  'clipboard-write',
  'notifications',
  'microphone',
  'camera',
];

/** A browser that crashes again so soon would go on crashing. */
const CRASH_PAUSE_MS = 10_000;

/** The browser's own number for a file that isn't there. */
const NO_FILE = -6;

interface Parts {
  launch(): Browser;
  /** The browser ended by itself and is not started again: its windows close. */
  gaveUp(): Promise<void>;
  origin: Origin;
  media: { answer(address: string, range: string | undefined): Promise<Answer> };
  injection: Injection;
  /** Gives a window to a page that another page has opened. */
  adopt(opener: Contents, request: OpenRequest, target: Target, options: WindowOptions): void;
}

interface Open {
  contents: Contents | undefined;
  target: Target;
  /** Asked to close: it opens no other window any more. */
  isClosing?: true;
  requests: (OpenRequest & { size: WindowOptions })[];
}

interface PausedRequest {
  requestId: string;
  request: { url: string; headers: Record<string, string> };
  frameId: string;
  resourceType: string;
}

/** Keeps the browser and its pages: gives every window its page, answers the pages' requests and calls. */
export class Host {
  readonly #parts: Parts;
  readonly #open = new Map<string, Open>();
  /** Every page that a window holds, and whether it has the bridge. */
  readonly #contents = new Map<Contents, boolean>();
  readonly #expected = new Map<string, (target: Target) => void>();
  #browser: Browser | undefined;
  #quitting = false;
  #startedTwice = false;
  /** On the clock that nobody can set. */
  #crashedAt = Number.NEGATIVE_INFINITY;
  #first: Promise<Target> | undefined;

  constructor(parts: Parts) {
    this.#parts = parts;
  }

  /** Takes over a browser that has just been started; its first page waits for the first window. */
  take(browser: Browser): void {
    this.#first = new Promise((resolve) => this.#expected.set('', resolve));
    this.#keep(browser);
  }

  #keep(browser: Browser): void {
    this.#browser = browser;
    void browser.exited.then(() => this.#exited(browser));
    this.#watch(browser.pipe);
  }

  /** Gives `contents` a page in a bare window. */
  openPage(contents: Contents, bridge: boolean): void {
    this.connect(contents, this.#newPage(contents, bridge), bridge);
  }

  connect(contents: Contents, page: Target | Promise<Target>, bridge: boolean): void {
    this.#contents.set(contents, bridge);
    const connect = async () => {
      const target = await page;
      const open = this.#open.get(target.id);
      if (open) open.contents = contents;
      contents.attach(target);
      await this.#parts.injection.install(target, contents.key, bridge);
      return target;
    };
    contents.target = connect();
    // Whoever uses the page hears of a failure; nobody may be there yet.
    contents.target.catch(() => undefined);
  }

  async closePage(target: Target): Promise<void> {
    const open = this.#open.get(target.id);
    if (open) open.isClosing = true;
    await this.#browser?.pipe.root.send('Target.closeTarget', { targetId: target.id }).catch(() => undefined);
  }

  async quit(): Promise<void> {
    this.#quitting = true;
    await this.#closeBrowser();
  }

  async #closeBrowser(): Promise<void> {
    const browser = this.#browser;
    if (!browser) return;
    browser.pipe.root.send('Browser.close').catch(() => undefined);
    const timer = awakeLimit(() => browser.kill(), 2_000);
    await browser.exited;
    clearTimeout(timer);
  }

  #watch({ root }: Pipe): void {
    root.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
      const session = this.#browser?.pipe.session(sessionId);
      if (!session) return;
      if (targetInfo.type !== 'page')
        return void session.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
      this.#arrived({ session, id: targetInfo.targetId }, targetInfo.openerId);
    });
    root.on('Target.detachedFromTarget', ({ sessionId }) => this.#browser?.pipe.drop(sessionId));
    root.on('Target.targetDestroyed', ({ targetId }) => this.#gone(targetId));
    root.on('Target.targetCrashed', ({ targetId }) => this.#open.get(targetId)?.contents?.crash('crashed'));
    root.on('Fetch.requestPaused', (request) => void this.#answerRequest(request).catch(() => undefined));
    const ask = (...args: Parameters<typeof root.send>) => root.send(...args).catch(() => undefined);
    void ask('Fetch.enable', {
      patterns: [{ urlPattern: `${ORIGIN}/*` }, { urlPattern: '*', resourceType: 'Document' }],
    });
    for (const name of PERMISSIONS) {
      void ask('Browser.setPermission', { origin: ORIGIN, permission: { name }, setting: 'granted' });
    }
    void ask('Target.setDiscoverTargets', { discover: true });
    const filter = [{ type: 'page' }, { type: 'iframe' }];
    void ask('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter,
    });
  }

  #arrived(target: Target, opener: string | undefined): void {
    const open: Open = { contents: undefined, target, requests: [] };
    this.#open.set(target.id, open);
    target.session.on('Page.windowOpen', ({ url, windowName, windowFeatures }) => {
      open.requests.push({ url, frameName: windowName, size: sizeOf(windowFeatures) });
    });
    const from = opener === undefined ? undefined : this.#open.get(opener);
    const request = from?.requests.shift() ?? { url: '', frameName: '', size: {} };
    const expected = this.#expected.get(request.url);
    if (expected) {
      this.#expected.delete(request.url);
      expected(target);
      return;
    }
    const answer = from?.contents?.openHandler(request);
    if (from?.contents && answer?.action === 'allow') {
      this.#parts.adopt(from.contents, request, target, {
        ...request.size,
        ...answer.overrideBrowserWindowOptions,
      });
    } else void this.#refuse(open);
  }

  /** A new page waits for us in its opener's process. Closed while it waits, it may leave the opener frozen. */
  async #refuse(open: Open): Promise<void> {
    open.isClosing = true;
    await open.target.session.send('Runtime.runIfWaitingForDebugger').catch(() => undefined);
    await this.closePage(open.target);
  }

  async #newPage(waiting: Contents, bridge: boolean): Promise<Target> {
    if (!this.#browser) this.take(this.#parts.launch());
    const first = this.#first;
    this.#first = undefined;
    if (first) return first;
    // At the start the first window may still wait for its own page.
    const others = [...this.#contents.keys()].map(({ target }) => target);
    await Promise.race([Promise.any(others).catch(() => undefined), this.#browser?.exited]);
    const all = [...this.#open.values()].filter(({ isClosing }) => !isClosing);
    const another = all.find(({ contents }) => contents?.isAlive()) ?? all[0];
    if (!another) {
      // The last window has just closed, and the browser ends with it. That is no crash to the window that waits.
      this.#contents.delete(waiting);
      await this.#closeBrowser();
      const page = this.#newPage(waiting, bridge);
      this.#contents.set(waiting, bridge);
      return page;
    }
    const address = EMPTY + randomBytes(12).toString('hex');
    const opened = new Promise<Target>((resolve) => this.#expected.set(address, resolve));
    const expression = `void window.open(${JSON.stringify(address)}, '_blank', 'popup,noopener')`;
    if (another.contents) await another.contents.evaluateSurely(expression);
    else await another.target.session.send('Runtime.evaluate', { expression, userGesture: true });
    return opened;
  }

  async #answerRequest({ requestId, request, frameId, resourceType }: PausedRequest): Promise<void> {
    const root = this.#browser?.pipe.root;
    const open = this.#open.get(frameId);
    const inside = request.url.startsWith(`${ORIGIN}/`);
    if (open && resourceType === 'Document') {
      const allowed = request.url.startsWith(EMPTY) || open.contents?.navigation.allows(request.url);
      if (!allowed)
        return void (await root?.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' }));
    }
    if (!inside) return void (await root?.send('Fetch.continueRequest', { requestId }));
    const { media, origin } = this.#parts;
    const { status, headers, body } = await (request.url.startsWith(MEDIA)
      ? media.answer(request.url, request.headers.Range ?? request.headers.range)
      : origin.answer(request.url, open?.contents?.language));
    if (status === 404 && open && resourceType === 'Document') {
      await root?.send('Fetch.failRequest', { requestId, errorReason: 'Failed' });
      open.contents?.fail(NO_FILE, 'ERR_FILE_NOT_FOUND');
      return;
    }
    await root?.send('Fetch.fulfillRequest', {
      requestId,
      responseCode: status,
      responseHeaders: Object.entries(headers).map(([name, value]) => ({ name, value })),
      body: body.toString('base64'),
    });
  }

  #gone(id: string): void {
    const open = this.#open.get(id);
    this.#open.delete(id);
    if (open?.contents) this.#end(open.contents);
  }

  #end(contents: Contents): void {
    this.#contents.delete(contents);
    contents.end();
  }

  /** The browser ends with its last window. If windows were open it has crashed, and takes no agent's work with it. */
  async #exited(browser: Browser): Promise<void> {
    if (this.#browser !== browser) return;
    if (this.#expected.has('') && !this.#quitting && !this.#startedTwice) {
      // It ended before its first page, as happens on a busy machine. The page that waits gets it from the next one.
      this.#startedTwice = true;
      return this.#keep(this.#parts.launch());
    }
    this.#browser = undefined;
    const lost = [...this.#contents];
    const again =
      this.#open.size > 0 && !this.#quitting && performance.now() - this.#crashedAt > CRASH_PAUSE_MS;
    this.#open.clear();
    if (lost.length > 0) this.#crashedAt = performance.now();
    if (lost.length > 0 && !again && !this.#quitting) await this.#parts.gaveUp();
    for (const [contents, bridge] of lost) {
      if (again && bridge) {
        this.openPage(contents, true);
        contents.target.then(() => contents.crash('crashed')).catch(() => undefined);
      } else this.#end(contents);
    }
  }
}

/** The size that a page asks for when it opens a window: `width=900`. */
function sizeOf(features: readonly string[]): WindowOptions {
  const sizes = features.map((feature) => /^(width|height)=(\d+)$/.exec(feature));
  return Object.fromEntries(sizes.flatMap((match) => (match ? [[match[1], Number(match[2])]] : [])));
}
