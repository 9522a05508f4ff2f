// The workspace as the client of one tool server. The library is heavy, so it comes with the first connection.
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { messageOf } from '../../../shared/errors.ts';
import { listOf, recordOf, textOf } from '../../../shared/values.ts';
import { awakeLimit, awakeSignal } from '../../core/awake-limit.ts';
import { warn } from '../../core/log.ts';
import { bodyTooBigError } from '../../core/net.ts';
import { NO_SCHEMA_VALIDATOR } from '../../core/no-schema-validator.ts';
import { redactKnownSecret, redactSecrets } from '../../core/safe/index.ts';
import { childTransport } from './child-transport.ts';
import type { McpServerConfig } from './mcp-servers.ts';

const CALL_TIMEOUT_MS = 120_000;
/** The library's own limits would count the time in which this machine slept. */
const NO_LIMIT = { timeout: 2 ** 31 - 1 };
const STDERR_TAIL_CHARS = 600;
const TOOL_PAGES_MAX = 20;
const ANSWER_MAX_BYTES = 32 * 1024 * 1024;

type Answer = Readonly<Record<string, unknown>>;

export interface Connection {
  /** The server's key. */
  readonly name: string;
  /** As the server listed them: anything may be missing. */
  readonly tools: readonly Answer[];
  isAlive(): boolean;
  call(tool: string, input: Answer, signal: AbortSignal): Promise<Answer>;
  /** Hides the person's key for this server, whatever its form. */
  mask(text: string): string;
}

export interface Attempt {
  /** Null when the server did not come up. */
  readonly connection: Promise<Connection | null>;
  /** Ends the attempt or the connection, and with it the server's processes. Never fails. */
  close(): Promise<void>;
}

function maskOf(server: McpServerConfig): Connection['mask'] {
  const keys = Object.values(('env' in server && server.env) || {}).map((key) => key.replace(/^Bearer /, ''));
  return (text) => keys.reduce((masked, key) => redactKnownSecret(masked, key), text);
}

/** An answer without an end would fill the memory of the whole workspace. */
async function fetchCapped(address: string | URL, init?: RequestInit): Promise<Response> {
  const response = await fetch(address, init);
  let size = 0;
  const cap = new TransformStream<Uint8Array, Uint8Array>({
    transform(chunk, stream) {
      size += chunk.length;
      if (size > ANSWER_MAX_BYTES) stream.error(bodyTooBigError(ANSWER_MAX_BYTES));
      else stream.enqueue(chunk);
    },
  });
  return new Response(response.body?.pipeThrough(cap), response);
}

async function httpTransport(url: string): Promise<Transport> {
  const { StreamableHTTPClientTransport } = await import(
    '@modelcontextprotocol/sdk/client/streamableHttp.js'
  );
  return new StreamableHTTPClientTransport(new URL(url), { fetch: fetchCapped }) as Transport;
}

function within<Value>(waitMs: number, work: Promise<Value>): Promise<Value> {
  return new Promise((resolve, reject) => {
    const timer = awakeLimit(() => reject(new Error('timeout')), waitMs).unref();
    work.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}

/** Waits `waitMs` for the connection, and as long again for the list of tools. */
export function connectOne(name: string, server: McpServerConfig, waitMs: number): Attempt {
  const child = 'url' in server ? undefined : childTransport(server);
  const mask = maskOf(server);
  let transport: Transport | undefined = child;
  let isClosed = false;

  async function close(): Promise<void> {
    isClosed = true;
    await transport?.close().catch(() => undefined);
  }

  async function connect(): Promise<Connection> {
    const [{ Client }, { ResultSchema }] = await Promise.all([
      import('@modelcontextprotocol/sdk/client/index.js'),
      import('@modelcontextprotocol/sdk/types.js'),
    ]);
    if ('url' in server) transport = await httpTransport(server.url);
    if (isClosed || !transport) throw new Error('closed before its start');
    const client = new Client({ name: 'varnolt', version: '1' }, NO_SCHEMA_VALIDATOR);
    // The library's own readers would refuse a whole list for one faulty tool.
    const ask = (method: string, params: Answer, options?: { readonly signal: AbortSignal }) =>
      client.request({ method, params }, ResultSchema, { ...NO_LIMIT, ...options });

    async function listTools(): Promise<Answer[]> {
      const tools: Answer[] = [];
      let cursor = '';
      for (let page = 0; page < TOOL_PAGES_MAX && (page === 0 || cursor); page++) {
        const answer = await ask('tools/list', cursor ? { cursor } : {});
        tools.push(...listOf(answer.tools).map(recordOf));
        cursor = textOf(answer.nextCursor);
      }
      return tools;
    }

    await within(waitMs, client.connect(transport, NO_LIMIT));
    return {
      ...{ name, mask },
      tools: await within(waitMs, listTools()),
      isAlive: () => !isClosed && client.transport !== undefined,
      call(tool, input, stop) {
        const signal = AbortSignal.any([stop, awakeSignal(CALL_TIMEOUT_MS)]);
        return ask('tools/call', { name: tool, arguments: input }, { signal }).catch((error) => {
          // An address that failed may have forgotten our session: the next turn opens a new one.
          if (!child && !signal.aborted && !String(error).includes('McpError')) void close();
          throw error;
        });
      },
    };
  }

  const connection = connect().catch((error) => {
    const tail = redactSecrets(mask(child?.stderrTail() ?? '')).slice(-STDERR_TAIL_CHARS);
    if (!isClosed) warn(`[provider-mcp] ${name}:`, redactSecrets(mask(messageOf(error))), tail);
    void close();
    return null;
  });
  return { connection, close };
}
