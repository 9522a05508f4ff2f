// Tasks carry no signature: whoever holds the socket commands the agents, so it must be the person's own.
import { lstatSync, type Stats } from 'node:fs';
import { createConnection, Socket } from 'node:net';

interface OwnerOptions {
  /** Null for no test of the owner. */
  readonly uid?: number | null;
  lstat?(path: string): Pick<Stats, 'isSocket' | 'uid' | 'ino'>;
}

/** A path that fails the test gives a connection that fails as any other does, with nothing written or read. */
export function ownedConnection(path: string, options: OwnerOptions = {}): Socket {
  const { uid = process.getuid?.() ?? null, lstat = lstatSync } = options;

  function inspect(): number | Error {
    try {
      const status = lstat(path);
      if (!status.isSocket()) return new Error('bridge path is not a socket');
      return uid === null || status.uid === uid
        ? status.ino
        : new Error('bridge socket belongs to another user');
    } catch (error) {
      return error as Error;
    }
  }

  const before = inspect();
  if (typeof before !== 'number') {
    const refused = new Socket();
    setImmediate(() => refused.destroy(before));
    return refused;
  }
  // Between the test and the connection another file may have taken the path.
  const socket = createConnection(path, () => {
    const after = inspect();
    if (after !== before)
      socket.destroy(typeof after === 'number' ? new Error('bridge socket was replaced') : after);
  });
  return socket;
}
