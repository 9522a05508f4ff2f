import { createHash } from 'node:crypto';
import { realpathSync } from 'node:fs';
import { connect, createServer } from 'node:net';

/**
 * Takes the data folder for this process and answers how to give it back. When another copy holds it, that one is asked to
 * show itself, and the answer is nothing.
 * The name lives in the kernel and goes with the process: no crash leaves a lock behind, and two starts can't both take it.
 */
export async function takeFolder(folder: string, show: () => void): Promise<(() => void) | undefined> {
  const name = `\0varnolt-${createHash('sha256').update(realpathSync(folder)).digest('hex').slice(0, 32)}`;
  const server = createServer((other) => {
    other.on('error', () => undefined);
    other.end(() => show());
  });
  const taken = await new Promise<boolean>((resolve, reject) => {
    server.once('error', (error: NodeJS.ErrnoException) =>
      error.code === 'EADDRINUSE' ? resolve(false) : reject(error),
    );
    server.listen(name, () => resolve(true));
  });
  if (!taken) return void (await callOther(name));
  server.unref();
  return () => void server.close();
}

const callOther = (name: string) =>
  new Promise<void>((resolve) => {
    const other = connect(name);
    other.once('close', () => resolve());
    other.once('error', () => resolve());
    other.resume();
  });
