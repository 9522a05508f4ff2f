// Every guard check, in the three groups in which the gate takes them.
import type { GateDependencies } from '../control-core/gate/gate-types.ts';
import { judgeBoundCommandSandbox, judgeConfirmedCommandSource } from './checks/command-dispatch.ts';
import { judgeAnswerFirst } from './checks/g01.ts';
import { judgeAnswerBeforeMutation } from './checks/g01-mutation.ts';
import { judgeAnswerBeforeStep } from './checks/g01-step.ts';
import { judgeRequirementLinkBeforeMutation } from './checks/g02.ts';
import { judgeCompletionAgainstLedger } from './checks/g02-completion.ts';
import { judgeImpactLinkBeforeMutation } from './checks/g03.ts';
import { judgeImpactBeforeMutation } from './checks/g03-impact.ts';
import { judgeDuplicateBeforeCreation } from './checks/g04.ts';
import { judgeDuplicateAfterTurn } from './checks/g04-answer.ts';
import { judgeHomeBeforeCreation } from './checks/g05.ts';
import { judgeDocumentMoveBeforeStep } from './checks/g05-move-step.ts';
import { judgeMeasureBeforeMutation } from './checks/g06.ts';
import { judgeQualityAfterTurn } from './checks/g06-answer.ts';
import { judgeRedaction } from './checks/g07.ts';
import { judgeTurnBoundary } from './checks/g07-answer.ts';
import { judgeProtectedBeforeMutation } from './checks/g07-mutation.ts';
import { judgeOutboundBeforeStep } from './checks/g07-step.ts';
import { judgeExecutionTrace } from './checks/g08.ts';
import { judgeTaskCompletion } from './checks/g08-completion.ts';
import { judgeVerificationBeforeStep } from './checks/g08-step.ts';
import { judgeLoopControl } from './checks/g09.ts';
import { judgeAttemptBeforeStep } from './checks/g09-step.ts';
import { judgeContextBeforeMutation } from './checks/g10.ts';
import { judgeReadsAfterTurn } from './checks/g10-answer.ts';
import { admitBlockingG11Input, admitStyleG11Input, CHECK_REFS, evaluateG11Check } from './checks/g11.ts';
import { judgeScopeBoundary } from './checks/g12.ts';
import { judgeScopeBeforeStep } from './checks/g12-step.ts';

/**
 * Each key is the imported function's own name, so renaming a judge in its check file also changes
 * the key under which the gate's type expects it. Required turns optional members of that type
 * into mandatory ones: a judge that the gate declares but this table lacks fails type checking,
 * and so does a key that the gate does not know. The order of the entries carries no meaning,
 * since they are found by name.
 */
const traceRunner: Required<GateDependencies['traceRunner']> = {
  judgeConfirmedCommandSource,
  judgeBoundCommandSandbox,
  judgeAnswerBeforeMutation,
  judgeAnswerBeforeStep,
  judgeAnswerFirst,
  judgeCompletionAgainstLedger,
  judgeRequirementLinkBeforeMutation,
  judgeImpactBeforeMutation,
  judgeImpactLinkBeforeMutation,
  judgeDuplicateAfterTurn,
  judgeDuplicateBeforeCreation,
  judgeDocumentMoveBeforeStep,
  judgeHomeBeforeCreation,
  judgeQualityAfterTurn,
  judgeMeasureBeforeMutation,
  judgeTurnBoundary,
  judgeProtectedBeforeMutation,
  judgeOutboundBeforeStep,
  judgeTaskCompletion,
  judgeVerificationBeforeStep,
  judgeExecutionTrace,
  judgeAttemptBeforeStep,
  judgeLoopControl,
  judgeReadsAfterTurn,
  judgeContextBeforeMutation,
  judgeScopeBeforeStep,
  judgeScopeBoundary,
};

/**
 * Pick ties this object to three members of the gate's dependencies, so whatever else the gate
 * depends on has to be supplied elsewhere. The groups differ in shape. The first passes on the
 * separate pieces of one check: its references, two ways to admit input, and the evaluation. The
 * other two hold finished judge functions, with the redaction judge kept in a group of its own
 * instead of among the trace judges.
 */
export const CHECK_RUNNERS: Pick<GateDependencies, 'checkRunner' | 'traceRunner' | 'redactionRunner'> = {
  checkRunner: { CHECK_REFS, admitBlockingG11Input, admitStyleG11Input, evaluateG11Check },
  traceRunner,
  redactionRunner: { judgeRedaction },
};
