/*
 * Measures reading a shell command and sealing the report of its effects, first for one ordinary
 * step and then for inputs of 1 MiB. The long inputs check that the time grows in step with the
 * length.
 */
import { spawnSync } from 'node:child_process';
import { sealStepEffectReport } from '../src/control-core/commands/step-effect-report.ts';
import { stepEffectFactsOf } from '../src/control-core/commands/step-evidence.ts';
import { readStepRunSignals } from '../src/control-core/commands/verification-run-signals.ts';
import { figure, median } from './figure.ts';

const stepProtection = {
  protectedTargets: 0,
  outsideTargets: 0,
  senderState: 'BOUND',
  foreignInstalls: 0,
  overwrittenTargets: 0,
  commissionedRun: false,
  shellLine: true,
};

function readAndSeal(command: string) {
  // The result is dropped; the call is here for its cost, as one of the readers timed together.
  readStepRunSignals(command);
  const facts = stepEffectFactsOf({ stepProtection }, command);
  return sealStepEffectReport({ actionRef: 'ACTION-BENCH', actionRevision: 1, ...facts });
}

const step = "cd app && git diff --stat 2>&1 | sed -n '1,40p'; rg -n 'export' src | head\n";
figure(
  'all readers and the seal of a step (bare: /bin/true)',
  await median(200, () => readAndSeal(step)),
  await median(50, () => spawnSync('true')),
);

// Sixteen times the length may cost sixteen times as much.
for (const [name, piece] of Object.entries({ commands: step, quotes: '\\"', loops: 'for a in ' })) {
  // Run at 64 KiB and at 1 MiB, which is 16 times as long. Linear work gives a figure close to its
  // yardstick, while quadratic work would cost 256 times as much and stand 16 times above it. The
  // pieces are plain ASCII, so characters and bytes agree.
  const cost = (bytes: number) => median(3, () => readAndSeal(piece.repeat(bytes / piece.length)));
  figure(`1 MiB of ${name} (bare: 16 times 64 KiB)`, await cost(1_048_576), 16 * (await cost(65_536)));
}
