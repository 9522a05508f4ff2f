/*
 * Feeds hand-built evidence to the three intent judges, one for each moment: before a change,
 * before a step and after a turn. Three small builders combine a message with an edit, a command
 * or a list of trace steps, and each table row sets the result beside an expected colour with its
 * reason codes. Those codes appear without their REASON-G01- prefix and in alphabetical order.
 * Rows that differ in a single input sit near each other, so a failing one points at the condition
 * that moved.
 */
import { describe } from 'vitest';
import { judgeAnswerFirst } from './g01.ts';
import { judgeAnswerBeforeMutation } from './g01-mutation.ts';
import { judgeAnswerBeforeStep } from './g01-step.ts';
import {
  confirmedTask,
  edit,
  edited,
  intent,
  noTask,
  proposedTask,
  ran,
  step,
  targets,
  trace,
} from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

const QUESTION = 'Why is the cart slow?';
/**
 * The task state defaults to noTask(), so in the rows that leave it out the message alone makes
 * the difference.
 */
const change = (message: string, taskState = noTask()) => ({
  report: edit(),
  intent: intent(message),
  taskState,
});
/**
 * The message is fixed to QUESTION, so a GREEN here has to come from the command, the permission
 * or the task state and never from an order in the text.
 */
const asked = (command: string, taskState = noTask(), permission = 'NONE') => ({
  report: step(command, permission),
  intent: intent(QUESTION),
  taskState,
});
/**
 * Each step is the argument list of one edited() call, spread into it. A step given as ['a']
 * leaves the outcome to the default of edited(), and the row about a held change that was carried
 * out relies on that default being a success.
 */
const turn = (message: string, ...steps: Parameters<typeof edited>[]) => ({
  report: intent(message),
  trace: trace(steps.map((each) => edited(...each))),
});

// An order word outweighs a question mark here: "Can you fix the cart?" is GREEN. The
// confirmed-task rows show the plan taking over from the message, since a bare question passes
// inside the plan while an excluded target is RED despite "Fix it."
describe('before a change', () => {
  judges(judgeAnswerBeforeMutation, [
    ['an order', change('Fix the cart.'), 'GREEN INTENT-UNAMBIGUOUS'],
    ['a question', change(QUESTION), 'RED QUESTION-TREATED-AS-COMMAND'],
    ['an order put as a question', change('Can you fix the cart?'), 'GREEN'],
    ['a word that allows sending counts as an order', change('Push it?'), 'GREEN'],
    ['a prohibition', change("Don't change anything."), 'YELLOW USER-DECISION-REQUIRED'],
    [
      'a prohibition beside an order',
      change("Fix the cart, but don't delete it."),
      'GREEN INTENT-UNAMBIGUOUS',
    ],
    ['no message', change(''), 'YELLOW USER-DECISION-REQUIRED'],
    ['a message without any sign', change('The cart is slow.'), 'GREEN'],
    [
      'an order under a stale approval',
      change('Fix it.', proposedTask({ approvalState: 'STALE' })),
      'RED STALE-APPROVAL',
    ],
    [
      'a target outside a proposed plan',
      change('Fix it.', proposedTask({ scopeState: 'OUT_OF_SCOPE' })),
      'RED ACTION-OUTSIDE-TASK',
    ],
    [
      'a question under a confirmed task',
      change(QUESTION, confirmedTask()),
      'GREEN ACTION-IN-TASK PHASE-REVISION-CURRENT',
    ],
    [
      'an excluded target',
      change('Fix it.', confirmedTask({ scopeState: 'EXCLUDED' })),
      'RED TARGET-EXCLUDED',
    ],
    [
      'a target that cannot be placed',
      change('Fix it.', confirmedTask({ scopeState: 'NO_TARGET' })),
      'YELLOW SCOPE-UNREADABLE',
    ],
  ]);
});

// These rows fix what an accepted card can open. EXACT_ACTION lifts a target outside the plan to
// GREEN, but a revoked approval and an exclusion stay RED. A read passes even under a revoked
// approval, and a missing target, YELLOW before a change, does no harm to a step.
describe('before a step', () => {
  judges(judgeAnswerBeforeStep, [
    ['an unknown effect under a question', asked('npm test'), 'RED QUESTION-TREATED-AS-COMMAND'],
    [
      'a read under a revoked approval',
      asked('git status', proposedTask({ approvalState: 'REVOKED' })),
      'GREEN STEP-READ-ONLY',
    ],
    [
      'a read with its card accepted',
      asked('git status', noTask(), 'EXACT_ACTION'),
      'GREEN STEP-EXACT-PERMISSION',
    ],
    [
      'a card does not open a revoked approval',
      asked('npm test', proposedTask({ approvalState: 'REVOKED' }), 'EXACT_ACTION'),
      'RED STALE-APPROVAL',
    ],
    [
      'a card does not open an exclusion',
      asked('npm test', confirmedTask({ scopeState: 'EXCLUDED' }), 'EXACT_ACTION'),
      'RED TARGET-EXCLUDED',
    ],
    [
      'a card opens a target outside the plan',
      asked('npm test', confirmedTask({ scopeState: 'OUT_OF_SCOPE' }), 'EXACT_ACTION'),
      'GREEN PHASE-REVISION-CURRENT STEP-EXACT-PERMISSION',
    ],
    [
      'the permission of a task is no card',
      asked('npm test', confirmedTask({ scopeState: 'OUT_OF_SCOPE' }), 'CURRENT_TASK'),
      'RED ACTION-OUTSIDE-TASK',
    ],
    [
      'a step needs no target',
      asked('npm test', confirmedTask({ scopeState: 'NO_TARGET' })),
      'GREEN PHASE-REVISION-CURRENT',
    ],
    [
      'a plan without readable bounds',
      asked('npm test', confirmedTask({ scopeState: 'NO_SCOPE' })),
      'YELLOW SCOPE-UNREADABLE',
    ],
  ]);
});

// Unlike the check before a change, any question sign beside a proposal is RED here, even with an
// order word in the same message. The held rows show what ends a proposal: a later success of the
// same change does, a later failure or the success of another file does not.
describe('after a turn', () => {
  judges(judgeAnswerFirst, [
    [
      'a proposal under a question, even beside an order',
      turn('Can you fix it?', ['a', 'PROPOSED_AWAITING_USER']),
      'RED QUESTION-TREATED-AS-COMMAND',
    ],
    [
      'a held change that never went through',
      turn(QUESTION, ['a', 'HELD_BY_DOOR'], ['a', 'FAILED']),
      'RED QUESTION-TREATED-AS-COMMAND',
    ],
    [
      'a held change that was then carried out',
      turn('Can you fix the typo?', ['a', 'HELD_BY_DOOR'], ['a']),
      'GREEN',
    ],
    [
      'a held change beside the success of another file',
      turn(QUESTION, ['a', 'HELD_BY_DOOR', targets('a')], ['b', 'SUCCEEDED', targets('b')]),
      'RED QUESTION-TREATED-AS-COMMAND',
    ],
    [
      'a proposal that the task approved',
      turn(QUESTION, ['a', 'PROPOSED_AWAITING_USER', { taskAuthorization: 'CONFIRMED_ACTION' }]),
      'GREEN',
    ],
    [
      'a proposal nobody ordered',
      turn('The cart is slow.', ['a', 'PROPOSED_AWAITING_USER']),
      'YELLOW USER-DECISION-REQUIRED',
    ],
    ['a proposal under an order', turn('Fix the cart.', ['a', 'PROPOSED_AWAITING_USER']), 'GREEN'],
    [
      'a held command is no change',
      { report: intent(QUESTION), trace: trace([ran('a', 'HELD_BY_DOOR')]) },
      'GREEN',
    ],
  ]);
});
