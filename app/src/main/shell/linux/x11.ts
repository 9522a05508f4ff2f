// The little of the X protocol that a window's icon needs. No usual tool can set a property of that size.
import { readFileSync } from 'node:fs';
import { connect } from 'node:net';
import { homedir, hostname } from 'node:os';
import { join } from 'node:path';
import { orElse } from '../../core/attempt.ts';

const SCHEME = 'MIT-MAGIC-COOKIE-1';
const [LITTLE_ENDIAN, VERSION] = [0x6c, 11];
const [ERROR, REPLY] = [0, 1];
const PACKET = 32;

interface X11 {
  send(opcode: number, detail: number, ...body: Buffer[]): void;
  /** For a request that has a reply. Nothing when the server refuses it. */
  ask(opcode: number, detail: number, ...body: Buffer[]): Promise<Buffer | undefined>;
}

export function words(values: readonly number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 4);
  for (const [at, value] of values.entries()) bytes.writeUInt32LE(value, at * 4);
  return bytes;
}

export const padded = (bytes: Buffer): Buffer => Buffer.concat([bytes, Buffer.alloc(-bytes.length & 3)]);

/** An authority file's entries are a family, then host, display, scheme and secret, each after its length. */
function cookieIn(file: Buffer, display: string): Buffer | undefined {
  let at = 0;
  const field = () => {
    const start = at + 2;
    at = start + file.readUInt16BE(at);
    return file.subarray(start, at);
  };
  while (at < file.length) {
    at += 2;
    const host = `${field()}`;
    const number = `${field()}`;
    const scheme = `${field()}`;
    const secret = field();
    if (['', hostname()].includes(host) && ['', display].includes(number) && scheme === SCHEME) return secret;
  }
  return undefined;
}

/** Nothing unless the screen is one of this machine. A server that refuses or goes away answers nothing any more. */
export function openX11(env: NodeJS.ProcessEnv, onEvent: (event: Buffer) => void): X11 | undefined {
  const display = /^:(\d+)(?:\.\d+)?$/.exec(env.DISPLAY ?? '')?.[1];
  if (display === undefined) return undefined;
  const authority = env.XAUTHORITY || join(homedir(), '.Xauthority');
  const secret = orElse(() => cookieIn(readFileSync(authority), display), undefined) ?? Buffer.alloc(0);
  const scheme = Buffer.from(secret.length > 0 ? SCHEME : '');
  const socket = connect(`/tmp/.X11-unix/X${display}`).unref();
  socket.on('error', () => undefined);
  const greeting = words([LITTLE_ENDIAN | (VERSION << 16), scheme.length << 16, secret.length]);
  socket.write(Buffer.concat([greeting, padded(scheme), padded(secret)]));

  const waiting = new Map<number, (reply: Buffer | undefined) => void>();
  let sequence = 0;
  let isGreeted = false;
  let unread = Buffer.alloc(0);
  const nextSize = () => {
    if (unread.length < 8) return Infinity;
    if (!isGreeted) return 8 + unread.readUInt16LE(6) * 4;
    return PACKET + (unread[0] === REPLY ? unread.readUInt32LE(4) * 4 : 0);
  };
  function take(packet: Buffer): void {
    if (packet[0] !== ERROR && packet[0] !== REPLY) return void onEvent(packet);
    const request = packet.readUInt16LE(2);
    waiting.get(request)?.(packet[0] === REPLY ? packet : undefined);
    waiting.delete(request);
  }
  socket.on('data', (bytes) => {
    unread = Buffer.concat([unread, bytes]);
    for (let size = nextSize(); size <= unread.length; size = nextSize()) {
      if (isGreeted) take(unread.subarray(0, size));
      isGreeted = true;
      unread = unread.subarray(size);
    }
  });

  const send: X11['send'] = (opcode, detail, ...body) => {
    const whole = Buffer.concat([Buffer.from([opcode, detail, 0, 0]), ...body]);
    whole.writeUInt16LE(whole.length / 4, 2);
    sequence = (sequence + 1) & 0xffff;
    socket.write(whole);
  };
  return {
    send,
    ask(...request) {
      send(...request);
      return new Promise((resolve) => waiting.set(sequence, resolve));
    },
  };
}
