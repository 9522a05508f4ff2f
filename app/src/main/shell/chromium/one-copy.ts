import { createHash } from 'node:crypto';
import { realpathSync } from 'node:fs';
import { connect, createServer, type Socket } from 'node:net';
import { MAX_LINK_LENGTH, ownLink } from '../launch.ts';

const SILENCE_MS = 5_000;

/**
 * Takes the data folder for this process and answers how to give it back. When another copy holds it, that one is asked to
 * show itself and is handed `link`, and the answer is nothing.
 * The name lives in the kernel and goes with the process: no crash leaves a lock behind, and two starts can't both take it.
 */
export async function takeFolder(
  folder: string,
  show: (link: string | undefined) => void,
  link = '',
): Promise<(() => void) | undefined> {
  const name = `\0varnolt-${createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 32)}`;
  const server = createServer((other) => hearOther(other, show));
  const taken = await new Promise<boolean>((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    );
    server.listen(name, () => resolve(true));
  });
  if (!taken) return void (await callOther(name, link));
  server.unref();
  return () => void server.close();
}

/** Any user of this machine can call here: only a short link of our own is taken from what they say. */
function hearOther(other: Socket, show: (link: string | undefined) => void): void {
  let said = '';
  other.setEncoding('utf8').setTimeout(SILENCE_MS, () => other.destroy());
  other.on('error', () => undefined);
  other.on('data', (text: string) => {
    said += text;
    if (said.length > MAX_LINK_LENGTH) other.destroy();
  });
  other.once('end', () => show(ownLink([said])));
}

const callOther = (name: string, link: string) =>
  new Promise<void>((resolve) => {
    const other = connect(name);
    other.once('close', () => resolve());
    other.once('error', () => resolve());
    other.end(link).resume();
  });
