import type { ChildProcess } from 'node:child_process';
import { messageOf } from '../../../../shared/errors.ts';
import { parseRecord, recordOf, textOf } from '../../../../shared/values.ts';
import { awakeLimit } from '../../../core/awake-limit.ts';
import { t } from '../../../core/i18n.ts';
import { warn } from '../../../core/log.ts';
import { redactSecrets } from '../../../core/safe/index.ts';
import { frameReader } from '../../engines/frame-reader.ts';
import { type Frame, joinDeltas } from './codex-frames.ts';

export const RPC_TIMEOUT_MS = 30_000;
const HANDSHAKE_MS = 15_000;
const REFUSED = -32_601;

/** No thread uses plug-ins; left on, the server would fetch their whole collection from the internet at its start. */
export const APP_SERVER_ARGS: readonly string[] = ['app-server', '-c', 'features.plugins=false'];
const INITIALIZE = {
  clientInfo: { name: 'varnolt', version: '1.0.0' },
  capabilities: { experimentalApi: true },
};

export interface ServerRequest {
  readonly id: string | number;
  readonly method: string;
  readonly params: Frame;
}

interface ServerPorts {
  /** Starts the caged program; `readAnywhere` opens the person's own folders to it for its whole life. */
  launch(readAnywhere: boolean): ChildProcess;
  /** What the program reads only at its start. */
  serverSettings(): string;
  onRequest(request: ServerRequest): void;
  onNotification(method: string, params: Frame): void;
  /** The running server died, or never answered its handshake. */
  onDown(): void;
}

export interface AppServer {
  readonly child: ChildProcess;
  readonly readAnywhere: boolean;
  readonly settings: string;
}

interface AppServerRecord extends AppServer {
  isReady: boolean;
  starting: Promise<AppServer> | undefined;
  /** Reads so far: a server that says nothing at all while a request runs out hangs. */
  reads: number;
  /** The server's own requests that wait for an answer. */
  readonly openReqs: Set<string | number>;
}

/** The server understood the request and said no. */
export class RpcError extends Error {}
/** The server never answered. */
export class RpcTimeout extends Error {}

interface PendingRpc {
  resolve(result: Frame): void;
  reject(error: Error): void;
  readonly onOk: ((result: Frame) => void) | undefined;
}

/** One agent server for the whole workspace, and the lines spoken with it: one JSON object each. */
export function createAppServer(ports: ServerPorts) {
  let current: AppServerRecord | undefined;
  // Never reset: an id of an old server can't meet an answer of the new one.
  let rpcSeq = 0;
  const pendingRpc = new Map<unknown, PendingRpc>();

  /** Starts the server when there is none. Many callers share one start. */
  function ensureAppServer(readAnywhere = false): Promise<AppServer> {
    if (current?.isReady) return Promise.resolve(current);
    if (current?.starting) return current.starting;
    return start(readAnywhere);
  }

  async function start(readAnywhere: boolean): Promise<AppServer> {
    const record: AppServerRecord = {
      child: ports.launch(readAnywhere),
      readAnywhere,
      settings: ports.serverSettings(),
      isReady: false,
      starting: undefined,
      reads: 0,
      openReqs: new Set(),
    };
    current = record;
    const { child } = record;
    // What a replaced server still says or does must not touch the turns of its successor.
    const whileCurrent = (work: () => void) => () => void (current === record && work());
    const handle = (frame: Frame) => void (current === record && handleFrame(record, frame));
    const read = frameReader({ parse: parseRecord, join: joinDeltas, handle });
    child.stdout?.on('data', (bytes: Buffer) => {
      record.reads += 1;
      read(bytes);
    });
    child.stdin?.on('error', () => undefined);
    child.on('error', whileCurrent(ports.onDown));
    child.on('close', whileCurrent(ports.onDown));
    record.starting = handshake(record);
    return record.starting;
  }

  async function handshake(record: AppServerRecord): Promise<AppServer> {
    let watchdog: NodeJS.Timeout | undefined;
    const silence = new Promise<never>((_, reject) => {
      watchdog = awakeLimit(() => reject(new Error(t('main.codex.appSrvNoInit'))), HANDSHAKE_MS).unref();
    });
    try {
      await Promise.race([rpcSend('initialize', INITIALIZE), silence]);
      rpcNotify('initialized', {});
      record.isReady = true;
      return record;
    } catch (error) {
      // A server that refused or never answered is of no use to anyone.
      if (current === record) ports.onDown();
      throw error;
    } finally {
      clearTimeout(watchdog);
      record.starting = undefined;
    }
  }

  function write(message: object): void {
    current?.child.stdin?.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`);
  }

  /**
   * Asks the server. `onOk` hears of a success before the next line of the same read is handled: the promise is
   * only settled after the whole read.
   */
  function rpcSend(method: string, params: object, onOk?: (result: Frame) => void): Promise<Frame> {
    const record = current;
    if (!record) return Promise.reject(new Error(t('main.codex.appSrvNotRunning')));
    const { reads } = record;
    rpcSeq += 1;
    const id = rpcSeq;
    return new Promise<Frame>((resolve, reject) => {
      const giveUp = () => {
        pendingRpc.delete(id);
        reject(new RpcTimeout(`RPC timeout: ${method}`));
        if (record.reads === reads && current === record) ports.onDown();
      };
      const timer = method === 'initialize' ? undefined : awakeLimit(giveUp, RPC_TIMEOUT_MS).unref();
      const settled =
        <T>(settle: (value: T) => void) =>
        (value: T) => {
          clearTimeout(timer);
          settle(value);
        };
      pendingRpc.set(id, { resolve: settled(resolve), reject: settled(reject), onOk });
      try {
        write({ id, method, params });
      } catch (error) {
        pendingRpc.delete(id);
        settled(reject)(error);
      }
    });
  }

  /** Tells the server something; nobody hears whether it arrived. */
  function rpcNotify(method: string, params: object): void {
    try {
      write({ method, params });
    } catch {}
  }

  /** The one answer to a request of the server; a second one is dropped. */
  const rpcReply = (id: string | number, result: object) => settle(id, { result });
  /** For a request that nobody here knows how to answer. */
  const rpcRefuse = (id: string | number, message: string) =>
    settle(id, { error: { code: REFUSED, message } });

  function settle(id: string | number, answer: object): void {
    if (!current?.openReqs.delete(id)) return;
    try {
      write({ id, ...answer });
    } catch {}
  }

  function handleFrame(record: AppServerRecord, frame: Frame): void {
    const { id, method } = frame;
    try {
      if (typeof method !== 'string') answered(frame);
      // The server's first request has the id 0.
      else if (typeof id === 'number' || typeof id === 'string') {
        record.openReqs.add(id);
        ports.onRequest({ id, method, params: recordOf(frame.params) });
      } else ports.onNotification(method, recordOf(frame.params));
    } catch (error) {
      // The other lines of the read are still handled.
      warn('[codex] событие сервера:', redactSecrets(messageOf(error)));
    }
  }

  function answered({ id, result, error }: Frame): void {
    const waiting = pendingRpc.get(id);
    if (!waiting || (result === undefined && error === undefined)) return;
    pendingRpc.delete(id);
    if (error !== undefined && error !== null) {
      waiting.reject(new RpcError(textOf(recordOf(error).message) || 'RPC error'));
      return;
    }
    try {
      waiting.onOk?.(recordOf(result));
    } catch (failure) {
      warn('[codex] подтверждение сервера:', redactSecrets(messageOf(failure)));
    }
    waiting.resolve(recordOf(result));
  }

  /** Lets go of the server and fails what was asked of it. The process is killed at once. */
  function drop(reason: string): void {
    const record = current;
    current = undefined;
    const waiting = [...pendingRpc.values()];
    pendingRpc.clear();
    for (const { reject } of waiting) reject(new Error(reason));
    try {
      record?.child.kill('SIGKILL');
    } catch {}
  }

  return {
    ensureAppServer,
    rpcSend,
    rpcReply,
    rpcRefuse,
    drop,
    /** The server that runs or is being started. */
    running: (): AppServer | undefined => current,
  };
}

export type AppServerWire = ReturnType<typeof createAppServer>;
