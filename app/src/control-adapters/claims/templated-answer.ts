// An answer that the workspace renders from templates. Text and claim map are made together, and every span is
// measured on the rendered bytes: two descriptions of one text would drift apart.
import { renderClaimTemplate } from '../../control-core/truthfulness/claim-template-catalog.ts';
import type {
  BlueprintClaim,
  ClaimBlueprint,
  ReceiptFields,
  ReportRole,
} from '../../control-core/truthfulness/material-types.ts';
import { FACT, passingStyle } from './blueprint-parts.ts';

export type TemplatedClaim = Readonly<{
  templateRef: string;
  parameters: ReceiptFields;
  reportRoles: readonly ReportRole[];
}>;
export type TemplatedAnswer = Readonly<{ text: string; blueprint: ClaimBlueprint }>;

/** The claims stand in the order of the text, with nothing between them, and play all three roles of a report. */
export function templatedAnswer(
  shapes: Readonly<Record<string, TemplatedClaim>>,
  materialRef: string,
  materialRevision: number,
): TemplatedAnswer {
  let text = '';
  const claims: Record<string, BlueprintClaim> = {};
  for (const [claimRef, { templateRef, parameters, reportRoles }] of Object.entries(shapes)) {
    const startByte = Buffer.byteLength(text);
    text += renderClaimTemplate(templateRef, parameters);
    const endByte = Buffer.byteLength(text);
    claims[claimRef] = {
      ...FACT,
      startByte,
      endByte,
      reportRoles: [...reportRoles],
      templateRef,
      parameters: { ...parameters },
    };
  }
  const playing = (role: ReportRole) =>
    Object.keys(claims)
      .filter((ref) => claims[ref]?.reportRoles.includes(role))
      .sort();
  const reportProjection = {
    resultStatus: 'PRESENT',
    remainingWorkStatus: 'PRESENT',
    nextStepStatus: 'PRESENT',
    resultClaimRefs: playing('RESULT'),
    remainingWorkClaimRefs: playing('REMAINING_WORK'),
    nextStepClaimRefs: playing('NEXT_STEP'),
    rawBulkOutputStatus: 'ABSENT',
  } as const;
  return {
    text,
    blueprint: { materialRef, materialRevision, claims, reportProjection, styleProjection: passingStyle() },
  };
}
