// The demo's own process: the doubles live in it for as long as the workspace is open.
import { spawn } from 'node:child_process';
import { openSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { systemLanguages } from '../../src/main/shell/linux/languages.ts';
import { whatToTry } from './guide.ts';
import { setUpDemo } from './stage.ts';

const { VARNOLT_DEMO: folder = '', VARNOLT_DEMO_BOT_PAGE: botPage = '' } = process.env;
const tongue = systemLanguages(process.env)?.startsWith('ru') ? 'ru' : 'en';
const { dist, env, close } = await setUpDemo(folder, tongue);
console.log(whatToTry(tongue, folder, botPage));

// The log would push the guide off the screen; a driver reads its address there.
const logFile = join(folder, 'workspace.log');
const log = process.env.VARNOLT_DEVTOOLS ? 'inherit' : openSync(logFile, 'w');
const child = spawn(process.execPath, [join(dist, 'main.mjs')], {
  stdio: ['ignore', log, log],
  env: { ...process.env, ...env },
});
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => child.kill(signal));
child.on('exit', (code) => {
  close();
  if (code && log !== 'inherit') console.error(`\n${readFileSync(logFile, 'utf8')}`);
  process.exit(code ?? 0);
});
