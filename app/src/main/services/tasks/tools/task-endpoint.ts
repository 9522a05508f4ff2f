// The loopback address on which an agent program reaches its turn's tools. It lives exactly as long as the turn.
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { warn } from '../../../core/log.ts';
import { writeSecretTemp } from '../../../core/secret-temp.ts';
import { removeQuietly } from '../../files/durable.ts';
import { fail } from '../contract/task-contract.ts';
import { HttpRefusal, isAdmitted, readBody, requestIdsOf } from './endpoint-admission.ts';
import { type OtherTool, openMcpSessions } from './mcp-sessions.ts';
import { TOOL_NAMES } from './tool-catalog.ts';
import type { TurnTools } from './turn-tools.ts';

const RECEIVE_MS = 10_000;
/** How long Codex waits for its tools. A busy machine may need more than its own ten seconds. */
const START_SECONDS = 180;
/** How long a program waits for one call: a card's hour, and a run after it. */
const CALL_SECONDS = 4_500;

export type TaskEndpoint = ReturnType<typeof serveTaskTools>;

export function serveTaskTools(tools: Pick<TurnTools, 'specs' | 'call'>, other?: OtherTool) {
  const name = `varnolt_task_${randomBytes(8).toString('hex')}`;
  const headers = { Authorization: `Bearer ${randomBytes(32).toString('hex')}` };
  /** As the Claude program names them. They grant nothing: list and call judge the turn's live rights. */
  const toolNames: readonly string[] = TOOL_NAMES.map((tool) => `mcp__${name}__${tool}`);
  const inFlight = new Set<string>();
  let state: 'open' | 'stopped' | 'closed' = 'open';
  let sessions: Awaited<ReturnType<typeof openMcpSessions>> | undefined;
  let configPath: string | undefined;

  const server = createServer(
    // Its connections stay open for the whole turn: one closed in the moment of a call would lose that call.
    { headersTimeout: RECEIVE_MS, requestTimeout: RECEIVE_MS, keepAliveTimeout: 0 },
    (request, response) => {
      answer(request, response).catch((error) => {
        if (!response.headersSent) response.writeHead(error instanceof HttpRefusal ? error.status : 400);
        response.end();
      });
    },
  );

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (state !== 'open' || !isAdmitted(request, headers.Authorization)) throw new HttpRefusal(403);
    const body = request.method === 'POST' ? await readBody(request) : undefined;
    if (state !== 'open') throw new HttpRefusal(410);
    // A second request under one id would take over the first one's answer and its cancellation.
    const ids = requestIdsOf(body).map((id) => JSON.stringify([request.headers['mcp-session-id'], id]));
    if (new Set(ids).size < ids.length || ids.some((id) => inFlight.has(id))) throw new HttpRefusal(409);
    for (const id of ids) inFlight.add(id);
    try {
      await sessions?.handle(request, response, body);
    } finally {
      for (const id of ids) inFlight.delete(id);
    }
  }

  async function start() {
    sessions = await openMcpSessions(name, tools, other);
    await once(server.listen(0, '127.0.0.1').unref(), 'listening');
    server.on('error', close);
    if (state === 'closed') fail('TASK_TURN_CLOSED');
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`;
    const entry = { type: 'http', url, headers, timeout: CALL_SECONDS * 1000 };
    configPath = writeSecretTemp({ mcpServers: { [name]: entry } });
    const codexServer = {
      ...{ url, http_headers: headers, required: true },
      ...{ startup_timeout_sec: START_SECONDS, tool_timeout_sec: CALL_SECONDS },
    };
    return Object.freeze({ name, configPath, toolNames, codexServer });
  }

  function close(): void {
    state = 'closed';
    sessions?.close();
    server.close().closeAllConnections();
    if (configPath) removeQuietly(configPath);
  }

  const ready = start().catch((error) => {
    const wasClosed = state === 'closed';
    close();
    if (!wasClosed) warn('[tasks] the tools have no endpoint:', error);
    return fail(wasClosed ? 'TASK_TURN_CLOSED' : 'TASK_HOST_UNAVAILABLE');
  });
  // Closed before anybody waits for it, it reports nothing.
  ready.catch(() => undefined);

  return {
    ready,
    toolNames,
    close,
    /** Takes no new request. Calls that run end on their own. */
    stop(): void {
      if (state === 'open') state = 'stopped';
    },
  };
}
