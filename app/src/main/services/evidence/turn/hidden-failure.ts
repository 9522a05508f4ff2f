// What tests say of themselves in their output. In an agent's own shell, which runs next to none, nothing else tells how those
// of `npx playwright test | tail` have ended.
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
  /^ +[1-9]\d* failing$|^ Exception during run: /m, // Mocha
  /^(?:=+ )?(?:\d+ \w+, )*[1-9]\d* (?:failed|errors?)(?:, \d+ \w+)* in [\d.]+s/m, // pytest
  /^FAILED \((?:failures|errors)=/m, // unittest
  /^test result: FAILED|^error: (?:could not compile|test failed|no test target)/m, // Cargo
  /^FAIL(?:\t|$)/m, // Go
  /^ *FAIL +[\w@./-]+\.\w+(?: |$)/m, // Jest, Vitest: a file that can't be loaded has no test that fails.
  /^\d+ examples?, [1-9]\d* failures?/m, // RSpec
  /^npm (?:ERR!|error) (?:Test failed|Lifecycle script)/m,
  /^(?:\[INFO\] )?BUILD FAIL(?:URE$|ED in )/m, // Maven, Gradle
  /^(?:Build FAILED\.$|Failed! +- Failed:)/m, // .NET
  /^(?:FAILURES|ERRORS)!$/m, // PHPUnit
  /^ *ERROR +run failed: command +exited \([1-9]/m, // Turborepo
  /^The following tests FAILED:/m, // CTest
  /^ {2}[1-9]\d* failed$|✖ {2}\d+ of \d+ failed/m, // Playwright, Cypress
  /^(?:make(?:\[\d+\])?|\S*[Mm]akefile:\d+): \*\*\* /m,
];

/** Some runners call it a success that they found nothing to run. */
const NO_TESTS =
  /^(?:Ran 0 tests in |[#ℹ] tests 0$|(?:=+ )?(?:no tests ran|\d+ deselected) in |No test.* found, exiting with code 1$|Error: no test specified$)/m;
const SOME_TESTS = /^(?:Ran|[#ℹ] tests) [1-9]|[1-9]\d* pass(?:ed|ing)/m;

/** Those of a run that passed, besides the ones that an answer may quote. */
const PASSED_SUMMARIES = [
  /^ok {2}\t/m, // Go
  /^OK(?: \(|$)/m, // unittest, PHPUnit
  /^\d+ examples?, 0 failures/m, // RSpec
];

const endOf = (output: unknown) => stripVTControlCharacters(textOf(output).slice(-SUMMARY_MAX_CHARS));
const namesFailure = (end: string) => FAILED_SUMMARIES.some((summary) => summary.test(end));
const signalsOf = (line: string) => orElse(() => readStepRunSignals(line), null);
const runsTests = (line: string) => signalsOf(line)?.runClass === 'TEST';
const isRun = (part: string) => Boolean(signalsOf(part)?.verificationSigns);

/** Whether a line was to run tests, and there were none. */
export function foundNoTests(line: unknown, output: unknown): boolean {
  const end = endOf(output);
  return NO_TESTS.test(end) && !SOME_TESTS.test(end) && runsTests(textOf(line));
}

/** Whether a line that ended well ran tests or a build that failed, or tests that aren't there. */
export function hidesFailedRun(line: unknown, output: unknown): boolean {
  if (foundNoTests(line, output)) return true;
  const text = textOf(line);
  return HIDES_CODE.test(text) && isRun(text) && namesFailure(endOf(output));
}

/** Whether a shell line that ended badly ran tests that passed: `npm test; rm -r tmp` has the code of `rm`. */
export function hidesPassedTests(line: unknown, output: unknown): boolean {
  const text = textOf(line).replace(/["']\s*$/, '');
  const last = text.split(NEXT_COMMAND).at(-1) ?? '';
  return !isRun(last) && signalsOf(textOf(line))?.runsTests === true && saysTestsPassed(output);
}

export function saysTestsPassed(output: unknown): boolean {
  const { passedSummary, failedSummary } = claimPatterns();
  const end = endOf(output);
  const hasPassed = [passedSummary, ...PASSED_SUMMARIES].some((summary) => summary.test(end));
  return hasPassed && !failedSummary.test(end) && !namesFailure(end);
}

/** Whether the first of several test runs passed: `npm test; sed -i s/a/b/ x && npm test`. */
export function firstRunPassed(output: unknown): boolean {
  const text = stripVTControlCharacters(textOf(output));
  const firstOf = (summaries: readonly RegExp[]) =>
    Math.min(...summaries.map((summary) => text.search(summary)).filter((at) => at >= 0));
  return firstOf([claimPatterns().passedSummary, ...PASSED_SUMMARIES]) < firstOf(FAILED_SUMMARIES);
}

/** A check of the whole project, such as of its types or its style. Most say nothing when all is well. */
export const isCheck = (run: string): boolean => /\b(?:tsc|vet|clippy)\b|lint|check|types/.test(run);

const NAMES_FAULT = /error|fail|warn|not ok|[✖✗✘×]/i;

/** The lines in which a run names what is wrong, less their figures. What npm adds is the same for all. */
export const faultsIn = (output: unknown): string[] =>
  endOf(output)
    .split('\n')
    .filter((line) => NAMES_FAULT.test(line) && !/^npm (?:ERR!|error)/.test(line))
    .map((line) => line.replace(/\d+/g, '0').trim());
