// TLS on "localhost" with a certificate of its own, for doubles whose clients take nothing but https.
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import tls from 'node:tls';

const SELF_SIGNED =
  'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 30 -subj /CN=localhost -addext subjectAltName=DNS:localhost';

/** The certificate is kept in `folder`. */
export async function serveTls(
  folder: string,
  answer: (request: IncomingMessage, response: ServerResponse, body: Buffer) => unknown,
) {
  const [keyFile, certFile] = [join(folder, 'key.pem'), join(folder, 'cert.pem')];
  execFileSync('openssl', [...SELF_SIGNED.split(' '), '-keyout', keyFile, '-out', certFile], {
    stdio: 'ignore',
  });
  const cert = readFileSync(certFile);
  const server = createServer({ key: readFileSync(keyFile), cert }, async (request, response) => {
    const body = await buffer(request).catch(() => undefined);
    if (body) await answer(request, response, body);
  });
  // A connection that the server gave up on would look like a cut line.
  server.keepAliveTimeout = 0;
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { createSecureContext } = tls;
  return {
    url: `https://localhost:${(server.address() as AddressInfo).port}`,
    /** For a process that is started later, such as the workspace. */
    env: { NODE_EXTRA_CA_CERTS: certFile },
    /** For this process, which read that variable at its start. */
    trustHere(): void {
      tls.createSecureContext = (options) => createSecureContext({ ...options, ca: cert });
    },
    close(): void {
      tls.createSecureContext = createSecureContext;
      server.closeAllConnections();
      server.close();
    },
  };
}
