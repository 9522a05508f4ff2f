// Watches folders of a disk on the network. The system looks at a folder before it watches it, and whoever asks for that
// hangs with a disk that has died. So another process asks, and one that hangs is replaced.
import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { whileAnswering } from '../../core/folder-looks.ts';
import { isSilent } from '../../core/safe/index.ts';

type Listener = (kind: string, name: string | null) => void;
interface Said {
  readonly id: number;
  readonly kind?: string;
  readonly name?: string | null;
  readonly error?: { readonly code?: string; readonly message: string };
}

/** Takes a number and the folder to watch, or a number alone to end that. */
const PROGRAM = `const { watch } = require('node:fs');
const watchers = new Map();
process.on('disconnect', () => process.exit()).on('message', ([id, folder]) => {
  watchers.get(id)?.close();
  if (!folder) return void watchers.delete(id);
  const fail = ({ code, message }) => process.send({ id, error: { code, message } });
  try {
    const watcher = watch(folder, (kind, name) => process.send({ id, kind, name }));
    watchers.set(id, watcher.on('error', fail));
    process.send({ id });
  } catch (error) {
    fail(error);
  }
});`;

let program: ChildProcess | undefined;
let lastId = 0;
const watchers = new Map<number, FarWatcher>();

/** What Node's own watcher is, but for `ready`: until then changes aren't heard of. */
class FarWatcher extends EventEmitter {
  readonly ready: Promise<unknown>;
  readonly folder: string;
  readonly #id = ++lastId;
  readonly #listener: Listener;
  #settle: (error?: Error) => void = () => undefined;

  constructor(root: string, folder: string, listener: Listener) {
    super();
    this.folder = folder;
    this.#listener = listener;
    const answered = new Promise<true>((resolve, reject) => {
      this.#settle = (error) => (error ? reject(error) : resolve(true));
    });
    watchers.set(this.#id, this);
    this.begin();
    this.ready = whileAnswering(root, answered).then((isWatched) => isWatched ?? replaceProgram());
    // Whoever waits for it hears of a failure, and so does whoever listens.
    this.ready.catch(() => undefined);
  }

  begin(): void {
    openProgram().send([this.#id, this.folder]);
  }

  hear({ kind, name = null, error }: Omit<Said, 'id'>): void {
    if (kind !== undefined) {
      this.#listener(kind, name);
      return;
    }
    const failure = error && Object.assign(new Error(error.message), { code: error.code });
    this.#settle(failure);
    if (failure) this.emit('error', failure);
  }

  close(): void {
    if (!watchers.delete(this.#id)) return;
    if (watchers.size === 0) endProgram();
    else program?.send([this.#id]);
  }
}

export const watchFar = (root: string, folder: string, listener: Listener) =>
  new FarWatcher(root, folder, listener);

function openProgram(): ChildProcess {
  if (program) return program;
  const child = spawn(process.execPath, ['-e', PROGRAM], {
    cwd: '/',
    env: {},
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  });
  program = child;
  const end = () => {
    if (program !== child) return;
    program = undefined;
    const error = { message: 'The watching process has ended' };
    for (const watcher of [...watchers.values()]) watcher.hear({ error });
  };
  child.on('message', ({ id, ...said }: Said) => program === child && watchers.get(id)?.hear(said));
  child.on('error', end).on('exit', end);
  // It ends with our channel, and keeps nobody alive.
  child.unref();
  child.channel?.unref();
  return child;
}

/** The system ends one that hangs once its disk answers again. */
function endProgram(): void {
  const ended = program;
  program = undefined;
  ended?.kill('SIGKILL');
}

/** What happened in the other folders meanwhile nobody knows. */
function replaceProgram(): void {
  endProgram();
  for (const watcher of [...watchers.values()]) {
    if (isSilent(watcher.folder)) continue;
    watcher.begin();
    watcher.hear({ kind: 'change' });
  }
}
