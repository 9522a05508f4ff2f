// npm run hour -- NAME start|stop|JAVASCRIPT: uses the workspace for an hour as a person and as the agents' model.
// Everything of that person lies in ~/varnolt-hours/NAME. What the JavaScript may use: app/test/hour/hands.ts.

import { spawn } from 'node:child_process';
import { existsSync, openSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import { connect } from 'node:net';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { parseArgs } from 'node:util';

const USAGE = `npm run hour -- NAME start [--lang ru] [--size 1024x700] [--disk 3G] [--new]
npm run hour -- NAME 'return see()'     or the JavaScript on standard input
npm run hour -- NAME stop`;

const { positionals, values } = parseArgs({
  allowPositionals: true,
  options: {
    lang: { type: 'string' },
    size: { type: 'string' },
    disk: { type: 'string' },
    new: { type: 'boolean' },
  },
});
const [name, code] = positionals;
// The name becomes a folder that `--new` deletes with all it holds, so a name with a slash or a
// dot, such as `../x`, must not get through.
if (!name || !/^[\w-]+$/.test(name)) {
  console.error(USAGE);
  process.exit(2);
}
const folder = join(homedir(), 'varnolt-hours', name);
const socket = join(folder, 'hands.sock');
const over = join(folder, 'over');

/**
 * `end` sends the code and closes this half of the connection; the answer is whatever arrives
 * until the other side closes. A failed connection rejects, and `isAtIt` builds on that.
 */
async function send(javascript) {
  const line = connect(socket);
  line.end(javascript);
  return text(line);
}

/** A crash leaves the socket's file behind, and nobody answers there. */
const isAtIt = () =>
  send('').then(
    () => true,
    () => false,
  );

if (code === 'start') {
  // Has to come before anything is removed: `--new` would otherwise delete the folder of a running
  // hour.
  if (await isAtIt()) {
    console.error(`${name} is at it already`);
    process.exit(1);
  }
  if (values.new) rmSync(folder, { recursive: true, force: true });
  await mkdir(folder, { recursive: true, mode: 0o700 });
  // The loop below takes the socket's file as the sign of readiness, so one left by a crash would
  // end the wait at once.
  for (const left of [socket, over]) rmSync(left, { force: true });
  const output = join(folder, 'output.txt');
  const log = openSync(output, 'w');
  const settings = { HOUR_LANG: values.lang, HOUR_SIZE: values.size, HOUR_DISK: values.disk };
  // Options that weren't given are dropped, so that they don't cover a value of the same name in
  // the inherited environment.
  const env = Object.fromEntries(Object.entries(settings).filter(([, value]) => value));
  const config = ['--config', 'app/test/hour/vitest.config.ts'];
  // Detached and writing to a file, it goes on after this command has ended.
  const child = spawn(process.execPath, ['scripts/vitest.mjs', ...config], {
    detached: true,
    stdio: ['ignore', log, log],
    env: { ...process.env, ...env, HOUR_FOLDER: folder },
  });
  let hasEnded = false;
  child.once('exit', () => {
    hasEnded = true;
  });
  while (!existsSync(socket) && !hasEnded) await new Promise((resolve) => setTimeout(resolve, 300));
  if (hasEnded) console.error(readFileSync(output, 'utf8').slice(-4000));
  else console.log(`${folder} is ready`);
  // The running child would keep this process alive, so it has to exit explicitly.
  process.exit(hasEnded ? 1 : 0);
} else if (code === 'stop') {
  writeFileSync(over, '');
  // The command returns only when nobody answers at the socket any more, so a new start can follow
  // directly.
  while (await isAtIt()) await new Promise((resolve) => setTimeout(resolve, 300));
} else {
  // Standard input is read only if no code was given as an argument.
  process.stdout.write(await send(code ?? (await text(process.stdin))));
}
