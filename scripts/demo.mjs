// npm run demo: the workspace with the real agent programs and doubles of their services, on a home of its own.
import { spawn } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { build as bundle } from 'esbuild';
import { build } from './build.mjs';
import { onLoopback } from './loopback.mjs';
import { setup, setupAgentPrograms } from './setup.mjs';

setup();
setupAgentPrograms();
await build();
mkdirSync('dist/test', { recursive: true });
await bundle({
  entryPoints: ['app/test/demo.ts'],
  outfile: 'dist/test/demo.mjs',
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  logLevel: 'warning',
});
const { command, env } = onLoopback([process.execPath, join('dist', 'test', 'demo.mjs')]);
const child = spawn(command[0], command.slice(1), { stdio: 'inherit', env });
child.on('exit', (code) => process.exit(code ?? 0));
