/*
 * Carries protocol messages between this process and the browser, and sorts what comes back. A
 * command gets a number and waits under it until the answer with the same number settles its
 * promise; a message without a number is an event and goes to the listeners of its session. All
 * sessions share one pair of pipes and one count of numbers. When the reading pipe closes or a
 * session is dropped, what still waits is rejected, so no caller hangs.
 */
import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import type { CDPSession } from 'playwright-core';

/** One conversation with the browser: about itself, or about one of its pages. */
interface Session {
  /**
   * Undefined for the conversation about the browser itself.
   */
  readonly id: string | undefined;
  readonly send: CDPSession['send'];
  readonly on: CDPSession['on'];
}

/** One of the browser's pages. */
export interface Target {
  readonly session: Session;
  /** Also the id of the page's top frame. */
  readonly id: string;
}

interface Message {
  id?: number;
  method?: string;
  params?: unknown;
  sessionId?: string;
  result?: unknown;
  error?: { message: string; data?: string };
}

interface Waiting {
  session: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

/**
 * JSON escapes control characters inside strings, so this byte can't occur within a message.
 */
const END = 0;

/** The browser's own control channel: JSON messages that end in a zero byte, over two pipes. */
export class Pipe {
  readonly root: Session;
  readonly closed: Promise<void>;
  readonly #write: Writable;
  readonly #sessions = new Map<string | undefined, { session: Session; events: EventEmitter }>();
  readonly #waiting = new Map<number, Waiting>();
  #lastId = 0;
  /**
   * The beginning of a message whose end hasn't been read yet.
   */
  #chunks: Buffer[] = [];

  constructor(write: Writable, read: Readable) {
    this.#write = write;
    this.root = this.session(undefined);
    this.closed = new Promise((resolve) => read.once('close', resolve));
    void this.closed.then(() => this.#refuse(() => true));
    // An error event without a listener would be thrown and end the process.
    write.on('error', () => undefined);
    read.on('error', () => undefined);
    read.on('data', (bytes: Buffer) => this.#take(bytes));
  }

  session(id: string | undefined): Session {
    const known = this.#sessions.get(id);
    if (known) return known.session;
    const events = new EventEmitter().setMaxListeners(0);
    const session = {
      id,
      send: (method: string, params?: object) => this.#send(id, method, params),
      on: (event: string, listener: (payload: unknown) => void) => events.on(event, listener),
    } as unknown as Session;
    this.#sessions.set(id, { session, events });
    return session;
  }

  /** Ends a page's conversation: what still waits in it is refused. */
  drop(id: string): void {
    // Removed first: whoever still has the session object gets a refusal on the next send, and
    // late events find no listener.
    this.#sessions.delete(id);
    this.#refuse((waiting) => waiting.session === id);
  }

  #send(session: string | undefined, method: string, params: object = {}): Promise<unknown> {
    const id = ++this.#lastId;
    return new Promise((resolve, reject) => {
      if (!this.#sessions.has(session) || this.#write.destroyed)
        return reject(new Error(`${method}: the page is gone`));
      this.#waiting.set(id, { session, resolve, reject });
      // For the root session `sessionId` is undefined, which JSON leaves out.
      this.#write.write(`${JSON.stringify({ id, method, params, sessionId: session })}\0`);
    });
  }

  #take(bytes: Buffer): void {
    let start = 0;
    // A read may hold several messages or part of one. From `{"a":1}`, a zero byte and `{"b`, the
    // end is found at 7, the first message is received, and the three bytes from 8 on wait for the
    // next read.
    for (let end = bytes.indexOf(END); end !== -1; end = bytes.indexOf(END, start)) {
      this.#chunks.push(bytes.subarray(start, end));
      // Decoded only when whole, since a read can end in the middle of a character. `splice`
      // empties the store for the next message.
      const text = Buffer.concat(this.#chunks.splice(0)).toString();
      start = end + 1;
      this.#receive(JSON.parse(text) as Message);
    }
    if (start < bytes.length) this.#chunks.push(bytes.subarray(start));
  }

  #receive({ id, method, params, sessionId, result, error }: Message): void {
    if (id === undefined) {
      this.#sessions.get(sessionId)?.events.emit(method ?? '', params);
      return;
    }
    // The answer to a command of a dropped session finds nothing here and is passed over.
    const waiting = this.#waiting.get(id);
    this.#waiting.delete(id);
    if (error) waiting?.reject(new Error([error.message, error.data].filter(Boolean).join(': ')));
    else waiting?.resolve(result);
  }

  #refuse(which: (waiting: Waiting) => boolean): void {
    for (const [id, waiting] of this.#waiting) {
      if (!which(waiting)) continue;
      this.#waiting.delete(id);
      waiting.reject(new Error('The page is gone'));
    }
  }
}
