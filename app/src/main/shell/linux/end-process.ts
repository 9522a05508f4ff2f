import { spawn } from 'node:child_process';

/** After this time only what hangs is still there. */
const LIMIT_S = 5;

/**
 * Node waits for all its threads before it ends, and one that looks at a dead network share never comes back. So a
 * small program outside waits for our end, and brings it about when it is late.
 */
export function endProcess(code: number): never {
  const wait = `timeout ${LIMIT_S} cat || kill -KILL ${process.pid}`;
  // Its input ends with us.
  spawn('/bin/sh', ['-c', wait], { cwd: '/', detached: true, stdio: ['pipe', 'ignore', 'ignore'] });
  process.exit(code);
}
