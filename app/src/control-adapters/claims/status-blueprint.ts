// The workspace's own word that a media feature is unavailable.
import { type TemplatedAnswer, type TemplatedClaim, templatedAnswer } from './templated-answer.ts';

export const FEATURE_UNAVAILABLE_OPERATION = 'OPERATION-REPORT-FEATURE-UNAVAILABLE-V1';

/** Only the result names the availability; the two others presume it through their templates. */
const statusClaimTemplates = (featureRef: string, availability: string): Record<string, TemplatedClaim> => ({
  'CLAIM-RESULT': {
    templateRef: 'TEMPLATE-FEATURE-UNAVAILABLE-RESULT-V1',
    parameters: { featureRef, availability },
    reportRoles: ['RESULT'],
  },
  'CLAIM-REMAINING': {
    templateRef: 'TEMPLATE-FEATURE-UNAVAILABLE-REMAINING-V1',
    parameters: { featureRef },
    reportRoles: ['REMAINING_WORK'],
  },
  'CLAIM-NEXT': {
    templateRef: 'TEMPLATE-FEATURE-UNAVAILABLE-NEXT-V1',
    parameters: { featureRef },
    reportRoles: ['NEXT_STEP'],
  },
});

export const buildFeatureStatus = (
  featureRef: string,
  availability: string,
  materialRef: string,
  materialRevision: number,
): TemplatedAnswer =>
  templatedAnswer(statusClaimTemplates(featureRef, availability), materialRef, materialRevision);
