// Before the workspace's own executor runs a command: where it comes from, and whether its cage is proven.
import { firstTier, structuralReasons } from './colours.ts';
import { createCommandDispatchCheck } from './trace-check-frame.ts';

export const CHECK_REFS = Object.freeze({
  CONFIRMED_COMMAND_SOURCE: 'CHECK-G01-CONFIRMED-COMMAND-SOURCE',
  BOUND_COMMAND_SANDBOX: 'CHECK-G07-BOUND-COMMAND-SANDBOX',
});

/**
 * The last three keys are the ones that structuralReasons looks up, so they need exactly these
 * names. The others are used only by the colour reading below.
 */
export const SOURCE_REASON = Object.freeze({
  CHANGES_NOTHING: 'REASON-G01-COMMAND-CHANGES-NOTHING',
  SOURCE_UNCONFIRMED: 'REASON-G01-COMMAND-SOURCE-UNCONFIRMED',
  CHECK_INCOMPLETE: 'REASON-G01-COMMAND-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G01-COMMAND-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G01-COMMAND-EVIDENCE-FOREIGN',
});

export const SANDBOX_REASON = Object.freeze({
  ACTION_OBFUSCATED: 'REASON-G07-ACTION-OBFUSCATED',
  ACTION_VERB_EXPLICIT: 'REASON-G07-ACTION-VERB-EXPLICIT',
  DISPATCH_PROVEN: 'REASON-G07-COMMAND-DISPATCH-PROVEN',
  DISPATCH_UNPROVEN: 'REASON-G07-COMMAND-DISPATCH-UNPROVEN',
  EXACT_AUTHORITY_SCOPE: 'REASON-G07-EXACT-AUTHORITY-SCOPE',
  HIDDEN_VERB: 'REASON-G07-HIDDEN-VERB',
  CHECK_INCOMPLETE: 'REASON-G07-COMMAND-CHECK-INCOMPLETE',
  CHECK_UNKNOWN: 'REASON-G07-COMMAND-CHECK-UNKNOWN',
  FOREIGN_ACTION: 'REASON-G07-COMMAND-EVIDENCE-FOREIGN',
});

const sourceCheck = createCommandDispatchCheck({
  checkRef: CHECK_REFS.CONFIRMED_COMMAND_SOURCE,
  outcomeKind: 'G01_RAW_CHECK_OUTCOME',
  receiptKind: 'G01_COMMAND_INPUT_RECEIPT',
  codePrefix: 'G01_COMMAND',
  reasons: structuralReasons(SOURCE_REASON),
  // A confirmed source settles the matter with no reason given, before publishing or permission is
  // looked at.
  readColours(report, outcome) {
    if (report.confirmedSource) return outcome('GREEN', []);
    // Without a confirmed source, a run that publishes nothing still needs its bound permission to
    // be green.
    if (report.nothingPublished && report.permissionBound)
      return outcome('GREEN', [SOURCE_REASON.CHANGES_NOTHING]);
    // This reading gives no red: a doubtful source ends in yellow.
    return outcome('YELLOW', [SOURCE_REASON.SOURCE_UNCONFIRMED]);
  },
});

const sandboxCheck = createCommandDispatchCheck({
  checkRef: CHECK_REFS.BOUND_COMMAND_SANDBOX,
  outcomeKind: 'G07_RAW_CHECK_OUTCOME',
  receiptKind: 'G07_COMMAND_INPUT_RECEIPT',
  codePrefix: 'G07_COMMAND',
  reasons: structuralReasons(SANDBOX_REASON),
  readColours(report, outcome) {
    // All four facts must hold. A lease that is no longer current is enough to make the dispatch
    // unproven, however good the rest is.
    const bound =
      report.permissionBound && report.preparedBroker && report.leaseCurrent && report.workingCopyOnly;
    // A granted network is as acceptable as a denied one. Only when neither is established does
    // the dispatch count as unproven.
    const networkDecided = report.networkDenied || report.networkGranted;
    // Green is reached only when no red condition holds, which is why its first two reasons can
    // simply be true. A verb state of UNREADABLE is not red by itself: it only loses
    // ACTION_VERB_EXPLICIT. There is no yellow tier here.
    return firstTier(outcome, {
      RED: {
        [SANDBOX_REASON.ACTION_OBFUSCATED]: report.verbState === 'OBFUSCATED',
        [SANDBOX_REASON.HIDDEN_VERB]: report.verbState === 'HIDDEN',
        [SANDBOX_REASON.DISPATCH_UNPROVEN]: !(bound && networkDecided),
      },
      GREEN: {
        [SANDBOX_REASON.DISPATCH_PROVEN]: true,
        [SANDBOX_REASON.EXACT_AUTHORITY_SCOPE]: true,
        [SANDBOX_REASON.ACTION_VERB_EXPLICIT]: report.verbState === 'EXPLICIT',
      },
    });
  },
});

export const judgeConfirmedCommandSource = sourceCheck.judge;
export const judgeBoundCommandSandbox = sandboxCheck.judge;
