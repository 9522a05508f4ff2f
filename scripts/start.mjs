// npm start: prepares what is missing, builds what changed, opens the workspace.
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { buildIfChanged, isBuilt } from './build.mjs';
import { isOpenHere, takeTurn } from './open-here.mjs';
import { setup } from './setup.mjs';

const endTurn = await takeTurn();
if (existsSync('dist/main.mjs') && isOpenHere()) {
  if (!isBuilt()) console.log('VARNOLT is open. For the new version, quit it and run `npm start` again.');
} else {
  setup();
  await buildIfChanged();
}
endTurn();

// Reading the source maps doubles what the start costs Node. For stack traces that name the sources, set
// NODE_OPTIONS=--enable-source-maps.
if (process.platform === 'darwin') {
  // Asked from a script, Electron answers where its program lies, and fetches it at the first start.
  const { default: program } = await import('electron');
  const child = spawn(program, ['dist/main.mjs', ...process.argv.slice(2)], { stdio: 'inherit' });
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal));
  child.on('exit', (code, signal) => process.exit(signal ? 1 : (code ?? 0)));
} else await import('../dist/main.mjs');
