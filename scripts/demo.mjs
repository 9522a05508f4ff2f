// npm run demo: the workspace with the real agent programs and doubles of their services, on a home of its own.
import { spawn } from 'node:child_process';
import { mkdirSync, mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { build } from './build.mjs';
import { onLoopback } from './loopback.mjs';
import { setup, setupAgentPrograms } from './setup.mjs';

setup();
setupAgentPrograms();
await build();
mkdirSync('dist/test', { recursive: true });
// Only now is it installed.
const { build: bundle } = await import('esbuild');
await bundle({
  entryPoints: ['app/test/demo.ts', 'app/test/demo-bot.ts'],
  outdir: 'dist/test',
  outExtension: { '.js': '.mjs' },
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  logLevel: 'warning',
});

// Never the person's real bot. Node cuts a socket's path after about 100 bytes, so a deep folder won't do.
const folder = resolve(process.env.VARNOLT_DEMO ?? '.demo');
mkdirSync(folder, { recursive: true, mode: 0o700 });
const near = Buffer.byteLength(folder) < 90 ? folder : mkdtempSync(join(tmpdir(), 'varnolt-demo-'));
process.env.VARNOLT_LIVE_SESSION_SOCKET = join(near, 'bot.sock');
spawn(process.execPath, [join('dist', 'test', 'demo-bot.mjs')], { stdio: ['pipe', 'inherit', 'inherit'] });

const { command, env } = onLoopback([process.execPath, join('dist', 'test', 'demo.mjs')]);
const child = spawn(command[0], command.slice(1), { stdio: 'inherit', env });
child.on('exit', (code) => process.exit(code ?? 0));
