// The one connection to the bot process: JSON lines both ways, a heartbeat, and a new try after every loss.
import type { Socket } from 'node:net';
import { orElse } from '../../core/attempt.ts';
import { lineReader } from '../../core/line-reader.ts';

interface WireDeps {
  connect(): Socket;
  log(line: string): void;
  onConnect(): void;
  /** At every heartbeat, before the ping. */
  onTick(): void;
  onMessage(message: unknown): void;
  onClose(): void;
}

export const MAX_LINE_BYTES = 1024 * 1024;
const RECONNECT_MS = 1000;
const RECONNECT_MAX_MS = 60_000;
const PING_MS = 15_000;
const PONG_TIMEOUT_MS = 10_000;
const BROKEN = Symbol('no JSON');

export function createBotWire({ log, ...deps }: WireDeps) {
  let current: Socket | undefined;
  /** Lines go only over a connection that is established and has passed its owner's test. */
  let isUp = false;
  let isStopped = true;
  let failures = 0;
  let lastError = '';
  let pongDeadline = 0;
  let retry: NodeJS.Timeout | undefined;
  let heartbeat: NodeJS.Timeout | undefined;

  /** True is no receipt: what must arrive is kept until the bot acknowledges it. */
  function write(message: object): boolean {
    const socket = current;
    if (!isUp || !socket?.writable) return false;
    return orElse(() => {
      socket.write(`${JSON.stringify(message)}\n`);
      return true;
    }, false);
  }

  function tick(): void {
    deps.onTick();
    if (pongDeadline && Date.now() > pongDeadline) {
      log('мост не ответил на проверку связи — переподключаюсь');
      current?.destroy();
    } else if (write({ type: 'ping' })) pongDeadline ||= Date.now() + PONG_TIMEOUT_MS;
  }

  function onLine(line: string): void {
    if (!line.trim()) return;
    const message = orElse<unknown>(() => JSON.parse(line), BROKEN);
    if (message === BROKEN) log('кривая строка от брокера');
    else deps.onMessage(message);
  }

  function read(socket: Socket): void {
    const takeLines = lineReader(onLine);
    let unfinished = 0;
    socket.on('data', (chunk: Buffer) => {
      unfinished += chunk.length;
      if (unfinished > MAX_LINE_BYTES) return void socket.destroy(new Error('frame too large'));
      const lastFeed = chunk.lastIndexOf('\n');
      if (lastFeed >= 0) unfinished = chunk.length - lastFeed - 1;
      takeLines(chunk);
    });
  }

  function connect(): void {
    if (isStopped || current) return;
    const socket = deps.connect();
    current = socket;
    read(socket);
    socket.on('connect', () => {
      if (socket.destroyed) return;
      [isUp, failures, lastError, pongDeadline] = [true, 0, '', 0];
      heartbeat = setInterval(tick, PING_MS).unref();
      deps.onConnect();
    });
    socket.on('error', ({ message }) => {
      // A bot that isn't there costs one line, not one for each try.
      const reason = message || 'ошибка';
      if (reason !== lastError) log(`сокет моста: ${reason}`);
      lastError = reason;
    });
    socket.on('close', () => {
      if (current !== socket) return;
      forget();
      const wait = Math.min(RECONNECT_MAX_MS, RECONNECT_MS * 2 ** Math.min(failures++, 10));
      retry = setTimeout(connect, Math.round(wait * (0.8 + 0.4 * Math.random()))).unref();
    });
  }

  function forget(): void {
    [current, isUp] = [undefined, false];
    clearInterval(heartbeat);
    deps.onClose();
  }

  return {
    write,
    isUp: (): boolean => isUp,
    onPong(): void {
      pongDeadline = 0;
    },
    start(): void {
      isStopped = false;
      connect();
    },
    retryNow(): void {
      failures = 0;
      clearTimeout(retry);
      connect();
    },
    stop(): void {
      isStopped = true;
      clearTimeout(retry);
      current?.destroy();
      forget();
    },
  };
}
