// An agent's turn looks at the projects many times in one go, and can't wait for each answer as the work with
// `disk-reader.ts` does. Were a disk on the network to die meanwhile, the whole workspace would stand still for good.
// So another process looks at such a disk, a thread of ours measures the time, and nobody stands still for longer than
// that. Once this module is loaded, every look by `disk()` is such a look, and every call by `safe/patient-fs.ts` too.
import { type BigIntStats, Stats, statSync } from 'node:fs';
import { MessageChannel, type MessagePort, receiveMessageOnPort, Worker } from 'node:worker_threads';
import { codeOf } from '../../shared/errors.ts';
import { DISK_PROGRAM, type DiskAnswer } from './disk-program.ts';
import { farDiskOf, foundSilent } from './folder-looks.ts';
import { type Disk, lookWith, NEAR_DISK } from './safe/disk.ts';
import { callHere, callWith } from './safe/patient-fs.ts';

const LIMIT_MS = 3000;
/** A slow disk may need longer to keep what it was given. */
const WRITE_LIMIT_MS = 5000;
/** Only ends what can't happen: the thread itself looks at no disk. */
const THREAD_LIMIT_MS = 60_000;

/** The time begins when the process has answered for a folder that always answers: a busy machine is no dead disk. */
const THREAD = `const { spawn } = require('node:child_process');
const { port, bell, program } = require('node:worker_threads').workerData;
let reader;
let timer;
let isAsked = false;
let isReady = false;
let limit = 0;
function answer(found) {
  if (!isAsked) return;
  isAsked = false;
  isReady = false;
  clearTimeout(timer);
  port.postMessage(found);
  Atomics.store(bell, 0, 1);
  Atomics.notify(bell, 0);
}
function open() {
  const child = spawn(process.execPath, ['-e', program], {
    cwd: '/', env: {}, serialization: 'advanced', stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  });
  const end = () => {
    if (reader !== child) return;
    reader = undefined;
    answer({ code: 'EIO', message: 'EIO: the reader has ended' });
  };
  child.on('error', end).on('exit', end).on('message', (found) => {
    if (reader !== child) return;
    if (isReady) return answer(found);
    isReady = true;
    timer = setTimeout(() => setImmediate(() => {
      if (!isReady || reader !== child) return;
      reader = undefined;
      child.kill('SIGKILL');
      answer(undefined);
    }), limit);
  });
  return child;
}
port.on('message', ({ question, limitMs }) => {
  limit = limitMs;
  isAsked = true;
  reader ??= open();
  reader.send(['realPath', '/']);
  reader.send(question);
});`;

let thread: { readonly port: MessagePort; readonly bell: Int32Array } | undefined;

/** Whether a disk has ceased to answer in the work that is being done now. */
let hasDied: boolean | undefined;
export const hasDiskDied = (): boolean => hasDied === true;

/** Does work that must know whether a disk has died meanwhile: see `hasDiskDied`. */
export function noticingDeadDisks<Result>(work: () => Result): Result {
  if (hasDied !== undefined) return work();
  hasDied = false;
  try {
    return work();
  } finally {
    hasDied = undefined;
  }
}

/** Whoever finds a disk dead waits for it once: it is silent from then on. */
function look<Name extends keyof Disk>(name: Name, ...question: Parameters<Disk[Name]>): unknown {
  const [path] = question;
  const far = farDiskOf(path);
  if (!far) return (NEAR_DISK[name] as (...asked: unknown[]) => unknown)(...question);
  return askFor(far, [name, ...question], LIMIT_MS);
}

function askFor(
  { disk, isDead }: NonNullable<ReturnType<typeof farDiskOf>>,
  question: readonly unknown[],
  limitMs: number,
): unknown {
  const answer = isDead ? undefined : ask(question, limitMs);
  if (!answer) {
    if (!isDead) {
      if (hasDied === false) hasDied = true;
      foundSilent(disk);
    }
    throw new Error('The disk does not answer');
  }
  if ('value' in answer) return answer.value;
  throw Object.assign(new Error(answer.message), { code: answer.code });
}

function status(name: 'stat' | 'lstat', path: string): Stats | undefined {
  try {
    const found = look(name, path);
    return found ? Object.setPrototypeOf(found, Stats.prototype) : undefined;
  } catch (error) {
    if (['ENOENT', 'ENOTDIR'].includes(String(codeOf(error)))) return undefined;
    throw error;
  }
}

lookWith({
  realPath: (path) => look('realPath', path) as string,
  readLink: (path) => look('readLink', path) as string,
  stat: (path) => status('stat', path),
  lstat: (path) => status('lstat', path),
  list: (folder) => look('list', folder) as ReturnType<Disk['list']>,
  bytes: (file) => Buffer.from(look('bytes', file) as Uint8Array),
  head: (...question) => Buffer.from(look('head', ...question) as Uint8Array),
  git: (...question) => look('git', ...question) as string,
});

/** The files that the other process holds open, with their paths. One that hangs with this process would stop it. */
const openFiles = new Map<number, string>();

/** What a call is about: its first argument is a path, an open file, or a name in an open folder. */
function pathOf(subject: unknown): string {
  if (typeof subject === 'number') return openFiles.get(subject) ?? '';
  const file = /^\/proc\/self\/fd\/(\d+)/.exec(String(subject))?.[1];
  return file ? pathOf(Number(file)) : String(subject);
}

callWith((name, given) => {
  const far = farDiskOf(pathOf(given[0]));
  if (!far) return callHere(name, given);
  const value = askFor(far, [name, ...given], WRITE_LIMIT_MS);
  if (name === 'openSync') openFiles.set(value as number, pathOf(given[0]));
  if (name === 'closeSync') openFiles.delete(given[0] as number);
  return asGiven(value);
});

const asEntry = ([name, kind]: readonly [string, string]) => ({
  name,
  isFile: () => kind === 'file',
  isDirectory: () => kind === 'folder',
  isSymbolicLink: () => kind === 'link',
});

/** What crosses to another process loses its methods. */
function asGiven(value: unknown): unknown {
  if (Array.isArray(value))
    return value.map((entry) => (Array.isArray(entry) ? asEntry(entry as [string, string]) : entry));
  if (value instanceof Uint8Array) return Buffer.from(value.buffer, value.byteOffset, value.byteLength);
  if (typeof value !== 'object' || value === null) return value;
  const isExact = typeof (value as Stats | BigIntStats).size === 'bigint';
  return Object.setPrototypeOf(
    value,
    isExact ? Object.getPrototypeOf(statSync('/', { bigint: true })) : Stats.prototype,
  );
}

function ask(question: readonly unknown[], limitMs: number): DiskAnswer | undefined {
  thread ??= openThread();
  const { port, bell } = thread;
  Atomics.store(bell, 0, 0);
  port.postMessage({ question, limitMs });
  // The last answer's bell may still ring. Whoever took that for this answer would leave this one to the next question.
  while (thread && Atomics.load(bell, 0) === 0)
    if (Atomics.wait(bell, 0, 0, THREAD_LIMIT_MS) === 'timed-out') thread = undefined;
  return receiveMessageOnPort(port)?.message;
}

function openThread() {
  const bell = new Int32Array(new SharedArrayBuffer(4));
  const { port1: port, port2 } = new MessageChannel();
  const workerData = { port: port2, bell, program: DISK_PROGRAM };
  // It keeps nobody alive.
  const worker = new Worker(THREAD, { eval: true, workerData, transferList: [port2] });
  worker.on('error', () => {
    thread = undefined;
  });
  worker.unref();
  port.unref();
  return { port, bell };
}
