import { createHash, randomBytes } from 'node:crypto';
import {
  linkSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  realpathSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { connect, createServer, type Socket } from 'node:net';
import { join } from 'node:path';
import { attempt, orElse } from '../../core/attempt.ts';
import { MAX_LINK_LENGTH, ownLink } from '../launch.ts';

const SILENCE_MS = 5_000;
const NAMES = 100;

/**
 * Takes the data folder for this process and answers how to give it back. When another copy holds it, that one is asked to
 * show itself and is handed `link`, and the answer is nothing.
 * The name lives in the kernel and goes with the process: no crash leaves a lock behind, and two starts can't both take it.
 * Every user of the machine can read and take such names. So none can be guessed, and one that another user has taken is
 * passed over.
 */
export async function takeFolder(
  folder: string,
  show: (link: string | undefined) => void,
  link = '',
): Promise<(() => void) | undefined> {
  const secret = ownSecret(folder);
  const names = Array.from({ length: NAMES }, (_, number) => {
    const digest = createHash('sha256')
      .update(`${realpathSync(folder)}\n${secret}\n${number}`)
      .digest('hex');
    return `varnolt-${digest.slice(0, 32)}`;
  });
  const askOther = async (name: string) => {
    await callOther(`\0${name}`, link);
    // One that ended just then shows nothing, and the folder is free.
    return orElse(() => heldByUs([name]), name) ? undefined : takeFolder(folder, show, link);
  };
  const held = orElse(() => heldByUs(names), undefined);
  if (held) return askOther(held);
  const server = createServer((other) => hearOther(other, show));
  for (const name of names) {
    const taken = await new Promise<boolean>((resolve, reject) => {
      server.once('error', (error: NodeJS.ErrnoException) =>
        error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
      );
      server.listen(`\0${name}`, () => resolve(true));
    });
    if (taken) {
      server.unref();
      return () => void server.close();
    }
    // Where the system doesn't tell by whom, it counts as ours: two copies would spoil each other's files.
    if (orElse(() => heldByUs([name]), name)) return askOther(name);
  }
  throw new Error('Another user of this machine keeps the workspace from starting');
}

/** Made once, whole or not at all: two first starts must read the same. */
function ownSecret(folder: string): string {
  const file = join(folder, 'one-copy');
  const draft = `${file}-${process.pid}`;
  const read = () => orElse(() => readFileSync(file, 'utf8'), '');
  if (read()) return read();
  attempt('[start] no name of its own', () => {
    writeFileSync(draft, randomBytes(32).toString('hex'), { mode: 0o600 });
    linkSync(draft, file);
  });
  rmSync(draft, { force: true });
  // On a full disk the workspace still opens.
  return read();
}

/** The first of these names that a process of this user has. */
function heldByUs(names: readonly string[]): string | undefined {
  const lines = readFileSync('/proc/net/unix', 'utf8').split('\n');
  return names.find((name) => {
    const sockets = lines
      .filter((line) => line.includes(`@${name}`))
      .map((line) => `socket:[${line.trim().split(/\s+/)[6]}]`);
    return sockets.length > 0 && readdirSync('/proc').some((pid) => holds(`/proc/${pid}`, sockets));
  });
}

function holds(folder: string, sockets: readonly string[]): boolean {
  const linkOf = (fd: string) => orElse(() => readlinkSync(`${folder}/fd/${fd}`), '');
  const isOurs = () => statSync(folder).uid === process.getuid?.();
  return orElse(
    () => isOurs() && readdirSync(`${folder}/fd`).some((fd) => sockets.includes(linkOf(fd))),
    false,
  );
}

/** Any user of this machine can call here: only a short link of our own is taken from what they say. */
function hearOther(other: Socket, show: (link: string | undefined) => void): void {
  let said = '';
  other.setEncoding('utf8').setTimeout(SILENCE_MS, () => other.destroy());
  other.on('error', () => undefined);
  other.on('data', (text: string) => {
    said += text;
    if (said.length > MAX_LINK_LENGTH) other.destroy();
  });
  other.once('end', () => show(ownLink([said])));
}

const callOther = (name: string, link: string) =>
  new Promise<void>((resolve) => {
    const other = connect(name);
    other.once('close', () => resolve());
    other.once('error', () => resolve());
    other.end(link).resume();
  });
