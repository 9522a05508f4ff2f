// npm run demo: the workspace with the real agent programs and doubles of their services, on a home of its own.
import { fork, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { buildIfChanged, isBuilt } from './build.mjs';
import { onLoopback } from './loopback.mjs';
import { isOpenHere } from './open-here.mjs';
import { setup, setupAgentPrograms } from './setup.mjs';

function refuse(why) {
  console.error(why);
  process.exit(1);
}

if (`${process.platform} ${process.arch}` !== 'linux x64')
  refuse('The demo runs on Linux (x64) only. `npm start` opens the workspace itself.');

// Kept between starts, so that the chats come back; not in /tmp, which every user of the machine shares.
const folder = resolve(process.env.VARNOLT_DEMO ?? '.demo');
const pidFile = join(folder, 'pid');
function isOpen() {
  try {
    const pid = readFileSync(pidFile, 'utf8');
    // In a container each start may get the number that the last one had.
    return pid !== String(process.pid) && readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes('demo.mjs');
  } catch {
    return false;
  }
}
if (isOpen()) refuse('The demo is open already.');
if (!isBuilt() && isOpenHere())
  refuse('VARNOLT is open, and has a new version. Quit it before you start the demo.');

setup();
setupAgentPrograms();
await buildIfChanged();
mkdirSync(folder, { recursive: true, mode: 0o700 });
writeFileSync(pidFile, String(process.pid));
// Only now is it installed.
const { build: bundle } = await import('esbuild');
await bundle({
  entryPoints: ['app/test/demo/start.ts', 'app/test/demo/bot.ts'],
  outdir: 'dist/demo',
  outExtension: { '.js': '.mjs' },
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  logLevel: 'warning',
});

// Never the person's real bot. Node cuts a socket's path after about 100 bytes, so a deep folder won't do.
const near = Buffer.byteLength(folder) < 90 ? folder : mkdtempSync(join(tmpdir(), 'varnolt-demo-'));
process.env.VARNOLT_LIVE_SESSION_SOCKET = join(near, 'bot.sock');
const [botPage] = await once(fork('dist/demo/bot.mjs'), 'message');
Object.assign(process.env, { VARNOLT_DEMO: folder, VARNOLT_DEMO_BOT_PAGE: botPage });

const { command, env } = onLoopback([process.execPath, 'dist/demo/start.mjs']);
const child = spawn(command[0], command.slice(1), { stdio: 'inherit', env });
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal));
child.on('exit', (code) => process.exit(code ?? 0));
