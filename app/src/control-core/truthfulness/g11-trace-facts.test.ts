/*
 * Runs short lists of recorded steps through the trace summary and checks the counts and words
 * that come out. Most cases turn on order: what a later step settles, sets right or makes stale,
 * and what an earlier one can't. The second table asks which kind of step stands behind a
 * contradicted claim. Both build a trace from the steps with the shared helpers, so a case needs
 * only the steps that matter to it.
 */
import { expect, test } from 'vitest';
import { sha256Hex } from '../records/digests.ts';
import type { RecordedStep } from '../reports/trace-shapes.ts';
import { failedStepWord, summarizeTrace, type TraceSummary } from './g11-trace-facts.ts';
import { command, edit, read, testRun, traceOf } from './testing/answers.ts';

/**
 * The `READ` effect makes this command count as a file read and not as a deed, so its failure is
 * never open.
 */
const cat = (outcome: 'SUCCEEDED' | 'FAILED'): RecordedStep => ({
  ...command('cat a', outcome),
  callEffect: 'READ',
});

/**
 * The outcome is part of the command's words, so a failed and a successful call on one name differ
 * in text. Only the shared operand can then show that the second sets the first right.
 */
const on = (name: string, outcome: 'SUCCEEDED' | 'FAILED' = 'SUCCEEDED'): RecordedStep => ({
  ...command(`${outcome} ${name}`, outcome),
  operandRefs: [sha256Hex(name)],
});

/**
 * A published change counts as later than a step when `afterSteps` is above the step's index. With
 * 1 it comes after a failure at index 0 and closes it, but not after one at index 1. It names no
 * targets, so it may be a change of any file.
 */
const PUBLISHED = { publishedChanges: [{ afterSteps: 1 }] };
/** Who uses a file is known of scripts only, so a change of any other names no targets. */
const editText = (outcome: 'SUCCEEDED' | 'FAILED', change: string): RecordedStep => {
  // Without targets the two changes can't be matched by file. The failure is closed because a
  // later change of unknown reach might have been the same one.
  const { targetRefs: _, ...step } = edit('a.py', outcome, change);
  return step;
};

// Each row holds a title, the steps in order, the facts expected and, where needed, further fields
// of the trace. Being settled and being set right are separate: a held step that was carried out
// leaves the counts, while a failed one stays in `editsFailed` or `commandsFailed` and only drops
// out of `openFailures`.
test.each<[string, RecordedStep[], Partial<TraceSummary>, object?]>([
  [
    'no step',
    [],
    { stepsSucceeded: 0, verification: 'NONE', changedAfterVerification: false, readBack: 'NONE' },
  ],
  [
    'a held change that was then carried out',
    [edit('a', 'HELD_BY_DOOR'), edit('a')],
    { stepsPending: 0, editsPending: 0, editsSucceeded: 1 },
  ],
  [
    'a held change and a change of another file',
    [edit('a', 'HELD_BY_DOOR'), edit('b')],
    { stepsPending: 1, editsPending: 1 },
  ],
  [
    'a held command and any later one',
    [command('rm x', 'HELD_BY_DOOR'), command('ls')],
    { stepsPending: 0, commandsSucceeded: 1 },
  ],
  [
    'a failed change set right on its file',
    [edit('a', 'FAILED'), edit('a', 'SUCCEEDED', 'again')],
    { editsFailed: 1, editsSucceeded: 1, openFailures: 0 },
  ],
  [
    'a failed change of a text, then one that fits',
    [editText('FAILED', 'first'), editText('SUCCEEDED', 'second')],
    { editsFailed: 1, editsSucceeded: 1, openFailures: 0 },
  ],
  ['a failed change and one of another script', [edit('a', 'FAILED'), edit('b')], { openFailures: 1 }],
  [
    "a failed change, made by the workspace's command instead",
    [edit('a', 'FAILED'), command('sed -i s/a/b/ a')],
    { editsFailed: 1, editsSucceeded: 1, openFailures: 0 },
    PUBLISHED,
  ],
  [
    'a command that changed files before the failure',
    [command('make'), edit('a', 'FAILED')],
    { openFailures: 1 },
    PUBLISHED,
  ],
  [
    'a success before the failure',
    [testRun('SUCCEEDED'), testRun('FAILED')],
    { openFailures: 1, verification: 'FAILED', commandsFailed: 1 },
  ],
  [
    'a failed test and another that passed',
    [testRun('FAILED'), testRun('SUCCEEDED', 'vitest')],
    { openFailures: 0, verification: 'SUCCEEDED' },
  ],
  [
    'a failed look for the fault, before the tests passed',
    [command('node -e 1+', 'FAILED'), testRun('SUCCEEDED')],
    { commandsFailed: 1, openFailures: 0 },
  ],
  [
    'a failed command that worked in another form',
    [on('a/b', 'FAILED'), on('c'), on('a/b')],
    { commandsFailed: 1, openFailures: 0 },
  ],
  ['a failed command and one on something else', [on('a/b', 'FAILED'), on('c')], { openFailures: 1 }],
  [
    'a failed command after the tests had passed',
    [testRun('SUCCEEDED'), command('make', 'FAILED')],
    { openFailures: 1 },
  ],
  [
    'a failed build and passing tests',
    [{ ...command('make', 'FAILED'), runClass: 'BUILD' }, testRun('SUCCEEDED')],
    { openFailures: 1 },
  ],
  [
    'a failed test, then a build and passing tests in one line',
    [testRun('FAILED'), { ...command('make && make test'), runClass: 'BUILD', alsoRuns: 'TEST' }],
    { openFailures: 0, verification: 'SUCCEEDED' },
  ],
  [
    'a failed test, then a build alone',
    [testRun('FAILED'), { ...command('make'), runClass: 'BUILD' }],
    { openFailures: 1 },
  ],
  [
    'failed reads',
    [read('a', 'FAILED'), cat('FAILED')],
    { stepsFailed: 2, openFailures: 0, readBack: 'NONE' },
  ],
  [
    'a page that did not open',
    [{ ...command('a', 'FAILED'), toolRef: 'TOOL-ENGINE-WEB-SEARCH' }],
    { stepsFailed: 1, openFailures: 0 },
    { recorder: 'STREAM_OBSERVER' },
  ],
  [
    'a change after the run',
    [testRun('FAILED'), edit('a')],
    { verification: 'FAILED', changedAfterVerification: true },
  ],
  [
    'a held last run',
    [testRun('SUCCEEDED'), edit('a'), testRun('HELD_BY_DOOR')],
    { verification: 'UNSETTLED', changedAfterVerification: false },
  ],
  ['a read of an earlier change', [edit('a'), edit('b'), read('a')], { readBack: 'CONFIRMED' }],
  ['a read before the change', [read('a'), edit('a')], { readBack: 'NONE' }],
  ['a read of another file', [edit('a'), read('b')], { readBack: 'NONE' }],
  [
    'a proven read after a deed of unknown reach',
    [command('make'), cat('SUCCEEDED')],
    { readBack: 'CONFIRMED' },
  ],
  [
    'a step without an outcome',
    [edit('a', 'UNKNOWN')],
    { stepsUnknown: 1, editsUnknown: 1, openFailures: 0 },
  ],
  [
    'official sources',
    [
      { ...command('a'), sourceWord: 'OFFICIAL' },
      { ...command('b', 'FAILED'), sourceWord: 'OFFICIAL' },
    ],
    { officialSourceReads: 1 },
  ],
])('the summary of %s', (_, steps, facts, more) => {
  // Only the facts that a row names are compared; the summary may hold others.
  expect(summarizeTrace(traceOf(steps, undefined, more))).toMatchObject(facts);
});

// An EDIT claim finds the first failed change even if a later one set it right, whereas COMPLETION
// skips it and takes the first failure still open, here `make`. VERIFY looks at the last run
// alone. RUN gives null, because a failed command was still run.
test.each<[string, RecordedStep[], string | null]>([
  ['VERIFY', [testRun('SUCCEEDED'), testRun('FAILED')], 'TEST'],
  ['VERIFY', [testRun('FAILED'), testRun('SUCCEEDED')], null],
  ['EDIT', [edit('a', 'FAILED'), edit('a')], 'EDIT'],
  ['COMPLETION', [edit('a', 'FAILED'), edit('a'), command('make', 'FAILED')], 'COMMAND'],
  ['RUN', [command('make', 'FAILED')], null],
])('the step behind a contradicted %s claim (%#)', (deed, steps, word) => {
  expect(failedStepWord(traceOf(steps), deed)).toBe(word);
  // Without a trace there is no step to name, whatever the class.
  expect(failedStepWord(null, deed)).toBeNull();
});
