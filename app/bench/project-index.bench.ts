/*
 * Measures the project index on a generated project of 45,000 files, then the search for
 * duplicates, the quality look and a run copy, each beside plain work such as parsing or cp. The
 * order matters: the parser is warmed and the heap weighed before the walk, the walk must finish
 * before questions are asked, and the 5,000 changes are laid on the index which that walk has
 * built. All files lie in one temporary folder that is removed at the end.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { parseSource, sourceParser } from '../src/main/core/source-parser.ts';
import { qualityFacts } from '../src/main/services/evidence/changes/code-quality-facts.ts';
import {
  duplicateFacts,
  namesakes,
  noteFsChange,
  walked,
} from '../src/main/services/evidence/project/project-snapshot.ts';
import { prepareRunCopy } from '../src/main/services/evidence/runs/native-run-check.ts';
import { figure, median } from './figure.ts';

const dir = realpathSync(mkdtempSync(join(tmpdir(), 'project-bench-')));
const root = join(dir, 'large');
const times = <Item>(count: number, make: (n: number) => Item) =>
  Array.from({ length: count }, (_, n) => make(n));

const definition = (id: string) => `/** Sums the rows of order ${id}. */
export function total${id}(order: Order, options = { rate: 0.2 }): number {
  const rows = order.rows.filter((row) => row.kind === 'item${id}' && row.count > 0);
  let sum = 0;
  for (const { price, count } of rows) {
    sum += Math.round(price * count * (1 + options.rate));
  }
  if (sum > limits.max${id}) throw new RangeError(\`Order \${order.id} is too large\`);
  return sum;
}
`;
/**
 * Script 7 holds the functions 7_0, 7_1 and 7_2 and imports from f8.js, so no two numbers give the
 * same text.
 */
const script = (n: number, count = 3) =>
  `import { limits, type Order } from './f${n + 1}.js';\n\n${times(count, (k) => definition(`${n}_${k}`)).join('\n')}`;
const prose = (n: number) =>
  `# Note ${n}\n\n${times(20, (k) => `Line ${k} of note ${n} says something of use.`).join('\n')}`;
const contentOf = (name: string, n: number) => (name.endsWith('.ts') ? script(n) : prose(n));

function write(folder: string, names: readonly string[], content: (name: string, n: number) => string): void {
  // The set asks for each folder once, however many files it will hold.
  for (const made of new Set(names.map(dirname))) mkdirSync(join(folder, made), { recursive: true });
  for (const [n, name] of names.entries()) writeFileSync(join(folder, name), content(name, n));
}

async function timed(work: () => unknown): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

const readAndParse = (some: readonly string[]) =>
  timed(() => {
    for (const name of some) parseSource(name, readFileSync(join(root, name), 'utf8'));
  });
function heapMb(): number {
  // The function gc exists when Node runs with --expose-gc; without it, garbage not yet collected
  // is weighed too.
  gc?.();
  return process.memoryUsage().heapUsed / 2 ** 20;
}

/**
 * Of every four files two are scripts, one is a note and one is a .png, which leaves 33,750 names
 * in indexed. They lie in 900 folders of 50 files.
 */
const names = times(45_000, (n) => `src/m${n % 30}/d${n % 900}/f${n}${['.ts', '.ts', '.md', '.png'][n % 4]}`);
const indexed = names.filter((name) => !name.endsWith('.png'));
write(root, names, contentOf);
// These 50,000 empty files come on top of the 45,000 that the figure names.
write(
  root,
  times(50_000, (n) => `node_modules/p${n % 500}/f${n}.js`),
  () => '',
);
writeFileSync(
  join(root, '.gitignore'),
  ['*.log', '*.tmp', '/secrets/', '.DS_Store', 'docs/**/*.pdf'].join('\n'),
);
sourceParser();
// Warms the parser, so that its slow first runs fall neither into the figures nor into the heap
// weighed next.
await readAndParse(indexed.slice(0, 2_000));

const heapBefore = heapMb();
const delay = monitorEventLoopDelay({ resolution: 1 });
delay.enable();
const walk = await timed(() => {
  noteFsChange({ roots: [root] });
  // The promise is returned so that timed waits for the end of the walk.
  return walked();
});
delay.disable();
// One path is expected, because the list has a single f0.ts, under src/m0/d0.
if (namesakes(join(root, 'f0.ts')).paths.length !== 1) throw new Error('The walk did not finish');
figure('the walk of 45,000 files, beside reading and parsing', walk, await readAndParse(indexed));
// The monitor counts in nanoseconds, so dividing by 1e6 gives milliseconds.
figure('the longest hold-up meanwhile, beside a frame', delay.max / 1e6, 16);
const bytes = indexed.reduce((sum, name, n) => sum + contentOf(name, n).length, 0);
figure('the index, beside the texts it stands for', heapMb() - heapBefore, bytes / 2 ** 20, 'MB');

const switched = indexed.slice(0, 5_000);
// Numbers shifted by 50,000 give each of these files a text other than the one on disk during the
// walk.
write(root, switched, (name, n) => contentOf(name, n + 50_000));
const question = await timed(() => {
  for (const filename of switched) noteFsChange({ root, filename });
  // Asked right after the notes, so the time includes whatever work they have left to the
  // question.
  namesakes(join(root, 'new.ts'));
});
figure('a question after 5,000 changed, beside parsing them', question, await readAndParse(switched));

// Each run has a text of its own: recent readings are kept, and a kept one costs nothing.
const small = (run: number) => `${script(7)}// ${run}`;
figure(
  'the duplicates of a new file, beside parsing it',
  await median(50, (run) => duplicateFacts(join(root, 'new.ts'), null, small(run))),
  await median(50, (run) => parseSource('new.ts', small(run))),
);
const long = script(0, 620);
// The last newline makes the two texts of a pair differ, and the run number makes each pair new.
figure(
  'the quality look at 250 KB, beside its two parses',
  await median(15, (run) => qualityFacts(join(root, 'long.ts'), `${long}// ${run}`, `${long}// ${run}\n`)),
  await median(15, () => [long, `${long}\n`].map((text) => parseSource('long.ts', text))),
);
noteFsChange({ roots: [] });

const source = join(dir, 'copied');
write(source, names.slice(0, 20_000), () => 'x'.repeat(6_000));
const copying = prepareRunCopy(source, () => undefined, new Set());
const copy = await timed(() => copying);
figure(
  'a run copy of 20,000 files, beside cp -r',
  copy,
  await timed(() => execFileSync('cp', ['-r', source, join(dir, 'bare')])),
);
// The promise has settled already and yields the same copy again, which is disposed of before its
// surroundings are deleted.
await (await copying).dispose();
rmSync(dir, { recursive: true });
