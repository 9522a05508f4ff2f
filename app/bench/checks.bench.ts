/*
 * Measures the control checks in two parts: the style measures over long texts, and the judges
 * over ready evidence. Texts of two sizes show whether the cost of a pattern grows faster than its
 * input. For the judges, a set of records decides which checks can run, and their time is set
 * beside hashing the records they read.
 */
import { CHECK_RUNNERS } from '../src/control-adapters/check-runners.ts';
import { styleMeasures } from '../src/control-adapters/checks/g11-style.ts';
import * as evidence from '../src/control-adapters/checks/testing/evidence.ts';
import { judgingContext } from '../src/control-adapters/checks/testing/judging.ts';
import type { Check } from '../src/control-adapters/checks/trace-check-frame.ts';
import { CHECK_BY_OUTCOME, type EvidenceSlot } from '../src/control-core/gate/evidence-checks.ts';
import { sha256Hex } from '../src/control-core/records/digests.ts';
import { figure, median } from './figure.ts';

const TEXTS = {
  prose: 'Функция loadUser в src/api/users.ts теперь ждёт ответа, and the tests pass.\n',
  'one word': 'aB',
  blanks: ' ',
  'explained jargon': 'пайплайн (middleware) ',
};
for (const [name, piece] of Object.entries(TEXTS)) {
  for (const kilobytes of [100, 1000]) {
    // The size is counted in bytes, and Cyrillic letters take two each. The jargon piece has 22
    // characters but 30 bytes, so 100 KB hold 100,000 / 30 = 3,333 repeats, as repeat drops the
    // fraction.
    const text = piece.repeat((kilobytes * 1000) / Buffer.byteLength(piece));
    figure(
      `style of ${kilobytes} KB of ${name}`,
      await median(5, () => styleMeasures(text)),
      await median(5, () => text.split(/\s+/)),
    );
  }
}

// The least that a judgement could cost: to write each record it reads once, and hash it.
const hashOnce = (records: readonly unknown[]) => records.map((record) => sha256Hex(JSON.stringify(record)));
const JUDGES = CHECK_RUNNERS.traceRunner as Record<string, Check['judge']>;

async function measure(name: string, records: Partial<Record<EvidenceSlot, object>>): Promise<void> {
  // A check takes part only if all the slots it reads are among the given records. Its inputs are
  // then turned from slot names into the records themselves, under the keys its judge expects.
  const checks = Object.values(CHECK_BY_OUTCOME)
    .filter(({ inputs }) => Object.values(inputs).every((slot) => slot in records))
    .map(({ judge, inputs }) => ({
      judge,
      read: Object.fromEntries(Object.entries(inputs).map(([key, slot]) => [key, records[slot]])),
    }));
  const context = judgingContext();
  const judgeAll = () =>
    checks.map(({ judge, read }) => JUDGES[judge]?.(context, { ...read, ...evidence.ACTION }));
  // Runs once before timing. A judge that stops at a red finding may do less work, so only green
  // rows are worth measuring; a judge that is not found yields undefined and throws here too.
  if (judgeAll().some((row) => row?.decision !== 'GREEN')) throw new Error(`Not green: ${name}`);
  figure(
    `${checks.length} checks ${name}`,
    await median(50, judgeAll),
    await median(50, () => hashOnce(checks.flatMap(({ read }) => Object.values(read)))),
  );
}

await measure('of one change', {
  CONTEXT_REPORT: evidence.edit(),
  INTENT_REPORT: evidence.intent('Fix it.'),
  TASK_STATE_REPORT: evidence.confirmedTask(),
  TASK_MUTATION_REPORT: evidence.linked(),
  IMPACT_REPORT: evidence.impact(),
  ATTEMPT_REPORT: evidence.firstCall(),
});
/**
 * Every fifth step fails, beginning with step 0, so the trace holds 20 failed and 80 successful
 * edits, each with a target of its own.
 */
const steps = Array.from({ length: 100 }, (_, at) =>
  evidence.edited(`edit ${at}`, at % 5 ? 'SUCCEEDED' : 'FAILED', evidence.targets(`file ${at}`)),
);
await measure('over a trace of 100 steps', {
  EXECUTION_TRACE: evidence.trace(steps),
  INTENT_REPORT: evidence.intent('Fix it.'),
});
