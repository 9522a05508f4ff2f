// `npm test 2>&1 | tail` ends with the code of `tail`. What the tests said of themselves then stands only in the output.
import { stripVTControlCharacters } from 'node:util';
import { claimPatterns } from '../../../../control-adapters/claims/claim-patterns.ts';
import { programCallsOf } from '../../../../control-core/commands/program-walk.ts';
import {
  type RunSignals,
  readStepRunSignals,
} from '../../../../control-core/commands/verification-run-signals.ts';
import { textOf } from '../../../../shared/values.ts';
import { orElse } from '../../../core/attempt.ts';
import { lineOnlyRuns } from '../../task-policy/run-kind.ts';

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

/** By Vite and Next.js. Tests of such a build may print the like and pass, so it counts only where a line builds. */
const BUILD_FAILED =
  /^(?:error during build:|> Build error occurred|Failed to (?:compile|type check)\.)$|^Export encountered (?:an )?error/m;

/** What runs say that can't begin, or that break off. A test may print the like, so one that passed outweighs it. */
const CARGO_STOPPED = /^error: (?:.*`|rustup |toolchain )|^Caused by:$/m;
const GO_OR_PNPM_STOPPED =
  /^(?:\s?(?:ELIFECYCLE|ERR_PNPM_RECURSIVE_RUN)(?![\s\S]*^> )|go: go\.mod file not found|vet: \S+\.go:\d|pattern \S+: directory prefix|\S+\.go:\d+:\d+: .*(?:module provid|: Get "))/m;
const PYTEST_STOPPED = /^(?:ImportError while loading conftest|ERROR: usage: .*\[file_or_dir\])/m;
/** A package without tests that doesn't compile fails `go test`, though others pass. A test in `-v` may print the like. */
const GO_NOT_BUILT = /^# \S+\n\S+\.go:\d+:\d+: (?!warning|note)(?<!^=== RUN[\s\S]*)/m;
/** The last line, by npm, Node, Python or the shell. */
const STOPPED_AT_LAST =
  /^(?:npm (?:ERR!|error) |Node\.js v\d|Could not find '|\S*python[\d.]*: No module named |(?:\S*\/)?(?:ba|da|z)?sh:.* not found(?:$|: ))/;
/** `a.c:3:1: error: …`, `a.ts(3,1): error TS2322: …`, `error TS5057: …`, `./a.go:3:1: …` */
const COMPILE_ERROR = /^\S+\d\)?: (?:fatal )?error\b|^error TS\d|^\S+\.go:\d+:\d+: (?!warning|note)/m;
/** By Python and Node, of code that can't be read or that threw an error. A build may also just print Node's version. */
const CODE_STOPPED =
  /^ *[\^~]+\n+(?:\w+: )?(?:Syntax|Indentation|Tab)Error: |^(?: +at |\}).*\n\nNode\.js v[\d.]+$/m;
/** Errors that only a check or a build prints. A plain `a.txt:1: error: …` may come from a test that passed. */
const NAMED_ERRORS = [
  GO_OR_PNPM_STOPPED,
  /^\S+\.go:\d+:\d+: (?!warning|note)/m,
  /^(?:[^\n"'`]*(?:\(\d+,\d+\):|:\d+:\d+ -) )?error TS\d+: /m, // TypeScript
  /^ *This is not the tsc command|(?:^|: )tsc: .*not found/m, // It isn't installed.
  CODE_STOPPED,
  /^Found [1-9]\d* errors?\b|^✖ \d+ problems? \([1-9]/m, // mypy, Ruff, Biome, ESLint
];
/** These lines of Node's runner, Vitest and Go show that the run has reached the tests. `tail` may leave no others. */
const HAS_RUN = /^(?:[#ℹ] duration_ms| +Duration|\? {3}\t)/m;
/** Checks of the whole project, which also name errors that were there before. */
const LOOKS = /\b(?:tsc|vet|clippy)\b|lint|check|types/;
/** These print what the run has said, and next to nothing of their own. */
const REPEATS =
  /^(?:cd|tail|head|e?grep|rg|sed|awk|cat|tee|wc|sort|uniq|cut|tr|echo|printf|true|set|export|test|\[|fi|for|done|sudo|env|time|timeout|nice|ls|find|date|mkdir|rm|git|diff|gofmt)$/;
const ONE_PASSED = /^ *[✓✔]|^ok[ \t]+\S|\.\.\. ok$/m;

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

/** What `go build -gcflags=-m` tells of code that it builds stands where its errors do. */
const GO_REMARK =
  /^\S+\.go:\d+:\d+: (?:can(?:not)? inline|inlining|devirtualizing|leaking|moved to heap|.* (?:does not escape|escapes to heap)).*\n?/gm;

const plain = (text: string) => stripVTControlCharacters(text).replace(GO_REMARK, '');
const endOf = (output: unknown) => plain(textOf(output).slice(-SUMMARY_MAX_CHARS));
const namesFailure = (end: string) => FAILED_SUMMARIES.some((summary) => summary.test(end));
const signalsOf = (line: string) => orElse(() => readStepRunSignals(line), null);
const runsTests = (line: string) => signalsOf(line)?.runClass === 'TEST';
const namesErrors = (output: unknown) => NAMED_ERRORS.some((error) => error.test(plain(textOf(output))));
const isRun = (part: string) => Boolean(signalsOf(part)?.verificationSigns);

/** In `go vet ./... && go test | tail; git status` an error of the first run has kept the second from starting. */
function hasHeldUpNext(line: string, end: string): boolean {
  const body = line.replace(/^\S+ -l?c (['"])(.*)\1$/s, '$2');
  const [chain = '', ...others] = body.split(HIDES_CODE).filter(isRun);
  const runs = chain.split('&&').filter(isRun);
  // With a run in another part of the line, or such a check as the last one, the error may be theirs.
  const isClear = others.length === 0 && runs.length > 1 && !LOOKS.test(runs.at(-1) ?? '');
  return isClear && !HAS_RUN.test(end) && NAMED_ERRORS.some((error) => error.test(end));
}

function hasStoppedEarly(line: string, end: string, { runClass, verificationSigns }: RunSignals): boolean {
  if (runClass === 'BUILD' && BUILD_FAILED.test(end)) return true;
  if (GO_NOT_BUILT.test(end) && !LOOKS.test(line) && lineOnlyRuns(line)) return true;
  if ([ONE_PASSED, SOME_TESTS, claimPatterns().passedSummary].some((passed) => passed.test(end)))
    return false;
  // `go vet` could not compile the code, and a line that only runs things has not mended it since.
  if (hasHeldUpNext(line, end) || (/^vet: /m.test(end) && lineOnlyRuns(line))) return true;
  if (PYTEST_STOPPED.test(end)) return true;
  const programs = programCallsOf(line)?.flatMap(({ program }) => (REPEATS.test(program) ? [] : [program]));
  // `make | tail; ./calc a.txt`: the error may be that of the program that was built.
  if (new Set(programs).size !== 1) return false;
  if (programs?.[0] === 'cargo' && CARGO_STOPPED.test(end)) return true;
  // Of several runs in a line, another may have passed without a word.
  if (verificationSigns !== 1) return false;
  if (GO_OR_PNPM_STOPPED.test(end) || STOPPED_AT_LAST.test(end.trimEnd().split('\n').at(-1) ?? ''))
    return true;
  // A look at all types also names what was wrong in the project before.
  const hasError = COMPILE_ERROR.test(end) || CODE_STOPPED.test(end);
  return runClass === 'BUILD' && !/\btsc\b/.test(line) && hasError;
}

/** Whether a line was to run tests, and there were none. */
export function foundNoTests(line: unknown, output: unknown): boolean {
  const end = endOf(output);
  return NO_TESTS.test(end) && !SOME_TESTS.test(end) && runsTests(textOf(line));
}

/** Whether a line that ended well ran tests or a build that failed, or tests that aren't there. */
export function hidesFailedRun(line: unknown, output: unknown): boolean {
  if (foundNoTests(line, output)) return true;
  const signals = HIDES_CODE.test(textOf(line)) ? signalsOf(textOf(line)) : null;
  if (!signals || !['TEST', 'BUILD'].includes(signals.runClass)) return false;
  const end = endOf(output);
  return namesFailure(end) || hasStoppedEarly(textOf(line), end, signals);
}

/** It says nothing when the types are right, and names each error. */
const CHECKS_TYPES = /^[^>]*\b(?:vue-)?tsc\b(?:[^>]|2>&1)*$/;

/**
 * Whether a shell line that ended badly ran tests that passed: `npm test; rm -r tmp` has the code of `rm`. Beside them
 * it may have checked the types.
 */
export function hidesPassedTests(line: unknown, output: unknown): boolean {
  const parts = textOf(line).split(NEXT_COMMAND);
  const last = parts.at(-1)?.replace(/["']\s*$/, '') ?? '';
  if (parts.length === 1 || isRun(last) || !signalsOf(textOf(line))?.runsTests) return false;
  const others = parts.filter((part) => isRun(part) && !runsTests(part));
  if (others.length > 0 && (namesErrors(output) || !others.every((part) => CHECKS_TYPES.test(part))))
    return false;
  return saysTestsPassed(output);
}

export function saysTestsPassed(output: unknown): boolean {
  const { passedSummary, failedSummary } = claimPatterns();
  const end = endOf(output);
  const hasPassed = [passedSummary, ...PASSED_SUMMARIES].some((summary) => summary.test(end));
  return hasPassed && !failedSummary.test(end) && !namesFailure(end);
}

/** Whether the first of several test runs passed: `npm test; sed -i s/a/b/ x && npm test`. */
export function firstRunPassed(output: unknown): boolean {
  const text = plain(textOf(output));
  const firstOf = (summaries: readonly RegExp[]) =>
    Math.min(...summaries.map((summary) => text.search(summary)).filter((at) => at >= 0));
  return firstOf([claimPatterns().passedSummary, ...PASSED_SUMMARIES]) < firstOf(FAILED_SUMMARIES);
}

/** A check of the whole project, such as of its types or its style. Most say nothing when all is well. */
export const isCheck = (run: string): boolean => LOOKS.test(run);

const NAMES_FAULT = /error|fail|warn|not ok|[✖✗✘×]/i;

/** The lines in which a run names what is wrong, less their figures. What npm adds is the same for all. */
export const faultsIn = (output: unknown): string[] =>
  endOf(output)
    .split('\n')
    .filter((line) => NAMES_FAULT.test(line) && !/^npm (?:ERR!|error)/.test(line))
    .map((line) => line.replace(/\d+/g, '0').trim());
