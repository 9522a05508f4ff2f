// Who may speak to a turn's endpoint, and what they may send.
import { timingSafeEqual } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import { parseExactJson } from '../../../../control-core/records/exact-json.ts';
import { recordOf } from '../../../../shared/values.ts';

const BODY_LIMITS = { maxBytes: 2 * 1024 * 1024, maxDepth: 64 };

/** A refusal with an empty body. */
export class HttpRefusal extends Error {
  readonly status: number;

  constructor(status: number) {
    super(`HTTP ${status}`);
    this.status = status;
  }
}

/** A browser always names an origin, and a rebound name is never the bare address. */
export function isAdmitted({ url, headers, socket }: IncomingMessage, authorization: string): boolean {
  const [given, wanted] = [Buffer.from(headers.authorization ?? ''), Buffer.from(authorization)];
  return (
    url === '/mcp' &&
    headers.origin === undefined &&
    headers.host === `127.0.0.1:${socket.localPort}` &&
    given.length === wanted.length &&
    timingSafeEqual(given, wanted)
  );
}

export async function readBody(request: IncomingMessage): Promise<unknown> {
  const chunks: Buffer[] = [];
  let size = 0;
  await new Promise((resolve, reject) => {
    request.on('data', (chunk: Buffer) => {
      size += chunk.length;
      if (size > BODY_LIMITS.maxBytes) reject(new HttpRefusal(413));
      else chunks.push(chunk);
    });
    request.on('end', resolve).on('error', reject);
  });
  return parseExactJson(Buffer.concat(chunks), BODY_LIMITS);
}

/** The ids of the requests in one message or a batch; notifications and responses have none. */
export const requestIdsOf = (body: unknown): unknown[] =>
  [body]
    .flat()
    .map(recordOf)
    .filter((message) => 'method' in message && 'id' in message)
    .map(({ id }) => id);
