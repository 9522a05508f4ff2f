// npm run bench [AREA...]: runs app/bench/*.bench.ts one after another; each prints its figures beside the bare minimum.
import { spawnSync } from 'node:child_process';
import { mkdirSync, readdirSync, symlinkSync } from 'node:fs';
import { build as bundle } from 'esbuild';
import { build } from './build.mjs';
import { setup } from './setup.mjs';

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
let failed = false;
for (const name of areas) {
  console.log(`\n${name.replace('.bench.ts', '')}`);
  const file = `dist/bench/${name.replace(/\.ts$/, '.mjs')}`;
  failed = spawnSync(process.execPath, ['--expose-gc', file], { stdio: 'inherit' }).status !== 0 || failed;
}
process.exitCode = failed ? 1 : 0;
