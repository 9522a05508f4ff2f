// In a clone of another user, or one that root has once started, the person reads what to do instead of a stack trace.
import { accessSync, constants, existsSync } from 'node:fs';
import { userInfo } from 'node:os';
import { resolve } from 'node:path';

const isClosed = (path) => {
  try {
    accessSync(path, constants.W_OK);
    return false;
  } catch {
    return existsSync(path);
  }
};

export function needWriting(...paths) {
  const closed = paths.find(isClosed);
  if (closed === undefined) return;
  console.error(
    `You may not write to ${resolve(closed)}. Use a clone of your own. If it is yours and root has started it once, run:\n` +
      `  sudo chown -R ${userInfo().username} '${process.cwd()}'`,
  );
  process.exit(1);
}
