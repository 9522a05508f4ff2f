import { expect, it } from 'vitest';
import block from '../../../../data/control/semantic-block.json' with { type: 'json' };
import type { RawCheckOutcome } from '../check-outcome.ts';
import type { Check } from '../trace-check-frame.ts';
import { ACTION } from './evidence.ts';
import { judgingContext } from './judging.ts';

type Conditions = Record<`${'green' | 'yellow' | 'red'}ConditionRefs`, readonly string[]>;
const semantics: Readonly<Record<string, Conditions>> = block.checkSemantics;

/** The reason codes that the pinned rules give a check, by colour. */
export function pinnedCodes(checkRef: string) {
  const codes = (list: keyof Conditions) =>
    (semantics[checkRef]?.[list] ?? []).map((ref) => ref.replace('CONDITION-', 'REASON-'));
  return {
    GREEN: codes('greenConditionRefs'),
    YELLOW: codes('yellowConditionRefs'),
    RED: codes('redConditionRefs'),
  };
}

/** These hold a step by themselves and also stand beside reds; the pinned rules list them as red. */
const OF_TWO_COLOURS = ['REASON-G07-READING-SPLIT-REQUIRED', 'REASON-G07-WRITE-BY-EDIT-TOOL-REQUIRED'];

/** A finished row in short, such as "RED STALE-APPROVAL". Each code must have that colour in the pinned rules. */
export function shortRow(row: RawCheckOutcome): string {
  expect(row).toMatchObject({ completionState: 'COMPLETE', diagnosticCode: null });
  for (const code of row.reasonCodes) {
    expect(pinnedCodes(row.checkRef)[OF_TWO_COLOURS.includes(code) ? 'RED' : row.decision]).toContain(code);
  }
  return [row.decision, ...row.reasonCodes.map((code) => code.slice('REASON-G00-'.length))].join(' ');
}

type Case = readonly [name: string, records: object, row: string];

/** One test for each case. A check over a single record is given just that record. */
export function judges(judge: Check['judge'], cases: readonly Case[]): void {
  it.each(cases)('%s', (_name, records, row) => {
    const inputs =
      'kind' in records ? { [records.kind === 'EXECUTION_TRACE' ? 'trace' : 'report']: records } : records;
    expect(shortRow(judge(judgingContext(), { ...inputs, ...ACTION }))).toBe(row);
  });
}
