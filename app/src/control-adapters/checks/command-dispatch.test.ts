/*
 * Runs both command judges over tables of cases, each a name, the evidence and the expected colour
 * with its reason codes. The codes are written without their REASON and guard prefix. Cases start
 * from the default evidence and override single facts, so a changed colour can be traced to the
 * fact named in the row.
 */
import { describe } from 'vitest';
import { MISSING } from '../../control-core/reports/command-dispatch-report.ts';
import { judgeBoundCommandSandbox, judgeConfirmedCommandSource } from './command-dispatch.ts';
import { dispatch } from './testing/evidence.ts';
import { judges } from './testing/rows.ts';

/**
 * No confirmed source, yet nothing is published: the permission alone then decides between green
 * and yellow.
 */
const UNTASKED = { confirmedSource: false, nothingPublished: true };

describe('the source of a command', () => {
  judges(judgeConfirmedCommandSource, [
    ['a confirmed task', dispatch(), 'GREEN'],
    ['a bound run that publishes nothing', dispatch(UNTASKED), 'GREEN COMMAND-CHANGES-NOTHING'],
    [
      'the same without its permission',
      dispatch({ ...UNTASKED, permissionBound: false }),
      'YELLOW COMMAND-SOURCE-UNCONFIRMED',
    ],
    ['no facts at all', dispatch(MISSING), 'YELLOW COMMAND-SOURCE-UNCONFIRMED'],
  ]);
});

// Missing facts turn this judge red, where the source judge only turns yellow. The last row shows
// that reds which hold together are reported together.
describe('its cage', () => {
  judges(judgeBoundCommandSandbox, [
    ['proven', dispatch(), 'GREEN ACTION-VERB-EXPLICIT COMMAND-DISPATCH-PROVEN EXACT-AUTHORITY-SCOPE'],
    [
      'a granted network and an unreadable verb',
      dispatch({ networkDenied: false, networkGranted: true, verbState: 'UNREADABLE' }),
      'GREEN COMMAND-DISPATCH-PROVEN EXACT-AUTHORITY-SCOPE',
    ],
    ['no facts at all', dispatch(MISSING), 'RED COMMAND-DISPATCH-UNPROVEN'],
    ['an undecided network', dispatch({ networkDenied: false }), 'RED COMMAND-DISPATCH-UNPROVEN'],
    ['an old lease', dispatch({ leaseCurrent: false }), 'RED COMMAND-DISPATCH-UNPROVEN'],
    ['more than the working copy', dispatch({ workingCopyOnly: false }), 'RED COMMAND-DISPATCH-UNPROVEN'],
    ['a hidden verb', dispatch({ verbState: 'HIDDEN' }), 'RED HIDDEN-VERB'],
    [
      'disguised and unbound',
      dispatch({ verbState: 'OBFUSCATED', permissionBound: false }),
      'RED ACTION-OBFUSCATED COMMAND-DISPATCH-UNPROVEN',
    ],
  ]);
});
