/*
 * Times the parts that judge a turn on input large or awkward enough to show work that grows
 * faster than its size. The first two blocks feed long texts to the intent reader and the command
 * reader, beside a simple split of the same text. The last one fills a shared read map and a step
 * list with 500 steps over real files, then asks for the facts of a repeated call and for the
 * state of one read.
 */
import { mkdtempSync, readdirSync, realpathSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { readIntentSignals } from '../src/control-core/reports/intent-report.ts';
import { createReadMap } from '../src/main/services/evidence/reads/agent-read-map.ts';
import { noteCommandOutput } from '../src/main/services/evidence/reads/read-receipts.ts';
import { reachOf } from '../src/main/services/evidence/turn/attempt-targets.ts';
import { callFingerprint } from '../src/main/services/evidence/turn/call-fingerprint.ts';
import { createTurnSteps } from '../src/main/services/evidence/turn/turn-steps.ts';
import { figure, median } from './figure.ts';

for (const piece of ['Can you fix (and test) "this"? ', '\\"', '(']) {
  for (const kilobytes of [256, 1024]) {
    // The count is rarely whole and repeat drops the fraction: 262,144 characters over a piece of
    // 31 give 8,456 repeats.
    const text = piece.repeat((kilobytes * 1024) / piece.length);
    figure(
      `intent of ${kilobytes} KB of ${piece}`,
      await median(5, () => readIntentSignals(text)),
      await median(5, () => text.toLowerCase().split(/\s+/)),
    );
  }
}

const line = `${'; for x in '.repeat(100_000)}; done`;
figure(
  'reads of a megabyte of loop heads',
  await median(5, () => noteCommandOutput(createReadMap(), line, tmpdir(), line.slice(0, 40_000))),
  await median(5, () => line.split(';')),
);

const root = realpathSync(mkdtempSync(join(tmpdir(), 'turn-')));
const readMap = createReadMap();
const steps = createTurnSteps({ reachOf, readMap });
const ask = { targets: [join(root, 'a.test.ts')] };
// Noted before the loop, so the repeated call has 500 steps behind it when its facts are asked
// for.
steps.note('command', 'npm test', false);
for (let step = 0; step < 500; step++) {
  const path = join(root, `${step}.ts`);
  writeFileSync(path, `${step}\n`);
  readMap.noteReadOutput(path, `${step}\n`);
  // Inputs come round again after 200 steps. As 200 is even, steps 3 and 203 are both an Edit of
  // "3".
  steps.note(step % 2 ? 'Edit' : 'command', String(step % 200), step % 2 === 1, null, path);
}
figure(
  'facts of a repeated call after 500 steps',
  await median(9, () => steps.factsFor('command', 'npm test', ask)),
  await median(9, () => callFingerprint('command', 'npm test')),
);
figure(
  'read state after 500 reads',
  await median(9, () => readMap.readStateOf(join(root, '1.ts'))),
  await median(9, () => readdirSync(root)),
);
rmSync(root, { recursive: true });
