import { execFileSync } from 'node:child_process';
import { constants, openSync, rmSync } from 'node:fs';
import { Socket } from 'node:net';
import { join } from 'node:path';
import { ownTemp } from '../../../core/own-temp.ts';

/**
 * Node's own pipes are sockets, and full after some three hundred short lines. When this process is too busy to read, a
 * test run that ends itself loses its last lines there, and still succeeds. A real pipe holds 64 KiB, and a script can
 * open it by its name, as in `echo … > /dev/stderr`.
 */
export function openOutputPipes() {
  const folder = ownTemp('command-tmp');
  const at = { stdout: join(folder, 'stdout'), stderr: join(folder, 'stderr') };
  // The reader first: without one, opening the other end would wait for ever.
  const open = (path: string) => {
    const fd = openSync(path, constants.O_RDONLY | constants.O_NONBLOCK);
    return { reader: new Socket({ fd, readable: true, writable: false }), writer: openSync(path, 'a') };
  };
  try {
    execFileSync('mkfifo', Object.values(at));
    return { stdout: open(at.stdout), stderr: open(at.stderr) };
  } finally {
    rmSync(folder, { recursive: true });
  }
}
