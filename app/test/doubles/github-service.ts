// GitHub on loopback: the user endpoint, and git's own server behind a check of the token.
import { execFileSync } from 'node:child_process';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { onTestFinished } from 'vitest';
import { tempFolder } from '../temp-folder.ts';

export const GITHUB_TOKEN = 'plain-words-that-only-the-double-knows';

/** Holds the empty repository ann/shop. With `redirectTo` it sends git's requests on to that address. */
export async function startGithubService(redirectTo?: string) {
  const root = tempFolder();
  const bare = join(root, 'ann/shop.git');
  execFileSync('git', ['init', '-q', '--bare', '-b', 'main', bare]);
  // Holds the raw header of each request that sent one, wrong ones included, since it is noted
  // before any check.
  const credentials: string[] = [];
  // The server lives in the test's own process, so a git client started with a synchronous call
  // would wait for an answer that cannot come.
  const server = createServer(async (request, response) => {
    const { pathname, search } = new URL(request.url ?? '', 'http://127.0.0.1');
    const { authorization = '', 'content-type': type = '' } = request.headers;
    const input = await buffer(request);
    if (authorization) credentials.push(authorization);
    if (pathname === '/user')
      return response
        .writeHead(authorization === `Bearer ${GITHUB_TOKEN}` ? 200 : 401)
        .end('{"login":"ann"}');
    // `/user` is answered above and is not redirected. `request.url` carries path and query, so
    // git arrives at the same place on the other host.
    if (redirectTo) return response.writeHead(302, { Location: redirectTo + request.url }).end();
    // Git first asks without credentials; the challenge in this 401 is what makes it try again
    // with them.
    if (authorization !== `Basic ${btoa(`x-access-token:${GITHUB_TOKEN}`)}`)
      return response.writeHead(401, { 'WWW-Authenticate': 'Basic realm="GitHub"' }).end();
    // The CGI variables for git's backend. `REMOTE_USER` marks the caller as authenticated,
    // without which the backend refuses pushes by default, and `GIT_HTTP_EXPORT_ALL` spares the
    // repository an export marker file.
    const env = {
      PATH: process.env.PATH,
      GIT_PROJECT_ROOT: root,
      GIT_HTTP_EXPORT_ALL: '1',
      REMOTE_USER: 'ann',
      REQUEST_METHOD: request.method,
      PATH_INFO: pathname,
      QUERY_STRING: search.slice(1),
      CONTENT_TYPE: type,
    };
    const answer = execFileSync('git', ['http-backend'], { env, input });
    // The backend writes headers, an empty line and the body. With the header `Content-Type: x`
    // the split is at 15 and the body starts at 19; it stays a buffer because packs are binary.
    const split = answer.indexOf('\r\n\r\n');
    const head = answer.subarray(0, split).toString().split('\r\n');
    return response
      .writeHead(
        200,
        head.flatMap((line) => line.split(': ')),
      )
      .end(answer.subarray(split + 4));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  // This hook needs a running test, so the service has to be started inside one.
  onTestFinished(() => void server.close().closeAllConnections());
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  return {
    url,
    remote: `${url}/ann/shop.git`,
    services: { githubHost: url, githubApiHost: url },
    credentials,
    /** One line for each branch: its name and the subject of its last commit. */
    branches: () =>
      execFileSync('git', ['for-each-ref', '--format=%(refname:lstrip=2) %(subject)'], { cwd: bare })
        .toString()
        .trim(),
  };
}
