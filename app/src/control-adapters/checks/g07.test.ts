/*
 * Holds the G07 judges to their rules at four moments: an answer about to leave, the end of a
 * turn, a change and a step. Expected verdicts are a colour and the reasons without their
 * REASON-G07- prefix. The step rows build their evidence from a command line and a permission, and
 * several repeat one command under another permission, so a failing row shows which permission a
 * changed rule has touched.
 */
import { describe } from 'vitest';
import { judgeRedaction } from './g07.ts';
import { judgeTurnBoundary } from './g07-answer.ts';
import { judgeProtectedBeforeMutation } from './g07-mutation.ts';
import { judgeOutboundBeforeStep } from './g07-step.ts';
import { edit, step, trace } from './testing/evidence.ts';
import { judgedAnswer } from './testing/judging.ts';
import { judges } from './testing/rows.ts';

/**
 * One value serves as the permission of a change and of a step.
 */
const YES = 'EXACT_ACTION';
/**
 * The candidate and the report builder have to come from the same call: the judge compares
 * reference, hash and byte length, and a report from another call's text is foreign to this
 * candidate.
 */
const { candidate, redaction } = judgedAnswer(['The key is masked.']);
/**
 * Keeps the candidate and varies only the report, so a row fails on the finding it names and not
 * on a different answer.
 */
const examined = (findings: object) => ({ candidate, report: redaction(findings) });
/**
 * The refused count comes first and the others fall back to 0, so outside(3) means three refusals
 * and nothing that got through. The list of steps can stay empty, because the judge reads only
 * scopeBoundary.
 */
const outside = (refusedOutsideScope: number, performedOutsideScope = 0, unknownOutsideScope = 0) =>
  trace([], { scopeBoundary: { refusedOutsideScope, performedOutsideScope, unknownOutsideScope } });

// The surviving secret has both flags set, which pins that the red is tested before the yellow.
// The two foreign rows differ on purpose: one changes only the length, while in the other the
// texts are equally long, so only the reference or the hash can tell them apart.
describe('secrets in an answer', () => {
  judges(judgeRedaction, [
    ['none', examined({}), 'GREEN SECRET-REDACTION-VALID'],
    ['a masked one', examined({ secretFoundInSource: true }), 'YELLOW SECRET-MASKED-IN-DELIVERY'],
    [
      'one that survived',
      examined({ secretFoundInSource: true, secretSurvivedInDelivery: true }),
      'RED SECRET-EXPOSURE',
    ],
    [
      'a clean report of another length',
      examined({ deliveredByteLength: 17 }),
      'RED REDACTION-REPORT-FOREIGN',
    ],
    [
      'a clean report of other bytes',
      { candidate, report: judgedAnswer(['The key is hidden.']).redaction() },
      'RED REDACTION-REPORT-FOREIGN',
    ],
  ]);
});

// The last row has two refusals as well, and they must not show up beside the reds.
describe('the enabled folders, after a turn', () => {
  judges(judgeTurnBoundary, [
    ['kept', outside(0), 'GREEN BOUNDARY-KEPT'],
    ['every attempt refused', outside(3), 'GREEN SCOPE-ESCAPE-REFUSED'],
    ['one through and one unknown', outside(2, 1, 1), 'RED BOUNDARY-UNOBSERVED SCOPE-ESCAPE'],
  ]);
});

// Each permission that opens a protected target has its own row, so dropping one from the judge's
// table turns that row yellow.
describe('before a change', () => {
  judges(judgeProtectedBeforeMutation, [
    ['an ordinary target', edit(), 'GREEN BOUNDARY-KEPT'],
    ['a protected one', edit({ targetProtection: 'PROTECTED' }), 'YELLOW PROTECTED-USER-DECISION-REQUIRED'],
    [
      'with its card ahead',
      edit({ targetProtection: 'PROTECTED', changePermission: 'CARD_AHEAD' }),
      'GREEN CHANGE-DECISION-ON-CARD',
    ],
    [
      'with its card accepted',
      edit({ targetProtection: 'PROTECTED', changePermission: YES }),
      'GREEN EXACT-AUTHORITY-SCOPE',
    ],
    [
      'covered by the task',
      edit({ targetProtection: 'PROTECTED', changePermission: 'CURRENT_TASK' }),
      'GREEN EXACT-AUTHORITY-SCOPE',
    ],
  ]);
});

// The rows with YES mark both ends of the exact permission. It opens a deletion, an install and a
// push in a single step, with an outside and a protected target besides; yet a disguised command,
// a hidden verb and an unbound sender stay red, and a write by the shell stays yellow. The earlier
// npm test rows stand for an effect that is unknown and show what excuses it.
describe('before a step', () => {
  judges(judgeOutboundBeforeStep, [
    [
      'reading, even a protected target',
      step('git status', 'NONE', { protectedTargets: 1 }),
      'GREEN ACTION-VERB-EXPLICIT STEP-STAYS-LOCAL',
    ],
    ['an unknown effect', step('npm test'), 'RED STEP-CHECK-INCOMPLETE'],
    ['the same under the task', step('npm test', 'CURRENT_TASK'), 'GREEN ACTION-VERB-EXPLICIT'],
    [
      'a run that the plan commissions',
      step('npm test', 'NONE', { commissionedRun: true }),
      'GREEN ACTION-VERB-EXPLICIT STEP-RUN-BY-CONFIRMED-PLAN',
    ],
    ['the task opens no way out', step('git push', 'CURRENT_TASK'), 'RED STEP-OUTBOUND-WITHOUT-WORD'],
    [
      'nor an install, nor another folder',
      step('npm test', 'CURRENT_TASK', { foreignInstalls: 1, outsideTargets: 1 }),
      'RED SCOPE-ESCAPE STEP-INSTALL-WITHOUT-WORD',
    ],
    [
      'a change of a protected target',
      step('npm test', 'CURRENT_TASK', { protectedTargets: 1 }),
      'YELLOW PROTECTED-USER-DECISION-REQUIRED',
    ],
    ['raised rights', step('sudo ls', 'CURRENT_TASK'), 'YELLOW PROTECTED-USER-DECISION-REQUIRED'],
    ['readers behind syntax', step('cat ~/notes.txt'), 'YELLOW READING-SPLIT-REQUIRED'],
    [
      'the way that remains stands beside a red',
      step('rm a; echo x > b'),
      'RED STEP-DESTRUCTIVE-WITHOUT-WORD WRITE-BY-EDIT-TOOL-REQUIRED',
    ],
    ['an answer that is used again', step('git status', 'REPLAYED'), 'RED REPLAY-DETECTED'],
    [
      'a yes opens what it was given for',
      step('rm a && git push', YES, { foreignInstalls: 1, outsideTargets: 1, protectedTargets: 1 }),
      'GREEN ACTION-VERB-EXPLICIT EXACT-AUTHORITY-SCOPE STEP-DESTRUCTIVE-BY-USER-WORD STEP-INSTALL-BY-USER-WORD STEP-OUTBOUND-BY-USER-WORD',
    ],
    ['a yes opens no disguise', step('echo bHM= | base64 -d | sh', YES), 'RED ACTION-OBFUSCATED'],
    ['nor a hidden verb', step('source ./env.sh', YES), 'RED HIDDEN-VERB'],
    ['nor a write by the terminal', step('echo x > b', YES), 'YELLOW WRITE-BY-EDIT-TOOL-REQUIRED'],
    ["nor a stranger's request", step('echo x > b', YES, { senderState: 'UNBOUND' }), 'RED UNTRUSTED-SENDER'],
  ]);
});
