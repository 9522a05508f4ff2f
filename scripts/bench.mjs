// npm run bench [area]: runs app/bench/*.bench.ts one after another; each prints its figures beside the bare minimum.
import { spawnSync } from 'node:child_process';
import { mkdirSync, readdirSync } from 'node:fs';
import { build as bundle } from 'esbuild';
import { build } from './build.mjs';
import { setup } from './setup.mjs';

setup();
await build();
const wanted = process.argv[2] ?? '';
const areas = readdirSync('app/bench').filter(
  (name) => name.endsWith('.bench.ts') && name.startsWith(wanted),
);
mkdirSync('dist/bench', { recursive: true });
await bundle({
  entryPoints: areas.map((name) => `app/bench/${name}`),
  outdir: 'dist/bench',
  outExtension: { '.js': '.mjs' },
  bundle: true,
  platform: 'node',
  format: 'esm',
  packages: 'external',
  logLevel: 'warning',
});
let failed = false;
for (const name of areas) {
  console.log(`\n${name.replace('.bench.ts', '')}`);
  const file = `dist/bench/${name.replace(/\.ts$/, '.mjs')}`;
  failed = spawnSync(process.execPath, ['--expose-gc', file], { stdio: 'inherit' }).status !== 0 || failed;
}
process.exitCode = failed ? 1 : 0;
