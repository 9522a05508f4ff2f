// A code lives in three places: its check, the pinned rules, and the door's sentences.
import { readdirSync } from 'node:fs';
import { expect, it } from 'vitest';
import { pinnedCodes } from '../../../control-adapters/checks/testing/rows.ts';
import { CHECK_IDS } from '../../../control-core/trust/guard-tables.ts';
import { reasonSentence } from './control-door-word.ts';

const CHECKS = new URL('../../../control-adapters/checks/', import.meta.url);
const ADVISORY = 'CHECK-G11-DELIVERY-STYLE';

it('every check gives exactly the codes that the pinned rules name for it', async () => {
  // These pass without a note, but the rules must name a green condition for every check.
  const unspoken = /NO-CHANGE-WITHOUT-ORDER|TARGET-IMPACT-DECLARED|TRACE-WHOLE/;
  // The change door shares its table with the step door, whose two notes it never gives.
  const borrowed = ['REASON-G01-STEP-EXACT-PERMISSION', 'REASON-G01-STEP-READ-ONLY'];
  const seen: string[] = [];
  for (const file of readdirSync(CHECKS).filter((name) => /^[\w-]+\.ts$/.test(name))) {
    const module: Record<string, Record<string, string>> = await import(new URL(file, CHECKS).pathname);
    if (!module.CHECK_REFS) continue;
    const checkRefs = Object.values(module.CHECK_REFS);
    const given = Object.entries(module).flatMap(([name, table]) =>
      name.endsWith('REASON') ? Object.values(table) : [],
    );
    const pinned = checkRefs
      .flatMap((ref) => Object.values(pinnedCodes(ref)).flat())
      .filter((code) => !unspoken.test(code));
    expect(new Set(given), file).toEqual(
      new Set(file === 'g01-mutation.ts' ? [...pinned, ...borrowed] : pinned),
    );
    seen.push(...checkRefs);
  }
  expect(seen.sort()).toEqual(CHECK_IDS.toSorted());
});

it('every code that holds an action tells the agent why', () => {
  const holding = CHECK_IDS.filter((ref) => ref !== ADVISORY)
    .map(pinnedCodes)
    .flatMap(({ YELLOW, RED }) => [...YELLOW, ...RED]);
  expect(holding.filter((code) => reasonSentence(code) === '')).toEqual([]);
});
