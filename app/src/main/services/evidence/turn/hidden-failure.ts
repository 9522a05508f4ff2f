// `npm test 2>&1 | tail` ends with the code of `tail`. What the tests said of themselves then stands only in the output.
import { stripVTControlCharacters } from 'node:util';
import { claimPatterns } from '../../../../control-adapters/claims/claim-patterns.ts';
import { readStepRunSignals } from '../../../../control-core/commands/verification-run-signals.ts';
import { textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';

const SUMMARY_MAX_CHARS = 4096;
/** After these the line's code is that of a later command. */
const HIDES_CODE = /[|;\n]/;
const NEXT_COMMAND = /[|;\n]|&&/;
/** The lines with which test runners and builds sum up a run that failed. */
const FAILED_SUMMARIES = [
  /^[#ℹ] fail +[1-9]/m, // TAP, and Node's own runner
  /^ *(?:Tests|Test Files|Test Suites):? +[1-9]\d* failed/m, // Jest, Vitest
  /^ +[1-9]\d* failing$/m, // Mocha
  /^(?:=+ )?(?:\d+ \w+, )*[1-9]\d* (?:failed|errors?)(?:, \d+ \w+)* in [\d.]+s/m, // pytest
  /^FAILED \((?:failures|errors)=/m, // unittest
  /^test result: FAILED|^error: (?:could not compile|test failed|no test target)/m, // Cargo
  /^FAIL(?:\t|$)/m, // Go
  /^\d+ examples?, [1-9]\d* failures?/m, // RSpec
  /^npm (?:ERR!|error) (?:Test failed|Lifecycle script)/m,
  /^(?:\[INFO\] )?BUILD FAIL(?:URE$|ED in )/m, // Maven, Gradle
  /^(?:Build FAILED\.$|Failed! +- Failed:)/m, // .NET
  /^(?:FAILURES|ERRORS)!$/m, // PHPUnit
  /^The following tests FAILED:/m, // CTest
  /^make(?:\[\d+\])?: \*\*\* /m,
];

/** Some runners call it a success that they found nothing to run. */
const NO_TESTS = /^(?:Ran 0 tests in |[#ℹ] tests 0$)/m;
const SOME_TESTS = /^(?:Ran|[#ℹ] tests) [1-9]|[1-9]\d* pass(?:ed|ing)/m;

/** Those of a run that passed, besides the ones that an answer may quote. */
const PASSED_SUMMARIES = [
  /^ok {2}\t/m, // Go
  /^OK(?: \(|$)/m, // unittest, PHPUnit
  /^\d+ examples?, 0 failures/m, // RSpec
];

const endOf = (output: unknown) => stripVTControlCharacters(textOf(output).slice(-SUMMARY_MAX_CHARS));
const namesFailure = (end: string) => FAILED_SUMMARIES.some((summary) => summary.test(end));
const runClassOf = (line: string) => orElse(() => readStepRunSignals(line).runClass, 'NONE');
const runsTests = (line: string) => runClassOf(line) === 'TEST';

/** Whether a line was to run tests, and there were none. */
export function foundNoTests(line: unknown, output: unknown): boolean {
  const end = endOf(output);
  return NO_TESTS.test(end) && !SOME_TESTS.test(end) && runsTests(textOf(line));
}

/** Whether a line that ended well ran tests or a build that failed, or tests that aren't there. */
export const hidesFailedRun = (line: unknown, output: unknown): boolean =>
  foundNoTests(line, output) ||
  (HIDES_CODE.test(textOf(line)) &&
    namesFailure(endOf(output)) &&
    ['TEST', 'BUILD'].includes(runClassOf(textOf(line))));

/** Whether a shell line that ended badly ran tests that passed: `npm test; rm -r tmp` has the code of `rm`. */
export function hidesPassedTests(line: unknown, output: unknown): boolean {
  const parts = textOf(line).split(NEXT_COMMAND);
  const last = parts.at(-1)?.replace(/["']\s*$/, '') ?? '';
  if (parts.length === 1 || runsTests(last) || !runsTests(textOf(line))) return false;
  const { passedSummary, failedSummary } = claimPatterns();
  const end = endOf(output);
  const hasPassed = [passedSummary, ...PASSED_SUMMARIES].some((summary) => summary.test(end));
  return hasPassed && !failedSummary.test(end) && !namesFailure(end);
}
