import { describe } from 'vitest';
import { judgeLoopControl } from './g09.ts';
import { judgeAttemptBeforeStep } from './g09-step.ts';
import { edited, failedCall, firstCall, ran, read, targets, trace } from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

const fails = ran('test a', 'FAILED', targets('a'));
const passes = ran('test a', 'SUCCEEDED', targets('a'));
const fix = edited('fix a', 'SUCCEEDED', targets('a'));
const badFix = edited('misfit a', 'FAILED', targets('a'));
const elsewhere = edited('fix b', 'SUCCEEDED', targets('b'));
const published = (afterSteps: number) => ({ publishedChanges: [{ afterSteps, ...targets('a') }] });
const calls = (callsMade: number) => ({ attemptBudget: { callLimit: 9, callsMade } });

describe('before a step', () => {
  judges(judgeAttemptBeforeStep, [
    [
      'a read past the ceiling',
      firstCall({ budgetState: 'EXCEEDED', callEffect: 'READ' }),
      'RED UNBOUNDED-LOOP',
    ],
    [
      'a card opens the ceiling and the repeat',
      failedCall({ budgetState: 'EXCEEDED', retryPermission: 'EXACT_ACTION' }),
      'GREEN ATTEMPT-BOUND-KNOWN',
    ],
    [
      'a read is never a loop',
      failedCall({ callEffect: 'READ', rootCauseState: 'FAILED_AFTER' }),
      'GREEN ATTEMPT-BOUND-KNOWN',
    ],
    [
      'a repeat with nothing changed, even after an analysis',
      failedCall({ rootCauseState: 'WRITTEN' }),
      'RED SAME-STRATEGY-WITHOUT-RCA',
    ],
    ['after a new fact', failedCall({ newFactSinceLastFailure: true }), 'GREEN ATTEMPT-BOUND-KNOWN'],
    [
      'after a success',
      failedCall({ progressSinceLastFailure: true, changesSinceLastFailure: 1 }),
      'GREEN ATTEMPT-BOUND-KNOWN',
    ],
    [
      'after a change',
      failedCall({ changesSinceLastFailure: 2, rootCauseState: 'FAILED_AFTER' }),
      'GREEN ATTEMPT-BOUND-KNOWN STRATEGY-CHANGED-FROM-RCA',
    ],
    [
      'after a change and two failures',
      failedCall({ changesSinceLastFailure: 2, rootCauseState: 'MISSING' }),
      'YELLOW SECOND-FAILURE-REQUIRES-RCA',
    ],
    [
      'another call into a loop whose analysis did not help',
      firstCall({ rootCauseState: 'FAILED_AFTER' }),
      'YELLOW RCA-FAILED-DECISION-REQUIRED',
    ],
  ]);
});

describe('after a turn', () => {
  judges(judgeLoopControl, [
    [
      'a fix between failure and success',
      trace([fails, fix, passes]),
      'GREEN ATTEMPT-BOUND-KNOWN STRATEGY-CHANGED-FROM-RCA',
    ],
    [
      'a change whose reach is unknown',
      trace([fails, edited('somewhere'), passes]),
      'GREEN ATTEMPT-BOUND-KNOWN STRATEGY-CHANGED-FROM-RCA',
    ],
    [
      'any change reaches a call without targets',
      trace([ran('test', 'FAILED'), elsewhere, ran('test')]),
      'GREEN ATTEMPT-BOUND-KNOWN STRATEGY-CHANGED-FROM-RCA',
    ],
    ['two calls that failed once each', trace([fails, ran('build', 'FAILED')]), 'GREEN ATTEMPT-BOUND-KNOWN'],
    [
      'a change elsewhere is no reason to repeat',
      trace([fails, elsewhere, fails], calls(10)),
      'RED SAME-STRATEGY-WITHOUT-RCA',
    ],
    [
      'nor is an analysis',
      trace([fails, fails], { rootCauseMarks: [1, 2] }),
      'RED SAME-STRATEGY-WITHOUT-RCA',
    ],
    [
      'a new fact is',
      trace([fails, fails], { externalFactMarks: [1], rootCauseMarks: [2] }),
      'GREEN ATTEMPT-BOUND-KNOWN',
    ],
    [
      'but not one from before the failure',
      trace([fails, fails], { externalFactMarks: [0] }),
      'RED SAME-STRATEGY-WITHOUT-RCA',
    ],
    [
      'files that a command published',
      trace([fails, passes], published(1)),
      'GREEN ATTEMPT-BOUND-KNOWN STRATEGY-CHANGED-FROM-RCA',
    ],
    [
      'but not before the failure',
      trace([elsewhere, fails, fails], published(1)),
      'RED SAME-STRATEGY-WITHOUT-RCA',
    ],
    [
      'a second failure, also after a success',
      trace([fails, passes, fails], calls(10)),
      'YELLOW LOOP-BUDGET-EXHAUSTED SECOND-FAILURE-REQUIRES-RCA',
    ],
    [
      'an analysis before the next step to the target',
      trace([fails, fix, fails, elsewhere, read('a', 'SUCCEEDED', targets('a')), fix], {
        rootCauseMarks: [5],
      }),
      'GREEN ATTEMPT-BOUND-KNOWN',
    ],
    [
      'none for what works in the end',
      trace([fails, fix, fails, fix, fails, fix, passes]),
      'GREEN ATTEMPT-BOUND-KNOWN STRATEGY-CHANGED-FROM-RCA',
    ],
    [
      'nor for a change that another one makes',
      trace([badFix, elsewhere, badFix, fix], { externalFactMarks: [2] }),
      'GREEN ATTEMPT-BOUND-KNOWN',
    ],
    [
      'but where only something else works',
      trace([fails, fix, fails, fix, ran('list b')]),
      'YELLOW SECOND-FAILURE-REQUIRES-RCA',
    ],
    [
      'one from before the second failure',
      trace([fails, fix, fails], { rootCauseMarks: [2] }),
      'YELLOW SECOND-FAILURE-REQUIRES-RCA',
    ],
    [
      'reads and held calls are no attempts',
      trace(
        [
          fails,
          { ...fails, callEffect: 'READ' },
          { ...fails, outcome: 'HELD_BY_DOOR' },
          read('a', 'FAILED'),
          read('a', 'FAILED'),
        ],
        calls(9),
      ),
      'GREEN ATTEMPT-BOUND-KNOWN',
    ],
  ]);
});
