import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { parseRecord } from '../src/shared/values.ts';

export interface LoopbackService {
  readonly url: string;
  /** Ends the answers under way, too. */
  close(): void;
}

/** A web service that only this machine reaches. */
export async function serve(
  answer: (request: IncomingMessage, response: ServerResponse, body: string) => unknown,
): Promise<LoopbackService> {
  const server = createServer(async (request, response) => {
    try {
      await answer(request, response, await text(request));
    } catch (error) {
      // The program that asked would wait for ever, and the test with it.
      if (response.headersSent) response.destroy();
      else response.writeHead(500).end(String(error));
      throw error;
    }
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.closeAllConnections();
      server.close();
    },
  };
}

/** Points the workspace with this data folder at a double, beside those it is pointed at already. */
export function addServices(data: string, settings: object): void {
  const file = join(data, 'services.json');
  mkdirSync(data, { recursive: true });
  writeFileSync(
    file,
    JSON.stringify({ ...(existsSync(file) && parseRecord(readFileSync(file, 'utf8'))), ...settings }),
  );
}
