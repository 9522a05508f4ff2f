// Reads of a folder's disk, and additions to its files, that never hold the workspace up. A disk on the network may cease
// to answer: whoever reads it then hangs, and so would one of the few threads that Node has for files, without which the
// workspace can't even end. So another process reads such a disk, one thing after the other, and may hang alone.
import { type ChildProcess, spawn } from 'node:child_process';
import { createReadStream, Stats } from 'node:fs';
import { appendFile, copyFile, lstat, readdir, readFile, realpath, stat } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { DISK_PROGRAM, type DiskAnswer } from './disk-program.ts';
import { lastSeenAt, whileAnswering } from './folder-looks.ts';
import { isFar } from './mounts.ts';
import { isSilent } from './safe/silent-folders.ts';

export interface FolderEntry {
  readonly name: string;
  isDirectory(): boolean;
}

/** Each fails as Node does, and gives nothing when the disk has ceased to answer. */
export interface DiskReader {
  list(folder: string): Promise<FolderEntry[] | undefined>;
  /** Follows links. */
  stat(path: string): Promise<Stats | undefined>;
  lstat(path: string): Promise<Stats | undefined>;
  text(file: string): Promise<string | undefined>;
  bytes(file: string): Promise<Uint8Array | undefined>;
  realPath(path: string): Promise<string | undefined>;
  /** True once the whole file has its copy elsewhere. */
  copy(file: string, to: string): Promise<true | undefined>;
  /** True once the bytes stand at the file's end, on disk. */
  append(file: string, bytes: Uint8Array): Promise<true | undefined>;
  /** The bytes from `start` to `end`, read only as far as they are taken. It fails when the disk has ceased to answer. */
  stream(file: string, start: number, end: number): Readable;
}

const PIECE = 2 ** 18;
/** Each piece of a disk on the network costs some ways there and back. */
const FAR_PIECE = 2 ** 20;

const NEAR: DiskReader = {
  list: (folder) => readdir(folder, { withFileTypes: true }),
  stat: (path) => stat(path),
  lstat: (path) => lstat(path),
  text: (file) => readFile(file, 'utf8'),
  bytes: (file) => readFile(file),
  realPath: (path) => realpath(path),
  copy: (file, to) => copyFile(file, to).then(() => true),
  append: (file, bytes) => appendFile(file, bytes, { flush: true }).then(() => true),
  stream: (file, start, end) => createReadStream(file, { start, end, highWaterMark: PIECE }),
};

/** What a read gave, for code that asks for it later and doesn't wait. */
export const told = <Value>(read: Promise<Value | undefined>): Promise<() => Value> =>
  read.then(
    (value) => () => value ?? fail(),
    (error) => () => {
      throw error;
    },
  );

function fail(): never {
  throw new Error('The disk does not answer');
}

let reader: ChildProcess | undefined;
let settle: (answer: DiskAnswer) => void = () => undefined;
let lastTurn: Promise<unknown> = Promise.resolve();

/** How to read what lies in this folder. */
export function diskReader(folder: string): DiskReader {
  if (!isFar(lastSeenAt(folder))) return NEAR;
  const read = (...question: Question) => inTurn(folder, question);
  const status = async (name: 'stat' | 'lstat', path: string): Promise<Stats | undefined> => {
    const found = await read(name, path);
    return found ? Object.setPrototypeOf(found, Stats.prototype) : undefined;
  };
  async function* pieces(file: string, start: number, end: number) {
    for (let at = start; at <= end; at += FAR_PIECE) {
      const piece = await read('head', file, Math.min(FAR_PIECE, end + 1 - at), at);
      yield (piece as Uint8Array | undefined) ?? fail();
    }
  }
  return {
    async list(path) {
      const entries = (await read('list', path)) as [string, boolean][] | undefined;
      return entries?.map(([name, isFolder]) => ({ name, isDirectory: () => isFolder }));
    },
    stat: (path) => status('stat', path),
    lstat: (path) => status('lstat', path),
    text: (file) => read('text', file) as Promise<string | undefined>,
    bytes: (file) => read('bytes', file) as Promise<Uint8Array | undefined>,
    realPath: (path) => read('realPath', path) as Promise<string | undefined>,
    copy: (file, to) => read('copy', file, to) as Promise<true | undefined>,
    append: (file, bytes) => read('append', file, bytes) as Promise<true | undefined>,
    stream: (file, start, end) => Readable.from(pieces(file, start, end)),
  };
}

type Question = readonly [name: keyof DiskReader | 'head', path: string, ...more: unknown[]];

function inTurn(folder: string, question: Question): Promise<unknown> {
  const turn = lastTurn.then(async () => {
    if (isSilent(folder)) return undefined;
    const answer = await whileAnswering(folder, ask(question));
    if (!answer) return leaveAlone();
    if ('value' in answer) return answer.value;
    throw Object.assign(new Error(answer.message), { code: answer.code });
  });
  lastTurn = turn.catch(() => undefined);
  return turn;
}

const ask = (question: Question): Promise<DiskAnswer> =>
  new Promise((resolve) => {
    settle = resolve;
    openReader().send(question);
  });

function openReader(): ChildProcess {
  if (reader) return reader;
  const child = spawn(process.execPath, ['-e', DISK_PROGRAM], {
    cwd: '/',
    env: {},
    serialization: 'advanced',
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  });
  reader = child;
  const end = () => {
    if (reader !== child) return;
    reader = undefined;
    settle({ code: 'EIO', message: 'EIO: the reader has ended' });
  };
  child.on('message', (answer: DiskAnswer) => reader === child && settle(answer));
  child.on('error', end).on('exit', end);
  // It ends with our channel, and keeps nobody alive.
  child.unref();
  child.channel?.unref();
  return child;
}

/** The system ends it once the disk answers again. */
function leaveAlone(): undefined {
  const hanging = reader;
  reader = undefined;
  hanging?.kill('SIGKILL');
}
