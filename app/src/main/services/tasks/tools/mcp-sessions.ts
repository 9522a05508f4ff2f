import { randomUUID } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as sleep } from 'node:timers/promises';
import type { StreamableHTTPServerTransport } from '@modelcontextprotocol/sdk/server/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import { NO_SCHEMA_VALIDATOR } from '../../../core/no-schema-validator.ts';
import { HttpRefusal } from './endpoint-admission.ts';
import type { TurnTools } from './turn-tools.ts';

/** A program that connects anew, and each sub-agent of Codex, opens a session of its own. */
const MAX_SESSIONS = 64;
/** A program that doesn't ask for the changed list by then never will. */
const LISTING_MS = 1000;
/** Claude would swap a longer result for a file that it may not read. */
const TOOL_META = { 'anthropic/maxResultSizeChars': 500_000 };

/** A tool that has nothing to do with the task, and answers in its own form. */
export interface OtherTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: object;
  show(input: unknown): Promise<{ content: object[]; isError: boolean }>;
}

const namesOf = (tools: Pick<TurnTools, 'specs'>) =>
  tools
    .specs()
    .map((spec) => spec.name)
    .join();

/** Speaks MCP for one turn's tools. The library is heavy, so it comes with the first turn that needs it. */
export async function openMcpSessions(
  name: string,
  tools: Pick<TurnTools, 'specs' | 'call'>,
  other?: OtherTool,
) {
  const [{ Server }, { StreamableHTTPServerTransport }, protocol] = await Promise.all([
    import('@modelcontextprotocol/sdk/server/index.js'),
    import('@modelcontextprotocol/sdk/server/streamableHttp.js'),
    import('@modelcontextprotocol/sdk/types.js'),
  ]);
  const transports = new Map<unknown, StreamableHTTPServerTransport>();

  async function connect(): Promise<StreamableHTTPServerTransport> {
    if (transports.size >= MAX_SESSIONS) throw new HttpRefusal(429);
    const server = new Server(
      { name, version: '1.0.0' },
      { capabilities: { tools: { listChanged: true } }, ...NO_SCHEMA_VALIDATOR },
    );
    let listed = '';
    let noteListing: () => void = () => undefined;
    /** After the person has changed the mode in mid-turn, a plan is asked for, or no longer: its tools come or go. */
    async function announceTools(): Promise<void> {
      const names = namesOf(tools);
      if (names === '' || names === listed) return;
      listed = names;
      const isListed = new Promise<void>((resolve) => {
        noteListing = resolve;
      });
      await server.sendToolListChanged().catch(noteListing);
      await Promise.race([isListed, sleep(LISTING_MS, undefined, { ref: false })]);
    }
    server.setRequestHandler(protocol.ListToolsRequestSchema, () => {
      listed = namesOf(tools);
      noteListing();
      return {
        tools: [...tools.specs(), ...(other ? [other] : [])].map((spec) => ({
          name: spec.name,
          description: spec.description,
          inputSchema: { ...spec.inputSchema, type: 'object' },
          _meta: TOOL_META,
        })),
      };
    });
    server.setRequestHandler(
      protocol.CallToolRequestSchema,
      async ({ params }, { sessionId, requestId, signal }) => {
        if (other && params.name === other.name) return other.show(params.arguments);
        const result = await tools.call(
          JSON.stringify([sessionId, requestId]),
          params.name,
          params.arguments ?? {},
          signal,
        );
        await announceTools();
        return { content: [{ type: 'text', text: JSON.stringify(result) }], isError: result.ok !== true };
      },
    );
    const sessionId = randomUUID();
    const transport = new StreamableHTTPServerTransport({
      sessionIdGenerator: () => sessionId,
      enableJsonResponse: true,
    });
    transports.set(sessionId, transport);
    await server.connect(transport as Transport);
    return transport;
  }

  return {
    async handle(request: IncomingMessage, response: ServerResponse, body: unknown): Promise<void> {
      const sessionId = request.headers['mcp-session-id'];
      const transport = protocol.isInitializeRequest(body) ? await connect() : transports.get(sessionId);
      if (!transport) throw new HttpRefusal(sessionId === undefined ? 400 : 404);
      await transport.handleRequest(request, response, body);
    },
    close(): void {
      for (const transport of transports.values()) transport.close().catch(() => undefined);
    },
  };
}
