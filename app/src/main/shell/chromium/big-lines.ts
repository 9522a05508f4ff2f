import { randomBytes, timingSafeEqual } from 'node:crypto';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { awakeLimit } from '../../core/awake-limit.ts';
import { ORIGIN } from './origin.ts';

const KEY_LENGTH = 48;
/** A page that went away in the meantime fetches nothing. */
const FETCH_WITHIN_MS = 60_000;

/**
 * The way for long lines between a page and this process: the browser's own pipe takes seconds for some megabytes and
 * breaks at a hundred. Only the bridge's own world knows the keys; what is offered can be fetched once.
 */
export class BigLines {
  readonly address: string;
  readonly #server: Server;
  readonly #offered = new Map<string, string>();
  readonly #pages = new Map<string, (line: string) => void>();

  private constructor(server: Server) {
    this.#server = server;
    this.address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    server.on('request', (request, response) => {
      this.#serve(request, response).catch(() => response.destroy());
    });
  }

  static open(): Promise<BigLines> {
    const server = createServer();
    server.unref();
    return new Promise((resolve, reject) => {
      server.once('error', reject);
      server.listen(0, '127.0.0.1', () => resolve(new BigLines(server)));
    });
  }

  /** The key that a page puts before its long lines. */
  keyFor(receive: (line: string) => void): string {
    const key = randomBytes(KEY_LENGTH / 2).toString('hex');
    this.#pages.set(key, receive);
    return key;
  }

  forget(key: string): void {
    this.#pages.delete(key);
  }

  offer(line: string): string {
    const name = randomBytes(24).toString('hex');
    this.#offered.set(name, line);
    awakeLimit(() => this.#offered.delete(name), FETCH_WITHIN_MS).unref();
    return `${this.address}/${name}`;
  }

  close(): void {
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { headers, method, url = '' } = request;
    if (headers.host !== new URL(this.address).host || headers.origin !== ORIGIN) {
      return void response.writeHead(403).end();
    }
    response.setHeader('access-control-allow-origin', ORIGIN);
    if (method === 'GET') {
      const line = this.#offered.get(url.slice(1));
      this.#offered.delete(url.slice(1));
      return void response.writeHead(line === undefined ? 404 : 200).end(line);
    }
    const chunks: Buffer[] = [];
    let receive: ((line: string) => void) | undefined;
    for await (const chunk of request as AsyncIterable<Buffer>) {
      chunks.push(chunk);
      receive ??= this.#pageOf(Buffer.concat(chunks).subarray(0, KEY_LENGTH));
      // Any program of this machine may call here: what it sends without a key must not fill the memory.
      if (!receive && chunks.reduce((length, { byteLength }) => length + byteLength, 0) >= KEY_LENGTH) break;
    }
    // Answered before the line is read: the page's next line may follow at once, and in order.
    response.writeHead(receive ? 204 : 403).end();
    receive?.(Buffer.concat(chunks).toString('utf8', KEY_LENGTH));
  }

  #pageOf(key: Buffer): ((line: string) => void) | undefined {
    for (const [known, receive] of this.#pages) {
      if (key.length === KEY_LENGTH && timingSafeEqual(key, Buffer.from(known))) return receive;
    }
    return undefined;
  }
}
