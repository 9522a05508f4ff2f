// npm start: prepares what is missing, builds what changed, opens the workspace.
import { spawn } from 'node:child_process';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { build } from './build.mjs';
import { setup } from './setup.mjs';

const newest = (folder) =>
  readdirSync(folder, { recursive: true }).reduce(
    (latest, name) => Math.max(latest, statSync(join(folder, name)).mtimeMs),
    0,
  );

setup();
if (!existsSync('dist/main.mjs') || newest('app/src') > statSync('dist/main.mjs').mtimeMs) await build();

// Asked from a script, Electron answers where its program lies, and fetches it at the first start.
const [program, ...flags] =
  process.platform === 'darwin'
    ? [(await import('electron')).default]
    : [process.execPath, '--enable-source-maps'];
const child = spawn(program, [...flags, 'dist/main.mjs', ...process.argv.slice(2)], { stdio: 'inherit' });
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal));
child.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 0)));
