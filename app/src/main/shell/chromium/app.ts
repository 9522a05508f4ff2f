import { EventEmitter } from 'node:events';
import type { Cancellable } from '../../core/shell-types.ts';
import { cancellable } from './contents.ts';

interface Closable {
  close(): void;
}

interface Parts {
  windows: ReadonlySet<Closable>;
  quit(): Promise<void>;
  endProcess(code: number): void;
}

/** The running program: its events and its end. */
export class App extends EventEmitter {
  readonly #parts: Parts;
  #quitting = false;

  constructor(parts: Parts) {
    super();
    this.#parts = parts;
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.quit());
  }

  override on(event: 'before-quit', listener: (event: Cancellable) => void): this;
  override on(event: 'window-all-closed' | 'second-instance', listener: () => void): this;
  override on(event: string, listener: (...args: never[]) => void): this {
    return super.on(event, listener as () => void);
  }

  async whenReady(): Promise<void> {}

  /** Asks `before-quit`; a listener that refuses calls `exit` itself when it has finished. */
  quit(): void {
    if (this.#quitting) return;
    const event = cancellable();
    this.emit('before-quit', event);
    if (!event.refused) void this.exit(0);
  }

  /** Closes every window without asking, then ends the process. */
  async exit(code = 0): Promise<void> {
    if (this.#quitting) return;
    this.#quitting = true;
    await this.#parts.quit();
    this.#parts.endProcess(code);
  }
}
