// npm run check: types, form, layers and pins, all at once. Each is printed when it has ended.
import { spawn } from 'node:child_process';

const typesOf = (part) =>
  `node node_modules/typescript/bin/tsc -p tsconfig.${part}.json --incremental --tsBuildInfoFile .types/${part}.json`;

const types = ['test', 'main', 'renderer', 'shared'].map(typesOf);
const others = [
  'biome check --error-on-warnings',
  'node scripts/layers.mjs',
  'node scripts/house-rules.mjs',
  'node scripts/pin.mjs --check',
];

for (const check of process.argv[2] === 'types' ? types : [...types, ...others]) {
  const program = spawn(check, { shell: true, stdio: ['ignore', 'pipe', 'pipe'] });
  const printed = [];
  for (const stream of [program.stdout, program.stderr]) stream.on('data', (piece) => printed.push(piece));
  program.on('close', (code) => {
    process.stdout.write(Buffer.concat(printed));
    if (code !== 0) process.exitCode = 1;
  });
}
