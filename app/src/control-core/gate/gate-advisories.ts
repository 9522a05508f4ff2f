// Seals the facts of a request into reports and asks the checks that the plan requires. Nothing here decides
// a colour. A minting or a check that throws leaves no outcome, and the gate then names the unanswered row.
import { sealStepEffectReport } from '../commands/step-effect-report.ts';
import { stepEffectFactsOf } from '../commands/step-evidence.ts';
import type { ActionIdentity } from '../reports/action-derived-ref.ts';
import { sealAttemptReport } from '../reports/attempt-report.ts';
import { sealCommandDispatchReport } from '../reports/command-dispatch-report.ts';
import { readContextSignals, sealContextReport } from '../reports/context-report.ts';
import { sealDocumentMoveReport } from '../reports/document-move-report.ts';
import { sealImpactReport } from '../reports/impact-report.ts';
import { sealIntentReport } from '../reports/intent-report.ts';
import { sealRedactionReport } from '../reports/redaction-report.ts';
import { sealTaskCompletionReport } from '../reports/task-completion-report.ts';
import { sealTaskMutationReport } from '../reports/task-mutation-report.ts';
import { sealTaskStateReport } from '../reports/task-state-report.ts';
import { sealTurnDuplicateReport } from '../reports/turn-duplicate-report.ts';
import { sealTurnQualityReport } from '../reports/turn-quality-report.ts';
import { sealVerificationPlanReport } from '../reports/verification-plan-report.ts';
import type { G11Context } from '../truthfulness/g11-context.ts';
import type { ClaimBlueprint } from '../truthfulness/material-types.ts';
import { planRequires } from './evaluation-plan.ts';
import {
  CHECK_BY_OUTCOME,
  type EvidenceOutcomes,
  type EvidenceSlot,
  OUTCOME_FIELDS,
  type OutcomeField,
} from './evidence-checks.ts';
import { orNothing } from './gate-failure-log.ts';
import type { GateDependencies, GateRequest } from './gate-types.ts';
import type { SlotFacts } from './gate-wire-facts.ts';
import type { EvaluationPlan, ResponseCandidate } from './record-types.ts';

/** One judgement, from the moment its plan exists. */
export type Judgement = Readonly<{
  gate: GateDependencies;
  context: G11Context;
  request: GateRequest;
  /**
   * Read once from the request. The plan's evidence availability comes from these same facts, so
   * what the plan counts as present is what the minters then seal.
   */
  facts: SlotFacts;
  plan: EvaluationPlan;
}>;

/**
 * A missing slot and a minter that returns null differ. A missing slot keeps the check out of this
 * round, so its field is absent from the result; null means the check was asked and its field is
 * set to null.
 */
type Minters = Readonly<Partial<Record<EvidenceSlot, () => object | null>>>;

/**
 * Taken from the plan, and used both inside the sealed reports and beside them in the judge's
 * input, so the two name the same action and revision.
 */
const actionOf = ({ plan }: Judgement): ActionIdentity => ({
  actionRef: plan.actionRef,
  actionRevision: plan.actionRevision,
});

/**
 * Null signals give null and nothing is sealed. The identity is spread last, so signals that
 * carried an actionRef of their own couldn't replace the plan's.
 */
const sealed = (judgement: Judgement, seal: (input: unknown) => object, signals: object | null) =>
  signals && seal({ ...signals, ...actionOf(judgement) });

/**
 * Asks every required check whose records these minters make. A record is minted once and only when needed,
 * so that two checks never judge two copies of the same words.
 */
function ask(judgement: Judgement, minters: Minters): Partial<EvidenceOutcomes> {
  const { gate, context, plan } = judgement;
  // Lives for one call of ask. The three exported functions below each start with an empty map,
  // and no two of them mint the same slot.
  const minted = new Map<EvidenceSlot, object | null>();
  const recordIn = (slot: EvidenceSlot) => {
    // Asks has and not get, because null is a valid entry. A slot whose minting threw is stored as
    // null and isn't minted, or logged, a second time when another check names it.
    if (!minted.has(slot))
      minted.set(
        slot,
        orNothing(gate, slot, () => minters[slot]?.() ?? null),
      );
    return minted.get(slot);
  };

  // Gathers the records under the keys the judge expects, adds the action's identity and runs the
  // judge. judgeScopeBeforeStep, for example, is handed report, taskState, verification, actionRef
  // and actionRevision.
  function outcomeOf(field: OutcomeField) {
    const { checkId, judge, inputs } = CHECK_BY_OUTCOME[field];
    const records = Object.entries(inputs).map(([key, slot]) => [key, recordIn(slot)]);
    // One missing record is enough to leave the check unanswered; a judge is never run on part of
    // its inputs.
    if (records.some(([, record]) => !record)) return null;
    // The method is taken off its runner and called without it, so a judge can't rely on this. A
    // runner that lacks the method yields undefined, which orNothing turns into null.
    const runner = judge === 'judgeRedaction' ? gate.redactionRunner[judge] : gate.traceRunner[judge];
    return orNothing(gate, checkId, () =>
      runner?.(context, { ...Object.fromEntries(records), ...actionOf(judgement) }),
    );
  }

  // Every slot must have a minter in this round, which splits the 28 checks: completionOutcome and
  // ledgerOutcome wait for judgeCompletion, redactionOutcome for judgeRedaction, and the other 25
  // belong to judgeEvidence.
  const asked = OUTCOME_FIELDS.filter((field) => {
    const { checkId, inputs } = CHECK_BY_OUTCOME[field];
    return planRequires(plan, checkId) && Object.values(inputs).every((slot) => minters[slot]);
  });
  // Holds just the fields that were asked. decide merges the rounds with Object.assign, so a null
  // for an unasked field would wipe out an answer from an earlier round.
  return Object.fromEntries(asked.map((field) => [field, outcomeOf(field)]));
}

/** The checks that can be asked before the candidate exists. */
export function judgeEvidence(judgement: Judgement): Partial<EvidenceOutcomes> {
  const { facts, request } = judgement;
  // Returns a function, so sealing waits until recordIn needs the slot and runs inside orNothing,
  // where a throw costs one record and not the decision.
  const from = (seal: (input: unknown) => object, signals: object | null) => () =>
    sealed(judgement, seal, signals);
  const { CONTEXT_REPORT: change, STEP_EFFECT_REPORT: command } = facts;
  return ask(judgement, {
    // Passed on as it is, without a seal or the identity spread into it; the judge gets the
    // identity beside it.
    EXECUTION_TRACE: () => facts.EXECUTION_TRACE,
    // This slot and the next derive their signals first, so they're written out instead of using
    // from. As arguments of from, readContextSignals and stepEffectFactsOf would run while this
    // table is being built, outside orNothing, and a throw would end the decision.
    CONTEXT_REPORT: () => sealed(judgement, sealContextReport, change && readContextSignals(change)),
    STEP_EFFECT_REPORT: () =>
      sealed(judgement, sealStepEffectReport, command === null ? null : stepEffectFactsOf(request, command)),
    INTENT_REPORT: from(sealIntentReport, facts.INTENT_REPORT),
    TASK_MUTATION_REPORT: from(sealTaskMutationReport, facts.TASK_MUTATION_REPORT),
    IMPACT_REPORT: from(sealImpactReport, facts.IMPACT_REPORT),
    COMMAND_DISPATCH_REPORT: from(sealCommandDispatchReport, facts.COMMAND_DISPATCH_REPORT),
    TASK_STATE_REPORT: from(sealTaskStateReport, facts.TASK_STATE_REPORT),
    VERIFICATION_PLAN_REPORT: from(sealVerificationPlanReport, facts.VERIFICATION_PLAN_REPORT),
    ATTEMPT_REPORT: from(sealAttemptReport, facts.ATTEMPT_REPORT),
    DOCUMENT_MOVE_REPORT: from(sealDocumentMoveReport, facts.DOCUMENT_MOVE_REPORT),
    TURN_DUPLICATE_REPORT: from(sealTurnDuplicateReport, facts.TURN_DUPLICATE_REPORT),
    TURN_QUALITY_REPORT: from(sealTurnQualityReport, facts.TURN_QUALITY_REPORT),
  });
}

/** An answer's "done", held against the task's receipts and its requirements. */
export const judgeCompletion = (
  judgement: Judgement,
  blueprint: ClaimBlueprint | null,
): Partial<EvidenceOutcomes> =>
  ask(judgement, {
    TASK_COMPLETION_REPORT() {
      const words = judgement.facts.TASK_COMPLETION_REPORT;
      // Either one missing leaves both completion checks without an answer.
      if (!words || !blueprint) return null;
      // A count of zero is still sealed as 0, so an answer that claims no completion is judged and
      // not skipped. Two COMPLETION claims among five give 2.
      const completionClaims = Object.values(blueprint.claims).filter(
        (claim) => claim.claimClass === 'COMPLETION',
      ).length;
      return sealed(judgement, sealTaskCompletionReport, { ...words, completionClaims });
    },
  });

/** Only here do the producer's own text and the finished bytes exist at once. */
export const judgeRedaction = (
  judgement: Judgement,
  candidate: ResponseCandidate,
): Partial<EvidenceOutcomes> =>
  ask(judgement, {
    RESPONSE_CANDIDATE: () => candidate,
    REDACTION_REPORT() {
      const { rawText, secretInSource, sourceAlreadyDelivered } = judgement.request;
      // The reference and hash in the report are those of the candidate, which ties the findings
      // to exactly the text that would be delivered.
      const { text, contentRef, contentHash } = candidate.content;
      // Compares the producer's text with the held one. If the examiner finds a secret in the raw
      // text and the request says the source was already delivered, the report says it survived,
      // even when the held text no longer contains it.
      const found = judgement.gate.examineContent(rawText, text);
      // The request's two words can add a finding, never take one away.
      return sealed(judgement, sealRedactionReport, {
        ...found,
        contentRef,
        contentHash,
        secretFoundInSource: secretInSource === true || found.secretFoundInSource,
        secretSurvivedInDelivery:
          (sourceAlreadyDelivered === true && found.secretFoundInSource) || found.secretSurvivedInDelivery,
      });
    },
  });
