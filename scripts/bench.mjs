// npm run bench [AREA...]: runs app/bench/*.bench.ts one after another; each prints its figures beside the bare minimum.
import { spawnSync } from 'node:child_process';
import { mkdirSync, readdirSync, symlinkSync } from 'node:fs';
import { build as bundle } from 'esbuild';
import { build } from './build.mjs';
import { onLoopback } from './loopback.mjs';
import { setup } from './setup.mjs';

/** An area that hangs must not keep the others from running. */
const AREA_LIMIT_MS = 10 * 60_000;

const known = readdirSync('app/bench').filter((name) => name.endsWith('.bench.ts'));
const wanted = process.argv.slice(2).map((area) => `${area}.bench.ts`);
if (wanted.some((name) => !known.includes(name))) {
  console.error(`The areas are: ${known.map((name) => name.replace('.bench.ts', '')).join(', ')}`);
  process.exit(1);
}
const areas = wanted.length > 0 ? wanted : known;

setup();
await build();
mkdirSync('dist/bench', { recursive: true });
// A bundle finds the shipped rules in the folder `app` beside it.
symlinkSync('../app', 'dist/bench/app');
await bundle({
  entryPoints: areas.map((name) => `app/bench/${name}`),
  outdir: 'dist/bench',
  outExtension: { '.js': '.mjs' },
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  loader: { '.css': 'empty' },
  logLevel: 'warning',
});

const failed = [];
const secondsSince = (start) => `${Math.round((performance.now() - start) / 1000)} s`;
for (const area of areas.map((name) => name.replace('.bench.ts', ''))) {
  console.log(`\n${area}`);
  const start = performance.now();
  const { command, env } = onLoopback([process.execPath, '--expose-gc', `dist/bench/${area}.bench.mjs`]);
  const { status } = spawnSync(command[0], command.slice(1), {
    stdio: 'inherit',
    env,
    timeout: AREA_LIMIT_MS,
  });
  if (status !== 0) failed.push(area);
  console.log(`  (${status === 0 ? '' : 'FAILED after '}${secondsSince(start)})`);
}
console.log(`\nIn all ${secondsSince(0)}.${failed.length > 0 ? ` Failed: ${failed.join(', ')}.` : ''}`);
process.exitCode = failed.length > 0 ? 1 : 0;
