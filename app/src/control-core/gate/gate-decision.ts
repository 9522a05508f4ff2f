// The steps of one decision, in their fixed order, from the held text to the decision packet.
import { isRecord } from '../../shared/values.ts';
import {
  bindG11EvidenceSnapshot,
  leasedEvidenceLinks,
  leasedRuleRefs,
  selectAndVerifyLeasedRoute,
  shadowEvidenceSnapshotIdentity,
  supplyShadowEvidence,
} from '../graph/snapshot-loader.ts';
import { refuseAdmission } from '../records/control-core-error.ts';
import {
  assertActionEnvelope,
  assertDecisionPacket,
  assertEvaluationPlan,
  assertResponseCandidate,
  type SchemaCapability,
} from '../trust/schema-capability-state.ts';
import { getClaimTemplate } from '../truthfulness/claim-template-catalog.ts';
import {
  assembleLeasedG11Material,
  type G11Context,
  getG11SchemaCapability,
} from '../truthfulness/g11-context.ts';
import type { ClaimBlueprint } from '../truthfulness/material-types.ts';
import { buildActionEnvelope } from './action-envelope.ts';
import { deriveEvaluationPlan, planRequires } from './evaluation-plan.ts';
import { CHECK_BY_OUTCOME, type EvidenceOutcomes, OUTCOME_FIELDS } from './evidence-checks.ts';
import { type Judgement, judgeCompletion, judgeEvidence, judgeRedaction } from './gate-advisories.ts';
import { buildCandidate, buildCheckOutcomes, buildPacket, verdictFor } from './gate-records.ts';
import type { GateDependencies, GateRequest } from './gate-types.ts';
import { evidenceAvailability, readWireFacts } from './gate-wire-facts.ts';
import type {
  ActionEnvelope,
  DecisionPacket,
  EvaluationPlan,
  RawCheckOutcome,
  ResponseCandidate,
} from './record-types.ts';

/** What exists once the candidate does: enough to write a packet. */
export type Prepared = Readonly<{
  envelope: ActionEnvelope;
  plan: EvaluationPlan;
  candidate: ResponseCandidate;
  /**
   * Read from the bound evidence context, and used to admit the envelope, plan, candidate and
   * packet alike.
   */
  capability: SchemaCapability;
}>;

/** Filled as the decision advances, so that a failure at any step can say what existed. */
export type Progress = { readonly evidence: EvidenceOutcomes; prepared: Prepared | null; judged: boolean };

/**
 * factualOutcome is null when the plan doesn't require the factual check.
 */
export type Decided = Prepared &
  Readonly<{ context: G11Context; packet: DecisionPacket; factualOutcome: RawCheckOutcome | null }>;

/** Envelope and plan are written once for each action revision. */
const FIRST_REVISION = 1;

/**
 * Turns what the request offers into one evidence snapshot under the lease. Absent locators count
 * as an empty list. The returned identity goes into the candidate, while the context is what the
 * checks run against.
 */
function bindEvidence(gate: GateDependencies, request: GateRequest) {
  const { lease, actionRef, actionRevision, evidenceLocators } = request;
  const receipt = supplyShadowEvidence(lease, actionRef, actionRevision, evidenceLocators ?? [], {
    readUserMessage: gate.readUserMessage,
    readExecutionTrace: () => request.executionTrace,
    readTaskChanges: () => request.taskChangeCount,
  });
  // Read first: binding spends the receipt.
  const evidenceIdentity = shadowEvidenceSnapshotIdentity(lease, receipt);
  return { evidenceIdentity, context: bindG11EvidenceSnapshot(lease, receipt) };
}

function assertBlueprintTemplatesMatchOperation({ claims }: ClaimBlueprint, operationRef: string): void {
  for (const [claimRef, claim] of Object.entries(claims)) {
    // A claim that is no record or names no template passes this test; it looks at nothing but the
    // operation of templates that are named.
    const templateRef = isRecord(claim) ? claim.templateRef : undefined;
    if (templateRef !== undefined && getClaimTemplate(templateRef).operationRef !== operationRef)
      refuseAdmission(
        'GATE_BLUEPRINT_TEMPLATE_OPERATION_MISMATCH',
        'A claim is rendered from the template of another operation than this action performs.',
        { claimRef, templateRef, operationRef },
      );
  }
}

/** Over the held text: a map drawn on the raw text would point at spans that redaction has moved. */
function buildBlueprint({ blueprintFor }: GateRequest, text: string, operationRef: string): ClaimBlueprint {
  // refuseAdmission throws, and the call below relies on that. decide gets here only when a
  // required check reads claims, so a route that needs no claims may come without a blueprintFor.
  if (typeof blueprintFor !== 'function')
    refuseAdmission(
      'GATE_BLUEPRINT_MISSING',
      'A judged action reached the gate without a producer blueprint.',
    );
  // A throw from the producer's function isn't caught here and ends the decision.
  const blueprint = blueprintFor(text);
  // The shape is tested before use, because the template check below walks claims with
  // Object.entries.
  if (!isRecord(blueprint) || !isRecord(blueprint.claims))
    refuseAdmission('GATE_BLUEPRINT_INVALID', 'A producer blueprint must carry a claim map.');
  assertBlueprintTemplatesMatchOperation(blueprint, operationRef);
  return blueprint;
}

/** A material receipt is single use, so each of the two checks gets an assembly of its own. */
function judgeBlocking(
  { gate, context, plan }: Judgement,
  candidate: ResponseCandidate,
  blueprint: ClaimBlueprint | null,
) {
  const runner = gate.checkRunner;
  // The style check isn't among these, and its row is left out of the packet as well. If the plan
  // requires neither of the two, no material is assembled and the result is empty.
  const required = [runner.CHECK_REFS.FACTUAL, runner.CHECK_REFS.REPORT].filter((checkId) =>
    planRequires(plan, checkId),
  );
  // Unlike ask in gate-advisories.ts, nothing here turns a throw into null: a failure in either
  // check stops the decision.
  return Object.fromEntries(
    required.map((checkId) => {
      const materialReceipt = assembleLeasedG11Material(context, candidate, blueprint);
      return [
        checkId,
        runner.evaluateG11Check(
          checkId,
          runner.admitBlockingG11Input(context, { candidate, materialReceipt }),
        ),
      ];
    }),
  );
}

/**
 * Returns only when the whole chain has succeeded, and otherwise throws. What was reached before a
 * throw can be read from progress, which the caller passes in and keeps.
 */
export function decide(
  gate: GateDependencies,
  request: GateRequest,
  text: string,
  progress: Progress,
): Decided {
  const { lease, actionRef, actionRevision } = request;
  const { FACTUAL, REPORT, STYLE } = gate.checkRunner.CHECK_REFS;
  // The request gives just an id. The route, and from its target the sinks, are resolved through
  // the gate.
  const route = gate.resolveRoute(request.routeBindingId);
  const sinkRefs = gate.resolveSinkRefs(route.targetRef);
  const selection = selectAndVerifyLeasedRoute(lease, route);
  const envelope = buildActionEnvelope(route, {
    actionRef,
    actionRevision,
    envelopeRevision: FIRST_REVISION,
  });
  // Must precede the capability, which is read from the bound context, and so also the schema
  // assertions below.
  const { evidenceIdentity, context } = bindEvidence(gate, request);
  const capability = getG11SchemaCapability(context);

  const facts = readWireFacts(request);
  // Settles which checks are required before any of them runs. Missing evidence, disabled guards
  // and an absent producer blueprint each show up as the reason in a row of the plan, not as a
  // missing row.
  const plan = deriveEvaluationPlan(
    selection,
    leasedRuleRefs(lease, route),
    envelope,
    FIRST_REVISION,
    STYLE,
    {
      links: leasedEvidenceLinks(lease),
      availability: evidenceAvailability(facts),
      disabledGuardIds: request.disabledGuardIds ?? [],
      producerBlueprint: typeof request.blueprintFor === 'function',
    },
  );
  // Both records are admitted before the first judge runs, so no check works from a plan its
  // schema would refuse.
  assertActionEnvelope(capability, envelope);
  assertEvaluationPlan(capability, plan);

  const judgement: Judgement = { gate, context, request, facts, plan };
  // Writes into the caller's object instead of replacing it, so these answers stay readable if a
  // later step throws.
  Object.assign(progress.evidence, judgeEvidence(judgement));

  const { completionOutcome, ledgerOutcome } = CHECK_BY_OUTCOME;
  // The four checks that need the producer's claims. If the plan requires none of them, the
  // producer isn't asked and the candidate is built with a null blueprint.
  const readsClaims = [FACTUAL, REPORT, completionOutcome.checkId, ledgerOutcome.checkId].some((checkId) =>
    planRequires(plan, checkId),
  );
  const blueprint = readsClaims ? buildBlueprint(request, text, envelope.operationRef) : null;
  const candidate = buildCandidate(envelope, route, text, sinkRefs, evidenceIdentity, blueprint);
  const prepared = { envelope, plan, candidate, capability };
  // Set before the candidate is asserted, so a candidate its schema refuses is still there to
  // report on. A prepared that isn't null therefore doesn't mean that the candidate was admitted.
  progress.prepared = prepared;
  assertResponseCandidate(capability, candidate);
  // These two rounds had to wait: redaction for the candidate's text and hash, completion for the
  // blueprint.
  Object.assign(
    progress.evidence,
    judgeRedaction(judgement, candidate),
    judgeCompletion(judgement, blueprint),
  );
  const blocking = judgeBlocking(judgement, candidate, blueprint);

  // Goes from field names back to check ids. Unanswered checks keep their null, which does no harm
  // for a row the plan doesn't judge and is refused by buildCheckOutcomes for one it does.
  const byEvidence = Object.fromEntries(
    OUTCOME_FIELDS.map((field) => [CHECK_BY_OUTCOME[field].checkId, progress.evidence[field]]),
  );
  // The plan decides which rows exist; an answer whose id has no row in it is dropped.
  const rows = buildCheckOutcomes(plan, STYLE, { ...byEvidence, ...blocking });
  const packet = buildPacket(
    envelope,
    plan,
    candidate,
    rows,
    verdictFor(rows, gate.dispositionMode, null),
    null,
  );
  assertDecisionPacket(capability, packet);
  // Stays false until the packet has been admitted, so a refused packet counts as not judged.
  progress.judged = true;
  return { ...prepared, context, packet, factualOutcome: blocking[FACTUAL] ?? null };
}
