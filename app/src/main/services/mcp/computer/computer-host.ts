// The loopback address on which the agent programs reach the computer tools, for as long as the workspace runs.
import { randomBytes, randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { COMPUTER_SERVER } from '../../engines/tool-labels.ts';
import { isAdmitted } from '../../tasks/tools/endpoint-admission.ts';
import { type CallTool, toolList } from './computer-tools.ts';

export type ComputerHost = Awaited<ReturnType<typeof startHost>>;

/** A server of its own for each request, so that the turns of different agents share nothing. */
async function answer(request: IncomingMessage, response: ServerResponse, callTool: CallTool): Promise<void> {
  const [{ Server }, { StreamableHTTPServerTransport }, protocol] = await Promise.all([
    import('@modelcontextprotocol/sdk/server/index.js'),
    import('@modelcontextprotocol/sdk/server/streamableHttp.js'),
    import('@modelcontextprotocol/sdk/types.js'),
  ]);
  const server = new Server({ name: COMPUTER_SERVER, version: '1.0.0' }, { capabilities: { tools: {} } });
  server.setRequestHandler(protocol.ListToolsRequestSchema, () => ({ tools: toolList() }));
  server.setRequestHandler(protocol.CallToolRequestSchema, ({ params }) =>
    callTool(params.name, params.arguments ?? {}),
  );
  const transport = new StreamableHTTPServerTransport({ enableJsonResponse: true });
  response.once('close', () => void server.close().catch(() => undefined));
  await server.connect(transport as Transport);
  await transport.handleRequest(request, response);
}

export async function startHost(callTool: CallTool) {
  const headers = { Authorization: `Bearer ${randomBytes(32).toString('hex')}` };
  const server = createServer((request, response) => {
    if (!isAdmitted(request, headers.Authorization)) return void response.writeHead(401).end();
    answer(request, response, callTool).catch(() => {
      if (!response.headersSent) response.writeHead(500);
      response.end();
    });
  });
  await once(server.listen(0, '127.0.0.1').unref(), 'listening');
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/mcp`;
  let folder = '';

  function close(): void {
    server.close().closeAllConnections();
    if (folder) rmSync(folder, { recursive: true, force: true });
  }

  try {
    folder = mkdtempSync(join(tmpdir(), `varnolt-computer-${randomUUID().slice(0, 8)}-`));
    const configPath = join(folder, 'connection.json');
    const mcpServers = { [COMPUTER_SERVER]: { type: 'http', url, headers } };
    writeFileSync(configPath, JSON.stringify({ mcpServers }), { flag: 'wx', mode: 0o600 });
    return { url, headers, configPath, close };
  } catch (error) {
    close();
    throw error;
  }
}
