// The one place that asks the door whether an agent's proposal may happen. Green lets it go on; yellow, red and a door
// that did not judge all hold it, in every permission mode.
import type { CommitResult, GateRequest } from '../../../control-core/gate/gate-types.ts';
import { TASK_MUTATION_FIELDS } from '../../../control-core/reports/task-mutation-report.ts';
import {
  routeForApplicationCommandDispatch,
  routeForProviderPhase,
} from '../../../control-core/routes/route-catalog.ts';
import { COMMAND_DISPATCH_ROUTE_ID } from '../../../control-core/routes/service-routes.ts';
import { attempt } from '../../core/attempt.ts';
import type { Handoff, JournalReason } from '../control/control-delivery-journal.ts';
import { judgedFields } from '../control/control-delivery-record.ts';
import {
  actionRefFor,
  type DeliveryFields,
  judgeAtDoor,
  nextActionRevision,
  remember,
} from '../control/control-delivery-runtime.ts';
import {
  blockingFirst,
  doorWordFor,
  type HeldDetails,
  PROPOSAL,
  STEP,
} from '../control/control-door-word.ts';
import { currentLease, errorCode } from '../control/control-graph-lease.ts';
import { readDisabledGuardIds } from '../control/control-guards.ts';
import {
  observeControlShadowProviderRoute,
  observeControlShadowRoute,
} from '../control/control-shadow-runtime.ts';
import * as areaBrief from '../evidence/changes/area-brief.ts';
import { qualityWordParams } from '../evidence/changes/code-quality-facts.ts';
import { documentWordParams } from '../evidence/changes/document-home-facts.ts';
import { duplicateNames } from '../evidence/project/project-snapshot.ts';
import * as readMapUpkeep from '../evidence/project/read-map-upkeep.ts';
import { madeUnder, noteTurnChange } from '../evidence/project/turn-changes.ts';
import { fileLineMeasure } from '../task-policy/file-line-measure.ts';
import { changeProtectionFacts } from '../task-policy/protected-target.ts';
import type { MutationFacts, ProposalRequest, ThroatVerdict } from './proposal-types.ts';

export const PHASES = {
  EDIT: 'EDIT_PROPOSAL',
  CREATE: 'CREATE_PROPOSAL',
  CREATE_DIRECTORY: 'CREATE_PROPOSAL',
  STEP: 'STEP_REQUEST',
  COMMAND_DISPATCH: 'COMMAND_DISPATCH',
} as const;

const NOT_JUDGED_WORD =
  'The application could not judge this action, so it was not carried out. This is a fault of the application, not of your request. Do not look for a way around it: tell the user, and go on with what does not need it.';
const HELD = { handoff: 'HANDED_TO_MODEL', doorWord: true } as const;

let changeCounter = 0;
/** One count for changes and steps. */
export const nextProposalId = (prefix: 'CH' | 'ST' | 'OUT'): string => `${prefix}-${++changeCounter}`;

/** The same change gives the same bytes, and never none. */
export const proposalText = (kind: string, oldText: string, newText: string): string =>
  `${kind}\n${oldText}\n${newText}`;

export const routeIdFor = (providerId: string, kind: ProposalRequest['kind']): string =>
  kind === 'COMMAND_DISPATCH'
    ? routeForApplicationCommandDispatch().routeBindingId
    : routeForProviderPhase(providerId, PHASES[kind], null).routeBindingId;

/** Synchronous from the lease to the verdict, and never throws. */
export function judgeProposal(request: ProposalRequest): ThroatVerdict {
  const { providerId, kind, requestId } = request;
  let meta: DeliveryFields = { providerId, requestId, phase: PHASES[kind] };
  let journalReason: JournalReason = 'CONTROL_ROUTE_UNKNOWN';
  try {
    const routeBindingId = routeIdFor(providerId, kind);
    journalReason = 'WIRE_FAILURE';
    const disabledGuardIds = readDisabledGuardIds();
    const actionRef =
      request.executionActionRef ?? actionRefFor(routeBindingId, requestId, 'PROPOSAL').actionRef;
    meta = { ...meta, routeBindingId, actionRef, disabledGuardIds };
    const task = request.mutationTarget ? request.taskFactsForMutation?.(request.mutationTarget) : null;
    const context = completeContext(request, task);

    journalReason = 'CONTROL_GRAPH_UNAVAILABLE';
    const lease = currentLease();
    journalReason = 'WIRE_FAILURE';
    // Before the card and after it are two revisions, since the door spends one key on each.
    const action = {
      lease,
      routeBindingId,
      actionRef,
      actionRevision: nextActionRevision(actionRef),
      disabledGuardIds,
    };
    const result = judgeAtDoor({
      ...action,
      ...evidenceOf(request, task),
      contextFacts: context,
    } as GateRequest);
    return verdictOf(request, task, context, result, judgedFields(result, meta));
  } catch (error) {
    return { outcome: 'FAILED', judged: { ...meta, journalReason, wireErrorCode: errorCode(error) } };
  }
}

/** The same, and the shadow observer hears of the route on a later tick. */
export function judgeAndObserve(request: ProposalRequest): ThroatVerdict {
  const verdict = judgeProposal(request);
  const outcome = verdict.outcome === 'DELIVERED' ? 'DELIVERED' : 'ERROR';
  if (request.kind === 'COMMAND_DISPATCH') observeControlShadowRoute(COMMAND_DISPATCH_ROUTE_ID, outcome);
  else observeControlShadowProviderRoute(request.providerId, PHASES[request.kind], null, outcome);
  return verdict;
}

type Task = MutationFacts | null | undefined;
type Context = ReturnType<typeof completeContext>;

/** Adds the words that only the main process knows. The task's own text stays out. */
function completeContext(
  { contextFacts, mutationTarget, changePermission, providerId, turnWindow }: ProposalRequest,
  task: Task,
) {
  if (!contextFacts) return null;
  const newPlan = task?.recoveryState === 'COMPLETE' ? null : task?.areaPlan;
  return {
    ...contextFacts,
    documentLaw: task?.documentLaw ?? null,
    debtState: task?.debtState ?? null,
    lineMeasure: fileLineMeasure(mutationTarget, task?.lineMeasure),
    searchReceipt: task?.searchReceipt
      ? { ...task.searchReceipt, made: madeUnder(task.assignment, providerId, turnWindow, mutationTarget) }
      : null,
    recoveryState: task?.recoveryState ?? null,
    ...changeProtectionFacts(mutationTarget, changePermission),
    ...areaBrief.briefFacts(contextFacts.areaBriefServed, mutationTarget, newPlan),
  };
}

const evidenceOf = (request: ProposalRequest, task: Task) => ({
  rawText: request.text,
  userText: request.userText,
  stepCommand: request.stepCommand,
  stepPermission: request.stepPermission,
  stepProtection: request.stepProtection,
  readOnlyStep: request.readOnlyStep,
  attemptFacts: request.attemptFacts,
  taskStateFacts: request.taskStateFacts,
  verificationFacts: request.verificationFacts && {
    ...request.verificationFacts,
    exactPermission: ['EXACT_ACTION', 'REPLAYED'].find((word) => word === request.stepPermission) ?? 'NONE',
  },
  documentMoveFacts: request.documentMoveFacts,
  commandDispatchFacts: request.commandDispatchFacts,
  taskMutationFacts: task && Object.fromEntries(TASK_MUTATION_FIELDS.map((field) => [field, task[field]])),
  impactFacts: task?.impactEvidence,
});

function verdictOf(
  request: ProposalRequest,
  task: Task,
  context: Context,
  result: CommitResult,
  judged: DeliveryFields,
): ThroatVerdict {
  const { providerId, kind, mutationTarget, turnWindow, turnBefore } = request;
  if (result.delivery) {
    if (mutationTarget && (kind === 'EDIT' || kind === 'CREATE'))
      attempt('[throat] change not noted', () =>
        noteTurnChange(providerId, turnWindow, mutationTarget, kind, task?.assignment, turnBefore, {
          overlapsSettled: Boolean(context?.duplicates?.overlaps[0]),
          hadUnused: context?.quality?.state === 'SCANNED' && context.quality.newlyUnused.length > 0,
        }),
      );
    return { outcome: 'DELIVERED', judged, result };
  }
  if (result.gateFailure || result.packet?.verdict.commitDisposition !== 'COMMIT_DENIED')
    return { outcome: 'FAILED', judged, result };

  const codes = areaBrief.withOwedBrief(blockingFirst(judged), context?.areaBriefState);
  const held = namesOfHold(request, task, context, codes);
  const scope = kind === 'STEP' || kind === 'COMMAND_DISPATCH' ? STEP : PROPOSAL;
  const word = doorWordFor(scope, codes, false, held);
  remember({ ...judged, journalReason: 'HELD_DOOR_WORD', ...HELD });
  return { outcome: 'HELD', judged, result, word, codes, held };
}

/** For the word only, never for a record. */
function namesOfHold(
  request: ProposalRequest,
  task: Task,
  context: Context,
  codes: readonly string[],
): HeldDetails {
  const { mutationTarget: real, wordTarget: target, wordParams } = request;
  const impact = task?.impactEvidence?.reasons;
  if (!real || !context) return { target, quality: wordParams, impact };
  return {
    target,
    duplicates: duplicateNames(real, context),
    impact,
    quality: {
      ...readMapUpkeep.wordParams(real, context),
      ...areaBrief.wordParams(real, task?.areaPlan, request.kind, codes),
      ...qualityWordParams(real, context, context.lineMeasure),
      ...documentWordParams(real, context, task?.documentLaw),
      ...wordParams,
    },
  };
}

/** The workspace hands nothing over here, so the permit's sinks stay pending. */
export function rememberAllowed(
  { judged, result }: ThroatVerdict,
  handoff: Handoff = 'HANDED_TO_MODEL',
): void {
  const deliveryPolicy = result?.delivery?.deliveryPolicy;
  const journalReason = deliveryPolicy === 'DELIVERED_AS_JUDGED' ? deliveryPolicy : 'DELIVERED_FAIL_OPEN';
  remember({
    ...judged,
    journalReason,
    deliveryPolicy,
    handoff,
    pendingSinkRefs: result?.authorization?.authorizedSinkRefs,
  });
}

/** For a change that a run had written before it was judged. */
export function rememberObserved({ judged, result }: ThroatVerdict): void {
  remember({
    ...judged,
    journalReason: 'OBSERVED_AFTER_RUN',
    deliveryPolicy: result?.delivery?.deliveryPolicy,
  });
}

/** Null when the agent may go on. Journals what the judgement itself has not. */
export function wordForVerdict(verdict: ThroatVerdict): string | null {
  if (verdict.outcome === 'HELD') return verdict.word;
  if (verdict.outcome === 'DELIVERED') {
    rememberAllowed(verdict);
    return null;
  }
  remember({ journalReason: 'HELD_DOOR_WORD', ...verdict.judged, ...HELD });
  return NOT_JUDGED_WORD;
}
