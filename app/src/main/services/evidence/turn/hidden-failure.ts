// `npm test 2>&1 | tail` ends with the code of `tail`. What the tests said of themselves then stands only in the output.
import { stripVTControlCharacters } from 'node:util';
import { readStepRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';

const SUMMARY_MAX_CHARS = 4096;
/** After these the line's code is that of a later command. */
const HIDES_CODE = /[|;\n]/;
/** The lines with which test runners sum up a run that failed. */
const FAILED_SUMMARIES = [
  /^[#ℹ] fail +[1-9]/m, // TAP, and Node's own runner
  /^ *(?:Tests|Test Files|Test Suites):? +[1-9]\d* failed/m, // Jest, Vitest
  /^ +[1-9]\d* failing$/m, // Mocha
  /^(?:=+ )?(?:\d+ \w+, )*[1-9]\d* (?:failed|errors?)(?:, \d+ \w+)* in [\d.]+s/m, // pytest
  /^FAILED \((?:failures|errors)=/m, // unittest
  /^test result: FAILED/m, // Cargo
  /^FAIL(?:\t|$)/m, // Go
  /^\d+ examples?, [1-9]\d* failures?/m, // RSpec
  /^npm (?:ERR!|error) (?:Test failed|Lifecycle script)/m,
];

/** Whether a shell line that ended well ran tests that failed. */
export function hidesFailedTests(line: unknown, output: unknown): boolean {
  if (!HIDES_CODE.test(textOf(line))) return false;
  const end = stripVTControlCharacters(textOf(output).slice(-SUMMARY_MAX_CHARS));
  return (
    FAILED_SUMMARIES.some((summary) => summary.test(end)) &&
    orElse(() => readStepRunSignals(textOf(line)).runClass === 'TEST', false)
  );
}
