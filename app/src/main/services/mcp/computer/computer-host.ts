// The loopback address on which the agent programs reach the computer tools, for as long as the workspace runs.
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { NO_SCHEMA_VALIDATOR } from '../../../core/no-schema-validator.ts';
import { writeSecretTemp } from '../../../core/secret-temp.ts';
import { COMPUTER_SERVER } from '../../engines/tool-labels.ts';
import { removeQuietly } from '../../files/durable.ts';
import { isAdmitted } from '../../tasks/tools/endpoint-admission.ts';
import { type CallTool, toolList } from './computer-tools.ts';

export type ComputerHost = Awaited<ReturnType<typeof startHost>>;

/** A server of its own for each request, so that the turns of different agents share nothing. */
async function answer(request: IncomingMessage, response: ServerResponse, callTool: CallTool): Promise<void> {
  // The SDK is loaded by the first request; later ones get the same modules from the cache.
  const [{ Server }, { StreamableHTTPServerTransport }, protocol] = await Promise.all([
    import('@modelcontextprotocol/sdk/server/index.js'),
    import('@modelcontextprotocol/sdk/server/streamableHttp.js'),
    import('@modelcontextprotocol/sdk/types.js'),
  ]);
  const server = new Server(
    { name: COMPUTER_SERVER, version: '1.0.0' },
    { capabilities: { tools: {} }, ...NO_SCHEMA_VALIDATOR },
  );
  server.setRequestHandler(protocol.ListToolsRequestSchema, () => ({ tools: toolList() }));
  server.setRequestHandler(protocol.CallToolRequestSchema, ({ params }) =>
    callTool(params.name, params.arguments ?? {}),
  );
  // Without a session id generator the transport keeps no session, so a tool call needs no
  // handshake before it.
  const transport = new StreamableHTTPServerTransport({ enableJsonResponse: true });
  // Hooked up before the request is handled, so that a client that hangs up halfway also ends its
  // server.
  response.once('close', () => void server.close().catch(() => undefined));
  await server.connect(transport as Transport);
  await transport.handleRequest(request, response);
}

/**
 * Token and port are new at each start, so an address or a file from an earlier run no longer
 * works.
 */
export async function startHost(callTool: CallTool) {
  const headers = { Authorization: `Bearer ${randomBytes(32).toString('hex')}` };
  const server = createServer({ keepAliveTimeout: 0 }, (request, response) => {
    if (!isAdmitted(request, headers.Authorization)) return void response.writeHead(401).end();
    answer(request, response, callTool).catch(() => {
      // Once the headers are out a status can't be sent any more, and the answer is only ended.
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });
  // Port 0 lets the system pick a free one, and `unref` keeps the listener from holding the
  // process open.
  await once(server.listen(0, '127.0.0.1').unref(), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`;
  let configPath = '';

  function close(): void {
    // `close` alone only stops new connections, so the open ones are ended as well.
    server.close().closeAllConnections();
    if (configPath) removeQuietly(configPath);
  }

  try {
    configPath = writeSecretTemp({ mcpServers: { [COMPUTER_SERVER]: { type: 'http', url, headers } } });
    return { url, headers, configPath, close };
  } catch (error) {
    // If the file can't be written, nobody gets a handle to the server, so it is closed here.
    // `configPath` is then still empty and nothing is removed.
    close();
    throw error;
  }
}
