// npm run tests [-- vitest arguments]: the tests alone, on a loopback-only network.
import { spawnSync } from 'node:child_process';
import { pathToFileURL } from 'node:url';
import { onLoopback } from './loopback.mjs';

export function vitest(args) {
  const { command, env } = onLoopback([process.execPath, 'node_modules/vitest/vitest.mjs', 'run', ...args]);
  return spawnSync(command[0], command.slice(1), { stdio: 'inherit', env }).status === 0;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? '').href) {
  process.exitCode = vitest(process.argv.slice(2)) ? 0 : 1;
}
