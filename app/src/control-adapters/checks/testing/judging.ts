/*
 * Builds a judged answer for tests. The pieces and the scene go through judging, which yields the
 * context, the candidate and the blueprint that the material and the redaction record are then
 * made from.
 */
import { sealRedactionReport } from '../../../control-core/reports/redaction-report.ts';
import { assembleLeasedG11Material } from '../../../control-core/truthfulness/g11-context.ts';
import type { BlueprintReportProjection } from '../../../control-core/truthfulness/material-types.ts';
import {
  ACTION,
  answerOf,
  judging,
  type Piece,
  type Scene,
} from '../../../control-core/truthfulness/testing/answers.ts';

/** An answer under a real lease, with the two records that the gate makes for it. */
export function judgedAnswer(
  pieces: readonly Piece[],
  scene?: Scene,
  report?: Partial<BlueprintReportProjection>,
) {
  const { context, candidate, blueprint } = judging(answerOf(pieces, report), scene);
  const { contentRef, contentHash, byteLength } = candidate.content;
  return {
    context,
    candidate,
    // Runs only when called, so a refusal surfaces inside the test and not while the scene is
    // built.
    assemble: () => assembleLeasedG11Material(context, candidate, blueprint),
    // Equal byte lengths and two false flags describe a delivery that left the text unchanged.
    redaction: (findings = {}) =>
      sealRedactionReport({
        ...ACTION,
        contentRef,
        contentHash,
        sourceByteLength: byteLength,
        deliveredByteLength: byteLength,
        secretFoundInSource: false,
        secretSurvivedInDelivery: false,
        ...findings,
      }),
  };
}

export const judgingContext = (scene?: Scene) => judgedAnswer(['An answer.'], scene).context;
