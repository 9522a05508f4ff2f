import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { join } from 'node:path';
import type { Cancellable } from '../../core/shell-types.ts';
import { handleLinks, lendIcon } from '../linux/desktop-entry.ts';
import { systemLanguages } from '../linux/languages.ts';
import { createLoginItem } from '../linux/login-item.ts';
import { getPath } from '../linux/places.ts';
import { programPlaces } from '../program.ts';
import { cancellable } from './events.ts';

interface Parts {
  dataFolder: string;
  env: NodeJS.ProcessEnv;
  /** The built program; the folder beside it holds its data. */
  programFolder: string;
  quit(): Promise<void>;
  /** Lets another copy have the data folder. */
  releaseFolder(): void;
  endProcess(code: number): void;
}

/** The running program: its events and its end. */
export class App extends EventEmitter {
  readonly isPackaged = false;
  /** The browser has its switches from the start, and asks no keychain. */
  readonly commandLine = { appendSwitch: (_name: string): void => undefined };
  readonly getPath = getPath;
  readonly getAppPath: () => string;
  readonly getVersion: () => string;
  readonly getLoginItemSettings;
  readonly setLoginItemSettings;
  readonly #parts: Parts;
  readonly #command: readonly [string, ...string[]];
  /** No window could open or stay. */
  hasFailed = false;
  #quitting = false;
  #again = false;
  /** A link that came before anybody listened. */
  #link: string | undefined;

  constructor(parts: Parts) {
    super();
    this.#parts = parts;
    const places = programPlaces(parts.programFolder);
    this.getAppPath = places.getAppPath;
    this.getVersion = places.getVersion;
    this.#command = [process.execPath, ...process.execArgv, join(parts.programFolder, 'main.mjs')];
    const loginItem = createLoginItem(this.#ownCommand());
    this.getLoginItemSettings = loginItem.getLoginItemSettings;
    this.setLoginItemSettings = loginItem.setLoginItemSettings;
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.quit());
    // It may be ending before anybody else listens.
    this.on('second-instance', () => this.#quitting && this.relaunch());
  }

  override on(event: 'before-quit', listener: (event: Cancellable) => void): this;
  override on(event: 'window-all-closed' | 'second-instance' | 'activate', listener: () => void): this;
  override on(event: 'open-url', listener: (event: Cancellable, url: string) => void): this;
  override on(event: string, listener: (...args: never[]) => void): this {
    if (event === 'open-url') setImmediate(() => this.openLink(this.#link));
    return super.on(event, listener as () => void);
  }

  getPreferredSystemLanguages(): string[] {
    return systemLanguages(this.#parts.env)?.split(',') ?? [];
  }

  async whenReady(): Promise<void> {}

  openLink(link: string | undefined): void {
    if (link) this.#link = this.emit('open-url', cancellable(), link) ? undefined : link;
  }

  /** What starts this very copy from outside: the desktop knows nothing of its data folder. */
  #ownCommand(): readonly string[] {
    return ['env', `VARNOLT_USER_DATA=${this.#parts.dataFolder}`, ...this.#command];
  }

  setAsDefaultProtocolClient(scheme: string): boolean {
    return handleLinks(scheme, this.#ownCommand());
  }

  setIcon(file: string): void {
    lendIcon(file, this.#command);
  }

  /** Asks `before-quit`; a listener that refuses calls `exit` itself when it has finished. */
  quit(): void {
    if (this.#quitting) return;
    const event = cancellable();
    this.emit('before-quit', event);
    if (!event.refused) void this.exit(0);
  }

  /** Starts the workspace again once this process has ended its windows. */
  relaunch(): void {
    this.#again = true;
  }

  /** Closes every window without asking, then ends the process. */
  async exit(code = 0): Promise<void> {
    if (this.#quitting) return;
    this.#quitting = true;
    await this.#parts.quit();
    this.#parts.releaseFolder();
    if (this.#again) {
      const [program, ...args] = this.#command;
      spawn(program, args, { detached: true, stdio: 'inherit' }).unref();
    }
    this.#parts.endProcess(code || Number(this.hasFailed));
  }
}
